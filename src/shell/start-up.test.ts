import { expect, test } from 'vitest'
import { AppIdentity, editionProfileVivov } from '../shared/identity'
import { noHost } from '../testing/host'
import { memoryKeyStore } from '../testing/key-store'
import { temporaryStorage } from '../testing/storage'
import { buildAppEnvironment, MAIN_DATABASE } from './start-up'

AppIdentity.use(editionProfileVivov)

test('a phone stays itself, and takes what proves it into no copy of the books', async () => {
  const keys = memoryKeyStore()
  const start = async () =>
    buildAppEnvironment({ storage: await temporaryStorage('same-phone'), keys }, noHost)
  const first = await start()
  expect(first.deviceIdentity.deviceId).toMatch(/^ZD(-[0-9A-F]{4}){4}$/)
  await first.apiAccess.credential.save({ token: 'rahasia-perangkat' })
  const copy = Buffer.from(first.storage.exportBytes(MAIN_DATABASE)).toString('latin1')
  for (const own of [first.deviceIdentity.deviceId, 'rahasia']) expect(copy).not.toContain(own)
  expect(atob(first.storage.deviceValues.get('server_account')!)).not.toContain('rahasia')
  await first.storage.close()

  const again = await start()
  expect(again.deviceIdentity).toEqual(first.deviceIdentity)
  expect(again.apiAccess.credential.record).toEqual({ token: 'rahasia-perangkat' })
  await again.storage.close()
})
