/*
 * Checks how mistakes that were cancelled appear in the reports. A mistake undone before its
 * period ends leaves no trace in that period's report. One that was still standing when the period
 * ended stays in it, and the next report tells the correction. The year, which is added up afresh,
 * shows neither. `aTreasurer` makes the mistakes and hands back functions that undo them, so a
 * test can move the clock, publish or sync between the two, and `sums` cuts a report down to the
 * figures compared.
 */
import { expect, test } from 'vitest'
import { cancelBillPayment } from '../../../billing/cancel-payment'
import { queryOne } from '../../../core/database'
import { newId } from '../../../core/ids'
import type { ServiceContext } from '../../../core/service-context'
import { readTabularFile } from '../../../documents/tabular-file'
import type { RefundMethod } from '../../../sales/corrections/refund'
import { voidSale } from '../../../sales/corrections/void'
import { addDaysToKey } from '../../../shared/dates'
import type { GroupKind } from '../../../shared/group-kinds'
import { together, twoPhones } from '../../../testing/connected'
import { aGroup, moveClock, type TestGroup } from '../../../testing/group'
import { anIssuedBill } from '../../../testing/issued-bill'
import { setUpPricedHouses } from '../../../testing/priced-houses'
import { payMemberInvoices } from '../../bills/pay-member-invoices'
import { loadCashTab } from '../../cashbook/answers/cash-tab'
import { correctBoxCount, saveBoxCount } from '../../cashbook/boxes/box-counts'
import { cancelVivovExpense, recordVivovExpense } from '../../cashbook/expenses'
import { recordOtherIncome } from '../../cashbook/other-income'
import { refundSaleFromFunds } from '../../cashbook/sale-returns'
import { listActiveFunds, listBookCashAccounts } from '../../ledger/funds'
import { publishClosing } from '../closing-steps'
import { buildCashBookXlsx } from '../documents/cash-book-sheet'
import { loadClosingReport, yearlyCashReport } from './reports'

const reason = 'salah catat'

/**
 * Just what `aTreasurer` needs, so that it works for a single group as well as for either of two
 * synced phones.
 */
type Phone = Pick<TestGroup, 'db' | 'context'>

/** Each act answers how it is undone, on this phone or on another. */
function aTreasurer({ db, context }: Phone) {
  const [{ id: accountId }] = listBookCashAccounts(db)
  const [{ id: fundId }, { id: emptyFund }] = listActiveFunds(db)
  return {
    earn(amount: number) {
      const income = { requestKey: newId(), amount, fundId, kind: 'SUMBANGAN', method: 'CASH' }
      const saleId = recordOtherIncome(context, income)
      // Called without arguments, it gives the whole sale back in cash on the phone that recorded
      // it. `VOID` cancels the sale itself, and then `qtyMilli` plays no part.
      return ({ method = 'CASH', qtyMilli = 1000, on = context }: GivenBack = {}): void => {
        const item = 'SELECT id FROM sale_items WHERE sale_id = ?'
        // Looked up on the phone that undoes, at the moment of undoing. With another phone in
        // `on`, the sale must have been synced there first, or there is no row to take the id
        // from.
        const { id } = queryOne<{ id: string }>(on.db, item, [saleId])!
        const lines = [{ saleItemId: id, qtyMilli, restock: false }]
        const idempotencyKey = `refund-${newId()}`
        if (method === 'VOID') voidSale(on, { saleId, reason })
        else refundSaleFromFunds(on, { idempotencyKey, saleId, lines, method, reason })
      }
    },
    spend(amount: number, from = fundId) {
      const draft = { amount, purpose: 'Listrik', fundId: from, accountId, noReceiptReason: 'hilang' }
      const id = recordVivovExpense(context, draft)
      return () => cancelVivovExpense(context, id, reason)
    },
    /** The general fund lends what another lacks. */
    spendBorrowed(amount: number) {
      // Goes through `this`, so it has to be called on the treasurer object and not pulled out of
      // it.
      return this.spend(amount, emptyFund)
    },
    /** For a bill of 50,000. What is too much becomes credit. */
    takePayment(amount: number) {
      // Each payment gets a new bill, whose id serves as the payment's key too. Paying 120,000
      // leaves 70,000 of credit, paying 50,000 leaves none.
      const bill = this.bill()
      const payment = { invoiceIds: [bill], amount, method: 'CASH', key: bill }
      const [{ paymentId }] = payMemberInvoices(context, payment)
      return () => cancelBillPayment(context, paymentId, reason)
    },
    bill() {
      // A function and not a value, because it is asked again after the houses are set up. They
      // are made once, at the first bill. Later bills go to the same member, so credit left by one
      // payment can meet the next bill.
      const member = () => queryOne<{ id: string }>(db, 'SELECT id FROM vivov_members')
      if (!member()) setUpPricedHouses(context, [{ block: 'A', first: 1, last: 1 }])
      return anIssuedBill(context, member()!.id, { period: `X:${newId()}`, amount: 50_000 })
    },
    countBox(typedTotal: number) {
      const pair = { counter: 'Pak Budi', witness: 'Bu Sri' }
      const id = saveBoxCount(context, {
        requestKey: newId(),
        box: 'JUMAT',
        sheets: {},
        typedTotal,
        ...pair,
      })
      // The amount is what the box really held, not what to take off. Left out it is 0, which
      // undoes the count altogether.
      return (amount = 0) => correctBoxCount(context, id, { amount, reason, ...pair })
    },
  }
}

