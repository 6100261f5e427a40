/*
 * Checks the activity log through the same `ask` door that the app's pages use, on a group built
 * afresh by each test. The first test writes entries at the very edges of the periods and reads
 * them back through different filters. The second gives a manager one outlet and shows which
 * entries and outlets remain, then that a cashier is refused.
 */
import { expect, test } from 'vitest'
import { insertAuditLog } from '../core/audit-log'
import { execute, updateRows } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import type { AuditAction, AuditEntity } from '../shared/labels/activity'
import { aGroup } from '../testing/group'
import { addLocation } from './testing'

test('the log tells who did what, the newest first', async () => {
  const { ask, db, context } = await aGroup()
  // Clears whatever the setup may have logged, since the lists below are compared exactly.
  execute(db, 'DELETE FROM audit_logs')
  const log = (action: AuditAction, entity: AuditEntity, at: string, note?: string, userId?: string) =>
    insertAuditLog(db, userId, action, entity, { at: new Date(at).toISOString(), note })
  // One minute before the seven-day period begins: counted from 10 January, `days: 7` starts at 4
  // January 00:00.
  log('VOID', 'sales', '2025-01-03T23:59')
  log('LOGIN', 'users', '2025-01-04T00:00', undefined, context.user.id)
  log('UPDATE', 'roles', '2025-01-10T00:00', 'Kasir → Staf', context.user.id)
  // Same moment as the role change above, so the order of the two rests on the later row coming
  // first.
  log('OPEN', 'shifts', '2025-01-10T00:00')
  // Lies in the future for a clock on 10 January, past the minute of tolerance, so no list below
  // has it.
  log('UPDATE', 'users', '2025-01-11T00:00')
  // A phone with a newer version logs what this one has no word for.
  execute(db, "UPDATE audit_logs SET action = 'CASH_COUNT' WHERE action = 'OPEN'")

  const titles = async (filter: { days: number; loginsOnly?: boolean; userId?: string }) =>
    (await ask('access', 'activity', filter)).entries.map(({ title }) => title)
  expect(await titles({ days: 30 })).toHaveLength(4)
  // An action without a label appears under its raw word instead of failing the whole list.
  expect(await titles({ days: 7 })).toEqual(['CASH_COUNT · Shift', 'Ubah · Peran', 'Masuk · Staf'])
  expect(await titles({ days: 30, loginsOnly: true })).toEqual(['Masuk · Staf'])
  // The shift entry is from today too, but carries no user and so drops out.
  expect(await titles({ days: 1, userId: context.user.id })).toEqual(['Ubah · Peran'])

  const { entries, staff } = await ask('access', 'activity', { days: 30 })
  expect(entries.map(({ detail, sensitive }) => [detail, sensitive])).toEqual([
    ['10 Jan 00:00 · Sistem · Toko Utama', false],
    ['10 Jan 00:00 · Sari · Toko Utama · Kasir → Staf', true],
    ['4 Jan 00:00 · Sari · Toko Utama', false],
    ['3 Jan 23:59 · Sistem · Toko Utama', true],
  ])
  expect(staff.map(({ name }) => name)).toEqual(['Sari'])
})

test('an officer limited to outlets reads only about those', async () => {
  const { ask, as, db, env } = await aGroup()
  const manager = as('MANAGER').user
  const here = requireStoreLocationId(db)
  addLocation(db, 'Cabang Timur')
  // Limits the manager to one outlet, while the group now has two.
  updateRows(db, 'users', { location_ids_json: JSON.stringify([here]) }, 'id = ?', [manager.id])
  execute(db, 'DELETE FROM audit_logs')
  for (const location of [here, 'elsewhere', null]) {
    insertAuditLog(db, undefined, 'CREATE', 'customers', { note: location })
    // `IS` also matches the entry whose note is null, which `=` would miss.
    execute(db, 'UPDATE audit_logs SET location_id = ?1 WHERE note IS ?1', [location])
  }
  env.session = manager
  const { entries, outlets } = await ask('access', 'activity', { days: 1 })
  // The entry without a location is hidden as well: for a limited officer, null is in no list of
  // outlets.
  expect([entries.length, outlets.map(({ id }) => id)]).toEqual([1, [here]])
  env.session = as('CASHIER').user
  await expect(ask('access', 'activity', { days: 1 })).rejects.toMatchObject({ code: 'FORBIDDEN' })
})
