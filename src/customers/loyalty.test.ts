import { afterEach, expect, test } from 'vitest'
import { execute, insertRow, queryAll } from '../core/database'
import type { NewRow, Row } from '../core/schema/rows'
import type { ServiceContext } from '../core/service-context'
import { getSetting, putSetting } from '../core/settings'
import { setAppClock } from '../core/time'
import { memoryDatabase } from '../testing/database'
import { runDailyLoyaltyJobIfDue } from './loyalty-jobs'
import { loyaltyPointsBalance, postLoyaltyPoints } from './loyalty-points'
import { isLoyaltyEnabled, loadLoyaltySettings } from './loyalty-settings'
import { pickTier, recomputeCustomerTier } from './loyalty-tiers'

const clock = setAppClock(() => new Date())
afterEach(() => void setAppClock(clock))

/** A phone on which an officer works on the given days. */
function phone(settings?: object) {
  const db = memoryDatabase()
  if (settings) putSetting(db, 'loyalty', settings, '')
  const user = { id: 'sari', name: 'Sari', roleName: '', systemRole: null, permissions: new Set<string>() }
  const context: ServiceContext = {
    db,
    files: undefined as never,
    deviceValues: undefined as never,
    progress: () => {},
    barrierTo: () => undefined,
    user,
  }
  return {
    db,
    context,
    customer(id: string, row: Partial<NewRow<'customers'>> = {}) {
      insertRow(db, 'customers', { id, name: id, created_at: id, updated_at: id, ...row })
    },
    work(at: string) {
      setAppClock(() => new Date(at.includes('T') ? at : `${at}T09:00`))
      runDailyLoyaltyJobIfDue(context)
    },
    ledger: () => queryAll<Row<'loyalty_ledger'>>(db, 'SELECT * FROM loyalty_ledger ORDER BY rowid'),
    vouchers: () => queryAll<Row<'loyalty_vouchers'>>(db, 'SELECT * FROM loyalty_vouchers ORDER BY rowid'),
  }
}

const everybody = { key: 'gold', name: 'Gold', minSpendYear: 0, multiplierBps: 10_000 }

const defaults = loadLoyaltySettings(phone().context)

test.each([
  ['a text for a flag', { enabled: 'true' }],
  ['a rate of nothing', { enabled: true, earnPerRupiah: 0 }],
  ['part of a point', { enabled: true, minSpend: 1.5 }],
  ['nothing for a number', { enabled: true, expiryMonths: null }],
  ['a tier without its threshold', { enabled: true, tiers: [{ ...everybody, minSpendYear: undefined }] }],
  [
    'a voucher with a bad limit',
    {
      enabled: true,
      tiers: [{ ...everybody, birthdayVoucher: { kind: 'AMOUNT', value: 1, validDays: '7' } }],
    },
  ],
  ['a list', []],
])('%s switches the whole programme off', (_, settings) => {
  const { context } = phone(settings)
  expect(loadLoyaltySettings(context)).toEqual(defaults)
  expect(isLoyaltyEnabled(context)).toBe(false)
})

test('what the settings leave out has a value; a voucher of an unknown kind is none', () => {
  const tier = { ...everybody, key: ' very  good ', birthdayVoucher: { kind: 'FIXED', value: 5000 } }
  const { db, context } = phone({ enabled: true, tiers: [tier] })
  expect(loadLoyaltySettings(context)).toMatchObject({
    enabled: true,
    earnPerRupiah: 10_000,
    tiers: [{ key: 'VERY_GOOD', discountBps: 0, birthdayVoucher: undefined }],
  })
  expect(isLoyaltyEnabled(context)).toBe(true)
  execute(db, "INSERT INTO module_flags (key, enabled, updated_at) VALUES ('loyalty', 0, '')")
  expect(isLoyaltyEnabled(context)).toBe(false)
})

test('a year of purchases places a customer in a tier', () => {
  const { db, context, customer } = phone()
  const now = new Date('2025-06-01T00:00:00Z')
  customer('a')
  const sale = (id: string, at: string, grand_total: number, more: Partial<NewRow<'sales'>> = {}) =>
    insertRow(db, 'sales', {
      id,
      number: id,
      at,
      customer_id: 'a',
      grand_total,
      created_at: '',
      updated_at: '',
      ...more,
    })
  sale('kept', '2024-06-01T00:00:00.000Z', 5_300_000, { refunded_total: 200_000 })
  sale('too old', '2024-05-31T23:59:59.999Z', 9_000_000)
  sale('voided', '2025-01-01', 9_000_000, { status: 'VOIDED' })
  const card = { id: 'i', sale_id: 'kept', variant_id: 'v', item_type: 'SERVICE', name_snapshot: 'Kartu' }
  insertRow(db, 'sale_items', {
    ...card,
    sku: 'SYS-GIFTCARD',
    total: 200_000,
    qty_milli: 2000,
    refunded_qty_milli: 1000,
  })
  expect(recomputeCustomerTier(context, 'a', defaults, now)?.key).toBe('GOLD')
  execute(db, "UPDATE sales SET refunded_total = 200001 WHERE id = 'kept'")
  expect(recomputeCustomerTier(context, 'a', defaults, now)?.key).toBe('SILVER')
  expect(queryAll(db, 'SELECT tier, version FROM customers')).toEqual([{ tier: 'SILVER', version: 1 }])

  const equal = [defaults.tiers[0], { ...defaults.tiers[0], key: 'LATER' }]
  expect([pickTier(equal, 0)?.key, pickTier([], 0)]).toEqual(['LATER', undefined])
})

