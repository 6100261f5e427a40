import { roundHalfAwayFromZero } from './numbers'

const thousands = /\B(?=(\d{3})+(?!\d))/g

/** 7500000 gives "7.500.000", without "Rp": for amount fields and tables. */
export function formatGroupedInt(value: number): string {
  return String(value).replace(thousands, '.')
}

/** The usual way to write an amount: "Rp7.500.000", "-Rp500". */
export function formatRupiah(amount: number): string {
  return (amount < 0 ? '-Rp' : 'Rp') + formatGroupedInt(Math.abs(amount))
}

/** For receipts and reports that put the sign beside the digits: "Rp-500". */
export function formatRupiahCompact(amount: number): string {
  return `Rp${formatGroupedInt(amount)}`
}

/** For a glance at several amounts in one line: "250 rb", "1,3 jt". */
export function formatAmountShort(amount: number): string {
  if (amount < 1000) return String(amount)
  if (amount < 1_000_000) return `${roundHalfAwayFromZero(amount / 1000)} rb`
  return `${String(roundHalfAwayFromZero(amount / 100_000) / 10).replace('.', ',')} jt`
}

const maxTypedDigits = 12

/** What an amount field shows after a keystroke or a paste; the caret belongs at its end. */
export function groupTypedAmount(typed: string): string {
  const digits = typed.replace(/\D/g, '').slice(0, maxTypedDigits)
  return digits && formatGroupedInt(Number(digits))
}

/** What an amount field shows for an amount; 0 leaves it empty, so that nobody has to delete it first. */
export function amountFieldText(amount: number): string {
  return amount === 0 ? '' : formatGroupedInt(amount)
}

/** The amount in an amount field, whose cents don't count; 0 when it is empty. */
export function amountFromFieldText(text: string): number {
  const digits = text.split(',')[0].replaceAll('.', '')
  return /^-?\d+$/.test(digits) ? Number(digits) : 0
}