interface GivenBack {
  method?: RefundMethod | 'VOID'
  /** Of 1,000. */
  qtyMilli?: number
  on?: ServiceContext
}

/**
 * Leaves out ids, dates and counts of entries, so that reports can be compared by label and
 * amount.
 */
const sums = ({ in: moneyIn, out, moves, closing }: ReturnType<typeof loadClosingReport>) => ({
  in: moneyIn.groups.map(({ label, amount }) => [label, amount]),
  out: out.groups.map(({ label, amount }) => [label, amount]),
  moves: moves.length,
  closing: closing.total,
})

/**
 * One scenario for two kinds of group: the first closes its books by month, the second by week.
 * The amounts are the same, so the reports must agree apart from the label of the correction.
 */
interface Group {
  kind: GroupKind
  periods: [first: string, second: string, third: string]
  /** The last day of the first period, and when the others are over. */
  days: [last: string, secondIsOver: string, thirdIsOver: string]
  corrected: string
  /**
   * Calling it makes the mistakes and answers how to undo them, so those recorded directly in the
   * list all stand in the books together before the first is undone.
   */
  mistakes: (treasurer: ReturnType<typeof aTreasurer>) => (() => unknown)[]
  /** "Masuk" and "Keluar" of February and March. */
  cashTab: [february: number[], march: number[]]
}

const neighbourhood: Group = {
  kind: 'LINGKUNGAN',
  periods: ['2025-02', '2025-03', '2025-04'],
  days: ['2025-02-28', '2025-04-02', '2025-05-02'],
  corrected: 'Koreksi Februari 2025',
  // The first entry is itself a function: that sale is recorded and voided only once the loop
  // reaches it. The others cover a refund, a bill paid 70,000 too high, an expense, and an expense
  // from a fund that has to borrow.
  mistakes: treasurer => [
    () => treasurer.earn(10_000_000)({ method: 'VOID' }),
    treasurer.earn(270_000),
    treasurer.takePayment(120_000),
    treasurer.spend(70_000),
    treasurer.spendBorrowed(80_000),
  ],
  cashTab: [
    [523_000, 200_000],
    [0, 23_000],
  ],
}

const mosque: Group = {
  kind: 'IBADAH',
  periods: ['2025-W06', '2025-W07', '2025-W08'],
  days: ['2025-02-09', '2025-02-17', '2025-02-24'],
  corrected: 'Koreksi Pekan 6, 3 sampai 9 Feb 2025',
  // The box count is undone with no amount, so its 10,000,000 falls to 0.
  mistakes: treasurer => [treasurer.countBox(10_000_000), treasurer.earn(270_000), treasurer.spend(70_000)],
  cashTab: [
    [500_000, 200_000],
    [0, 0],
  ],
}

