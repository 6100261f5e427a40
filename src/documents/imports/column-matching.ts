import type { ImportTable } from '../tabular-file'
import type { TabularRow } from '../tabular-row'
import type { ImportColumn } from './importer'
import { fieldOfTitle, headerCandidates, normalizeHeaderKey } from './titles'

/** How a title was tied to a field: by its name, by likeness, not at all, or to one that this officer may not import. */
export type ImportMatchLevel = 'sure' | 'guess' | 'none' | 'ignored'

export interface ColumnMatch {
  readonly level: ImportMatchLevel
  readonly field?: string
  /** The field that the title names, when a column to its left has it already. */
  readonly takenBy?: string
}

/** One match for each title. No field is given twice, and names go before likenesses. */
export function autoMapColumns(
  titles: readonly string[],
  columns: readonly ImportColumn[],
  withheld: readonly ImportColumn[],
): ColumnMatch[] {
  const taken = new Set<string>()
  const take = (field: string, level: ImportMatchLevel): ColumnMatch => {
    taken.add(field)
    return { level, field }
  }
  const byName = titles.map((title): ColumnMatch | undefined => {
    const field = namedColumn(title, columns)?.key
    if (!field) return namedColumn(title, withheld) && { level: 'ignored' }
    return taken.has(field) ? { level: 'none', takenBy: field } : take(field, 'sure')
  })
  return byName.map((match, index) => {
    if (match) return match
    const free = columns.filter(({ key }) => !taken.has(key))
    const field = mostAlikeField(titles[index], free)
    return field ? take(field, 'guess') : { level: 'none' }
  })
}

const namedColumn = (title: string, columns: readonly ImportColumn[]): ImportColumn | undefined =>
  fieldOfTitle(title, columns) ??
  columns.find(({ extendedAliases }) => extendedAliases?.includes(normalizeHeaderKey(title)))

/** The field with a name that shares more than half of the words; of equally good ones the first. */
function mostAlikeField(title: string, columns: readonly ImportColumn[]): string | undefined {
  const words = headerKeyTokens(normalizeHeaderKey(title))
  let best: { field?: string; likeness: number } = { likeness: 0.5 }
  for (const { key, aliases, extendedAliases = [] } of columns) {
    for (const name of [key, ...aliases, ...extendedAliases]) {
      const others = headerKeyTokens(name)
      const shared = [...others].filter(word => words.has(word)).length
      const likeness = (2 * shared) / (words.size + others.size)
      if (likeness > best.likeness) best = { field: key, likeness }
    }
  }
  return best.field
}

const stopWords = new Set(['', 'per', 'dan', 'yang', 'of', 'the', 'and', 'rp', 'idr'])

const headerKeyTokens = (key: string): Set<string> =>
  new Set(key.split('_').filter(word => !stopWords.has(word)))

/** The row that names the most fields: at least two, and one of them required. */
export function detectHeaderRow(
  table: ImportTable,
  columns: readonly ImportColumn[],
  withheld: readonly ImportColumn[],
): TabularRow | undefined {
  let best: { row?: TabularRow; fields: number } = { fields: 1 }
  for (const row of headerCandidates(table)) {
    const fields = autoMapColumns(row.cells, columns, withheld).flatMap(({ field }) => field ?? [])
    const hasRequired = columns.some(({ key, required }) => required && fields.includes(key))
    if (hasRequired && fields.length > best.fields) best = { row, fields: fields.length }
  }
  return best.row
}
