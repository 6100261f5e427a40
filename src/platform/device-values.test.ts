/*
 * Runs the plain table and the sealing layer above it on an in-memory database, so that a test can
 * look at the stored text underneath. A second sealing layer over the same table acts as a
 * restart: its memory is empty, so its answers must come from the table and the keys.
 */
import { expect, test } from 'vitest'
import { sqlite } from '../testing/database'
import { memoryKeyStore } from '../testing/key-store'
import { createDeviceValues, createSealedValues } from './device-values'
import { connect } from './sqlite'

const deviceValues = () => createDeviceValues(connect(sqlite, ':memory:'))

test('a secret is stored sealed, and opens again only with the keys of this device', async () => {
  const values = deviceValues()
  const keys = memoryKeyStore()
  await createSealedValues(values, keys).put('token', 'rahasia ✓')
  expect(atob(values.get('token')!)).not.toContain('rahasia')
  expect(await createSealedValues(values, keys).get('token')).toBe('rahasia ✓')

  // These keys can't unwrap the stored text. The failed read also deletes the row, as the last
  // line checks.
  const elsewhere = createSealedValues(values, memoryKeyStore())
  expect(await elsewhere.get('token')).toBeUndefined()
  expect(values.get('token')).toBeUndefined()
})

test('without keys a secret stays in memory, and what is stored stays as it is', async () => {
  const values = deviceValues()
  values.put('session', 'sealed before')
  const sealed = createSealedValues(values, undefined)
  await sealed.put('token', 'rahasia')
  expect([await sealed.get('token'), values.get('token')]).toEqual(['rahasia', undefined])
  expect([await sealed.get('session'), values.get('session')]).toEqual([undefined, 'sealed before'])
})

test('of two secrets put at once the last one stays, also when it takes away', async () => {
  const values = deviceValues()
  const keys = memoryKeyStore()
  const sealed = createSealedValues(values, keys)
  await Promise.all([sealed.put('a', 'lama'), sealed.put('a', 'baru'), sealed.put('b', 'ada')])
  // The removal needs no wrapping and is done first. When "lagi" is wrapped, the remembered value
  // is already undefined, so it isn't written.
  await Promise.all([sealed.put('b', 'lagi'), sealed.put('b', undefined)])
  const later = createSealedValues(values, keys)
  expect([await later.get('a'), await later.get('b')]).toEqual(['baru', undefined])
})
