/*
 * Covers customer records from creation through edits, credit and merging, with each test on an
 * in-memory database of its own. officer supplies the context with its rights, and addCustomers
 * writes rows straight into the table, which gets past the phone check and the merge that
 * createCustomer would run. That is how the tests reach states such as doubles, chains and
 * circles. They then call the function under test and read the rows back, so both the answer and
 * what was stored are checked.
 */
import { expect, test } from 'vitest'
import { execute, insertRow, queryAll, queryOne } from '../core/database'
import type { NewRow, Row } from '../core/schema/rows'
import type { ServiceContext } from '../core/service-context'
import { setSyncFlag } from '../core/sync-settings'
import { memoryDatabase } from '../testing/database'
import { autoMergeCustomerByPhoneQuietly, autoMergeCustomersByPhone } from './auto-merge'
import { customerCreditBalance, postCustomerCreditEntry, sumCustomerCreditByRefTypes } from './credit'
import { createCustomer, getCustomer, updateCustomer } from './customers'
import { customerMergeIds, resolveMergedCustomerId } from './families'

/**
 * Rights that are passed replace the three default ones and are not added to them, so a test names
 * the full set it wants. files and deviceValues are undefined behind a cast: code under test that
 * reads a property of either would throw.
 */
function officer(...rights: string[]): ServiceContext {
  const permissions = new Set(
    rights.length > 0 ? rights : ['customers.manage', 'customers.view', 'customers.contact'],
  )
  const user = { id: 'sari', name: 'Sari', roleName: 'Bendahara', systemRole: null, permissions }
  return {
    db: memoryDatabase(),
    files: undefined as never,
    deviceValues: undefined as never,
    progress: () => {},
    barrierTo: () => undefined,
    user,
  }
}

type Customer = Partial<NewRow<'customers'>> & { id: string }

/** Customers in the order in which they came, a day after one another. */
function addCustomers({ db }: ServiceContext, ...customers: Customer[]): void {
  // The day is written behind a fixed zero, so one call can take up to nine customers. Counting
  // starts again with each call: the first customers of two calls get the same created_at, and
  // between those the id decides who is older.
  customers.forEach((customer, i) => {
    const day = `2025-01-0${i + 1}T00:00:00.000Z`
    // The customer's own fields are spread last, so a test can override the name or the dates.
    // Without a name, the id serves as one.
    insertRow(db, 'customers', { name: customer.id, created_at: day, updated_at: day, ...customer })
  })
}

const customerRow = ({ db }: ServiceContext, id: string) =>
  queryOne<Row<'customers'>>(db, 'SELECT * FROM customers WHERE id = ?', [id])!

test('a number belongs to one customer, however it is written', () => {
  const context = officer()
  const rina = createCustomer(context, { name: ' Bu Rina ', phone: '0812-3456-7890' })
  const taken = 'Nomor telepon sudah dipakai pelanggan "Bu Rina"'
  // The message shows the name without its outer spaces, and the number is recognised although one
  // form starts with 0 and the other with +62.
  expect(() => createCustomer(context, { name: 'Budi', phone: '+62 812 3456 7890' })).toThrow(taken)
  // 12345 is not recognised as a phone number, so Budi and Joko can both have it and neither is
  // refused or merged.
  const budi = createCustomer(context, { name: 'Budi', phone: '12345' })
  createCustomer(context, { name: 'Joko', phone: '12345' })
  expect(() => updateCustomer(context, budi, { name: 'Budi', phone: '6281234567890' })).toThrow(taken)

  // Rina may write her own number in another way because updateCustomer leaves her id out of the
  // check. Notes of nothing but spaces are stored as null.
  updateCustomer(context, rina, { name: 'Bu Rina', phone: '0812 3456 7890', notes: '  ' })
  expect(customerRow(context, rina)).toMatchObject({ phone: '0812 3456 7890', notes: null, version: 2 })
})

test.each([
  ['', 'Nama pelanggan wajib diisi'],
  ['x'.repeat(121), 'Nama pelanggan maksimal 120 karakter'],
])('refuses the name "%s"', (name, message) => {
  expect(() => createCustomer(officer(), { name })).toThrow(message)
})

