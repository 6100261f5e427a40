/*
 * Measures how long the home takes to load, and beside it several of the loaders it is made of, so
 * that a slow home can be traced to one of them. All benches share one neighbourhood, filled once
 * before the first run, and they only load from it.
 */
import { bench, describe } from 'vitest'
import { issueReadyInvoices } from '../../billing/issue-invoices'
import { loadMonthBillStatus } from '../../billing/month-status'
import { payMemberInvoices } from '../../billing/pay-member-invoices'
import { listDueReminders } from '../../billing/reminders'
import { generateDueDuesInvoices } from '../../billing/schedule-runs'
import { inTransaction } from '../../core/database'
import { aNeighbourhood } from '../../testing/neighbourhood'
import { computeVivovBalances } from '../cashbook/balances'
import { loadCollectorsCash } from '../cashbook/cash-holders'
import { loadMemberBillBoard } from '../members/bill-board'
import { listLongUnpaidMembers } from '../members/long-unpaid'
import { loadHome } from './home'

const context = await aNeighbourhood()
const issued = issueReadyInvoices(context, generateDueDuesInvoices(context))
// Pays up to 700 of the issued bills, each by itself, in one transaction. The position in the list
// gives every payment its own key, from h0 to h699.
inTransaction(context.db, () => {
  for (const [n, id] of issued.slice(0, 700).entries())
    payMemberInvoices(context, { invoiceIds: [id], amount: 100_000, method: 'CASH', key: `h${n}` })
})
const { db } = context
describe('home', () => {
  bench('home', () => {
    loadHome(context)
  })
  bench('balances', () => {
    computeVivovBalances(db)
  })
  bench('status', () => {
    loadMonthBillStatus(context, '2028-01')
  })
  bench('reminders', () => {
    listDueReminders(db)
  })
  bench('board', () => {
    loadMemberBillBoard(context, '2028-01')
  })
  bench('long', () => {
    listLongUnpaidMembers(context)
  })
  bench('holders', () => {
    loadCollectorsCash(context)
  })
})
