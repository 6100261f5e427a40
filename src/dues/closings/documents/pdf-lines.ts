import type { PdfLine } from '../../../documents/pdf/text-pdf'
import { formatRupiah } from '../../../shared/money'

/* The lines of the officers' papers. None is cut short: the end of a line may be what a resident looks for. */

export const rule: PdfLine = { rule: true }

export const spacer: PdfLine = { spacer: true }

export const plainLine = (leftText: string): PdfLine => ({ leftText, wraps: true })

export const totalLine = (text: string, amount: number): PdfLine => ({
  ...plainLine(text),
  rightText: formatRupiah(amount),
  bold: true,
})

/** With an amount, or any text, at its right. */
export const itemLine = (text: string, beside?: number | string): PdfLine => ({
  ...plainLine(text),
  rightText: typeof beside === 'number' ? formatRupiah(beside) : beside,
  indent: 2,
})

export const balanceItems = (lines: readonly { name: string; amount: number }[]): PdfLine[] =>
  lines.map(({ name, amount }) => itemLine(name, amount))

export const heading = (text: string): PdfLine => ({ ...plainLine(text), bold: true })

/** Without items it says `whenEmpty`, or is left out. */
export function section(title: string, items: readonly PdfLine[], whenEmpty?: string): PdfLine[] {
  if (items.length > 0) return [spacer, heading(title), ...items]
  return whenEmpty ? section(title, [itemLine(whenEmpty)]) : []
}
