/*
 * Tests the profile editor and the listing tile through the same named operations that the app
 * calls, against an outlet with a database. Most tests change columns or settings first, then open
 * the form or submit it, and compare the answer or the stored row. The expected sentences are the
 * Indonesian ones that the user reads, so a change of wording must be made here too.
 */
import { expect, test } from 'vitest'
import { updateRows } from '../core/database'
import { putSetting } from '../core/settings'
import { saveSyncSettings } from '../core/sync-settings'
import { entryOfGpsFix } from '../shared/listing/map-point'
import { moveClock } from '../testing/group'
import type { ProfileForm } from './editor-form'
import { anOutlet, stamps } from './testing'

/**
 * An outlet with shortcuts for opening the editor, submitting the form and changing the business's
 * row.
 */
async function anEditor() {
  const outlet = await anOutlet()
  const open = () => outlet.ask('listing', 'editor', outlet.id)
  return {
    ...outlet,
    open,
    // The form is opened afresh before each submit, so the changes lie over what is stored at that
    // moment. `submit({})` therefore saves the form just as it was opened.
    submit: async (changes: Partial<ProfileForm>) =>
      outlet.ask('listing', 'save', outlet.id, { ...(await open()).form, ...changes }),
    business: (columns: object) => updateRows(outlet.db, 'business_profile', columns, '1', []),
  }
}

// VIVOV has no default type, so its group stays null. The laundry mode is stored once as 'both'
// and still brings both trips. For RENTAL the vehicle type comes first and sets the group, though
// BABY and PARTY lead the stored segments; the types of the other group land in `extraTypes`.
test.each<[string, string, object, Partial<ProfileForm>]>([
  ['VIVOV', 'none', {}, { group: null, types: [], serviceModes: ['IN_STORE'], countryCode: 'ID' }],
  ['LAUNDRY', 'laundry.trips', { mode: 'both' }, { serviceModes: ['IN_STORE', 'PICKUP', 'DELIVERY'] }],
  ['LAUNDRY', 'laundry.trips', { mode: 'NONE' }, { group: 'kinclong', serviceModes: ['IN_STORE'] }],
  ['JASTIP', 'none', {}, { serviceModes: ['ONLINE', 'DELIVERY'], hideExact: true }],
  ['PET', 'pet', { serviceTypes: ['TRANSPORT'] }, { types: ['hewan.pet-grooming'] }],
  ['SALON', 'care', { serviceTypes: ['MEN', 'HAIR'] }, { types: ['cakep.barbershop', 'cakep.salon'] }],
  ['LODGING', 'lodging', { modes: ['BED', 'ROOM'] }, { types: ['inap.homestay-hotel', 'inap.hostel'] }],
  [
    'RENTAL',
    'rental',
    { segments: ['BABY', 'PARTY', 'CAMERA', 'CAR', 'MOTOR'] },
    { types: ['kendaraan.sewa-kendaraan'], extraTypes: ['acara.sewa-kamera', 'acara.sewa-alat-pesta'] },
  ],
])('%s with the setting %s %j begins with what its trade suggests', async (type, key, setting, expected) => {
  // The setting is written before the editor opens, because suggestions are worked out anew at
  // each opening while the outlet has no profile of its own.
  const { db, open, business } = await anEditor()
  business({ business_type: type })
  putSetting(db, key, setting, stamps.updated_at)
  expect((await open()).form).toMatchObject(expected)
})

// The second outlet is added halfway, so the same unchanged row is read under both rules.
test('one outlet borrows the business’s name and address; one of several doesn’t', async () => {
  const { ask, open, business, change, addOutlet } = await anEditor()
  business({ address: 'Jl. Melati' })
  change({ name: 'Pusat', address: null })
  expect(await open()).toMatchObject({ defaultName: 'RT 05 Griya Melati', form: { address: 'Jl. Melati' } })
  expect((await ask('access', 'signInPage')).outletName).toBeUndefined()
  addOutlet()
  expect(await open()).toMatchObject({ defaultName: 'RT 05 Griya Melati · Pusat', form: { address: '' } })
  expect((await ask('access', 'signInPage')).outletName).toBe('Pusat')
})

