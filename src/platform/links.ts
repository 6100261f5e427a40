/**
 * Opens an address in the program made for it: a browser tab, WhatsApp, the telephone. Answers whether it
 * opened. Browsers allow it only within a tap.
 */
export function openLink(address: string): boolean {
  if (address.startsWith('tel:')) {
    location.assign(address) // nothing tells whether the phone dials
    return true
  }
  if (!/^https?:/i.test(address)) return false
  const opened = window.open(address, '_blank')
  if (opened) opened.opener = null // "noopener" would hide whether it opened
  return opened !== null
}
