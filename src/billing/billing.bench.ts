/*
 * Times two billing services on a large set of books, each beside plain statements that write the
 * same rows, so that the gap shows what the service's own work costs. `neighbourhood` fills the
 * database once while the file loads. `measure` then has `replayOf` record a service's rows before
 * any timing starts, and every timed round goes through `undone`, which rolls it back so that the
 * next one finds the same books.
 */
import { bench, describe } from 'vitest'
import { loadSessionUser } from '../access/session-user'
import { openDuesAutoShift } from '../cash/auto-shifts'
import { execute, inTransaction, queryAll, queryOne } from '../core/database'
import { openAppDatabase } from '../core/open-database'
import type { ServiceContext } from '../core/service-context'
import { setAppClock } from '../core/time'
import { changeGroupKind } from '../dues/group/change-kind'
import { setupBusiness } from '../setup/setup-business'
import { aBilledHouse } from '../testing/billed-house'
import { temporaryStorage } from '../testing/storage'
import { issueReadyInvoices } from './issue-invoices'
import { payMemberInvoices } from './pay-member-invoices'
import { generateDueDuesInvoices, runBillSchedule } from './schedule-runs'

// 1,000 houses with three years of paid bills, shared with other phones. The first line of each group is SQLite
// alone: the rows that the service wrote, through plain prepared statements. All of it is undone each time.

const HOUSES = 1000
const MONTHS = 36
const context = await neighbourhood()
const { db } = context

measure('billing 1,000 houses for a month, 4 lines each', () => {
  issueReadyInvoices(context, generateDueDuesInvoices(context))
})
/**
 * Issued outside `undone`, so that this bill stays and each round of the next measurement finds it
 * open.
 */
const [invoiceId] = issueReadyInvoices(context, runBillSchedule(context, 's0', '2028-01-02'))
measure('one payment', () => {
  // The key can stay the same in each round, since the payment that used it is rolled back.
  payMemberInvoices(context, { invoiceIds: [invoiceId], amount: 100_000, method: 'CASH', key: 'k' })
})

function measure(name: string, service: () => void): void {
  const writeSameRows = replayOf(service)
  describe(name, () => {
    const warm = { warmupTime: 1000, time: 2000 }
    bench('SQLite', () => undone(writeSameRows), warm)
    bench('service', () => undone(service), warm)
  })
}

function undone(work: () => void): void {
  // An error of its own, compared by identity, forces the rollback; a real failure in the work is
  // thrown on.
  const nevermind = new Error()
  try {
    inTransaction(db, () => {
      work()
      throw nevermind
    })
  } catch (error) {
    if (error !== nevermind) throw error
  }
}

/** The outbox knows every row that a service wrote. */
function replayOf(service: () => void): () => void {
  const writes: { statement: ReturnType<typeof db.connection.prepare>; values: never[] }[] = []
  undone(() => {
    // Emptied inside the transaction, so that the outbox holds just what the service writes; the
    // rollback brings the old rows back.
    execute(db, 'DELETE FROM sync_outbox')
    service()
    const changes = queryAll<{ table_name: string; row_id: string }>(
      db,
      'SELECT DISTINCT table_name, row_id FROM sync_outbox',
    )
    const statements = new Map<string, ReturnType<typeof db.connection.prepare>>()
    for (const { table_name, row_id } of changes) {
      // Read after the service has ended: a row that it wrote several times is replayed once, in
      // its final state. The row must still exist by then, so a service that deletes rows can't be
      // recorded this way.
      const row = queryOne<object>(db, `SELECT * FROM ${table_name} WHERE id = ?`, [row_id])!
      const columns = Object.keys(row)
      if (!statements.has(table_name)) {
        const marks = columns.map(() => '?').join(', ')
        const updates = columns.map(column => `${column} = excluded.${column}`).join(', ')
        const sql = `INSERT INTO ${table_name} (${columns.join(', ')}) VALUES (${marks}) ON CONFLICT (id) DO UPDATE SET ${updates}`
        statements.set(table_name, db.connection.prepare(sql))
      }
      writes.push({ statement: statements.get(table_name)!, values: Object.values(row) as never[] })
    }
  })
  return () => {
    for (const { statement, values } of writes) statement.run(values)
  }
}

async function neighbourhood(): Promise<ServiceContext> {
  let now = Date.parse('2025-01-01T02:00:00.000Z')
  // Each reading is a millisecond later than the one before, so no two moments are equal, and
  // `now` can be moved on later.
  setAppClock(() => new Date(now++))
  const storage = await temporaryStorage()
  const db = openAppDatabase(storage.open('lumeka.db'))
  const owner = setupBusiness(
    db,
    { name: 'RT 05', businessType: 'VIVOV' },
    { name: 'Sari', username: 'sari', pin: '1234' },
  )
  const context = { db, files: storage.files, user: loadSessionUser(db, owner), progress: () => {} }
  changeGroupKind(context, 'LINGKUNGAN')
  openDuesAutoShift(context)
  const fees = { keamanan: 50_000, sampah: 25_000, kas: 15_000, sosial: 10_000 }
  inTransaction(db, () => {
    for (let n = 0; n < HOUSES; n++)
      aBilledHouse(context, { code: `A-${n}`, scheduleId: `s${n}`, startOn: '2025-01-10', fees })
  })
  const issue = () => issueReadyInvoices(context, generateDueDuesInvoices(context))
  const pay = (id: string) =>
    payMemberInvoices(context, { invoiceIds: [id], amount: 100_000, method: 'CASH', key: `k-${id}` })
  // Payments of months long past are all alike: those of the first are copied, a hundred times faster.
  inTransaction(db, () => issue().forEach(pay))
  copyMonths(context)
  // January 2025 was paid and the 35 copies reach December 2027, so this is the first month
  // without bills.
  now = Date.parse('2028-01-02T02:00:00.000Z')
  execute(db, "INSERT OR REPLACE INTO sync_flags (key, value) VALUES ('enabled', '1')")
  openDuesAutoShift(context)
  return context
}

function copyMonths({ db }: ServiceContext): void {
  const tables = [
    'bill_invoices',
    'bill_invoice_lines',
    'bill_payments',
    'sales',
    'sale_items',
    'payments',
    'account_transactions',
    'vivov_cash_links',
    'audit_logs',
  ]
  // Ids and the columns that point to them get the same suffix, so a copied payment belongs to the
  // copied bill of its own month: in copy 5, both the bill's `id` and the payment's `invoice_id`
  // end in `-5`.
  const links = ['id', 'invoice_id', 'sale_id', 'ref_id', 'idempotency_key']
  inTransaction(db, () => {
    for (const table of tables) {
      const columns = queryAll<{ name: string }>(db, `PRAGMA table_info(${table})`).map(({ name }) => name)
      const copied = columns.map(column => {
        if (links.includes(column)) return `${column} || '-' || m.n`
        if (column === 'number' && table === 'sales') return `number || '-' || m.n`
        if (column === 'period') return `strftime('%Y-%m', '2025-01-01', '+' || m.n || ' months')`
        return `t.${column}`
      })
      // Joined with the numbers 1 to 35, 1,000 bills bring 35,000 more.
      execute(
        db,
        `WITH RECURSIVE m(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM m WHERE n < ${MONTHS - 1})
         INSERT INTO ${table} (${columns.join(', ')}) SELECT ${copied.join(', ')} FROM ${table} t, m`,
      )
    }
  })
}
