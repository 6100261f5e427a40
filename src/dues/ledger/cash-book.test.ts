import { beforeEach, expect, test } from 'vitest'
import { cancelBillPayment } from '../../billing/cancel-payment'
import { issueReadyInvoices } from '../../billing/issue-invoices'
import { generateDueDuesInvoices } from '../../billing/schedules/schedule-runs'
import { transferBetweenAccounts } from '../../cash/transfers'
import { insertRow, queryAll, queryOne } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import { refundSale } from '../../sales/corrections/refund'
import { runVivovSetup } from '../../setup/first-setup'
import { aGroup, moveClock, type TestGroup } from '../../testing/group'
import { payMemberInvoices } from '../bills/pay-member-invoices'
import { loadCashTab } from '../cashbook/answers/cash-tab'
import { recordOtherIncome } from '../cashbook/other-income'
import { computeVivovBalances } from './balances'
import { listCashBookEntries } from './cash-book'
import { generalFundId, listActiveFunds, listBookCashAccounts } from './funds'

let group: TestGroup
beforeEach(async () => {
  group = await aGroup()
  moveClock('2026-10-05')
  runVivovSetup(group.context, {
    address: '',
    area: '',
    fees: [
      { code: 'keamanan', prices: { DIHUNI: 50_000 } },
      { code: 'sampah', prices: { DIHUNI: 25_000 } },
      { code: 'kas', prices: { DIHUNI: 10_000 } },
    ],
    houses: [{ block: 'A', first: 1, last: 10 }],
    startMonth: '2026-11',
  })
  moveClock('2026-11-01')
})

/** Issues the month's bills and pays that of house A-3. */
function payBillOfA3(amount: number, method = 'CASH') {
  issueReadyInvoices(group.context, generateDueDuesInvoices(group.context))
  const { id } = queryOne<{ id: string }>(
    group.db,
    "SELECT id FROM bill_invoices WHERE number LIKE 'A3-%' AND status <> 'PAID' ORDER BY period LIMIT 1",
  )!
  return payMemberInvoices(group.context, { invoiceIds: [id], amount, method, key: `pay-${id}` })[0]
}

const fundBalances = () =>
  Object.fromEntries(computeVivovBalances(group.db).funds.map(({ name, balance }) => [name, balance]))

const bookLines = (entries = listCashBookEntries(group.db)) =>
  entries.map(entry => [
    entry.kind,
    'title' in entry ? entry.title : 'reason' in entry ? entry.reason : '',
    entry.amount,
  ])

test('a payment is shared out over the funds of its fees; what is left over is the resident’s', () => {
  const { paymentId } = payBillOfA3(100_000)
  expect(queryAll(group.db, 'SELECT amount_idr AS v FROM vivov_cash_links').map(({ v }) => v)).toEqual([
    50_000, 25_000, 10_000,
  ])
  expect(bookLines()).toEqual(
    expect.arrayContaining([
      ['IN', 'Vivov warga', 85_000],
      ['IN', 'Titipan warga', 15_000],
    ]),
  )
  expect(fundBalances()).toEqual({
    'Kas umum': 35_000,
    'Dana sosial & duka': 0,
    'Dana keamanan': 50_000,
    'Titipan warga': 15_000,
  })
  expect(computeVivovBalances(group.db).total).toBe(100_000)

  cancelBillPayment(group.context, paymentId, 'salah catat')
  expect(fundBalances()).toEqual({ 'Kas umum': 0, 'Dana sosial & duka': 0, 'Dana keamanan': 0 })
  expect(listCashBookEntries(group.db)).toHaveLength(4)
})

test('what a resident left with the group becomes the funds’ when it pays a bill', () => {
  payBillOfA3(185_000)
  moveClock('2026-12-01')
  issueReadyInvoices(group.context, generateDueDuesInvoices(group.context))
  payBillOfA3(85_000, 'SALDO')
  const december = listCashBookEntries(group.db, { first: '2026-12-01', last: '2026-12-31' })
  expect(bookLines(december)).toEqual(
    expect.arrayContaining(
      [50_000, 25_000, 10_000].map(v => ['MOVE', 'Saldo titipan dipakai untuk vivov warga', v]),
    ),
  )
  expect(december).toHaveLength(3)
  expect(fundBalances()).toMatchObject({ 'Dana keamanan': 100_000, 'Titipan warga': 15_000 })
  expect(computeVivovBalances(group.db, '2026-11-30').funds.at(-1)).toMatchObject({ balance: 100_000 })
})

