import { isChrome, isInsideOtherApp, isInstalledOnIPhone, isIPhone } from './browser'

/**
 * `left`: the person closed the share sheet. `refused`: the last tap is too long ago. `impossible`: there is no share
 * sheet, or it doesn't take this.
 */
export type ShareEnd = 'shared' | 'left' | 'refused' | 'impossible'

/** Known to be over. Safari takes it for over sooner than it tells, and then refuses. */
const tapIsOver = () => navigator.userActivation?.isActive === false

/** All that Chrome's share sheet takes, by type and by the name's ending. `canShare` says yes to others, too. */
const takenByChrome = /^((text|image|audio|video)\/|application\/pdf$)/

/** Whether a file can get out of the program: into the downloads, or through a share sheet. */
export const filesCanLeave = (): boolean =>
  !isInsideOtherApp() ||
  navigator.canShare?.({ files: [new File([], 'backup.txt', { type: 'text/plain' })] }) === true

/** Opens the share sheet, which browsers allow only within a tap. */
export async function share({ files, ...words }: ShareData): Promise<ShareEnd> {
  // An iPhone makes a text of the title, and WhatsApp then takes that and leaves the file out.
  const content = files && isIPhone() ? { files } : { files, ...words }
  if (!navigator.canShare?.(content)) return 'impossible'
  if (isChrome() && !isInsideOtherApp() && files?.some(({ type }) => !takenByChrome.test(type)))
    return 'impossible'
  if (tapIsOver()) return 'refused'
  try {
    await navigator.share(content)
    return 'shared'
  } catch (error) {
    const reason = error instanceof DOMException ? error.name : ''
    const leftOrStillOpen = reason === 'AbortError' || reason === 'InvalidStateError'
    if (leftOrStillOpen) return 'left'
    // Chrome tells truly when a tap is over: what it refuses within one, it never takes.
    return reason === 'NotAllowedError' && !isChrome() ? 'refused' : 'impossible'
  }
}

/** Hands a file to the browser's downloads. */
export function saveFile(file: File): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = file.name
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000) // the download reads it only now
}

/**
 * Opens an address in the program made for it: a browser tab, WhatsApp, the telephone. Answers whether it
 * opened. Browsers allow it only within a tap.
 */
export function openLink(address: string): boolean {
  if (address.startsWith('tel:')) {
    location.assign(address) // nothing tells whether the phone dials
    return true
  }
  if (tapIsOver() || !/^https?:/i.test(address)) return false
  if (isInstalledOnIPhone() && address.startsWith('https://wa.me/')) {
    location.assign(address) // WhatsApp takes it, and the program stays. A window for it would stay over the program.
    return true
  }
  const opened = window.open(address, '_blank')
  if (opened) opened.opener = null // "noopener" would hide whether it opened
  return opened !== null || isInstalledOnIPhone() // where it may open without an answer
}
