import { groupTypedAmount } from '../../shared/money'

export interface FieldText {
  text: string
  caret: number
}

/**
 * What an amount field shows after an edit, with the caret still behind the digit it stood behind.
 * `before` is the text that was edited, unless a keyboard composes; `forward` tells that the key erases to the right.
 */
export function regroupAmount(before: string | undefined, edited: FieldText, forward = false): FieldText {
  const { text: raw, caret } = isDotErased(before, edited) ? eraseDigitBeside(edited, forward) : edited
  const [whole, cents] = splitAtCents(raw)
  const text = groupTypedAmount(whole)
  const droppedZeros = leadingZeros(whole) - (text === '0' ? 1 : 0)
  const digitsBefore = countDigits(whole.slice(0, caret)) - droppedZeros
  const amongCents = Math.min(Math.max(caret - whole.length, 0), cents.length)
  return { text: text && text + cents, caret: positionAfterDigits(text, digitsBefore) + amongCents }
}

/**
 * "1.250.000,00", "1,250,000.00" and "1250000.00" are amounts with cents, not 125 million. What stands behind a comma
 * may still be on its way, so it stays: a third digit makes thousands of it.
 */
function splitAtCents(text: string): [whole: string, cents: string] {
  const [end, digits] = /,(\d{0,2})\D*$/.exec(text) ?? []
  if (end) return [text.slice(0, -end.length), `,${digits}`]
  return [/,|\d{4}\./.test(text) ? text.replace(/\.\d{1,2}\D*$/, '') : text, '']
}

/** A dot comes back at once, so erasing one would seem to do nothing: the digit beside it goes instead. */
function isDotErased(before: string | undefined, { text, caret }: FieldText): boolean {
  return before === `${text.slice(0, caret)}.${text.slice(caret)}`
}

function eraseDigitBeside({ text, caret }: FieldText, forward: boolean): FieldText {
  const at = forward ? caret : caret - 1
  return { text: text.slice(0, at) + text.slice(at + 1), caret: at }
}

function leadingZeros(text: string): number {
  return /^0*/.exec(text.replace(/\D/g, ''))![0].length
}

function countDigits(text: string): number {
  return text.replace(/\D/g, '').length
}

function positionAfterDigits(text: string, digits: number): number {
  let position = 0
  for (let left = digits; left > 0 && position < text.length; position++) if (text[position] !== '.') left--
  return position
}
