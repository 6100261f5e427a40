import { AppError } from '../shared/errors'
import { isChrome } from './browser'

interface FileWish {
  /** What the person may choose: "image/*", ".csv,.xlsx". */
  accept: string
  /** Opens the rear camera, where the device has one, in place of the files. */
  camera?: boolean
}

/** Lets the person choose a file; none when it was left. Browsers open it only within a tap. */
export function chooseFile({ accept, camera }: FileWish): Promise<File | undefined> {
  const input = document.createElement('input')
  input.type = 'file'
  input.accept = accept
  if (camera) input.capture = 'environment'
  return new Promise(resolve => {
    const end = () => {
      input.remove()
      resolve(input.files?.[0])
    }
    input.addEventListener('change', end)
    input.addEventListener('cancel', end)
    if (!('popover' in input) && isChrome()) endWithNextTap(end)
    input.hidden = true
    document.body.append(input) // some browsers forget an input that stands nowhere
    input.click()
  })
}

/**
 * What was picked, as it is now: others may change the file meanwhile, and Chrome on Android reads one that lies in a cloud
 * only once. The browser keeps the copy, so that a large backup never fills the page's memory. The cloud may be out of reach,
 * or end in the middle without a word.
 */
export async function copyPicked(file: Blob): Promise<Blob> {
  try {
    const copy = await new Response(file.stream()).blob()
    // A cloud may name no size.
    if (copy.size < file.size) throw new Error(`${copy.size} of ${file.size} bytes`)
    return copy
  } catch (error) {
    const message = 'File ini tidak bisa dibaca. Simpan dulu di HP ini, lalu pilih lagi.'
    throw new AppError('FILE_UNREADABLE', message, String(error))
  }
}

/** What was picked comes a moment after the page has the focus again. */
export const FILE_COMES_WITHIN_MS = 1000

/** Chrome before 113 doesn't tell that the picker was left: whoever is back on the page and taps there has left it. */
function endWithNextTap(end: () => void): void {
  const once = { once: true, capture: true }
  const endSoon = () => setTimeout(end, FILE_COMES_WITHIN_MS)
  window.addEventListener('focus', () => window.addEventListener('pointerdown', endSoon, once), once)
}
