/*
 * Writes the time of a ticket and the greeting for a support chat, and turns such a text into a
 * WhatsApp link. App name, version and support number are read from `AppIdentity.current` at each
 * call.
 */
import { AppIdentity } from './identity'
import { formatReceiptDateTime } from './receipt-lines'

/** By the phone's clock: "05/03/2026 14.07". What is no time stays as it is. */
export const formatTicketTime = (text: string): string =>
  Number.isNaN(Date.parse(text)) ? text : formatReceiptDateTime(text).replace(':', '.')

export function supportChatText(ticketNumber?: string): string {
  const { displayName, version } = AppIdentity.current
  return ticketNumber
    ? `Halo tim Lumeka, saya mau menanyakan tiket ${ticketNumber}.`
    : `Halo tim Lumeka, saya ada kendala di aplikasi ${displayName} versi ${version}.`
}

export function supportChatLink(text: string): string {
  const escaped = (sign: string) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`
  // `encodeURIComponent` leaves these five signs as they are; "(" becomes "%28" here.
  const encoded = encodeURIComponent(text).replace(/[!'()*]/g, escaped)
  return `https://wa.me/${AppIdentity.current.supportWhatsApp}?text=${encoded}`
}