test("an officer's advance gets no tier, and unreadable flags stop nobody", () => {
  const { db, customer, work } = phone({ enabled: true })
  customer('advance', { flags_json: '{"staffKasbon":"sari"}' })
  customer('damaged', { flags_json: '{' })
  work('2025-06-01')
  expect(queryAll(db, 'SELECT tier FROM customers ORDER BY id')).toEqual([{ tier: null }, { tier: 'SILVER' }])
})

test('points of a family are one balance, kept on the surviving customer', () => {
  const { db, context, customer } = phone()
  customer('a')
  customer('b', { merged_into: 'a' })
  const post = (points: number) =>
    postLoyaltyPoints(context, { customerId: 'b', points, kind: 'ADJUST', note: '', refType: 'x' })
  expect([post(70), post(-20)]).toEqual([70, 50])
  expect(loyaltyPointsBalance(context, 'b')).toBe(50)
  expect(queryAll(db, 'SELECT id, points FROM customers')).toEqual([
    { id: 'a', points: 50 },
    { id: 'b', points: 0 },
  ])
  expect(() => post(0)).toThrow('Jumlah poin tidak valid')
})

test('old points expire once, however many phones look, and what was spent counts first', () => {
  const phones = [1, 2].map(() => {
    const one = phone({ enabled: true })
    one.customer('a')
    one.customer('b', { merged_into: 'a' })
    const entry = { kind: 'EARN', created_at: '' }
    for (const [id, customer_id, at, points] of [
      ['1', 'b', '2023-03-01', 100],
      ['2', 'a', '2025-02-01', 50],
      ['3', 'a', '2025-03-05', -30],
    ] as const)
      insertRow(one.db, 'loyalty_ledger', { id, customer_id, at, points, ...entry })
    one.work('2025-03-10')
    return one
  })
  const [here, there] = phones.map(one => one.ledger().slice(3))
  expect(here).toMatchObject([
    {
      customer_id: 'a',
      points: -70,
      kind: 'EXPIRE',
      note: 'Poin kedaluwarsa (diperoleh sebelum 2024-03-10)',
    },
  ])
  expect(there[0].id).toBe(here[0].id)

  phones[0].work('2025-03-11')
  expect(phones[0].ledger()).toHaveLength(4)
})

test('members get a present around their birthday, once a year and the same on every phone', () => {
  const birthdayVoucher = { kind: 'PERCENT', value: 1000, maxDiscount: 50_000 }
  const tiers = [{ ...everybody, birthdayPoints: 100, birthdayVoucher }]
  const [here, there] = [1, 2].map(() => {
    const one = phone({ enabled: true, tiers })
    one.customer('early', { birth_date: '2000-03-10' })
    one.customer('late', { birth_date: '2000-03-09' })
    one.customer('slashed', { birth_date: '10/03/2000' })
    one.work('2025-03-16')
    return one
  })
  expect(here.ledger()).toMatchObject([
    {
      customer_id: 'early',
      points: 100,
      ref_type: 'birthday_bonus',
      ref_id: '2025',
      note: 'Bonus ulang tahun 2025 (Gold)',
    },
  ])
  const [voucher] = here.vouchers()
  expect(voucher).toMatchObject({
    value: 1000,
    max_discount: 50_000,
    status: 'ACTIVE',
    note: 'Voucher ulang tahun 2025',
  })
  expect(voucher.code).toMatch(/^B[A-HJ-NP-Z2-9]{7}$/)
  expect(voucher.expires_at).toBe(new Date('2025-04-15T09:00').toISOString())
  expect(there.vouchers().map(({ id, code }) => [id, code])).toEqual([[voucher.id, voucher.code]])
  expect(there.ledger()[0].id).toBe(here.ledger()[0].id)
})

test.each([
  ['on 28 February when there is no 29th', '2004-02-29', '2027-02-28', '2027'],
  ['for the old year in early January', '1990-12-30', '2027-01-03', '2026'],
])('a birthday counts %s', (_, birth_date, day, year) => {
  const one = phone({ enabled: true, tiers: [{ ...everybody, birthdayPoints: 5 }] })
  one.customer('a', { birth_date })
  one.work(day)
  expect(one.ledger().map(entry => entry.ref_id)).toEqual([year])
})

test('after the daily pass, birthdays are looked at every ten minutes', () => {
  const one = phone({ enabled: true, tiers: [{ ...everybody, birthdayPoints: 5 }] })
  one.work('2025-03-10T08:00')
  expect(getSetting(one.db, 'crm.daily')).toEqual({ lastRun: '2025-03-10' })
  const arrives = (id: string) => one.customer(id, { birth_date: '2000-03-10', tier: 'GOLD' })
  arrives('a')
  one.work('2025-03-10T08:01')
  arrives('b')
  one.work('2025-03-10T08:10')
  expect(one.ledger()).toHaveLength(1)
  one.work('2025-03-10T08:11')
  expect(one.ledger()).toHaveLength(2)
})
