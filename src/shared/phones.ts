import { withoutHiddenMarks } from './text'

const separators = /[\s\p{Pd}().]/gu

/** Indonesian numbers however they are written, as "+62…"; none for anything else. */
export function normalizePhoneIntl(phone: string | null | undefined): string | undefined {
  const written = withoutHiddenMarks(phone ?? '').replace(separators, '')
  const national = /^(?:\+?62|0|(?=8))([1-9]\d{7,11})$/.exec(written)
  return national ? `+62${national[1]}` : undefined
}

/** A phone number in the form that the group keeps: "0812…". */
export function normalizePhoneNational(phone: string | null | undefined): string | undefined {
  const international = normalizePhoneIntl(phone)
  return international && `0${international.slice(3)}`
}

/** Only the digits, in the form people dial at home: "0812…". */
export function normalizePhoneLocal(phone: string | null | undefined): string {
  const digits = (phone ?? '').replace(/\D/g, '')
  if (digits.startsWith('62')) return `0${digits.slice(2)}`
  return digits.startsWith('8') ? `0${digits}` : digits
}

/** WhatsApp wants the country code without "+" or "0". */
export function waPhoneDigits(phone: string): string {
  return phone.replace(/\D/g, '').replace(/^0/, '62')
}

/** The link that opens a chat with the text already typed. */
export function whatsAppChatUri(phone: string, text: string): string {
  return `https://wa.me/${waPhoneDigits(phone)}?text=${encodeURIComponent(text)}`
}
