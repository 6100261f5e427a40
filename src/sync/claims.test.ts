/*
 * Runs `withRecordClaim` once with the server answering and once with it off.
 */
import { expect, test } from 'vitest'
import { saveSyncSettings } from '../core/sync-settings'
import { connect } from '../testing/connected'
import { aGroup } from '../testing/group'
import { withRecordClaim } from './claims'
import { registerDevice } from './server-calls'

test('a claim is asked for and given back; without the server the work is done all the same', async () => {
  const group = await aGroup()
  const server = connect(group)
  await registerDevice(group.env.apiAccess)
  saveSyncSettings(group.db, { enabled: true })
  expect(await withRecordClaim(group.env, 's', () => 1)).toBe(1)
  // The release is posted after the closing sync, and only when the outbox is empty, so this also
  // shows that nothing was left waiting.
  expect(server.calls.at(-1)).toBe('POST /api/v1/sync/claims/release')
  server.off = true
  expect(await withRecordClaim(group.env, 's', () => 2)).toBe(2)
})
