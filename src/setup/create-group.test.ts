/*
 * Checks the creation of a group from the first screen on: a good form ends signed in on the home,
 * a bad one gets its faults by field, and a failure during the writing leaves the phone as it was.
 */
import { expect, test } from 'vitest'
import { queryAll, queryOne } from '../core/database'
import type { Row } from '../core/schema/rows'
import { requireBusinessProfile } from '../group/business-profile'
import { loadDuesSettings } from '../group/settings'
import { aPhone } from '../testing/group'
import type { NewGroupForm } from './create-group'

/**
 * The optional fields are blank on purpose: an address of one space is stored as null, and an
 * empty owner's phone is no fault.
 */
const form: NewGroupForm = {
  name: 'Arisan Melati',
  address: ' ',
  phone: '',
  kind: 'ARISAN',
  ownerName: 'Sari',
  username: 'Sari',
  pin: '0123',
  pinAgain: '0123',
  ownerPhone: '',
}

test('whoever fills in the form stands signed in on the home of a working group', async () => {
  const phone = await aPhone()
  const screen = async () => (await phone.ask('shell', 'firstScreen')).screen
  expect(await screen()).toBe('welcome')
  await phone.ask('setup', 'create', form)
  expect(await screen()).toBe('home')
  expect(await phone.ask('group', 'profile')).toMatchObject({ name: 'Arisan Melati', address: null })
  expect(loadDuesSettings(phone.db).groupKind).toBe('ARISAN')
  expect(queryAll(phone.db, 'SELECT name FROM vivov_funds')).toEqual([{ name: 'Dana arisan' }])
  // The consent is logged under the new owner, although nobody was signed in when the form was
  // sent.
  const consent = queryOne<Row<'audit_logs'>>(
    phone.db,
    "SELECT * FROM audit_logs WHERE action = 'ACCEPT_TERMS'",
  )!
  expect(consent).toMatchObject({
    user_id: phone.env.session!.id,
    entity_id: requireBusinessProfile(phone.db).id,
  })
  expect(JSON.parse(consent.after_json!).acceptedAt).toBe(consent.at)
})

test('a form with faults tells them all at once, and a group that fails half-way leaves nothing', async () => {
  const phone = await aPhone()
  const wrong = {
    ...form,
    name: ' ',
    ownerName: '',
    username: 'S',
    pin: '12',
    pinAgain: '21',
    ownerPhone: '7',
  }
  // Six fields are wrong and all six come back in `data`; an error that stopped at the first would
  // name only the group's name.
  await expect(phone.ask('setup', 'create', wrong)).rejects.toMatchObject({
    data: {
      name: 'Wajib diisi',
      ownerName: 'Wajib diisi',
      username: 'Username 3–32 karakter (huruf kecil, angka, . _ -)',
      pin: 'PIN harus 4–8 digit angka',
      pinAgain: 'PIN tidak sama',
      ownerPhone: 'No. HP tidak valid (contoh: 0812-3456-7890)',
    },
  })
  // The form check doesn't look at the kind, so this one fails only in `changeGroupKind`, after
  // the business and its owner have been written. The welcome screen below shows that those were
  // rolled back.
  await expect(phone.ask('setup', 'create', { ...form, kind: 'X' as 'ARISAN' })).rejects.toThrow(
    'Jenis kelompok tidak dikenal',
  )
  expect((await phone.ask('shell', 'firstScreen')).screen).toBe('welcome')
})
