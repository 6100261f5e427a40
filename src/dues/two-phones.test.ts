import { expect, test } from 'vitest'
import { loadSessionUser } from '../access/session-user'
import { cancelBillPayment } from '../billing/cancel-payment'
import { issueReadyInvoices } from '../billing/issue-invoices'
import { payMemberInvoices } from '../billing/pay-member-invoices'
import { generateDueDuesInvoices } from '../billing/schedule-runs'
import { applyCreditToInvoices } from '../billing/use-credit'
import { MAIN_DATABASE } from '../app/start-up'
import { type AppDatabase, execute, queryAll, queryOne } from '../core/database'
import { contractTables } from '../core/schema/contract'
import { saveSyncSettings } from '../core/sync-settings'
import type { ServiceContext } from '../core/service-context'
import { voidSale } from '../sales/void'
import { aGroup, aPhone, moveClock, PIN } from '../testing/group'
import { computeVivovBalances } from './cashbook/balances'
import { approveExpenseLater, cancelVivovExpense, recordVivovExpense } from './cashbook/expenses'
import { handOverCash } from './cashbook/collector-cash'
import { listActiveFunds, listBookCashAccounts } from './cashbook/funds'
import { recordOtherIncome } from './cashbook/other-income'
import { runVivovSetup } from './group/first-setup'

type Act = (context: ServiceContext, ids: { payment: string; expense: string; income: string }) => void

test.each<[string, Act]>([
  ['cancel an overpayment', (context, { payment }) => cancelBillPayment(context, payment, 'salah catat')],
  ['cancel an expense', (context, { expense }) => cancelVivovExpense(context, expense, 'salah catat')],
  ['approve an expense', (context, { expense }) => approveExpenseLater(context, expense)],
  ['void an income', (context, { income }) => void voidSale(context, { saleId: income, reason: 'salah' })],
  ['count the cash', context => void handOverCash(context, 5000)],
  [
    'issue bills that credit pays',
    context => {
      moveClock('2025-02-03')
      applyCreditToInvoices(context, issueReadyInvoices(context, generateDueDuesInvoices(context)))
    },
  ],
])('two phones that are offline %s: it counts once when they meet', async (_, act) => {
  const { context, db, env, as } = await aGroup()
  runVivovSetup(context, {
    address: '',
    area: '',
    fees: [{ code: 'keamanan', prices: { DIHUNI: 50_000 } }],
    houses: [{ block: 'A', first: 1, last: 2 }],
    startMonth: '2025-01',
  })
  const [bill] = issueReadyInvoices(context, generateDueDuesInvoices(context))
  const [general, bound] = listActiveFunds(db).map(({ id }) => id)
  const income = { requestKey: 'form', amount: 70_000, fundId: general, kind: 'LAIN', method: 'CASH' }
  const ids = {
    income: recordOtherIncome(context, income),
    payment: payMemberInvoices(context, { invoiceIds: [bill], amount: 80_000, method: 'CASH', key: 'k' })[0].paymentId,
    expense: recordVivovExpense(as('CASHIER'), {
      amount: 20_000,
      purpose: 'Sabun',
      fundId: bound,
      accountId: listBookCashAccounts(db)[0].id,
    }),
  }
  const other = await aPhone(env.storage.exportBytes(MAIN_DATABASE))
  const phones = [context, { ...context, db: other.db, files: other.files }]
  const [alone] = phones.map((phone, index) => {
    saveSyncSettings(phone.db, { enabled: true, deviceCode: `HP${index}` })
    act(phone, ids)
    return booksOf(phone.db)
  })
  copyRows(other.db, db)
  copyRows(db, other.db)
  expect(phones.map(phone => booksOf(phone.db))).toEqual([alone, alone])
})

const booksOf = (db: AppDatabase) => ({
  ...computeVivovBalances(db),
  bills: queryAll(db, 'SELECT number, status, paid_idr FROM bill_invoices ORDER BY number'),
  credits: queryAll(db, 'SELECT amount FROM customer_credits ORDER BY at, id'),
})

/** As phones do that meet: what the other one lacks, or has in an older form. */
function copyRows(from: AppDatabase, to: AppDatabase): void {
  for (const { name, syncKey, columns } of contractTables(from.contract)) {
    if (name === 'settings') continue
    const names = columns.map(column => `"${column.name}"`)
    const newer = columns.some(column => column.name === 'updated_at')
      ? `UPDATE SET ${names.map(column => `${column} = excluded.${column}`)} WHERE excluded.updated_at > "${name}".updated_at`
      : 'NOTHING'
    for (const row of queryAll<Record<string, string>>(from, `SELECT * FROM "${name}"`))
      execute(
        to,
        `INSERT INTO "${name}" (${names}) VALUES (${names.map(() => '?')}) ON CONFLICT ("${syncKey}") DO ${newer}`,
        columns.map(column => row[column.name]),
      )
  }
}
