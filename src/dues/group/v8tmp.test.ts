/*
 * Times the home's answer and several other reads over a test neighbourhood and prints the
 * figures; it asserts nothing. Bills are issued first and up to 700 of them paid, so that the
 * reads have payments to work through. Then the statements that loadHome runs are recorded, run
 * again without the service code around them, and summed up by their SQL text.
 */
import { test } from 'vitest'
import { AppIdentity, editionProfileVivov } from '../../shared/identity'
AppIdentity.use(editionProfileVivov)
import { issueReadyInvoices } from '../../billing/issue-invoices'
import { loadMonthBillStatus } from '../../billing/month-status'
import { payMemberInvoices } from '../../billing/pay-member-invoices'
import { listDueReminders } from '../../billing/reminders'
import { generateDueDuesInvoices } from '../../billing/schedule-runs'
import { inTransaction, queryAll } from '../../core/database'
import { aNeighbourhood } from '../../testing/neighbourhood'
import { computeVivovBalances } from '../cashbook/balances'
import { loadCollectorsCash } from '../cashbook/cash-holders'
import { nextClosingDue } from '../cashbook/cash-tab'
import { countPaidMembers } from '../members/bill-board'
import { listLongUnpaidMembers } from '../members/long-unpaid'
import { loadHome } from './home'

test('x', async () => {
  const context = await aNeighbourhood()
  const { db } = context
  const issued = issueReadyInvoices(context, generateDueDuesInvoices(context))
  inTransaction(db, () => {
    for (const [n, id] of issued.slice(0, 700).entries())
      payMemberInvoices(context, { invoiceIds: [id], amount: 100_000, method: 'CASH', key: `h${n}` })
  })
  // Prints the median of 15 runs in milliseconds: ts[7] has seven times below it and seven above,
  // so that one slow first run does not shift it.
  const time = (name: string, f: () => unknown) => {
    const ts: number[] = []
    for (let i = 0; i < 15; i++) { const a = performance.now(); f(); ts.push(performance.now() - a) }
    // Without the comparator the numbers would be sorted as text, with 10.5 before 9.2.
    ts.sort((a, b) => a - b)
    console.log(name, ts[7].toFixed(2))
  }
  time('home', () => loadHome(context))
  time('balances', () => computeVivovBalances(db))
  time('closing', () => nextClosingDue(context))
  time('status', () => loadMonthBillStatus(context, '2028-01'))
  time('reminders', () => listDueReminders(db))
  time('paid', () => countPaidMembers(context, '2028-01'))
  time('long', () => listLongUnpaidMembers(context))
  time('holders', () => loadCollectorsCash(context))
  // every statement of the home, replayed
  const calls: [string, any][] = []
  const seen = db.connection.prepare.bind(db.connection)
  // Emptied before prepare is replaced: a statement kept from an earlier call would not pass
  // through the recorder.
  db.statements.clear()
  ;(db.connection as any).prepare = (sql: string) => { const s = seen(sql); const all = s.all.bind(s); s.all = (v: any) => { calls.push([sql, v]); return all(v) }; return s }
  loadHome(context)
  ;(db.connection as any).prepare = seen
  // Prepared ahead of the timing, so that the replay measures running alone.
  const st = calls.map(([sql, v]) => [seen(sql), v, sql] as const)
  console.log(calls.length)
  time('replay', () => { for (const [s, v] of st) s.all(v) })
  const by = new Map<string, [number, number]>()
  // Adds up runs and time for each SQL text: two runs of 0.3 and 0.5 ms end as [2, 0.8].
  for (const [s, v, sql] of st) { const a = performance.now(); s.all(v); const d = performance.now() - a; const e = by.get(sql) ?? [0, 0]; by.set(sql, [e[0] + 1, e[1] + d]) }
  for (const [sql, [n, d]] of [...by].sort((a, b) => b[1][1] - a[1][1]).slice(0, 14)) console.log(n, d.toFixed(2), sql.replace(/\s+/g, ' ').slice(0, 170))
  console.log(queryAll(db, "select status, count(*) n from bill_invoices group by status"))
}, 120000)