test('who may not see contacts sees dots, and never writes them back', () => {
  // customers.contact is left out here, which is the right that decides between the real contact
  // and dots.
  const context = officer('customers.manage', 'customers.view')
  const contact = {
    phone: '081234567890',
    address: 'Jl. Melati 3',
    email: 'r@x.id',
    birth_date: '1990-01-01',
  }
  addCustomers(context, { id: 'rina', ...contact })
  const seen = getCustomer(context, 'rina')
  // The mask keeps the first four and the last three digits, so the twelve digits of 081234567890
  // show five dots. Email and birth date come back as null, not as dots.
  expect(seen).toMatchObject({ phone: '0812•••••890', address: '•••', email: null, birthDate: null })
  // Sends back what the officer saw, dots included, as a form would. The stored phone and address
  // must survive while the name changes.
  updateCustomer(context, 'rina', { name: 'Rina', phone: seen.phone, address: seen.address })
  expect(customerRow(context, 'rina')).toMatchObject({
    name: 'Rina',
    phone: '081234567890',
    address: 'Jl. Melati 3',
  })
})

test('nobody edits a customer that stands for another, or for everybody', () => {
  const context = officer()
  addCustomers(context, { id: 'a' }, { id: 'b', merged_into: 'a' }, { id: 'customer-walk-in' })
  // Returns a function and does not edit at once, because expect can only catch an error thrown
  // while it makes the call itself.
  const edit = (id: string) => () => updateCustomer(context, id, { name: 'X' })
  expect(edit('b')).toThrow('sudah digabung ke pelanggan lain')
  expect(edit('customer-walk-in')).toThrow('Pelanggan umum dipakai bersama')
  expect(edit('nobody')).toThrow('Pelanggan tidak ditemukan')
})

test('the credit of a family is one balance, whoever of them asks', () => {
  const context = officer()
  addCustomers(context, { id: 'a' }, { id: 'b', merged_into: 'a' })
  const post = (customerId: string, amount: number, refType?: string) =>
    postCustomerCreditEntry(context, { customerId, amount, kind: 'ADJUST', note: '', refType })
  // Inserted directly to leave an entry on b itself, as if it dated from before the merge. Posting
  // for b would write it to a.
  insertRow(context.db, 'customer_credits', {
    id: 'old',
    customer_id: 'b',
    at: '',
    amount: 5000,
    kind: 'TOPUP',
    created_at: '',
  })
  // 5,000 from the old entry on b and 15,000 now make 20,000, counted over both customers.
  expect(post('b', 15_000, 'bill_invoice')).toBe(20_000)
  expect([customerCreditBalance(context, 'a'), getCustomer(context, 'a').credit]).toEqual([20_000, 20_000])
  // One rupiah more than the balance is refused, while the next line takes exactly all of it and
  // ends at 0.
  expect(() => post('a', -20_001)).toThrow('Saldo pelanggan tidak cukup (sisa Rp 20.000)')
  expect(post('b', -20_000)).toBe(0)
  expect(() => post('b', -1)).toThrow('Saldo pelanggan tidak cukup (sisa Rp 0)')
  expect(() => post('a', 0)).toThrow('Nominal saldo tidak valid')
  const entries = queryAll<Row<'customer_credits'>>(
    context.db,
    'SELECT * FROM customer_credits ORDER BY rowid',
  )
  // Three rows: the old one on b, then +15,000 and -20,000, both posted for b but stored on the
  // survivor a. The refused posts left nothing behind.
  expect(entries.map(entry => entry.customer_id)).toEqual(['b', 'a', 'a'])
  // Asked for b, this finds the entry stored on a. The old 5,000 has no reference type and stays
  // out of the sum; an empty list of types gives 0.
  expect(sumCustomerCreditByRefTypes(context, 'b', ['bill_invoice'])).toBe(15_000)
  expect(sumCustomerCreditByRefTypes(context, 'b', [])).toBe(0)
})

test('credit that two phones used at once takes new money, and gives none', () => {
  const context = officer()
  addCustomers(context, { id: 'a' })
  // Written past postCustomerCreditEntry, which would refuse to go below zero.
  const overdrawn = { id: 'both', customer_id: 'a', at: '', amount: -10_000, kind: 'PAYMENT', created_at: '' }
  insertRow(context.db, 'customer_credits', overdrawn)
  const post = (amount: number) =>
    postCustomerCreditEntry(context, { customerId: 'a', amount, kind: 'TOPUP', note: '' })
  // -10,000 and 5,000 make -5,000. Money coming in is accepted even when the balance stays
  // negative; the check on what is left applies to money going out.
  expect(post(5000)).toBe(-5000)
  expect(() => post(-1)).toThrow('Saldo pelanggan tidak cukup (sisa Rp -5.000)')
})

