/*
 * Follows one phone from signed out to bound to a branch, through the same calls that the screens
 * make. The steps build on each other: the refused choices come first and must leave the location
 * as it was, then one choice succeeds and closes the way to another.
 */
import { expect, test, vi } from 'vitest'
import { setSessionUser } from '../app/environment'
import { insertRow } from '../core/database'
import { saveSyncSettings, setSyncFlag } from '../core/sync-settings'
import { saveDuesSettings } from '../group/settings'
import { aGroup } from '../testing/group'
import { listingLocationId } from './branches'

test('a phone of a group with several branches says first for which it works', async () => {
  const { db, env, ask, ...group } = await aGroup()
  const screen = async () => (await ask('shell', 'firstScreen')).screen
  const stamps = { created_at: '2025-01-05', updated_at: '2025-01-05' }
  insertRow(db, 'locations', { id: 'L2', name: 'Blok B', code: 'B', ...stamps })
  insertRow(db, 'locations', { id: 'L3', name: 'Gudang', active: false, ...stamps })
  insertRow(db, 'locations', { id: 'L4', name: 'Arisan', ...stamps })
  // L4 is now the group's arisan, so it drops out of the choice although it is active; L3 drops
  // out because it isn't.
  saveDuesSettings(db, { arisanGroup: { id: 'L4' } })
  setSessionUser(env, undefined)
  expect(await screen()).toBe('signIn')
  saveSyncSettings(db, { enabled: true, deviceCode: 'K2' })
  expect(await screen()).toBe('branch')
  expect((await ask('setup', 'branchChoice')).branches.map(({ name }) => name)).toEqual([
    'Toko Utama',
    'Blok B',
  ])

  // Both shifts are open at L2, but only the code in the number counts. SFT-K1 belongs to another
  // device and SFT-K2 to this one, so only the second blocks the move.
  const shift = { user_id: group.context.user.id, location_id: 'L2', opened_at: '2025-01-09', ...stamps }
  insertRow(db, 'shifts', { id: 's1', number: 'SFT-K1-20250109-0001', ...shift })
  await expect(ask('setup', 'chooseBranch', 'L3')).rejects.toThrow('Lokasi "Gudang" tidak aktif')
  insertRow(db, 'shifts', { id: 's2', number: 'SFT-K2-20250109-0001', ...shift })
  await expect(ask('setup', 'chooseBranch', 'L2')).rejects.toThrow('Tutup semua shift')
  // The shift of K1 stays open, and the choice below succeeds all the same.
  db.connection.exec("UPDATE shifts SET status = 'CLOSED' WHERE id = 's2'")
  const send = vi.fn(async () => Response.json({}))
  env.apiAccess.credential.record = { token: 't' }
  Object.assign(env.apiAccess, { client: { timeoutMs: 1000, send } })
  expect(listingLocationId(db)).not.toBe('L2')
  await ask('setup', 'chooseBranch', 'L2')
  expect(listingLocationId(db)).toBe('L2')
  expect(send).toHaveBeenCalledWith(
    expect.stringMatching('/api/v1/sync/register$'),
    expect.objectContaining({ body: expect.stringContaining('"deviceName":"K2","locationId":"L2"') }),
  )
  expect(await screen()).toBe('signIn')
  // Refused because the choice has been made, before L4 itself is looked at.
  await expect(ask('setup', 'chooseBranch', 'L4')).rejects.toMatchObject({ code: 'FORBIDDEN' })
  setSyncFlag(db, 'joining', '1')
  expect(await screen()).toBe('welcome')
})
