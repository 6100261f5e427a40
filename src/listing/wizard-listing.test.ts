/*
 * Creates stores through the setup door of a test phone, then checks the message for the owner and
 * the row in locations. aNewLaundry takes the map step as the phone first answers it, and each
 * case lays its changes over that step.
 */
import { expect, onTestFinished, test } from 'vitest'
import { queryAll } from '../core/database'
import { AppIdentity, editionProfileVivov } from '../shared/identity'
import { entryOfGpsFix } from '../shared/listing/map-point'
import { aPhone } from '../testing/group'
import { cafe } from './testing'
import type { MapStep } from './wizard-listing'

const store = { name: 'Cuci Bersih', address: '', phone: '', kind: 'KOMUNITAS' } as const
const owner = { ownerName: 'Sari', username: 'sari', pin: '1234', pinAgain: '1234', ownerPhone: '' }

async function aNewLaundry() {
  // Set before the step is asked for: firstMapStep answers null for VIVOV, and the code below
  // counts on a step.
  AppIdentity.use({ ...editionProfileVivov, businessType: 'LAUNDRY' })
  onTestFinished(() => AppIdentity.use(editionProfileVivov))
  const { ask, db } = await aPhone()
  const step = (await ask('listing', 'mapStep'))!
  return {
    create: (changes: Partial<MapStep>) =>
      ask('setup', 'create', { ...store, ...owner, map: { ...step, ...changes } }),
    outlets: () => queryAll(db, 'SELECT * FROM locations'),
  }
}

test('a dues group is not asked about the map', async () => {
  expect(await (await aPhone()).ask('listing', 'mapStep')).toBeNull()
})

const complete = {
  place: { ...cafe, label: 'Cibiru' },
  point: entryOfGpsFix({ latE6: -6_914_744, lngE6: 107_609_810, accuracyM: 12.5 }),
}

// The second case has no place or point either, so the listed save is refused and the profile is
// saved again with listed false. Region fields share the word "wilayah", which the message names
// once. In the third, showOnMap false outweighs a complete place and point.
test.each<[string, Partial<MapStep>, string | undefined, object]>([
  [
    'is listed',
    complete,
    'Toko dibuat. Usaha Anda tampil di peta Lumeka.',
    { public_listed: 1, public_types_json: '["kinclong.laundry-kiloan"]', location_accuracy_m: 13 },
  ],
  [
    'keeps what it said, unlisted',
    { types: [] },
    'Toko dibuat. Belum tampil di peta: belum ada jenis usaha, wilayah & titik lokasi. Lengkapi dari kartu "Lengkapi profil peta".',
    { public_listed: 0, public_group: 'kinclong' },
  ],
  ['leaves it for later', { ...complete, group: null, showOnMap: false }, undefined, { country_code: null }],
])('a new laundry %s', async (_, step, message, outlet) => {
  const { create, outlets } = await aNewLaundry()
  expect(await create(step)).toBe(message)
  expect(outlets()).toMatchObject([outlet])
})

test('without a category, or with a point that can’t be read, no store is created', async () => {
  const { create, outlets } = await aNewLaundry()
  await expect(create({ group: null })).rejects.toThrow('Pilih kategori usaha untuk peta')
  await expect(create({ point: { text: 'di pojok', lastGpsFix: null } })).rejects.toThrow(
    'Titik lokasi: Format',
  )
  // buildWizardListing throws before the store is created, so neither refusal leaves a row behind.
  expect(outlets()).toEqual([])
})
