/*
 * Checks that reading the identity throws until a profile is installed. The refusal comes first,
 * because nothing uninstalls a profile.
 */
import { expect, test } from 'vitest'
import { AppIdentity, editionProfileVivov } from './identity'

test('whoever asks for the identity before it is installed hears so', () => {
  expect(() => AppIdentity.current).toThrow('AppIdentity.use(...) belum dipanggil')
  AppIdentity.use(editionProfileVivov)
  expect(AppIdentity.current).toBe(editionProfileVivov)
})
