/*
 * Checks what happens when two offline phones of one group act on the same books and then exchange
 * rows. twoPhones fills a group's books, copies the database to a second phone and returns both
 * with the ids to act on. The tests let the phones act apart, have meet copy rows both ways and
 * settle the invoices, and compare the results through booksOf. The same act done on both phones
 * has to count once, while different payments have to be kept. Rows travel by plain SQL here,
 * without a server.
 */
import { expect, test } from 'vitest'
import { cancelBillPayment } from '../billing/cancel-payment'
import { addInvoiceLine, keepBothPayments } from '../billing/edit-invoice'
import { issueReadyInvoices } from '../billing/issue-invoices'
import { generateDueDuesInvoices } from '../billing/schedules/schedule-runs'
import { settleInvoicesAfterSync } from '../billing/settle-invoice'
import { type AppDatabase, execute, queryAll } from '../core/database'
import { contractTables } from '../core/schema/contract'
import type { ServiceContext } from '../core/service-context'
import { saveSyncSettings } from '../core/sync-settings'
import { voidSale } from '../sales/void'
import { runVivovSetup } from '../setup/first-setup'
import { MAIN_DATABASE } from '../shell/start-up'
import { aGroup, aPhone, moveClock } from '../testing/group'
import { applyCreditToInvoices } from './bills/issue-bills'
import { payMemberInvoices } from './bills/pay-member-invoices'
import { handOverCash } from './cashbook/collectors/collector-cash'
import { cancelVivovExpense, recordVivovExpense } from './cashbook/expenses'
import { saveOpeningBalances } from './cashbook/opening-balances'
import { recordOtherIncome } from './cashbook/other-income'
import { publishClosing } from './closings/closing-steps'
import { computeVivovBalances } from './ledger/balances'
import { listActiveFunds, listBookCashAccounts, TITIPAN } from './ledger/funds'

type Act = (context: ServiceContext, ids: Records) => unknown
type Records = Awaited<ReturnType<typeof twoPhones>>['ids']

/**
 * Two phones of one group that are offline. Houses A-1 and A-2 owe 50,000 each for January; A-1 paid 80,000. An income
 * of 70,000 came in, and an expense of 20,000 made one fund borrow from another.
 */
async function twoPhones() {
  const { context, db, env } = await aGroup()
  runVivovSetup(context, {
    address: '',
    area: '',
    fees: [{ code: 'keamanan', prices: { DIHUNI: 50_000 } }],
    houses: [{ block: 'A', first: 1, last: 2 }],
    startMonth: '2025-01',
  })
  const [paidBill, openBill] = issueReadyInvoices(context, generateDueDuesInvoices(context))
  const [general, bound] = listActiveFunds(db).map(({ id }) => id)
  const [{ id: accountId }] = listBookCashAccounts(db)
  const income = { requestKey: 'form', amount: 70_000, fundId: general, kind: 'LAIN', method: 'CASH' }
  // Properties are evaluated from top to bottom, so the income and the overpayment are in the
  // books before the expense. Together they leave 70,000 + 80,000 - 20,000 = 130,000, on which the
  // totals expected below build.
  const ids = {
    openBill,
    income: recordOtherIncome(context, income),
    payment: pay(context, paidBill, 80_000),
    expense: recordVivovExpense(context, { amount: 20_000, purpose: 'Sabun', fundId: bound, accountId }),
  }
  // Copied after the records above, so both phones know the same ids and differ only by what they
  // do from here on. The second context shares the rest of the first one, such as its user, and
  // replaces the database and the files.
  const other = await aPhone(env.storage.exportBytes(MAIN_DATABASE))
  const phones = [context, { ...context, db: other.db, files: other.files }]
  for (const [index, { db }] of phones.entries())
    saveSyncSettings(db, { enabled: true, deviceCode: `HP${index}` })
  return { phones, ids }
}

/**
 * The key consists of method and amount, so two payments in one test must differ in one of them to
 * have keys of their own.
 */
const pay = (context: ServiceContext, invoiceId: string, amount: number, method = 'CASH'): string =>
  payMemberInvoices(context, { invoiceIds: [invoiceId], amount, method, key: `${method}-${amount}` })[0]
    .paymentId

/**
 * Selects no ids of bills or credits and sorts both lists, so the comparison rests on numbers,
 * states and amounts, not on the order in which rows arrived.
 */
const booksOf = ({ db }: ServiceContext) => ({
  ...computeVivovBalances(db),
  bills: queryAll(db, 'SELECT number, status, paid_idr AS paid FROM bill_invoices ORDER BY number'),
  credits: queryAll(db, 'SELECT amount FROM customer_credits ORDER BY amount').map(({ amount }) => amount),
})