test.each([neighbourhood, mosque])(
  'reports ($kind) agree with paper, whenever a mistake is cancelled',
  async ({ kind, periods, days, corrected, mistakes, cashTab }) => {
    const phone = await aGroup({ kind })
    const { context } = phone
    const treasurer = aTreasurer(phone)
    const [lastDay, ...over] = days

    moveClock('2025-02-05')
    treasurer.earn(500_000)
    treasurer.spend(200_000)
    // Undone on the day they were made, these must leave no trace in any report below, neither as
    // income nor as a correction.
    for (const undo of mistakes(treasurer)) undo()
    // Both incomes are in the books when the period ends. One is undone twenty minutes later,
    // before the report is published, the other just after it. The report must treat them alike.
    moveClock(`${lastDay}T23:50`)
    const undoAfterMidnight = treasurer.earn(20_000)
    const undoAfterReport = treasurer.earn(3000)
    moveClock(`${addDaysToKey(lastDay, 1)}T00:10`)
    undoAfterMidnight()
    publishClosing(context, periods[0])
    undoAfterReport()
    // `periods[0]` is already published, hence the shift by one. Each day lies after the end of
    // its period, as a period can't be closed before it is over.
    for (const [index, day] of over.entries()) {
      moveClock(day)
      publishClosing(context, periods[index + 1])
    }

    // 500,000 + 20,000 + 3,000 = 523,000 comes in and 200,000 goes out, which leaves 323,000. The
    // second period takes back 20,000 + 3,000, although one of the two was undone before the first
    // report was published. The third has nothing left to tell.
    expect(periods.map(period => sums(loadClosingReport(context, period)))).toEqual([
      { in: [['Sumbangan', 523_000]], out: [['Listrik', 200_000]], moves: 0, closing: 323_000 },
      { in: [], out: [[corrected, 23_000]], moves: 0, closing: 300_000 },
      { in: [], out: [], moves: 0, closing: 300_000 },
    ])
    // Income and correction fall in the same year, so both drop out and only the true 500,000 and
    // 200,000 remain.
    expect(sums(yearlyCashReport(context, 2025))).toEqual({
      in: [['Sumbangan', 500_000]],
      out: [['Listrik', 200_000]],
      moves: 0,
      closing: 300_000,
    })
    const tabs = ['2025-02', '2025-03'].map(month => loadCashTab(context, month)!)
    // The tab goes by calendar month. The neighbourhood's corrections are dated 1 March and show
    // there as 23,000 out, while the mosque's are dated 10 February and cancel out within the
    // month.
    expect(tabs.map(({ moneyIn, moneyOut }) => [moneyIn, moneyOut])).toEqual(cashTab)
    const sheet = buildCashBookXlsx(context, '2025-01-01', '2025-12-31')
    const { rows } = readTabularFile(context, sheet, 'kas.xlsx')
    // Column 2 holds money in and column 3 money out, which gets a minus sign here. Just two rows
    // are left: the sheet of the year has no line for anything undone.
    expect(rows.map(({ cells }) => cells[2] || `-${cells[3]}`).sort()).toEqual(['-200000', '500000'])
  },
)

test('a box that was counted too high is told with what it held; a later correction is told by itself', async () => {
  const phone = await aGroup({ kind: 'IBADAH' })
  const { context } = phone
  const treasurer = aTreasurer(phone)
  treasurer.countBox(700_000)(70_000)
  moveClock('2025-02-05')
  // Corrected before the week is published, so the week tells 1,000,000 and not the 10,000,000
  // first typed. With the uncorrected 2,000,000 below that makes 3,000,000.
  treasurer.countBox(10_000_000)(1_000_000)
  const correct = treasurer.countBox(2_000_000)
  expect(loadCashTab(context)).toMatchObject({ moneyIn: 3_000_000, moneyOut: 0 })
  moveClock('2025-02-10')
  publishClosing(context, '2025-W06')
  correct(200_000)
  moveClock('2025-02-17')
  // The opening 70,000 plus 3,000,000 gives 3,070,000. Lowering the published 2,000,000 to 200,000
  // takes off 1,800,000 a week later and leaves 1,270,000. The year shows that as income alone:
  // 70,000 + 1,000,000 + 200,000.
  expect(['2025-W06', '2025-W07'].map(week => sums(loadClosingReport(context, week)))).toEqual([
    { in: [['Infaq Jumat', 3_000_000]], out: [], moves: 0, closing: 3_070_000 },
    { in: [], out: [['Koreksi kotak amal', 1_800_000]], moves: 0, closing: 1_270_000 },
  ])
  expect(sums(yearlyCashReport(context, 2025))).toMatchObject({ in: [['Infaq Jumat', 1_270_000]], out: [] })
})