// resolveMergedCustomerId makes at most five lookups. Four links from a to e need all five, the
// last one to find that e goes no further. A fifth link uses up the lookups before the end is
// known, so the answer falls back to a, as it does for a circle. An id without a row has no next
// link and is therefore taken as the survivor.
test.each([
  ['a chain', { a: 'b', b: 'c' }, 'c'],
  ['the longest chain', { a: 'b', b: 'c', c: 'd', d: 'e' }, 'e'],
  ['one link more', { a: 'b', b: 'c', c: 'd', d: 'e', e: 'f' }, 'a'],
  ['a circle', { a: 'b', b: 'a' }, 'a'],
  ['somebody who is not here yet', { a: 'z' }, 'z'],
])('follows %s', (_, links: Record<string, string>, survivor) => {
  const context = officer()
  for (const id of ['a', 'b', 'c', 'd', 'e', 'f']) addCustomers(context, { id, merged_into: links[id] })
  expect(resolveMergedCustomerId(context.db, 'a')).toBe(survivor)
})

test('records with one number become the oldest of them, with the newest contact', () => {
  const context = officer()
  const { db } = context
  addCustomers(
    context,
    { id: 'old', name: 'Rina', phone: '081234567890', email: 'r@x.id', credit_limit: 0 },
    {
      id: 'mid',
      name: 'Rina',
      phone: '+62 812 3456 7890',
      member_no: 'M-7',
      member_since: '2024',
      credit_limit: 500,
    },
    { id: 'new', name: 'Bu Rina', phone: '6281234567890', customer_group: 'warga' },
    { id: 'customer-walk-in', phone: '081234567890' },
    { id: 'short', phone: '12345' },
    { id: 'short too', phone: '12345' },
    { id: 'child', merged_into: 'mid' },
  )
  const stamps = { created_at: '', updated_at: '' }
  for (const status of ['OPEN', 'PAID'])
    insertRow(db, 'receivables', {
      id: status,
      number: status,
      customer_id: 'mid',
      at: '',
      status,
      ...stamps,
    })
  insertRow(db, 'loyalty_vouchers', {
    id: 'v',
    code: 'V',
    customer_id: 'mid',
    source: '',
    kind: '',
    ...stamps,
  })

  // Two records, mid and new, go into old. The walk-in customer keeps out despite the same number,
  // as do the two with 12345. No chain needs fixing, since the merge itself moves child along from
  // mid to old.
  expect(autoMergeCustomersByPhone(db, { fullScan: true })).toEqual({ merged: 2, chainFixes: 0 })
  // Name and phone come from the newest record, and what only one record has is kept from that
  // one: email from old, membership from mid, group from new. The version shows a single revision
  // of old for both merges.
  expect(customerRow(context, 'old')).toMatchObject({
    name: 'Bu Rina',
    phone: '6281234567890',
    email: 'r@x.id',
    member_no: 'M-7',
    member_since: '2024',
    customer_group: 'warga',
    credit_limit: 500,
    version: 2,
  })
  // The member number moves to the survivor and is cleared here, so that two records never hold it
  // together.
  expect(customerRow(context, 'mid')).toMatchObject({ merged_into: 'old', member_no: null })
  // customerMergeIds reads one level of merged_into, so child appears in the list only because it
  // now points at old directly.
  expect(customerMergeIds(db, 'new')).toEqual(['old', 'mid', 'new', 'child'])
  const owners = queryAll(db, 'SELECT id, customer_id FROM receivables ORDER BY id')
  // Only the open receivable changes hands; the paid one stays with the customer it was written
  // for.
  expect(owners).toEqual([
    { id: 'OPEN', customer_id: 'old' },
    { id: 'PAID', customer_id: 'mid' },
  ])
  const log = queryOne<Row<'audit_logs'>>(db, "SELECT * FROM audit_logs WHERE entity_id = 'mid'")!
  expect(log.note).toBe('Digabung otomatis ke Bu Rina (no. HP sama)')
  // updated names the fields of the survivor that changed, so email is missing: old had it
  // already. mergedBefore counts child, which had been merged into mid earlier.
  expect(JSON.parse(log.after_json!)).toEqual({
    mergedInto: 'old',
    mainName: 'Bu Rina',
    updated: ['creditLimit', 'customerGroup', 'memberNo', 'memberSince', 'name', 'phone'],
    moved: { mergedBefore: 1, openReceivables: 1, vouchers: 1 },
  })
})

