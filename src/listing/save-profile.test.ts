/*
 * Exercises saving, reading and confirming an outlet's public profile against the database row and
 * the audit log. `anOutlet` supplies the outlet and the helpers that save, change and read it, and
 * the cases compare what was typed with what the row then holds. Many cases build up state step by
 * step, so the order of the calls within a test matters.
 */
import { expect, test } from 'vitest'
import { updateRows } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { publicProfileFromLocationRow } from './profile'
import { publicProfileEditDenial } from './rights'
import { savePublicProfile } from './save-profile'
import { anOutlet, cafe, profileAudits, ref } from './testing'

test('a profile is stored tidily and once; the log never holds the exact point', async () => {
  const { db, row, save } = await anOutlet()
  const typed = {
    name: ' Kopi Sari ',
    whatsapp: '0812 3456-7890',
    social: { instagram: '@kopisari', tiktok: ' ', website: 'https://sari.example' },
    subarea: { id: '', code: ' ', name: 'Entah' },
    timezone: 'Asia/Tokyo',
  }
  const { version } = row()

  // The second save must compare equal after tidying, although the typed text differs from the
  // stored text. That is why the version below rises by one and a single audit entry exists.
  expect([save(typed), save(typed)]).toEqual([true, false])
  // The subarea has a name but a blank id and code, so it is dropped. The typed Tokyo time zone
  // gives way to that of the province.
  expect(publicProfileFromLocationRow(row())).toEqual({
    ...cafe,
    name: 'Kopi Sari',
    whatsapp: '+6281234567890',
    social: { instagram: 'kopisari', website: 'https://sari.example' },
    timezone: 'Asia/Jakarta',
  })
  expect(row()).toMatchObject({ version: version + 1, subarea_name: null, public_consent_version: 2 })
  // The audited point is in whole thousands of a millionth of a degree, so the log can't be used
  // to find the door.
  expect(profileAudits(db)).toMatchObject([
    {
      note: 'Tampil di peta dinyalakan',
      before: { listed: false, latitudeE6: null },
      after: { listed: true, latitudeE6: -6_915_000, longitudeE6: 107_610_000 },
    },
  ])
})

test.each([
  ['61', 'Asia/Jakarta'],
  ['64', 'Asia/Makassar'],
  ['91', 'Asia/Jayapura'],
])('province %s keeps the time of %s', async (code, timezone) => {
  const { row, save } = await anOutlet()
  // Saved unlisted, with neither city nor area, so the province code alone has to decide the time
  // zone.
  save({ listed: false, region: ref(code, 'Provinsi'), city: null, area: null })
  expect(row().timezone).toBe(timezone)
})

test('a manager edits a listing and switches it off, but only the owner switches it on', async () => {
  const { db, as, context, row, save } = await anOutlet()
  const manager = as('MANAGER')
  expect(() => save({}, manager)).toThrow('Hanya Pemilik yang bisa menyalakan "Tampilkan di peta Lumeka"')

  save()
  // The manager's edit must leave both the time and the owner's id as they were: the stamp tells
  // who switched the listing on, not who saved last.
  const stamp = { public_listed_at: row().public_listed_at, public_listed_by: context.user.id }
  save({ description: 'Kopi' }, manager)
  expect(row()).toMatchObject(stamp)

  save({ listed: false }, manager)
  // Switching off clears the stamp but keeps the consent version.
  expect(row()).toMatchObject({ public_listed_at: null, public_listed_by: null, public_consent_version: 2 })
  expect(() => save({}, manager)).toThrow('Hanya Pemilik')
  // The two refused saves leave no entry. The null belongs to the edit of the description, which
  // didn't move the switch.
  expect(profileAudits(db).map(({ note }) => note)).toEqual([
    'Tampil di peta dinyalakan',
    null,
    'Tampil di peta dimatikan',
  ])
})

test('who may edit depends on role, scope and the number of outlets', async () => {
  const { db, as, id, save, addOutlet } = await anOutlet()
  const denial = (context: ServiceContext) => publicProfileEditDenial(context, id)
  const [cashier, manager] = [as('CASHIER'), as('MANAGER')]
  // A cashier with one extra permission: `settings.manage` suffices while there is a single outlet
  // and stops sufficing once `addOutlet` has run.
  const trusted = { ...cashier, user: { ...cashier.user, permissions: new Set(['settings.manage']) } }
  const notYours = 'Hanya Pemilik, Admin, atau Manajer outlet ini yang dapat mengubah profil peta'

  expect(() => save({ listed: false }, cashier)).toThrow(notYours)
  expect(denial(trusted)).toBeUndefined()
  addOutlet()
  expect([trusted, manager, as('ADMIN')].map(denial)).toEqual([notYours, undefined, undefined])
  // The scope is checked before the role, so even a manager is refused for an outlet outside the
  // list.
  updateRows(db, 'users', { location_ids_json: '["second"]' }, 'id = ?', [manager.user.id])
  expect(denial(manager)).toBe('Outlet ini di luar akses Anda')
})

test('the address is written only when given, and measured in UTF-16 units', async () => {
  const { db, context, id, row, save } = await anOutlet()
  // Each emoji takes two UTF-16 units: 151 of them measure 302 and exceed 300, though a reader
  // would count 151.
  expect(() => savePublicProfile(context, id, cafe, '😀'.repeat(151))).toThrow('Alamat maksimal 300 huruf')
  savePublicProfile(context, id, cafe, ' Jl. Melati 5 ')
  // Saves without an address: the stored one must survive, and the audit entry must not mention
  // any.
  save({ name: 'Kopi' })
  expect(row().address).toBe('Jl. Melati 5')
  expect(profileAudits(db).map(({ after }) => after.address)).toEqual(['Jl. Melati 5', undefined])
})

test('a row from elsewhere is read as far as it can be', async () => {
  const { row, change } = await anOutlet()
  // Each column is damaged in its own way: a number among the types, text that isn't JSON, empty
  // social names, a fractional radius, and a city with nothing but a code. Reading must keep the
  // usable part instead of throwing.
  change({
    public_types_json: '["makan.kafe", 5]',
    amenities_json: 'AC',
    social_json: '{"instagram": "", "tiktok": null}',
    service_radius_m: 1500.9,
    city_code: '32.73',
  })
  expect(publicProfileFromLocationRow(row())).toMatchObject({
    types: ['makan.kafe'],
    amenities: [],
    social: null,
    serviceRadiusM: 1500,
    region: null,
    city: { id: null, code: '32.73', name: '' },
  })
})

test('a listing under the older consent asks for a review until somebody confirms it', async () => {
  const { ask, id, save, change } = await anOutlet()
  const asks = async () => (await ask('listing', 'editor', id)).consentReviewNeeded
  expect(await ask('listing', 'confirmReview', id)).toBe(false)
  save()
  // A null version on a listed outlet counts as version 1, which is below the current one.
  change({ public_consent_version: null })
  expect([await asks(), await ask('listing', 'confirmReview', id), await asks()]).toEqual([true, true, false])
})
