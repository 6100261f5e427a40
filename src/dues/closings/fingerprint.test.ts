/*
 * Pins the exact text and hash, so a change in key order or escaping shows here.
 */
import { expect, test } from 'vitest'
import { canonicalJson, canonicalJsonSha256 } from './fingerprint'

test('every phone comes to the same fingerprint', () => {
  expect(canonicalJsonSha256({ b: 1, a: [true, null, 'x'] })).toBe(
    '54a65415ad370228851a1da4b31b6fd42dc58b19a50d35cae759325f7388ce64',
  )
  // JavaScript lists the key 9 before 10; by code units "10" comes first.
  expect(canonicalJson([{ b: -50_000, B: 'é"\n', 10: {}, 9: [], gone: undefined }])).toBe(
    '[{"10":{},"9":[],"B":"é\\"\\n","b":-50000}]',
  )
})