// The third record is linked to no member and merges in every case. The two that belong to
// different members stay apart, unless both are of kind ORANG and their names agree apart from
// case and spacing, as Bu Ani and bu  ani do.
test.each([
  { kinds: ['RUMAH', 'RUMAH'], names: ['Ani', 'Budi'], merged: 1 },
  { kinds: ['ORANG', 'ORANG'], names: ['Bu Ani', 'bu  ani'], merged: 2 },
  { kinds: ['ORANG', 'ORANG'], names: ['Ani', 'Budi'], merged: 1 },
  { kinds: ['RUMAH', 'ORANG'], names: ['Ani', 'Budi'], merged: 1 },
])('of members $kinds called $names, and one more record of the second, $merged are merged', wanted => {
  const { kinds, names, merged } = wanted
  const context = officer()
  const phone = '081234567890'
  addCustomers(context, ...names.map((name, i) => ({ id: `${i}`, name, phone })), {
    id: 'more',
    name: names[1],
    phone,
  })
  const stamps = { created_at: '', updated_at: '' }
  for (const [i, kind] of kinds.entries()) {
    insertRow(context.db, 'vivov_members', { id: `m${i}`, code: `${i}`, kind, ...stamps })
    const contact = { id: `k${i}`, member_id: `m${i}`, customer_id: `${i}`, role: 'UTAMA' }
    insertRow(context.db, 'vivov_member_contacts', { ...contact, ...stamps })
  }
  expect(autoMergeCustomersByPhone(context.db).merged).toBe(merged)
  // A full scan straight after finds nothing more, so the first run's decision to keep members
  // apart holds.
  expect(autoMergeCustomersByPhone(context.db, { fullScan: true }).merged).toBe(0)
})

test('chains that two phones made are straightened; a circle is left alone', () => {
  const context = officer()
  const { db } = context
  addCustomers(
    context,
    { id: 'a', merged_into: 'b' },
    { id: 'b', merged_into: 'c' },
    { id: 'c' },
    { id: 'x', merged_into: 'y' },
    { id: 'y', merged_into: 'x' },
  )
  // Only a counts as fixed: b already points straight at c, and x and y have no survivor to point
  // to.
  expect(autoMergeCustomersByPhone(db).chainFixes).toBe(1)
  expect(customerRow(context, 'a').merged_into).toBe('c')
  expect(
    queryAll(db, 'SELECT customer_id, old_merged_into, new_merged_into, reason FROM customer_chain_fixes'),
  ).toEqual([{ customer_id: 'a', old_merged_into: 'b', new_merged_into: 'c', reason: 'CHAIN_FIX' }])
})

test('a run after which nothing changed writes nothing; a change is seen by the next', () => {
  const context = officer()
  const { db } = context
  setSyncFlag(db, 'enabled', '1')
  addCustomers(context, { id: 'a', phone: '081234567890' }, { id: 'b', phone: '0899999999' })
  autoMergeCustomersByPhone(db)
  // SQLite's total_changes() counts the rows inserted, updated or deleted on this connection since
  // it was opened. An equal count before and after proves that the run wrote nothing, not even a
  // note of its own.
  const changes = () => queryOne<{ n: number }>(db, 'SELECT total_changes() AS n')!.n
  const before = changes()
  autoMergeCustomersByPhone(db)
  expect(changes()).toBe(before)

  // updated_at moves along with the phone, and that is what lets the next run notice b.
  execute(db, "UPDATE customers SET phone = '6281234567890', updated_at = '2025-02-01' WHERE id = 'b'")
  expect(autoMergeCustomersByPhone(db).merged).toBe(1)

  // An import names the customers that it wrote, whatever their dates say.
  addCustomers(context, { id: 'c', phone: '0877777777' }, { id: 'd', phone: '0866666666' })
  autoMergeCustomersByPhone(db)
  // Leaves updated_at as it was, unlike the change to b above, so an ordinary run passes d by and
  // merges 0. Naming d finds it, and c survives as the older by a day.
  execute(db, "UPDATE customers SET phone = '0877777777' WHERE id = 'd'")
  expect(autoMergeCustomersByPhone(db).merged).toBe(0)
  autoMergeCustomerByPhoneQuietly(db, ['d'])
  expect(customerRow(context, 'd').merged_into).toBe('c')
})
