import { AppError } from '../shared/errors'
import { showErrorSnackbar, showInfoSnackbar } from './messages/messages'
import { withinTap } from './tap'

/** Puts a text where it can be pasted from, and says so. Answers whether it could. */
export async function copyText(text: string, done = 'Tersalin'): Promise<boolean> {
  const end = await withinTap(() => writeText(text), 'Teks siap disalin', 'Salin')
  if (end === 'copied') showInfoSnackbar(done)
  if (end === 'refused')
    showErrorSnackbar(
      new AppError('CLIPBOARD', 'Tidak bisa disalin. Tahan jari pada teksnya, lalu pilih Salin.'),
    )
  return end === 'copied'
}

async function writeText(text: string): Promise<'copied' | 'refused'> {
  try {
    await navigator.clipboard.writeText(text)
    return 'copied'
  } catch {
    return 'refused'
  }
}

/** The text that was copied last, also in another program; empty when there is none. */
export async function readCopiedText(): Promise<string> {
  try {
    return await navigator.clipboard.readText()
  } catch {
    showErrorSnackbar(
      new AppError('CLIPBOARD', 'Belum diizinkan menempel. Tahan jari pada kolomnya, lalu pilih Tempel.'),
    )
    return ''
  }
}
