/*
 * Checks that three spellings of one number give the same chat path, and that reserved characters
 * survive the query string.
 */
import { expect, test } from 'vitest'
import { whatsAppChatUri } from './whatsapp'

test.each(['0812 3456-7890', '+62 812 3456 7890', '6281234567890'])('the chat link of %s', phone => {
  const link = new URL(whatsAppChatUri(phone, 'Iuran Maret & April?\nRp50.000 #lunas'))
  expect(link.pathname).toBe('/6281234567890')
  expect(link.searchParams.get('text')).toBe('Iuran Maret & April?\nRp50.000 #lunas')
})
