/*
 * Measures monthly billing and single payments, each beside bare SQLite inserts of the same rows.
 * Each measurement first runs the service once to learn which rows it writes, then registers both
 * benches. The month, the open bills and the copy counter are shared, so every run works on from
 * the state that earlier runs left.
 */
import { bench, describe } from 'vitest'
import { issueReadyInvoices } from '../../billing/issue-invoices'
import { generateDueDuesInvoices } from '../../billing/schedules/schedule-runs'
import { openDuesAutoShift } from '../../cash/auto-shifts'
import { execute, queryAll, queryOne } from '../../core/database'
import { setAppClock } from '../../core/time'
import type { SqlParameter } from '../../platform/sqlite'
import { aNeighbourhood } from '../../testing/neighbourhood'
import { payMemberInvoices } from './pay-member-invoices'

// 1,000 houses with three years of paid bills, shared with other phones. The first line of each group is SQLite
// alone: the rows that the service wrote, again under new ids, through plain prepared statements.

const context = await aNeighbourhood()
const { db } = context
let month = 0
let openBills: string[] = []
let copies = 0

/**
 * `++month` makes the first run February 2028, as months count from 0, and `Date.UTC` carries
 * month 12 over into January 2029.
 */
function billNextMonth(): void {
  const today = new Date(Date.UTC(2028, ++month, 2, 2))
  setAppClock(() => today)
  openBills = issueReadyInvoices(context, generateDueDuesInvoices(context))
}

/**
 * When no bill is open, this run bills a month too and its time includes that. Each id is popped
 * once, so it can serve as the payment's key.
 */
function payNextBill(): void {
  if (openBills.length === 0) billNextMonth()
  const id = openBills.pop()!
  payMemberInvoices(context, { invoiceIds: [id], amount: 100_000, method: 'CASH', key: id })
}

measure('billing 1,000 houses for a month, 4 lines each', billNextMonth, 5000)
openDuesAutoShift(context)
measure('one payment', payNextBill, 3000)

function measure(name: string, service: () => void, time: number): void {
  const writeSameRows = copierOf(service)
  describe(name, () => {
    bench('SQLite', writeSameRows, { time })
    bench('service', service, { time })
  })
}

/** Runs the service, and answers what writes its rows again: the outbox knows them all. */
function copierOf(service: () => void): () => void {
  // Emptied first, so that the outbox then names only the rows of this one run.
  execute(db, 'DELETE FROM sync_outbox')
  service()
  const changes = queryAll<{ table_name: string; row_id: string }>(
    db,
    'SELECT DISTINCT table_name, row_id FROM sync_outbox',
  )
  const written = new Set<SqlParameter>(changes.map(({ row_id }) => row_id))
  const statements = new Map<string, ReturnType<typeof db.connection.prepare>>()
  const rows = changes.map(({ table_name, row_id }) => {
    const row = queryOne<Record<string, SqlParameter>>(db, `SELECT * FROM ${table_name} WHERE id = ?`, [
      row_id,
    ])!
    const columns = Object.keys(row)
    const sql = `INSERT INTO ${table_name} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`
    if (!statements.has(sql)) statements.set(sql, db.connection.prepare(sql))
    return { insert: statements.get(sql)!, values: Object.values(row) }
  })
  return () => {
    copies++
    db.connection.exec('BEGIN IMMEDIATE')
    // An id written in that run gets the suffix wherever it occurs, so copied rows refer to each
    // other's copies, while references to older rows stay as they were.
    for (const { insert, values } of rows)
      insert.run(values.map(value => (written.has(value) ? `${value}-${copies}` : value)))
    db.connection.exec('COMMIT')
  }
}