test('a point keeps its source and accuracy until somebody changes a digit', async () => {
  const { row, submit } = await anEditor()
  const stored = () => [row().latitude_e6, row().location_source, row().location_accuracy_m]
  // An entry whose text and last fix agree, as after a tap on the GPS button.
  const point = entryOfGpsFix({ latE6: -6_914_744, lngE6: 107_609_810, accuracyM: 12.5 })

  await submit({ point })
  // The accuracy of 12.5 m is stored as 13, rounded half up.
  expect(stored()).toEqual([-6_914_744, 'GPS', 13])
  // Nothing changed, so the GPS source and the 13 m must have survived a form that was opened
  // without a fix.
  expect(await submit({})).toBe(false)
  // The fix is still in the entry, but one digit of the text differs from it, so the point counts
  // as typed and loses its accuracy.
  await submit({ point: { ...point, text: '-6.914745, 107.609810' } })
  expect(stored()).toEqual([-6_914_745, 'MANUAL', null])
  // A blank text takes the point away, and the source goes with it.
  await submit({ point: { ...point, text: ' ' } })
  expect(stored()).toEqual([null, null, null])
})

// The suggestion needs the group for other trades, the formats a type with classes, and the note a
// closing date. None of these holds here.
test('what a hidden control holds is not saved, and the order of taps is no change', async () => {
  const { row, open, submit } = await anEditor()
  const hidden = { categorySuggestion: 'Kopi', classFormats: ['GROUP'], tempClosedNote: 'Libur' }
  await submit({
    ...hidden,
    group: 'makan',
    amenities: ['WIFI', 'AC'],
    serviceRadiusKm: '2,5',
    postalCode: ' ',
  })
  expect(row()).toMatchObject({
    public_category_suggestion: null,
    class_formats_json: null,
    temp_closed_note: null,
    service_radius_m: 2500,
  })
  // 2500 m comes back with the decimal comma, as it was typed.
  expect((await open()).form.serviceRadiusKm).toBe('2,5')
  // The amenities are put in the order of the options before they are compared.
  expect(await submit({ amenities: ['AC', 'WIFI'] })).toBe(false)
})

// In the last row three inputs are wrong but two fields are named: `tiktok` and `website` share
// the field `social`, while the message counts all three.
test.each<[Partial<ProfileForm>, string, string[]]>([
  [{ point: { text: '0, 0', lastGpsFix: null } }, 'Titik lokasi: Format tidak dikenal', ['location']],
  [{ serviceRadiusKm: 'abc' }, 'Jarak layanan dalam km, mis. 5', ['serviceRadiusM']],
  [{ postalCode: '1' }, 'Kode pos harus 5 angka', ['postalCode']],
  [
    { whatsapp: '1', tiktok: '?', website: '?' },
    'Periksa 3 isian yang ditandai merah',
    ['whatsapp', 'social'],
  ],
])('%j is refused with its fields', async (changes, message, fields) => {
  const { submit } = await anEditor()
  // Should the submit succeed, this holds a boolean without a message, and the next line fails.
  const error = await submit(changes).catch(error => error)
  expect(error.message).toContain(message)
  expect(Object.keys(error.data)).toEqual(fields)
})

const open = { open: '08:00', close: '17:00' }

// An hour without its leading zero on Sunday spoils the whole week's record, so Friday has no line
// either. A day left out beside other days means closed, but an empty record says nothing.
test.each([
  [{ fri: open }, 'Jam buka 08:00–17:00'],
  [{ thu: open, fri: null }, 'Hari ini libur'],
  [{ fri: { ...open, closed: true } }, 'Hari ini libur'],
  [{ fri: open, sun: { open: '8:00', close: '17:00' } }, null],
  [{}, null],
])('on a Friday the hours %j read %s', async (hours, line) => {
  const editor = await anEditor()
  editor.business({ opening_hours_json: JSON.stringify(hours) })
  expect((await editor.open()).todaysHours).toBe(line)
})

test('the tile tells what is missing, then that the outlet is on the map, or closed for now', async () => {
  const { ask, as, db, env, save } = await anEditor()
  saveSyncSettings(db, { enabled: true }) // by which the server has it at once
  const status = async () => (await ask('listing', 'tile'))?.status
  expect(await status()).toBe('Belum tampil · belum ada kategori, wilayah & titik lokasi')
  // With Malaysia as the country the null area isn't missed, so the line names no gap.
  save({ listed: false, countryCode: 'MY', area: null })
  expect(await status()).toBe('Belum tampil di peta')
  save({ tempClosedUntil: '2025-01-10' })
  expect(await status()).toBe('Tampil di peta · tutup sementara')
  // One day past the closing date the outlet reads as open again, without another save.
  moveClock('2025-01-11')
  expect(await status()).toBe('Tampil di peta Lumeka')
  // A cashier may not edit the profile, so there is no tile at all.
  env.session = as('CASHIER').user
  expect(await status()).toBeUndefined()
})
