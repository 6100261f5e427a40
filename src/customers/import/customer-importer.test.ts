/*
 * Runs the customer importer through planImport, which tells what would happen to each row, and
 * applyImport, which carries it out. The tables are built in memory and the customers, balances
 * and debts are read back afterwards. Together the tests pin down that a repeated import adds
 * nothing twice, that a blank cell leaves the stored value alone, and that balances already used
 * are not rewritten.
 */
import { expect, test } from 'vitest'
import { execute, queryAll, queryOne } from '../../core/database'
import { applyImport, planImport } from '../../documents/imports/run'
import { aTable } from '../../testing/files'
import { aGroup } from '../../testing/group'
import { postCustomerCreditEntry } from '../credit'
import { createCustomer, findCustomerByPhone } from '../customers'
import { postLoyaltyPoints } from '../loyalty-points'
import { customerImporter } from './customer-importer'

/**
 * The cells are points, deposit, debt and due date, in that order. Name and phone are fixed, so
 * each import in a test meets the same customer.
 */
const balances = (cells: string) =>
  aTable('nama;telepon;poin;deposit;piutang;tempo', `Ani;0812345678;${cells}`)

test('a file says what the balances of before were, however often it is imported', async () => {
  const { db, context } = await aGroup()
  const importing = (cells: string) => {
    // Planned before it is applied, since afterwards the same file would come out as unchanged.
    const [{ action, warnings }] = planImport(context, customerImporter, balances(cells)).rows
    const { openingBalances } = applyImport(context, customerImporter, balances(cells))
    const { points, credit } = findCustomerByPhone(context, '0812345678')!
    // Each debt is flattened into amount, status and due date at the end of the result, so a
    // second debt created by mistake would show up as extra values.
    const debts = queryAll(db, 'SELECT amount, status, due_date FROM receivables').flatMap(Object.values)
    return [action, ...warnings, openingBalances, points, credit, ...debts]
  }
  // The five files run one after another on the same books. Only differences are posted: 80 points
  // followed by 100 give +20. A blank cell keeps what is there, whereas 0 takes the balance away:
  // the deposit falls by 50,000 and the debt is cancelled, its amount of 60,000 still readable. A
  // due date without a debt gives a warning and changes nothing.
  const note = 'Saldo awal impor: '
  // biome-ignore format: a table
  expect(['80;50.000;75.000;31/12/2026', '80;50.000;75.000;', '100;;60.000;', ';0;0;', ';;;1/1/2027'].map(importing)).toEqual([
    ['create', `${note}poin +80, deposit +Rp50.000, piutang Rp75.000`, 3, 80, 50_000, 75_000, 'OPEN', '2026-12-31'],
    ['unchanged', 0, 80, 50_000, 75_000, 'OPEN', '2026-12-31'],
    ['update', `${note}poin +20, piutang Rp60.000`, 2, 100, 50_000, 60_000, 'OPEN', '2026-12-31'],
    ['update', `${note}deposit -Rp50.000, piutang dibatalkan`, 2, 100, 0, 60_000, 'CANCELLED', '2026-12-31'],
    ['unchanged', 'jatuh tempo diabaikan (tidak ada saldo piutang)', 0, 100, 0, 60_000, 'CANCELLED', '2026-12-31'],
  ])
})

test('what was used of an imported balance cannot be taken back', async () => {
  const { db, context } = await aGroup()
  applyImport(context, customerImporter, balances('80;50000;75000;'))
  const customerId = findCustomerByPhone(context, '0812345678')!.id
  // Leaves 20 of the 80 points, and the payment below leaves 30,000 of the 50,000 deposit.
  postLoyaltyPoints(context, { customerId, points: -60, kind: 'REDEEM', note: '', refType: 'sale' })
  postCustomerCreditEntry(context, { customerId, amount: -20_000, kind: 'PAYMENT', note: '' })
  execute(db, 'UPDATE receivables SET paid_amount = 5000')
  // The file is compared with what was imported earlier, not with what is left, so using a balance
  // does not make the same file look changed.
  expect(planImport(context, customerImporter, balances('80;50000;75000;')).rows[0].action).toBe('unchanged')
  // Going from 80 to 50 points would take 30 when 20 are left, and a deposit of 0 would take
  // 50,000 when 30,000 are left. The debt cannot change because part of it is paid. The plan
  // reports all three together.
  expect(planImport(context, customerImporter, balances('50;0;70000;')).rows[0].errors).toEqual([
    'poin sudah terpakai (sisa 20), tidak bisa diturunkan ke 50 lewat impor — koreksi di rincian pelanggan',
    'saldo deposit sudah terpakai (sisa Rp30.000), tidak bisa diubah ke Rp0 lewat impor',
    'piutang saldo awal sudah dibayar Rp5.000 — ubah lewat menu Piutang',
  ])
})

test('a known number updates its oldest customer, clears nothing, and merges a double', async () => {
  const { db, context } = await aGroup()
  const id = createCustomer(context, { name: 'Ani', phone: '0812-345-678' })
  const double = createCustomer(context, { name: 'Bu Ani' })
  // Set by SQL because createCustomer would refuse a number that Ani already has.
  execute(db, "UPDATE customers SET phone = '62812345678' WHERE id = ?", [double])
  execute(db, "UPDATE customers SET address = 'Jl. Melati' WHERE id = ?", [id])
  const table = aTable('nama;telepon;alamat;lahir', 'Ani;812345678;;17/08/1945')
  // The phone counts as changed because 0812-345-678 is rewritten with +62, though it is the same
  // number. The blank address is not in the list and stays as stored.
  expect(planImport(context, customerImporter, table).rows).toMatchObject([
    { label: 'Ani · +62812345678', action: 'update', warnings: ['diubah: telepon, tanggal lahir'] },
  ])
  applyImport(context, customerImporter, table)
  const stored = (id: string) => queryOne(db, 'SELECT * FROM customers WHERE id = ?', [id])
  expect(stored(id)).toMatchObject({ phone: '+62812345678', address: 'Jl. Melati', birth_date: '1945-08-17' })
  expect(stored(double)).toMatchObject({ merged_into: id })
})

test('a row collects all that is wrong with it', async () => {
  const { context } = await aGroup()
  const table = aTable(
    'nama;telepon;email;lahir;poin',
    'Ani;0812345678',
    ';;a@b;11/01/2025;1,5',
    'Budi;+62812345678',
  )
  expect(planImport(context, customerImporter, table).rows.map(({ errors }) => errors)).toEqual([
    [],
    [
      'nama wajib diisi',
      'telepon wajib diisi',
      'format email tidak valid: a@b',
      'tanggal lahir tidak boleh di masa depan: "11/01/2025"',
      'poin harus bilangan bulat: "1,5"',
    ],
    ['nomor HP +62812345678 sama dengan baris 2'],
  ])
})

test.each([
  ['settings.manage', 'tidak memiliki akses'],
  ['customers.manage', 'tidak memiliki akses'],
  ['customers.contact', 'Impor pelanggan butuh akses "Lihat kontak pelanggan"'],
])('needs the right %s', async (right, message) => {
  const { context } = await aGroup()
  // Builds a new set without the one right and keeps all others, so a refusal can only come from
  // the right that is missing.
  const permissions = new Set([...context.user.permissions].filter(key => key !== right))
  const officer = { ...context, user: { ...context.user, permissions } }
  // Name and phone are filled in and the balances left out, so nothing in the file itself gives
  // cause for an error.
  expect(() => applyImport(officer, customerImporter, balances(''))).toThrow(message)
})
