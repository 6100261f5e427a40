import { groupTypedAmount } from '../../shared/money'

export interface FieldText {
  text: string
  caret: number
}

/**
 * What an amount field shows after an edit, with the caret still behind the digit it stood behind.
 * `before` is the text that was edited; `forward` tells that the key erases to the right.
 */
export function regroupAmount(before: string, edited: FieldText, forward = false): FieldText {
  const { text: raw, caret } = isDotErased(before, edited) ? eraseDigitBeside(edited, forward) : edited
  const text = groupTypedAmount(withoutCents(raw))
  const droppedZeros = leadingZeros(raw) - (text === '0' ? 1 : 0)
  const digitsBefore = countDigits(raw.slice(0, caret)) - droppedZeros
  return { text, caret: positionAfterDigits(text, digitsBefore) }
}

/** Only a paste brings a comma: "1.250.000,00" and "1,250,000.00" are copied amounts with cents, not 125 million. */
function withoutCents(text: string): string {
  return text.includes(',') ? text.replace(/[.,]\d{1,2}\D*$/, '') : text
}

/** A dot comes back at once, so erasing one would seem to do nothing: the digit beside it goes instead. */
function isDotErased(before: string, { text, caret }: FieldText): boolean {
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
