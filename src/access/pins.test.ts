/*
 * Checks that the blocking and the background way of hashing and checking PINs agree, on new
 * hashes and on stored texts of older, foreign or broken form.
 */
import { expect, test } from 'vitest'
import { hashPin, hashPinInBackground, verifyPin, verifyPinInBackground } from './pins'

// A published sample of the algorithm: the hash of "U*U"
const sample = '$2a$05$CCCCCCCCCCCCCCCCCCCCC.E5YPO9kmyuRGyh0XouQYb4YMJKvyOeW'

test('each hash has a salt of its own, and leading zeros count', async () => {
  const hashes = [hashPin('0123'), await hashPinInBackground('0123')]
  expect(hashes[0]).not.toBe(hashes[1])
  for (const hash of hashes) {
    expect(hash).toMatch(/^\$2b\$10\$.{53}$/)
    expect(verifyPin('0123', hash)).toBe(true)
    expect(verifyPin('123', hash)).toBe(false)
  }
})

// Cut to 27 characters, the sample lacks part of its salt, so hashing fails and counts as a wrong
// PIN. 73 characters are refused before any hashing.
test.each([
  ['U*U', sample, true],
  ['U*U', sample.replace('2a', '2y'), true],
  ['U*V', sample, false],
  ['U*U', sample.slice(0, 27), false],
  ['U*U', sample.replace('2a', '2q'), false],
  ['U*U', '', false],
  ['x', 'x', false],
  ['1'.repeat(73), sample, false],
])('PIN %s against %j: %s', async (pin, stored, expected) => {
  expect(verifyPin(pin, stored)).toBe(expected)
  expect(await verifyPinInBackground(pin, stored)).toBe(expected)
})
