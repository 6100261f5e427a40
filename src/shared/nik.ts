import { AppError } from './errors'
import { nikWarning } from './labels/group'

/*
 * The group's records travel to many phones. Free texts in them must not carry anybody's national identity number
 * (NIK), which is 16 digits long.
 */

/** Also one that is written in groups of digits. */
export const looksLikeNik = (text: string | null | undefined): boolean =>
  /\d{16}/.test((text ?? '').replace(/[ .-]/g, ''))

/** To be called with every free text before it is stored. The form offers `removeNikNumbers` then. */
export function rejectNik(text: string | null | undefined): void {
  if (looksLikeNik(text)) throw new AppError('VIVOV_NIK', nikWarning.caught)
}

const digitRuns = /\d[\d .-]{14,}\d/g

/** The text without them; shorter numbers, such as telephones, stay. */
export const removeNikNumbers = (text: string): string =>
  text
    .replace(digitRuns, run => (looksLikeNik(run) ? '' : run))
    .replace(/\s+/g, ' ')
    .trim()
