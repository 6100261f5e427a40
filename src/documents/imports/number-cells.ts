import { formatGroupedInt } from '../../shared/money'
import { formatMilliQty, roundHalfUp } from '../../shared/numbers'
import { ImportCellError } from './cell-error'

/*
 * Numbers as people type them: "Rp 15.000,-", "2,5", "(2.500)". `numeric` says that the spreadsheet stored the cell
 * as a number: its point is then a decimal point, whatever follows it.
 */

const MOST_WHOLE_DIGITS = 12

/** In thousandths. With `strictComma`, "15,000" is refused: nobody can tell whether it means fifteen. */
export function parseImportNumber(
  cell: string,
  label: string,
  numeric: boolean,
  strictComma = false,
): number {
  const text = cell.replaceAll('\u00A0', ' ').trim()
  const refuse = (reason: string) => new ImportCellError(`${label} ${reason}: "${text}"`)
  if (numeric) return decimalThousandths(text, refuse)

  const signed = text.replace(/^rp\.?\s*|[.,]-+$/gi, '')
  const negative = /^-(.*)$|^\((.*)\)$/s.exec(signed)
  const digits = (negative ? (negative[1] ?? negative[2]).trim() : signed).replaceAll(' ', '')
  if (/^\d+([.,]\d+)?e[+-]?\d+$/i.test(digits)) {
    throw new ImportCellError(
      `${label} "${text}" ditulis Excel dalam format ilmiah (E+). Ubah kolom ke format Angka / Teks lalu ketik ulang`,
    )
  }
  if (!/^[\d.,]+$/.test(digits) || !/\d/.test(digits)) throw refuse('bukan angka')
  if (strictComma && /^\d*,\d{3}$/.test(digits)) {
    throw new ImportCellError(
      `${label} "${text}" membingungkan (15,000 = 15 atau 15 ribu?). Tulis 15000 atau 15.000`,
    )
  }
  const decimal = withDecimalPoint(digits)
  if (decimal === undefined) throw refuse('bukan angka yang benar')
  return decimalThousandths(negative ? `-${decimal}` : decimal, refuse)
}

/** Digits with points and commas, as a plain decimal text; none when the marks make no sense. */
function withDecimalPoint(digits: string): string | undefined {
  const marks = digits.replace(/\d/g, '')
  // A lone point groups thousands only where a group could stand before it: "15000.000" and "0.500" are decimals.
  if (marks === '.' && /^(?!0\.)\d{1,3}\.\d{3}$/.test(digits)) return digits.replace('.', '')
  if (marks.length < 2) return digits.replace(',', '.')
  const grouping = marks[0]
  const [whole, ...fraction] = digits.split(grouping === '.' ? ',' : '.')
  if (fraction.length > 1 || fraction[0]?.includes(grouping) || !hasThousandsGroups(whole, grouping))
    return undefined
  return [whole.replaceAll(grouping, ''), ...fraction].join('.')
}

function hasThousandsGroups(text: string, separator: string): boolean {
  const [first, ...others] = text.split(separator)
  return first.length >= 1 && first.length <= 3 && others.every(group => group.length === 3)
}

/** By its digits: a fraction in a floating-point number would round the wrong way now and then. */
function decimalThousandths(text: string, refuse: (reason: string) => Error): number {
  const [, minus, whole = '', fraction = ''] = /^(-?)(\d*)(?:\.(\d*))?$/.exec(text) ?? []
  if (whole + fraction === '') throw refuse('bukan angka')
  if (whole.replace(/^0+/, '').length > MOST_WHOLE_DIGITS) throw refuse('terlalu besar')
  const roundsUp = fraction.charAt(3) >= '5'
  const value = Number(whole + fraction.slice(0, 3).padEnd(3, '0')) + (roundsUp ? 1 : 0)
  return minus ? 0 - value : value
}

/** In whole rupiah. */
export function parseImportMoney(text: string, label: string, numeric: boolean): number {
  const thousandths = parseImportNumber(text, label, numeric, true)
  if (thousandths < 0) throw new ImportCellError(`${label} tidak boleh minus`)
  return roundHalfUp(thousandths / 1000)
}

/** A quantity in thousandths; `maximum` is in thousandths too. */
export function parseImportMilli(
  cell: string,
  label: string,
  numeric: boolean,
  { whole = false, maximum = 1_000_000_000_000 }: { whole?: boolean; maximum?: number } = {},
): number {
  const text = cell.trim()
  const milli = parseImportNumber(text, label, numeric)
  if (milli < 0) throw new ImportCellError(`${label} tidak boleh minus`)
  if (whole && milli % 1000 !== 0) throw new ImportCellError(`${label} harus bilangan bulat: "${text}"`)
  if (!whole && !numeric && /[.,]\d{4,}$/.test(text))
    throw new ImportCellError(`${label} maksimal 3 angka di belakang koma: "${text}"`)
  if (milli > maximum) throw new ImportCellError(`${label} terlalu besar`)
  return milli
}

/** A whole number from 0 up. */
export function parseImportIntInRange(
  text: string,
  label: string,
  numeric: boolean,
  maximum: number,
): number {
  const value = parseImportMilli(text, label, numeric, { whole: true }) / 1000
  if (value > maximum) throw new ImportCellError(`${label} harus 0–${formatGroupedInt(maximum)}`)
  return value
}

/** A quantity as people write it into a file: 2500 gives "2,5". */
export const formatMilliDecimal = (milli: number): string => formatMilliQty(milli).replace('.', ',')
