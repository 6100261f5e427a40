import { newInvalidError } from '../../shared/errors'
import { rejectNik } from '../../shared/nik'
import { trimToNull } from '../../shared/text'

/** What an officer wrote beside an amount, fit to be stored; nothing when it is blank. */
export function cleanExpenseText(text: string | undefined, longest: number, label: string): string | null {
  const cleaned = trimToNull(text)
  if (cleaned && cleaned.length > longest) throw newInvalidError(`${label} paling banyak ${longest} huruf`)
  rejectNik(cleaned)
  return cleaned
}
