/*
 * Profiles the member bill board with Node's own inspector and prints the 15 functions that took
 * the most time themselves; it asserts nothing. A test neighbourhood is filled with issued and
 * paid bills, and the board is then loaded 20 times while the profiler runs.
 */
import { test } from 'vitest'
import { issueReadyInvoices } from '../../billing/issue-invoices'
import { loadMonthBillStatus } from '../../billing/month-status'
import { payMemberInvoices } from '../../billing/pay-member-invoices'
import { listDueReminders } from '../../billing/reminders'
import { generateDueDuesInvoices } from '../../billing/schedule-runs'
import { execute, inTransaction, queryAll } from '../../core/database'
import { AppIdentity, editionProfileVivov } from '../../shared/identity'
import { aNeighbourhood } from '../../testing/neighbourhood'
import { computeVivovBalances } from '../cashbook/balances'
import { loadCollectorsCash } from '../cashbook/cash-holders'
import { loadMemberBillBoard } from '../members/bill-board'
import { listLongUnpaidMembers } from '../members/long-unpaid'
import { loadHome } from './home'

test('x', { timeout: 100000 }, async () => {
  AppIdentity.use(editionProfileVivov)
  const context = await aNeighbourhood()
  const issued = issueReadyInvoices(context, generateDueDuesInvoices(context))
  inTransaction(context.db, () => {
    for (const [n, id] of issued.slice(0, 700).entries())
      payMemberInvoices(context, { invoiceIds: [id], amount: 100_000, method: 'CASH', key: `h${n}` })
  })
  const { db } = context
  const all = {
    home: () => {
      loadHome(context)
    },
    balances: () => {
      computeVivovBalances(db)
    },
    status: () => {
      loadMonthBillStatus(context, '2028-01')
    },
    reminders: () => {
      listDueReminders(db)
    },
    board: () => {
      loadMemberBillBoard(context, '2028-01')
    },
    long: () => {
      listLongUnpaidMembers(context)
    },
    holders: () => {
      loadCollectorsCash(context)
    },
    drafts: () => {
      generateDueDuesInvoices(context)
    },
  }
  



// Three loads outside the profile, so that first-time work weighs less in it.
for (let i = 0; i < 3; i++) loadMemberBillBoard(context, '2028-01')
const { Session } = await import('node:inspector')
const ses = new Session(); ses.connect()
// Turns the callback into a promise, so that the steps can be awaited in order: enable comes
// before start, and the answer to stop holds the profile.
const post = (m: string) => new Promise<any>((res, rej) => ses.post(m as never, (e: unknown, r: unknown) => e ? rej(e) : res(r)))
await post('Profiler.enable'); await post('Profiler.start')
for (let i = 0; i < 20; i++) loadMemberBillBoard(context, '2028-01')
const { profile } = await post('Profiler.stop')
const self = new Map<string, number>()
// A sample is the id of the node on top of the stack, and timeDeltas has its microseconds. The key
// joins function, file and line, so that one function reached through several callers is summed up
// in one entry.
for (let i = 0; i < profile.samples.length; i++) { const n = profile.nodes.find((x: any) => x.id === profile.samples[i]); const k = n.callFrame.functionName + ' ' + n.callFrame.url.split('/').pop() + ':' + n.callFrame.lineNumber; self.set(k, (self.get(k) ?? 0) + profile.timeDeltas[i]) }
// Microseconds over 20 loads, divided by 20,000, are milliseconds per load: 46,000 prints as 2.3.
console.log([...self].sort((a, b) => b[1] - a[1]).slice(0, 15).map(([k, v]) => `${(v / 20000).toFixed(1)} ${k}`).join('\n'))
})
