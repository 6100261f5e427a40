/*
 * Times the cash reports next to the bare SQLite reads beneath them, so that the gap shows what
 * the TypeScript on top costs. One group is built while the module loads, and the benches share
 * it. Each pair runs its prepared statements in one bench and the service function in the other.
 */
import { bench, describe } from 'vitest'
import { startOfDay } from '../../../group/days'
import { aNeighbourhood } from '../../../testing/neighbourhood'
import { listCashBookEntries } from '../../ledger/cash-book'
import { publishClosing } from '../closing-steps'
import { loadClosingReport, yearlyCashReport } from './reports'

// 1,000 houses with three years of payments, closed up to November 2027. The first lines are SQLite alone.

const context = await aNeighbourhood()
const { db } = context
// December 2027 must stay open: a locked closing answers with its stored snapshot, and the bench
// would time that lookup instead of the building of a report.
publishClosing(context, '2027-11')
const options = { warmupIterations: 1, iterations: 5 }

const plainly = (sql: string, values: string[] = []) => {
  // Prepared once, outside the returned function, so the timing holds running the query and
  // fetching its rows but not compiling the SQL.
  const statement = db.connection.prepare(sql)
  return () => statement.all(values)
}

const readMoneySince = (at: string) => [
  plainly(
    'SELECT id, account_id, at, direction, amount, note, ref_type, ref_id FROM account_transactions WHERE at >= ?',
    [at],
  ),
  plainly(
    'SELECT sale_id, amount_idr, fund_id, fee_code FROM vivov_cash_links WHERE at >= ? ORDER BY at, id',
    [at],
  ),
]

function against(statements: readonly (() => unknown)[], service: () => unknown): void {
  bench('SQLite', () => void statements.map(run => run()), options)
  bench('service', () => void service(), options)
}

// Beside the month's own rows it reads which money there is of earlier days, and which of it the reports have told.
describe('the report of a month', () =>
  against(
    [
      ...readMoneySince(startOfDay(db, '2027-12-01')),
      plainly("SELECT status FROM bill_invoices WHERE period = '2027-12'"),
      plainly('SELECT * FROM vivov_closings'),
      plainly('SELECT id, ref_id FROM account_transactions'),
      plainly('SELECT DISTINCT sale_id FROM vivov_cash_links'),
    ],
    () => loadClosingReport(context, '2027-12'),
  ))

// Two more years came after it.
const year = ['2025-01-01', '2026-01-01'].map(day => startOfDay(db, day))

// The year is half-open: the start of 1 January 2025 counts and that of 1 January 2026 doesn't.
describe('the report of a year', () =>
  against(
    [
      plainly(
        'SELECT substr(at, 1, 7), direction, sum(amount) FROM account_transactions WHERE at >= ? AND at < ? GROUP BY 1, 2',
        year,
      ),
      plainly(
        'SELECT fund_id, fee_code, sum(amount_idr), count(*) FROM vivov_cash_links WHERE at >= ? AND at < ? GROUP BY 1, 2',
        year,
      ),
    ],
    () => yearlyCashReport(context, 2025),
  ))

describe('the whole cash book', () => against(readMoneySince(''), () => listCashBookEntries(db)))
