/*
 * Checks the rules that the writers of the books keep: how ids and document numbers are formed,
 * which location a phone works for, what the audit log hides and what a purge leaves behind. Tests
 * that need books open a memory database of their own and write locations and settings step by
 * step, so each expectation rests on the writes above it and the order of lines matters. Fixed
 * instants and literal results pin the formats.
 */
import { expect, test } from 'vitest'
import { memoryDatabase } from '../testing/database'
import { insertAuditLog } from './audit-log'
import {
  type AppDatabase,
  execute,
  insertRow,
  inTransaction,
  queryAll,
  queryOne,
  updateRows,
} from './database'
import {
  clearDeviceLocationCache,
  needsBranchChoice,
  requireStoreLocationId,
  resolveDeviceLocationId,
  setManagedOutlet,
} from './device-location'
import { nextDocumentNumber } from './document-numbers'
import { actIds, newId, stableIdFromKey } from './ids'
import { purgeStaleMaintenanceRows } from './maintenance'
import { getMeta, putSetting } from './settings'
import { getSyncFlag, saveSyncSettings, setSyncFlag } from './sync-settings'

function addLocation(db: AppDatabase, id: string, more: { code?: string; is_default?: boolean } = {}) {
  // The last character of the id becomes the day, so L1 is older than L2; an id must end in a
  // digit from 1 to 9.
  const at = `2024-01-0${id.at(-1)}T00:00:00.000Z`
  insertRow(db, 'locations', { id, name: id, created_at: at, updated_at: at, ...more })
}

