/**
 * `left`: the person closed the share sheet. `refused`: the last tap is too long ago. `impossible`: there is no share
 * sheet, or it doesn't take this.
 */
export type ShareEnd = 'shared' | 'left' | 'refused' | 'impossible'

/** Known to be over. Safari takes it for over sooner than it tells, and then refuses. */
const tapIsOver = () => navigator.userActivation?.isActive === false

/** Opens the share sheet, which browsers allow only within a tap. */
export async function share(content: ShareData): Promise<ShareEnd> {
  if (!navigator.canShare?.(content)) return 'impossible'
  if (tapIsOver()) return 'refused'
  try {
    await navigator.share(content)
    return 'shared'
  } catch (error) {
    const reason = error instanceof DOMException ? error.name : ''
    const leftOrStillOpen = reason === 'AbortError' || reason === 'InvalidStateError'
    if (leftOrStillOpen) return 'left'
    return reason === 'NotAllowedError' ? 'refused' : 'impossible'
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
  const opened = window.open(address, '_blank')
  if (opened) opened.opener = null // "noopener" would hide whether it opened
  return opened !== null
}
