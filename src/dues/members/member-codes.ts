import { type AppDatabase, queryAll } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'

/*
 * A house goes by its block and number ("C-12"), a person by a running number ("A-001"). People write house codes
 * in many ways; one form is stored, so that a house can't be registered twice.
 */

const SEPARATOR = '(?:NO\\.?|NOMOR|[-/.])'
const NUMBER = '(\\d{1,4}[A-Z]?)'

/** Tried in this order: "C1 NO 12" is house 12 of block C1, "C 12" house 12 of block C. */
const houseCodeForms = [
  new RegExp(`^([A-Z]{1,3}\\d{1,2})\\s*${SEPARATOR}\\s*${NUMBER}$`),
  new RegExp(`^(?:NO\\.?|NOMOR)\\s*${NUMBER}$`),
  new RegExp(`^([A-Z]{1,4})\\s*${SEPARATOR}?\\s*${NUMBER}$`),
  new RegExp(`^${NUMBER}$`),
]
/** A house that goes by a word, such as "RUKO". */
const houseWord = /^[A-Z0-9]{1,10}$/

/** The stored form of a house code however it was written; none for what is no house code. */
export function parseHouseCode(text: string | null | undefined): string | undefined {
  const written = (text ?? '')
    .trim()
    .toUpperCase()
    .replace(/\s+/g, ' ')
    .replace(/^BLOK\s*/, '')
  for (const form of houseCodeForms) {
    const [, ...parts] = form.exec(written) ?? []
    if (parts.length > 0) return houseCode(parts)
  }
  return houseWord.test(written) ? written : undefined
}

/** Lists also hold headings, sums and telephone numbers, which may look like houses: "RT 05", "Jumlah". */
export const namesHouse = (code: string): boolean => /\d/.test(code) && !/^(RT|RW|JML|HAL)-|\d{6}/.test(code)

/** From a block and a number, or from a number alone; both as written. */
export function houseCode(parts: readonly string[]): string {
  const [number, block] = parts.map(part => part.toUpperCase()).reverse()
  return block ? `${block}-${normalizeHouseNumber(number)}` : normalizeHouseNumber(number)
}

/** "012A" is house 12A. */
const normalizeHouseNumber = (number: string): string => number.replace(/^0+(?=\d)/, '')

export function splitHouseCode(code: string): { block: string | null; number: string } {
  const hyphen = code.lastIndexOf('-')
  return hyphen > 0
    ? { block: code.slice(0, hyphen), number: code.slice(hyphen + 1) }
    : { block: null, number: code }
}

/** In capitals. A code is never given twice, whatever became of the member who had it. */
export const existingMemberCodes = (db: AppDatabase, locationId = requireStoreLocationId(db)): Set<string> =>
  new Set(
    queryAll<{ code: string }>(db, 'SELECT upper(code) AS code FROM vivov_members WHERE location_id = ?', [
      locationId,
    ]).map(({ code }) => code),
  )

/** The next free codes for persons; gaps stay gaps. */
export function nextPersonCodes(existing: Iterable<string>, count: number): string[] {
  let highest = 0
  for (const code of existing) highest = Math.max(highest, Number(/^A-(\d+)$/i.exec(code)?.[1] ?? 0))
  return Array.from({ length: count }, (_, index) => `A-${String(highest + 1 + index).padStart(3, '0')}`)
}
