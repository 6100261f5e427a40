import { collectingCellErrors, ImportCellError } from '../../documents/imports/cell-error'
import { parseImportMoney } from '../../documents/imports/number-cells'
import { parseImportDate } from '../../documents/imports/text-cells'
import { dayNames } from '../../shared/dates'

/*
 * The cells of the member import and of the old cash book. These readers give nothing for what they can't read:
 * each import has its own words for that.
 */

const readable = <Value>(parse: () => Value): Value | undefined => collectingCellErrors([], parse)

/** By the first three letters, in Indonesian and in English. */
const importMonthNames = [
  ['jan'],
  ['feb', 'peb'],
  ['mar'],
  ['apr'],
  ['mei', 'may'],
  ['jun'],
  ['jul'],
  ['agu', 'ags', 'agt', 'aug'],
  ['sep'],
  ['okt', 'oct'],
  ['nov', 'nop'],
  ['des', 'dec'],
]

/** 0 for what is no month, which no calendar takes. */
const monthOfName = (name: string): number =>
  importMonthNames.findIndex(names => names.includes(name.slice(0, 3).toLowerCase())) + 1

const isSerial = (text: string, numeric: boolean): boolean => numeric && /^\d{1,5}$/.test(text)

const weekday = new RegExp(`^(${[...dayNames, "Jum'at", 'Ahad'].join('|')})[\\s,/]+`, 'i')

/** Also "5/7/26", "5-Jul-26", "Minggu, 5 Juli 2026". */
export function parseDuesImportDate(cell: string, numeric: boolean): string | undefined {
  const text = cell.trim().replace(weekday, '')
  const [, day, month, year] = /^(\d{1,2})[\s/.-]+(\d{1,2}|[a-z]{3,})[\s/.-]+(\d{4}|\d{2})$/i.exec(text) ?? []
  const inDigits = month ? `${day}/${Number(month) || monthOfName(month)}/${year.padStart(4, '20')}` : text
  return readable(() => parseImportDate(inDigits, '', isSerial(text, numeric)))
}

/** Whole rupiah. Books put a dash where there is nothing, and a CSV file of them "Rp -". */
export function parseDuesImportMoney(cell: string): number | undefined {
  const text = cell.trim()
  return /^((rp\.?)?\s*-)?$/i.test(text) ? 0 : readable(() => parseImportMoney(text, '', false))
}

/** "10/2026", "2026-10", "Okt 2026", or a spreadsheet's day in that month. */
export function parseDuesImportMonth(text: string, numeric: boolean): string | undefined {
  if (isSerial(text, numeric)) return parseDuesImportDate(text, true)?.slice(0, 7)
  const [, name, year] = /^([a-z]{3,})\.?[\s-]+(\d{4})$/i.exec(text) ?? []
  return monthInDigits(name ? `${monthOfName(name)}/${year}` : text)
}

export function parseFirstBilledMonth(cell: string): string {
  const text = cell.trim()
  const month = monthInDigits(text)
  if (!month) throw new ImportCellError(`Mulai ditagih "${text}" tidak terbaca. Tulis bulan seperti 11/2026.`)
  return month
}

function monthInDigits(text: string): string | undefined {
  const parts =
    /^(\d{1,2})[/.-](\d{4})$/.exec(text)?.slice(1).reverse() ??
    /^(\d{4})-(\d{1,2})(?:-\d{1,2})?$/.exec(text)?.slice(1)
  return parts && parseDuesImportDate(`${parts.join('-')}-1`, false)?.slice(0, 7)
}

/** By its name, or by a part of it that fits no other fund. An empty cell means the first. */
export function findImportFund(
  cell: string,
  funds: readonly { id: string; name: string }[],
): string | undefined {
  const wanted = cell.trim().replace(/\s+/g, ' ').toLowerCase()
  if (wanted === '') return funds[0].id
  const named = funds.find(({ name }) => name.toLowerCase() === wanted)
  if (named || wanted.length < 4) return named?.id
  const alike = funds.filter(({ name }) => name.toLowerCase().includes(wanted))
  return alike.length === 1 ? alike[0].id : undefined
}