// A full refund in cash wipes out the income, but these two don't. By transfer the money leaves in
// another way than it came, and 400 of 1,000 gives back only 40,000 of the 100,000. Both sides
// therefore stay in the report.
test.each<[string, GivenBack, out: number]>([
  ['by transfer', { method: 'TRANSFER' }, 100_000],
  ['in part', { qtyMilli: 400 }, 40_000],
])('money that was given back %s did come', async (_, givenBack, out) => {
  const phone = await aGroup()
  aTreasurer(phone).earn(100_000)(givenBack)
  expect(sums(loadClosingReport(phone.context, '2025-01'))).toMatchObject({
    in: [['Sumbangan', 100_000]],
    out: [['Sumbangan', out]],
  })
})

test('credit that paid a bill by mistake moves nothing', async () => {
  const phone = await aGroup()
  const { db, context } = phone
  const treasurer = aTreasurer(phone)
  treasurer.takePayment(100_000)
  // The first payment left 50,000 of credit. This bill goes to the same member and is settled from
  // it with no payment made here, which the report shows as one move between funds.
  treasurer.bill()
  const moves = () => loadClosingReport(context, '2025-01').moves
  expect(moves()).toHaveLength(1)
  const { id } = queryOne<{ id: string }>(db, "SELECT id FROM bill_payments WHERE method = 'SALDO'")!
  cancelBillPayment(context, id, reason)
  expect(moves()).toEqual([])
})

test('what another phone has cancelled is told when the report had told of it, and only then', async () => {
  const { a, b } = await twoPhones(await aGroup())
  const undo = aTreasurer(a).earn(10_000_000)
  await together(a, b)
  // The cancellation is dated in January but stays on the second phone. The first one publishes
  // January without knowing of it, so the report still tells 10,000,000.
  undo({ on: b.context })
  aTreasurer(b).earn(400_000)()
  moveClock('2025-02-02')
  publishClosing(a.context, '2025-01')
  await together(a, b)
  moveClock('2025-03-02')
  // After the sync both phones must agree. The cancellation comes up in February as "Susulan",
  // being dated in the month that was closed. The 400,000 appears nowhere, as no report had told
  // of it before it was undone.
  for (const { context } of [a, b])
    expect(['2025-01', '2025-02'].map(month => sums(loadClosingReport(context, month)))).toEqual([
      { in: [['Sumbangan', 10_000_000]], out: [], moves: 0, closing: 10_000_000 },
      { in: [], out: [['Susulan Januari 2025', 10_000_000]], moves: 0, closing: 0 },
    ])
})

test('a payment that nobody paid, missing in a published count and cancelled later, is in no sum of the year', async () => {
  const phone = await aGroup()
  const { db, context } = phone
  const treasurer = aTreasurer(phone)
  treasurer.earn(500_000)
  const cancel = treasurer.takePayment(50_000)
  moveClock('2025-02-02')
  const [{ id: box }, { id: bank }] = listBookCashAccounts(db)
  // The books hold 550,000 in the box and nothing in the bank, so the count finds 50,000 too
  // little in one and 5,000 too much in the other.
  const count = { actual: { [box]: 500_000, [bank]: 5000 }, reason: 'belum ketemu', causes: {} }
  publishClosing(context, '2025-01', { count })
  cancel()
  const { in: moneyIn, out, diff, closing } = yearlyCashReport(context, 2025)
  const differences = diff?.accounts.map(({ amount }) => amount)
  // Cancelling the payment explains the missing 50,000, so payment and shortage both vanish from
  // the year. The 5,000 in the bank remains: 500,000 + 5,000 = 505,000.
  expect([moneyIn.total, out.total, differences, closing.total]).toEqual([500_000, 0, [5000], 505_000])
})