test.each<[string, Act]>([
  ['cancel the same overpayment', (phone, { payment }) => cancelBillPayment(phone, payment, 'salah catat')],
  ['cancel the same expense', (phone, { expense }) => cancelVivovExpense(phone, expense, 'salah catat')],
  ['void the same income', (phone, { income }) => voidSale(phone, { saleId: income, reason: 'salah catat' })],
  [
    'publish the same month, whose cash is short',
    phone => {
      moveClock('2025-02-03')
      const [{ id: account }] = listBookCashAccounts(phone.db)
      // The cash account holds 130,000, so this count is 5,000 short. Both phones book that
      // difference, and after the exchange it must be there once.
      publishClosing(phone, '2025-01', { count: { actual: { [account]: 125_000 }, reason: 'hilang' } })
    },
  ],
  ['count the same cash', phone => handOverCash(phone, 5000)],
  [
    'enter the same opening balances',
    phone => {
      const [{ id: account }] = listBookCashAccounts(phone.db)
      const [{ id: fund }] = listActiveFunds(phone.db)
      // The third amount equals the first: 90,000 has to stand at the end although 40,000 came in
      // between on both phones.
      for (const amount of [90_000, 40_000, 90_000])
        saveOpeningBalances(phone, { [account]: amount }, { [fund]: amount })
    },
  ],
  [
    'issue the same bills, which credit pays',
    phone => {
      moveClock('2025-02-03')
      // January left A-1 a credit of 80,000 - 50,000 = 30,000, which both phones put towards the
      // new bill.
      applyCreditToInvoices(phone, issueReadyInvoices(phone, generateDueDuesInvoices(phone)))
    },
  ],
])('two phones %s: it counts once', async (_, act) => {
  const { phones, ids } = await twoPhones()
  // Keeps the first phone's books as they are before the exchange: they show what the act does
  // when it is done once.
  const [alone] = phones.map(phone => {
    act(phone, ids)
    return booksOf(phone)
  })
  meet(phones)
  expect(phones.map(booksOf)).toEqual([alone, alone])
})

// Totals start from the 130,000 of twoPhones. In the second case 30,000 + 50,000 = 80,000 meets a
// bill of 50,000, so 30,000 becomes credit and the total is 210,000. In the third the bill drops
// to 40,000, which leaves 10,000 of the 50,000 paid as credit.
test.each<[string, Act, Act, { paid: number; credit: number; total: number }]>([
  [
    'parts of one bill',
    (phone, { openBill }) => pay(phone, openBill, 20_000),
    (phone, { openBill }) => pay(phone, openBill, 25_000, 'TRANSFER'),
    { paid: 45_000, credit: 0, total: 175_000 },
  ],
  [
    'more than the bill asks',
    (phone, { openBill }) => pay(phone, openBill, 30_000),
    (phone, { openBill }) => pay(phone, openBill, 50_000, 'TRANSFER'),
    { paid: 50_000, credit: 30_000, total: 210_000 },
  ],
  [
    'all that a bill asked before it was lowered',
    (phone, { openBill }) => pay(phone, openBill, 50_000),
    (phone, { openBill }) =>
      addInvoiceLine(phone, openBill, {
        kind: 'DISCOUNT',
        code: 'DISCOUNT',
        label: 'sakit',
        amountIdr: -10_000,
        note: '',
      }),
    { paid: 40_000, credit: 10_000, total: 180_000 },
  ],
])('two phones take %s: nothing is lost', async (_, here, there, { paid, credit, total }) => {
  const { phones, ids } = await twoPhones()
  here(phones[0], ids)
  // Gives the second act a time of its own. copyRows replaces a row only by one with a later
  // updated_at, so with equal times each phone would keep its own version.
  moveClock('2025-01-10T10:00')
  there(phones[1], ids)
  // Settling comes after the copying, so what it writes reaches the other phone at the second
  // meeting.
  for (const _exchange of [1, 2]) meet(phones)
  const [first, second] = phones.map(booksOf)
  expect(first).toEqual(second)
  expect(first).toMatchObject({ total, bills: [{}, { paid }] })
  // The other 30,000 is A-1's credit from January. In the second case the deposits are thus 30,000
  // + 30,000 = 60,000.
  expect(first.funds.at(-1)).toMatchObject({ id: TITIPAN, balance: credit + 30_000 })
  // No credit row is expected for an amount of 0. sort() compares as text, which agrees with the
  // query's numeric order as long as the amounts have equally many digits.
  expect(first.credits).toEqual([credit, 30_000].filter(amount => amount > 0).sort())
})

test('what was paid twice becomes credit once an officer says that both are right', async () => {
  const { phones, ids } = await twoPhones()
  const payments = phones.map((phone, index) => pay(phone, ids.openBill, 50_000, ['CASH', 'QRIS'][index]))
  meet(phones)
  // Only January's credit shows so far. Two payments of the full 50,000 are not turned into credit
  // by the exchange alone, unlike the unequal ones in the table above.
  expect(booksOf(phones[0]).credits).toEqual([30_000])
  keepBothPayments(phones[0], payments[1])
  expect(booksOf(phones[0]).credits).toEqual([30_000, 50_000])
})

/** Each gets the rows that the other one has, or has in a newer form. */
function meet([here, there]: readonly ServiceContext[]): void {
  // After the first copy this phone holds the newer version of each revised row, so the second
  // copy brings the other one level with it.
  copyRows(there.db, here.db)
  copyRows(here.db, there.db)
  for (const phone of [here, there]) settleInvoicesAfterSync(phone, new Set(['bill_payments']))
}

function copyRows(from: AppDatabase, to: AppDatabase): void {
  for (const { name, syncKey, columns } of contractTables(from.contract)) {
    // Settings stay out of the exchange, so each phone keeps its own.
    if (name === 'settings') continue
    const names = columns.map(column => `"${column.name}"`)
    // A table without updated_at has no newer form of a row: whichever row is there first stays.
    const isRevised = columns.some(column => column.name === 'updated_at')
    // An array in a template is joined with commas, which gives the lists of columns and
    // placeholders. Rows are matched by the sync key. Nothing is deleted: a row missing in the
    // target is inserted again.
    const sql = `INSERT INTO "${name}" (${names}) VALUES (${names.map(() => '?')}) ON CONFLICT ("${syncKey}") DO ${
      isRevised
        ? `UPDATE SET ${names.map(column => `${column} = excluded.${column}`)} WHERE excluded.updated_at > "${name}".updated_at`
        : 'NOTHING'
    }`
    for (const row of queryAll<Record<string, string>>(from, `SELECT * FROM "${name}"`))
      execute(
        to,
        sql,
        columns.map(column => row[column.name]),
      )
  }
}