test('ids rise strictly even when the clock steps back', () => {
  const realNow = Date.now
  const start = realNow()
  const ids: string[] = []
  try {
    for (let i = 0; i < 10_000; i++) {
      // Three ids share each millisecond. At i = 5001 the clock falls from start + 1666 to start +
      // 667, so neither the clock alone nor a fresh start per millisecond would keep the order.
      Date.now = () => start + Math.floor(i / 3) - (i > 5000 ? 1000 : 0)
      ids.push(newId())
    }
  } finally {
    Date.now = realNow
  }
  // The set drops repeats and the sort orders the text, so this holds only if the ids are unique
  // and already rising.
  expect(ids).toEqual([...new Set(ids)].sort())
  expect(
    ids.every(id => /^[0-9a-f]{8}-[0-9a-f]{4}-7[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/.test(id)),
  ).toBe(true)
})

test('one act gives one id on every device', () => {
  // The literal pins the derivation: with another one, two devices would no longer meet in the
  // same id.
  expect(stableIdFromKey('cash-day|loc-1|2024-03-05')).toBe('60e7620d-faf0-8690-a54c-8f4409c43674')
})

test('an act upon a record gives its rows the same ids on every device, any other act new ones', () => {
  const idsOf = (key?: string) => {
    const ids = actIds(key)
    return [ids('payments'), ids('payments'), ids('sales')]
  }
  const onOnePhone = idsOf('link|r1')
  expect(idsOf('link|r1')).toEqual(onOnePhone)
  expect(onOnePhone[1]).toBe(stableIdFromKey('link|r1|payments|2'))
  // Five runs of three ids must give 15 different ones, so the bare key 'token' may not repeat
  // itself as 'link|r1' does.
  const all = [onOnePhone, idsOf('link|r2'), idsOf('token'), idsOf('token'), idsOf()].flat()
  expect(new Set(all).size).toBe(all.length)
})

test('document numbers carry branch, device and local day, and come back when the writer fails', () => {
  const db = memoryDatabase()
  // Half past five in the afternoon UTC is 00:30 on 5 March at UTC+7, hence 20240305 in the
  // numbers.
  const night = new Date('2024-03-04T17:30:00.000Z')
  expect(nextDocumentNumber(db, 'INV', night)).toBe('INV-20240305-0001')
  addLocation(db, 'L1', { code: ' pst ' })
  expect(nextDocumentNumber(db, 'INV', night)).toBe('PST-20240305-0001')
  expect(nextDocumentNumber(db, 'WO', night)).toBe('PST-20240305-0001')
  // LDR counts on from WO, not from INV, whose next number below is still 0002.
  expect(nextDocumentNumber(db, 'LDR', night)).toBe('PST-20240305-0002')
  const failing = () =>
    inTransaction(db, () => {
      // This takes 0002, and the rollback gives it back for the next call.
      nextDocumentNumber(db, 'INV', night)
      throw new Error('tidak jadi')
    })
  expect(failing).toThrow('tidak jadi')
  expect(nextDocumentNumber(db, 'INV', night)).toBe('PST-20240305-0002')
  saveSyncSettings(db, { enabled: true, deviceCode: 'A1' })
  expect(nextDocumentNumber(db, 'INV', night)).toBe('PST-A1-20240305-0001')
})

test('the phone works for the location chosen for it', () => {
  const db = memoryDatabase()
  expect(() => requireStoreLocationId(db)).toThrow('Lokasi toko belum diatur')
  addLocation(db, 'L1', { is_default: true })
  addLocation(db, 'L2')
  putSetting(db, 'device.location', { locationId: 'L2' }, 'now')
  expect(requireStoreLocationId(db)).toBe('L2')
  // Once synchronisation is on, the empty location counts as none and the L2 stored above no
  // longer helps; L1 steps in.
  saveSyncSettings(db, { enabled: true, locationId: '' })
  expect(resolveDeviceLocationId(db)).toBeUndefined()
  expect(requireStoreLocationId(db)).toBe('L1')
  setManagedOutlet(db, 'L2')
  expect(requireStoreLocationId(db)).toBe('L2')
  updateRows(db, 'locations', { archived_at: 'now' }, 'id = ?', ['L2'])
  expect(requireStoreLocationId(db)).toBe('L1')
  clearDeviceLocationCache(db)
})

test('only a phone that shares its books with several branches must choose one', () => {
  const db = memoryDatabase()
  addLocation(db, 'L1')
  addLocation(db, 'L2')
  expect(needsBranchChoice(db)).toBe(false)
  saveSyncSettings(db, { enabled: true })
  expect(needsBranchChoice(db)).toBe(true)
  // The arisan group's location is no branch to choose, which leaves L1 alone.
  putSetting(db, 'vivov', { arisanGroup: { id: 'L2' } }, 'now')
  expect(needsBranchChoice(db)).toBe(false)
  // L3 makes two branches again, so the last answer rests on branchChosen.
  addLocation(db, 'L3')
  saveSyncSettings(db, { branchChosen: true })
  expect(needsBranchChoice(db)).toBe(false)
})

test('the log hides contact data of people, and an action with a fixed id stands there once', () => {
  const db = memoryDatabase()
  const person = { name: 'Budi', phone: ' 081234567890 ', email: 'budi@example.org' }
  for (const entity of ['customers', 'roles'] as const) {
    for (let i = 0; i < 2; i++) insertAuditLog(db, 'u1', 'UPDATE', entity, { id: entity, after: person })
  }
  insertAuditLog(db, undefined, 'UPDATE', 'users', { id: 'short', after: { phone: '12345', email: '' } })
  const logged = queryAll<{ after_json: string }>(db, 'SELECT after_json FROM audit_logs ORDER BY id')
  // The four calls in the loop leave two rows. A long number keeps its first four and last three
  // digits, a short one nothing, and an empty text stays empty; the role's data is untouched.
  expect(logged.map(row => JSON.parse(row.after_json))).toEqual([
    { name: 'Budi', phone: '0812•••••890', email: '•••' },
    person,
    { phone: '•••••', email: '' },
  ])
})

test('old notes on merged customers go from this device only', () => {
  const db = memoryDatabase()
  const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString()
  setSyncFlag(db, 'enabled', '1')
  // One note on either side of the age limit: the first purge takes the one of 91 days, the second
  // finds nothing.
  for (const days of [89, 91]) {
    const fix = {
      id: `${days}`,
      customer_id: 'c',
      old_merged_into: 'a',
      new_merged_into: 'b',
      at: daysAgo(days),
    }
    insertRow(db, 'customer_chain_fixes', fix)
  }
  // Emptied here, so that an entry found later could only come from the purge.
  execute(db, 'DELETE FROM sync_outbox')
  expect([purgeStaleMaintenanceRows(db), purgeStaleMaintenanceRows(db)]).toEqual([1, 0])
  expect(queryAll(db, 'SELECT id FROM customer_chain_fixes')).toEqual([{ id: '89' }])
  expect(queryOne(db, 'SELECT 1 FROM sync_outbox')).toBeUndefined()
  expect(getSyncFlag(db, 'applying')).toBeUndefined()
  expect(getMeta(db, 'missing')).toBeUndefined()
})
