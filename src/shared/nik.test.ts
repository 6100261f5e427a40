/*
 * Checks that 16 digits are found and removed even when grouped.
 */
import { expect, test } from 'vitest'
import { looksLikeNik, removeNikNumbers } from './nik'

// Undefined means no match, so the text must stay unchanged.
test.each([
  ['KTP 3201-2345-6789-0123 milik Budi', 'KTP milik Budi'],
  ['3201 2345.67890123 4', ''],
  ['HP 0812 3456 7890, rumah 12', undefined],
  ['320123456789012', undefined],
  [null, undefined],
])('"%s"', (text, without) => {
  expect(looksLikeNik(text)).toBe(without !== undefined)
  if (text) expect(removeNikNumbers(text)).toBe(without ?? text)
})
