/*
 * Turns single cells of an import into dates, texts, phone numbers and codes. A cell that can't be
 * read throws an ImportCellError whose message names the trouble in the person's language, while
 * blank text and an unknown choice can also come back as undefined. The functions keep no state
 * and don't depend on each other's order.
 */
import { calendarDate, daysBetween, daysInMonth, formatIsoDate } from '../../shared/dates'
import { normalizePhoneIntl } from '../../shared/phones'
import { excelSerialToDate } from '../spreadsheet-values'
import { ImportCellError } from './cell-error'

const LAST_YEAR = 2100

/**
 * Spreadsheets count days from this date, so 1 January 2000 is 36526.
 */
const serialOf = (year: number, month: number, day: number): number =>
  daysBetween(calendarDate(1899, 12, 30), calendarDate(year, month, day))

/** A day as "2026-12-31". People write the day first: 03/04/2026 is in April. */
export function parseImportDate(cell: string, label: string, numeric: boolean, firstYear = 2000): string {
  const text = cell.trim()
  // Only a cell that the file holds as a number is read as a serial. The fraction is the time of
  // day and is dropped: 46387.75 gives 2026-12-31. A bare year such as 2026 falls below the first
  // allowed serial and is refused.
  if (numeric && /^\d{1,5}(\.\d+)?$/.test(text)) {
    const serial = Math.floor(Number(text))
    if (serial < serialOf(firstYear, 1, 1) || serial > serialOf(LAST_YEAR, 12, 31))
      throw new ImportCellError(`${label} bukan tanggal: "${text}"`)
    return excelSerialToDate(serial)
  }
  // Both patterns yield year, month, day; the second finds them the other way round, hence the
  // reversal. A time after the date is ignored, and a year of two digits matches neither.
  const parts =
    /^(\d{4})-(\d{1,2})-(\d{1,2})(?:[ T].*)?$/.exec(text)?.slice(1) ??
    /^(\d{1,2})[/.-](\d{1,2})[/.-](\d{4})(?:\s.*)?$/.exec(text)?.slice(1).reverse()
  if (!parts)
    throw new ImportCellError(`${label} bukan tanggal: "${text}" (tulis dd/mm/yyyy, mis. 31/12/2026)`)
  const [year, month, day] = parts.map(Number)
  const isMonth = year >= firstYear && year <= LAST_YEAR && month >= 1 && month <= 12
  // The month is checked first, so that daysInMonth is asked only about real months. 29/02/2026
  // fails here, as that February has 28 days.
  if (!isMonth || day < 1 || day > daysInMonth(year, month))
    throw new ImportCellError(`${label} tidak ada di kalender: "${text}"`)
  return formatIsoDate(calendarDate(year, month, day))
}

/** The text without the blanks around it; none when nothing is left. */
export function checkImportText(
  cell: string,
  label: string,
  longest = 120,
  singleLine = true,
): string | undefined {
  const text = singleLine ? onOneLine(cell.trim()) : cell.trim()
  if (text.length > longest)
    throw new ImportCellError(`${label} terlalu panjang (${text.length} huruf, maks. ${longest})`)
  return text || undefined
}

/**
 * Only a run of blanks with a line break in it becomes one space; double spaces within a line
 * stay.
 */
const onOneLine = (text: string): string =>
  text.replace(/\s+/g, blanks => (/[\r\n]/.test(blanks) ? ' ' : blanks))

/** As "+62…". */
export function parseImportPhone(cell: string): string {
  const text = cell.trim()
  // A long number in scientific notation, such as 6.28E+12, has lost digits that nothing can
  // restore. Tested first, so that the message tells how to repair the column.
  if (/^\+?\d+([.,]\d+)?e\+?\d+$/i.test(text)) {
    throw new ImportCellError(
      `nomor HP rusak oleh Excel ("${text}" — angka terpotong). Ubah kolom telepon ke format Teks lalu ketik ulang nomornya`,
    )
  }
  const phone = normalizePhoneIntl(text)
  if (phone) return phone
  if (text.startsWith('+') && !text.startsWith('+62'))
    throw new ImportCellError(`nomor HP luar negeri belum bisa diimpor: ${text}`)
  const isShort = text.replace(/\D/g, '').length < 9
  throw new ImportCellError(`nomor HP tidak valid${isShort ? ' (terlalu pendek)' : ''}: ${text}`)
}

/** The accepted spellings of each code; messages name the first. */
export type ImportChoices = Readonly<Record<string, readonly string[]>>

/**
 * "LAKI_LAKI" and "laki-laki" both become "laki laki".
 */
export const normalizeChoiceText = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[\s_\-./]+/g, ' ')
    .trim()

/**
 * When two codes share a spelling, the first in the order of the keys wins.
 */
export function findImportChoice(text: string, choices: ImportChoices): string | undefined {
  const written = normalizeChoiceText(text)
  return Object.keys(choices).find(code => choices[code].some(word => normalizeChoiceText(word) === written))
}

export function matchImportChoice(text: string, label: string, choices: ImportChoices): string {
  const code = findImportChoice(text, choices)
  if (code) return code
  const offered = Object.values(choices).map(([word]) => word)
  throw new ImportCellError(`${label} "${text.trim()}" tidak dikenal. Pilih: ${offered.join(' / ')}`)
}
