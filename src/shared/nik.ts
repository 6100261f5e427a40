import { AppError } from './errors'
import { nikWarning } from './labels/group'
import { collapseSpaces } from './text'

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

/** For the texts beside an amount, which are full of dates and other numbers: only 16 digits in a row count. */
export const rejectUnbrokenNik = (text: string | null | undefined): void =>
  rejectNik(text?.match(/\d{16}/)?.[0])

const digitRuns = /\d[\d .-]{14,}\d/g

/** The text without them; shorter numbers, such as telephones, stay. */
export const removeNikNumbers = (text: string): string =>
  collapseSpaces(text.replace(digitRuns, run => (looksLikeNik(run) ? '' : run)))
