/*
 * Checks that differently written phone numbers end in one form: strict for the international one,
 * lenient for the one dialled at home, and digits only in a WhatsApp link.
 */
import { expect, test } from 'vitest'
import { normalizePhoneIntl, normalizePhoneLocal, whatsAppChatUri } from './phones'

// Without "+62", "62" or "0" in front only a number starting with 8 passes, so "215551234" is
// refused. Behind the prefix come 8 to 12 digits, the first not 0.
test.each([
  ['0812-3456-7890', '+6281234567890'],
  ['62 812 3456 7890', '+6281234567890'],
  ['81234567890', '+6281234567890'],
  ['+62 (812) 3456.7890', '+6281234567890'],
  ['021 5551234', '+62215551234'],
  ['\u202a+62\u00a0812\u20113456\u20117890\u202c', '+6281234567890'], // as a chat copies it
  ['215551234', undefined],
  ['+65 81234567', undefined],
  ['+62 0812 3456 7890', undefined],
  ['0812345', undefined],
  ['0812345678901234', undefined],
  ['0812 3456 789x', undefined],
  ['', undefined],
  [null, undefined],
])('%s as an international number is %s', (phone, expected) => {
  expect(normalizePhoneIntl(phone)).toBe(expected)
})

// No length is checked here, and text without digits gives an empty string.
test.each([
  ['+62 812-3456', '08123456'],
  ['812 3456', '08123456'],
  ['(021) 555', '021555'],
  ['tidak ada', ''],
  [null, ''],
])('%s as dialled at home is "%s"', (phone, expected) => {
  expect(normalizePhoneLocal(phone)).toBe(expected)
})

test.each(['0812 3456-7890', '+62 812 3456 7890', '6281234567890'])('the chat link of %s', phone => {
  const link = new URL(whatsAppChatUri(phone, 'Iuran Maret & April?\nRp50.000 #lunas'))
  expect(link.pathname).toBe('/6281234567890')
  expect(link.searchParams.get('text')).toBe('Iuran Maret & April?\nRp50.000 #lunas')
})
