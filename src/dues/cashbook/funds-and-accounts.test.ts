/*
 * Tests the standing data of the cash book: opening balances, funds and accounts, the cash tab,
 * and which month is due for closing. Closings are written straight with `upsertVivovClosing`,
 * since the tests only need their status: `TERBIT` locks the opening balances and settles a month,
 * `DRAF` leaves it due. Months depend on the test clock, which `moveClock` sets.
 */
import { beforeEach, expect, test } from 'vitest'
import { queryAll } from '../../core/database'
import { aGroup, moveClock, type TestGroup } from '../../testing/group'
import { upsertVivovClosing } from '../closings/closings'
import { computeVivovBalances } from '../ledger/balances'
import { listActiveFunds, listBookCashAccounts } from '../ledger/funds'
import { loadCashTab, nextClosingDue } from './answers/cash-tab'
import { loadFundsAndAccounts, saveCashAccount, saveFund } from './funds-and-accounts'
import { loadOpeningBalances, saveOpeningBalances } from './opening-balances'

let group: TestGroup
beforeEach(async () => {
  group = await aGroup()
})

/** Amounts for the group's accounts or funds, in their order. */
const amounts = (records: readonly { id: string }[], ...values: number[]) =>
  Object.fromEntries(values.map((value, index) => [records[index].id, value]))

test('opening balances can be corrected until the first report is out', () => {
  const { db, context } = group
  const save = (accounts: number[], funds: number[]) =>
    saveOpeningBalances(
      context,
      amounts(listBookCashAccounts(db), ...accounts),
      amounts(listActiveFunds(db), ...funds),
    )
  save([1_000_000, 4_000_000], [3_500_000, 1_500_000, 0])
  save([1_000_000, 4_000_000], [3_000_000, 2_000_000, 0])
  // Saving again adds the differences instead of rewriting: 3,500,000 became 3,000,000, hence
  // -500,000, and the second fund got +500,000. A fund that stays at 0 gets no link.
  expect(queryAll(db, 'SELECT amount_idr AS v FROM vivov_cash_links').map(({ v }) => v)).toEqual([
    3_500_000, 1_500_000, -500_000, 500_000,
  ])
  expect(loadOpeningBalances(context).funds.map(({ amount }) => amount)).toEqual([3_000_000, 2_000_000, 0])
  const balances = computeVivovBalances(db)
  expect(balances).toMatchObject({
    total: 5_000_000,
    funds: [{ balance: 3_000_000 }, { balance: 2_000_000 }, {}],
  })
  // Opening balances count for any date asked about, even one long before they were entered.
  expect(computeVivovBalances(db, '2000-01-01')).toEqual(balances)

  expect(() => save([100], [99])).toThrow(
    'Jumlah saldo awal pos dana (Rp99) harus sama dengan jumlah akun kas (Rp100)',
  )
  // The accounts add up to 0 just like the funds, so the comparison of sums would let this pass;
  // only the check for negative amounts stops it.
  expect(() => save([5, -5], [0])).toThrow('Saldo awal tidak boleh minus')
  upsertVivovClosing(db, '2024-12', { status: 'TERBIT' })
  // The sums agree here, so nothing but the published closing can be the cause of the refusal.
  expect(() => save([0], [0])).toThrow('Buku kas sudah pernah ditutup. Saldo awal tidak bisa diubah lagi.')
  expect(computeVivovBalances(db)).toEqual(balances)
})

test('a month is due for closing once it is over, if the books had begun', () => {
  const { db, context } = group
  moveClock('2025-03-20')
  // Without a single entry the books haven't begun, and no month is due.
  expect(nextClosingDue(context)).toBeUndefined()
  const [{ id }] = listBookCashAccounts(db)
  // Written directly into the table to give the books a first entry with a known date in March.
  db.connection.exec(
    `INSERT INTO account_transactions (id, account_id, at, direction, amount, category, created_at)
     VALUES ('x', '${id}', '2025-03-20T02:00:00.000Z', 'IN', 5, 'OTHER_IN', '')`,
  )
  expect(nextClosingDue(context)).toBeUndefined()
  // The very first minute of April is enough for March to be over.
  moveClock('2025-04-01T00:00')
  expect(nextClosingDue(context)).toBe('2025-03')
  upsertVivovClosing(db, '2025-03', { status: 'DRAF' })
  // A draft doesn't settle the month; it stays due until the report is published.
  expect(nextClosingDue(context)).toBe('2025-03')
  upsertVivovClosing(db, '2025-03', { status: 'TERBIT' })
  expect(nextClosingDue(context)).toBeUndefined()
  moveClock('2025-05-01')
  // April had no entries of its own. Once the books have begun, a quiet month needs closing too.
  expect(nextClosingDue(context)).toBe('2025-04')
  expect(nextClosingDue(group.as('PETUGAS'))).toBeUndefined()
})

test('the cash tab shows a month to those who may see money', () => {
  // A collector gets null rather than an empty month.
  expect(loadCashTab(group.as('PETUGAS'))).toBeNull()
  // Without a month given, the tab shows the one the test clock stands in.
  expect(loadCashTab(group.context)).toMatchObject({ month: '2025-01', entries: [], canSetOpening: true })
  expect(loadCashTab(group.as('CASHIER'), '2024-12')).toMatchObject({
    month: '2024-12',
    canManageMoney: true,
    canSetOpening: false,
  })
})

test('funds and accounts get names that tell them apart', () => {
  const { db, context } = group
  const id = saveFund(context, { name: ' Dana pos ronda ', target: 500 })
  // A fund may keep its own name in other capitals, because the check for duplicates passes over
  // the fund being saved. The next call has no id and is refused for the same name.
  saveFund(context, { id, name: 'DANA POS RONDA', target: 700 })
  expect(() => saveFund(context, { name: 'dana pos ronda', target: 0 })).toThrow(
    'Pos dana "dana pos ronda" sudah ada',
  )
  expect(() => saveFund(context, { name: 'ab', target: 0 })).toThrow('Nama pos dana 3 sampai 40 huruf')
  // No type is given, and the account becomes a `BANK` one, as the list below shows.
  const bank = saveCashAccount(context, { name: 'BRI RT 05' })
  saveCashAccount(context, { id: bank, name: 'BRI kas' })
  expect(() => saveCashAccount(context, { name: 'Laci', type: 'COURIER' })).toThrow(
    'Jenis akun kas tidak dikenal',
  )
  expect(() => saveCashAccount(group.as('CASHIER'), { name: 'BRI kas' })).toThrow('tidak memiliki akses')

  const { funds, accounts } = loadFundsAndAccounts(context)
  expect(funds.at(-1)).toEqual({ id, name: 'DANA POS RONDA', balance: 0, target: 700, isFund: true })
  expect(accounts.at(-1)).toEqual({ id: bank, name: 'BRI kas', balance: 0, type: 'BANK' })
  // The version is 2 after one insert and one change, so the refused saves left the row alone.
  // Sort 3 puts the new fund last in the list.
  expect(queryAll(db, 'SELECT kind, sort, version FROM vivov_funds WHERE id = ?', [id])).toEqual([
    { kind: 'TERIKAT', sort: 3, version: 2 },
  ])
})
