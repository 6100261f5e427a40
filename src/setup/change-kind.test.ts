/*
 * Checks that a change of kind adds what the new kind needs and keeps what the old one left, for
 * the group itself and for its separate arisan. It also pins the words of a place of worship and
 * the ids of classes and funds, on which repeated seeding relies.
 */
import { expect, test } from 'vitest'
import { loadSessionUser } from '../access/session-user'
import { insertRow, queryAll, queryOne } from '../core/database'
import { requireStoreLocationId, setManagedOutlet } from '../core/device-location'
import { worshipSettings } from '../dues/ledger/cash-book-titles'
import { fallbackFundId, fundIdFor } from '../dues/ledger/funds'
import { memberClassIdFor } from '../dues/members/fees/classes'
import { currentGroupKind, currentMemberKind } from '../group/group-kind'
import { saveDuesSettings, setWorshipKind } from '../group/settings'
import { aGroup } from '../testing/group'
import { changeGroupKind } from './change-kind'

test('a group can change its mind and back without losing anything', async () => {
  const { db, context, as } = await aGroup()
  const written = () => [
    queryAll(db, 'SELECT id FROM vivov_member_classes').length,
    queryAll(db, 'SELECT id FROM vivov_funds').length,
  ]
  expect(written()).toEqual([4, 3])
  // The first change adds three classes and one fund, from 4 and 3 to 7 and 4. Going back and
  // forth after that finds them there and adds nothing.
  for (const kind of ['KOMUNITAS', 'LINGKUNGAN', 'KOMUNITAS']) {
    changeGroupKind(context, kind)
    expect(written()).toEqual([7, 4])
  }
  expect([currentGroupKind(db), currentMemberKind(db)]).toEqual(['KOMUNITAS', 'ORANG'])
  expect(loadSessionUser(db, as('PETUGAS').user.id).permissions.has('sales.checkout')).toBe(true)
  expect(() => changeGroupKind(context, 'KANTOR')).toThrow('Jenis kelompok tidak dikenal')
  expect(() => changeGroupKind(as('CASHIER'), 'ARISAN')).toThrow('Anda tidak memiliki akses')
  // Both refusals above leave the kind as it was.
  expect(currentGroupKind(db)).toBe('KOMUNITAS')
})

test('money without a purpose stays in its fund when a group tries another kind', async () => {
  const { db, context } = await aGroup()
  const general = fallbackFundId(db)
  for (const kind of ['IBADAH', 'LINGKUNGAN']) {
    changeGroupKind(context, kind)
    expect(fallbackFundId(db)).toBe(general)
  }
})

test('the arisan of a group stays an arisan', async () => {
  const { db, context } = await aGroup()
  const main = requireStoreLocationId(db)
  insertRow(db, 'locations', { id: 'arisan', name: 'Arisan', created_at: '', updated_at: '' })
  saveDuesSettings(db, { arisanGroup: { id: 'arisan' } })
  // From here on the context works for the arisan's location, where any kind but ARISAN is
  // refused.
  setManagedOutlet(db, 'arisan')
  expect(() => changeGroupKind(context, 'IBADAH')).toThrow('Kelompok ini kelompok Arisan')
  changeGroupKind(context, 'ARISAN')
  expect(queryOne(db, "SELECT name FROM vivov_funds WHERE location_id = 'arisan'")).toEqual({
    name: 'Dana arisan',
  })
  // Back at the main location the kind is still LINGKUNGAN: choosing ARISAN seeded the arisan's
  // fund but didn't overwrite the kind of the group.
  setManagedOutlet(db, main)
  expect(currentGroupKind(db)).toBe('LINGKUNGAN')
})

test('a place of worship calls its gifts by its own word', async () => {
  const { db, context } = await aGroup({ kind: 'IBADAH' })
  expect(worshipSettings(db).gift).toBe('Infaq')
  setWorshipKind(context, 'GEREJA')
  expect(() => setWorshipKind(context, 'KANTOR')).toThrow('Jenis rumah ibadah tidak dikenal')
  expect(worshipSettings(db).gift).toBe('Persembahan')
})

// The ids depend on the location and the code alone. They are written out here so that a change in
// how they are derived shows up: phones that derive them differently would give one fund two ids.
test('every phone of the group gives its classes and funds the same ids', () => {
  const location = '11111111-1111-7111-8111-111111111111'
  expect(fundIdFor(location, 'UMUM')).toBe('74dd47ec-a4b8-8169-95c9-803f0ca806db')
  expect(memberClassIdFor(location, 'DIHUNI')).toBe('513eceba-44a5-805b-9632-939478da60d5')
})
