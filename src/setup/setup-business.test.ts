/*
 * Tests how empty books are set up: what a complete setup writes, that a refused one writes
 * nothing, and how presets fill in what is missing. The tests build their input by spreading
 * changes over the shared owner sample, so an edit there reaches each of them. Every test opens
 * its own memory database and sees no rows of another.
 */
import { expect, test } from 'vitest'
import { verifyPin } from '../access/pins'
import { insertRow, queryOne } from '../core/database'
import type { Row } from '../core/schema/rows'
import { getSetting, putSetting } from '../core/settings'
import { requireBusinessProfile } from '../group/business-profile'
import { isModuleEnabled } from '../group/modules'
import { memoryDatabase } from '../testing/database'
import { applyBusinessPreset, planBusinessPreset, planPresetForStore } from './presets'
import { type OwnerInput, setupBusiness } from './setup-business'

/**
 * The outer spaces and the capitals in these samples are part of the test: ' RT 05 ' must be
 * stored as 'RT 05', and ' Sari.RT05 ' as 'sari.rt05'.
 */
const business = { name: ' RT 05 ', businessType: 'VIVOV' }
const owner = { name: 'Sari', username: ' Sari.RT05 ', pin: '12345', phone: ' 0812-3456-7890 ' }

test('empty books become a group whose owner can do everything', () => {
  const db = memoryDatabase()
  const ownerId = setupBusiness(db, business, owner)
  expect(requireBusinessProfile(db)).toMatchObject({
    name: 'RT 05',
    tax_rate_bps: 0,
    receipt_footer: 'Terima kasih. Simpan kuitansi ini sebagai bukti bayar vivov.',
  })
  const user = queryOne<Row<'users'>>(db, 'SELECT * FROM users')!
  expect(user).toMatchObject({ id: ownerId, username: 'sari.rt05', phone: '0812-3456-7890' })
  expect(verifyPin('12345', user.pin_hash)).toBe(true)
  expect(queryOne(db, 'SELECT system_role FROM roles WHERE id = ?', [user.role_id])).toEqual({
    system_role: 'OWNER',
  })
  const count = (table: string) => queryOne<{ n: number }>(db, `SELECT COUNT(*) AS n FROM ${table}`)!.n
  // The counts cover the product's defaults plus whatever the preset adds, so a change to either
  // shows up here.
  expect(['roles', 'units', 'categories', 'cash_accounts', 'locations'].map(count)).toEqual([8, 8, 3, 2, 1])
  const modules = ['inventory', 'purchasing', 'finance', 'loyalty']
  // This type has a preset, so its modules apply and the default ones are not switched on.
  expect(modules.map(key => isModuleEnabled({ db }, key))).toEqual([false, false, true, true])

  // The counter of changes must stand still, because the second setup is refused before its first
  // write.
  const changes = db.connection.totalChanges()
  expect(() => setupBusiness(db, business, owner)).toThrow('Aplikasi sudah dikonfigurasi')
  expect(db.connection.totalChanges()).toBe(changes)
})

// Each case spoils one field of a valid owner, so the message tells which check refused it. The
// space inside 'sa ri' can't be trimmed away, ' 1234' shows that a PIN isn't trimmed at all, and
// the phone is padded to 31 characters.
test.each<[string, Partial<OwnerInput>]>([
  ['Nama pemilik wajib diisi', { name: ' ' }],
  ['Username 3–32 karakter (huruf kecil, angka, . _ -)', { username: 'sa ri' }],
  ['PIN harus 4–8 digit angka', { pin: ' 1234' }],
  ['No. HP terlalu panjang', { phone: '0812-3456-7890'.padEnd(31, '-') }],
])('%s: nothing is written', (message, wrong) => {
  const db = memoryDatabase()
  const changes = db.connection.totalChanges()
  expect(() => setupBusiness(db, business, { ...owner, ...wrong })).toThrow(message)
  expect(db.connection.totalChanges()).toBe(changes)
})

test('a type of business that nobody knows gets what all have', () => {
  const db = memoryDatabase()
  // With a pinHash given no hash is computed, so any text will do; the PIN must still pass its
  // format check.
  setupBusiness(db, { name: 'Toko', businessType: 'KOPERASI' }, { ...owner, pinHash: 'x' })
  expect(isModuleEnabled({ db }, 'inventory')).toBe(true)
})

test('a preset adds what is missing, and leaves settings that exist', () => {
  const db = memoryDatabase()
  setupBusiness(db, { name: 'Laundry', businessType: 'FNB' }, { ...owner, pinHash: 'x' })
  // The code is stored with a space in front, and the plan below still asks for m2 alone.
  insertRow(db, 'units', { id: 'u', name: 'Potong', code: ' PTG', created_at: '', updated_at: '' })
  putSetting(db, 'laundry.trips', { mode: 'BOTH' }, 'now')
  const plan = planPresetForStore(db, 'LAUNDRY')
  expect(plan.addUnits.map(({ code }) => code)).toEqual(['m2'])
  applyBusinessPreset(db, plan)
  // The trips setting was there before the preset and keeps its value. The payment setting was
  // not, and gets the preset's.
  expect(getSetting(db, 'laundry.trips')).toEqual({ mode: 'BOTH' })
  expect(getSetting(db, 'laundry.payment')).toEqual({ mode: 'UPFRONT', revenueAt: 'PICKUP' })
  // Planning again after applying finds no units or categories to add, so a repeated preset makes
  // no duplicates of them.
  expect(planPresetForStore(db, 'LAUNDRY')).toMatchObject({ addUnits: [], addCategories: [] })
  expect(planBusinessPreset('UTANG', { unitCodes: [], categoryNames: [] }).profile).toEqual({})
})