test('an income that is given back in part leaves the rest with its fund', () => {
  const { db, context } = group
  const income = {
    requestKey: 'form',
    amount: 100_000,
    fundId: generalFundId(db)!,
    kind: 'SEWA_ALAT',
    method: 'CASH',
  }
  const saleId = recordOtherIncome(context, { ...income, note: ' hajatan ' })
  expect(recordOtherIncome(context, { ...income, amount: 5 })).toBe(saleId)
  const { id } = queryOne<{ id: string }>(db, 'SELECT id FROM sale_items WHERE sale_id = ?', [saleId])!
  refundSale(context, {
    idempotencyKey: 'retur-tenda',
    saleId,
    lines: [{ saleItemId: id, qtyMilli: 400, restock: false }],
    method: 'CASH',
    reason: 'tenda sobek',
  })
  expect(bookLines()).toEqual(
    expect.arrayContaining([
      ['IN', 'Sewa tenda dan kursi', 100_000],
      ['OUT', 'Sewa tenda dan kursi', 40_000],
    ]),
  )
  expect(fundBalances()).toMatchObject({ 'Kas umum': 60_000 })
  expect(fundBalances()).not.toHaveProperty('Titipan warga')
})

test('money without a purpose is the general fund’s, under a title that tells where it came from', () => {
  const { db, context } = group
  const [drawer, bank] = listBookCashAccounts(db).map(({ id }) => id)
  const [general, social] = listActiveFunds(db).map(({ id }) => id)
  const stamps = { created_at: '', updated_at: '' }
  insertRow(db, 'cash_accounts', { id: 'kurir', name: 'Kurir', type: 'COURIER', ...stamps })
  const imported = { id: 'old', fund_id: social, amount_idr: 7, fee_code: 'IMPOR', at: '' }
  insertRow(db, 'vivov_cash_links', { ...imported, ...stamps })
  const elsewhere = { id: 'arisan', sale_id: 'arisan', fund_id: 'of another location', amount_idr: 7, at: '' }
  insertRow(db, 'vivov_cash_links', { ...elsewhere, ...stamps })
  const moveMoney = (id: string, refType: string, changes: Partial<Row<'account_transactions'>> = {}) =>
    insertRow(db, 'account_transactions', {
      id,
      account_id: drawer,
      at: '2026-11-01T16:59:59.000Z',
      direction: 'IN',
      amount: 7,
      category: 'OTHER_IN',
      ref_type: refType,
      note: 'catatan',
      created_at: '',
      ...changes,
    })
  moveMoney('a', 'shift_close', { direction: 'OUT' })
  moveMoney('b', 'vivov_import', { ref_id: 'old' })
  moveMoney('c', 'sale', { ref_id: 'without-shares' })
  moveMoney('d', 'vivov_close_diff', { ref_id: 'okt', direction: 'OUT', note: 'Selisih kas: kembalian' })
  moveMoney('e', 'cash_count', { at: '2026-11-01T17:00:00.000Z' })
  moveMoney('f', 'sale', { at: '2026-11-01T17:00:00.000Z', ref_id: 'arisan' })
  transferBetweenAccounts(context, { fromAccountId: drawer, toAccountId: bank, amount: 5, note: '' })
  transferBetweenAccounts(context, { fromAccountId: bank, toAccountId: 'kurir', amount: 3, note: 'antar' })

  const entries = listCashBookEntries(db)
  expect(entries.map(entry => [entry.date.slice(8), entry.kind, entry.amount])).toEqual([
    ['01', 'DIFF', -7],
    ['01', 'TRANSFER', 5],
    ['01', 'OUT', 3],
    ['01', 'OUT', 7],
    ['01', 'IN', 7],
    ['01', 'IN', 7],
    ['02', 'IN', 7],
    ['02', 'IN', 7],
  ])
  expect(entries[0]).toMatchObject({ id: `diff:okt:${drawer}`, diffFundId: general, reason: 'kembalian' })
  expect(entries.slice(2)).toMatchObject([
    { title: 'Lain-lain', subtitle: 'antar', shares: [{ fundId: general }] },
    { id: 'tx:a', title: 'Selisih kas', shares: [{ fundId: general }] },
    { id: 'tx:b', title: 'catatan', shares: [{ fundId: social }] },
    { id: 'tx:c', title: 'Lain-lain', shares: [{ fundId: general }] },
    { id: 'tx:e', title: 'Lain-lain', shares: [{ fundId: general }] },
    { id: 'tx:f', title: 'Lain-lain', shares: [{ fundId: general }] },
  ])
  expect(fundBalances()).toMatchObject({ 'Kas umum': 4, 'Dana sosial & duka': 7 })
})

test('what was recorded last stands first on the tab, also within a day', () => {
  const fundId = generalFundId(group.db)!
  const amounts = [1000, 2000, 3000, 4000, 5000]
  for (const amount of amounts)
    recordOtherIncome(group.context, {
      requestKey: `in-${amount}`,
      amount,
      fundId,
      kind: 'LAIN',
      method: 'CASH',
    })
  expect(loadCashTab(group.context)?.entries.map(({ amount }) => amount)).toEqual([...amounts].reverse())
})
