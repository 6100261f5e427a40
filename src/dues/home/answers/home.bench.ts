import { bench, describe } from 'vitest'
import { issueReadyInvoices } from '../../../billing/issue-invoices'
import { generateDueDuesInvoices } from '../../../billing/schedules/schedule-runs'
import { inTransaction } from '../../../core/database'
import { aNeighbourhood } from '../../../testing/neighbourhood'
import { payMemberInvoices } from '../../bills/pay-member-invoices'
import { loadHome } from './home'

// 1,000 houses with three years of payments, of which 700 have paid this month. The first line is SQLite alone: it
// reads the month's bills and what is owed, and adds up accounts and funds.

const context = await aNeighbourhood()
const { db } = context
const issued = issueReadyInvoices(context, generateDueDuesInvoices(context))
inTransaction(db, () => {
  for (const id of issued.slice(0, 700))
    payMemberInvoices(context, { invoiceIds: [id], amount: 100_000, method: 'CASH', key: id })
})
const statements = [
  "SELECT id, schedule_id, occupancy FROM vivov_members WHERE status = 'AKTIF'",
  "SELECT schedule_id, status, subtotal_idr, paid_idr FROM bill_invoices WHERE app = 'VIVOV' AND period = '2028-01'",
  "SELECT schedule_id, period, subtotal_idr, paid_idr FROM bill_invoices WHERE status IN ('ISSUED', 'PART')",
  'SELECT account_id, direction, sum(amount) FROM account_transactions GROUP BY account_id, direction',
  'SELECT fund_id, sum(amount_idr) FROM vivov_cash_links GROUP BY fund_id',
].map(sql => db.connection.prepare(sql))

describe("the home's figures", () => {
  const options = { warmupIterations: 2, iterations: 10 }
  bench(
    'SQLite',
    () => {
      for (const statement of statements) statement.all([])
    },
    options,
  )
  bench(
    'service',
    () => {
      loadHome(context)
    },
    options,
  )
})
