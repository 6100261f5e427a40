/** WhatsApp wants the country code without "+" or "0". */
export function waPhoneDigits(phone: string): string {
  return phone.replace(/\D/g, '').replace(/^0/, '62')
}

/** The link that opens a chat with the text already typed. */
export function whatsAppChatUri(phone: string, text: string): string {
  return `https://wa.me/${waPhoneDigits(phone)}?text=${encodeURIComponent(text)}`
}
