/*
 * Builds a large set of books through the services themselves, then multiplies it in SQL. A fresh
 * storage gets an owner, a thousand houses and the first month's bills, each paid in full;
 * copyMonths turns that month into the 35 that follow. The clock comes first, since set-up and
 * billing take their dates from it, and it is moved to the closing day once the copies are in. The
 * replaced clock stays in place afterwards.
 */
import { loadSessionUser } from '../access/session-user'
import { registerBillingApp } from '../billing/bill-apps'
import { issueReadyInvoices } from '../billing/issue-invoices'
import { generateDueDuesInvoices } from '../billing/schedules/schedule-runs'
import { openDuesAutoShift } from '../cash/auto-shifts'
import { execute, inTransaction, queryAll } from '../core/database'
import { openAppDatabase } from '../core/open-database'
import type { ServiceContext } from '../core/service-context'
import { nowIso, setAppClock } from '../core/time'
import { duesBillingApp } from '../dues/bills/billing-wiring'
import { payMemberInvoices } from '../dues/bills/pay-member-invoices'
import { saveDuesSettings } from '../group/settings'
import type { DeviceStorage } from '../platform/storage'
import { registerSaleHooks } from '../sales/hooks/all-hooks'
import { changeGroupKind } from '../setup/change-kind'
import { setupBusiness } from '../setup/setup-business'
import { AppIdentity, editionProfileVivov } from '../shared/identity'
import { addMonthsToKey } from '../shared/periods'
import { MAIN_DATABASE } from '../shell/start-up'
import { aBilledHouse } from './billed-house'
import { temporaryStorage } from './storage'

// Done on import, so the edition is chosen before a database is opened here.
AppIdentity.use(editionProfileVivov)

const HOUSES = 1000
const MONTHS = 36

/** What benchmarks measure with: 1,000 houses with three years of paid bills, shared with other phones. */
export async function aNeighbourhood(): Promise<ServiceContext> {
  return fillNeighbourhood(await temporaryStorage())
}

/** The large neighbourhood as a database file. For a browser, whose clock can't be moved, it takes the month that is now. */
export async function neighbourhoodImage(runningMonth?: string): Promise<Uint8Array> {
  const storage = await temporaryStorage()
  // Runs to its end without waiting, so the export below holds the finished books.
  fillNeighbourhood(storage, runningMonth)
  return storage.exportBytes(MAIN_DATABASE)
}

/** A running month's bills are issued, and half of them paid. Without one the books end before their month's first bill. */
function fillNeighbourhood(storage: DeviceStorage, runningMonth?: string): ServiceContext {
  // Without a running month the books cover 2025-01 to 2027-12 and the clock ends on 2028-01-02.
  // With '2025-03' they begin in 2022-03 and end on 2025-03-02.
  const today = runningMonth ? `${runningMonth}-02` : '2028-01-02'
  const first = addMonthsToKey(today.slice(0, 7), -MONTHS)
  let now = Date.parse(`${first}-01T02:00:00.000Z`)
  // Each look moves the clock by a millisecond, so no two times are the same. The function reads
  // the variable itself, which is why setting `now` further down moves the clock.
  setAppClock(() => new Date(now++))
  const context = anEmptyNeighbourhood(storage)
  const { db } = context
  openDuesAutoShift(context)
  // Together 100,000, exactly what `pay` hands over, so a paid bill has nothing left owing.
  const fees = { keamanan: 50_000, sampah: 25_000, kas: 15_000, sosial: 10_000 }
  inTransaction(db, () => {
    for (let n = 0; n < HOUSES; n++)
      aBilledHouse(context, { code: `A-${n}`, scheduleId: `s${n}`, startOn: `${first}-10`, fees })
  })
  // What falls due depends on the clock: the first call bills the first month, a second one after
  // the jump the running month.
  const issue = () => issueReadyInvoices(context, generateDueDuesInvoices(context))
  // The key is made from the bill's id, so each payment has its own.
  const pay = (id: string) =>
    payMemberInvoices(context, { invoiceIds: [id], amount: 100_000, method: 'CASH', key: `k-${id}` })
  // Payments of months long past are all alike: those of the first are copied, a hundred times faster.
  inTransaction(db, () => issue().forEach(pay))
  // Must follow the first month's payments and precede the running month's bills, because it
  // copies whatever rows the tables hold.
  copyMonths(context, first)
  now = Date.parse(`${today}T02:00:00.000Z`)
  // Set after the copies, so the running month's bills and payments are written with the flag on.
  execute(db, "INSERT OR REPLACE INTO sync_flags (key, value) VALUES ('enabled', '1')")
  openDuesAutoShift(context)
  // Positions 0 to 100 stay unpaid, and after them every second bill is paid: 101, 103 and so on
  // to 999, which makes 450 of 1,000.
  if (runningMonth)
    inTransaction(db, () =>
      issue()
        .filter((_, n) => n % 2 && n > HOUSES / 10)
        .forEach(pay),
    )
  return context
}

/** Before its first house. */
export function anEmptyNeighbourhood(storage: DeviceStorage): ServiceContext {
  // Both registrations come before any bill or payment is made.
  registerBillingApp(duesBillingApp)
  registerSaleHooks()
  const db = openAppDatabase(storage.open(MAIN_DATABASE))
  const owner = setupBusiness(
    db,
    { name: 'RT 05', businessType: 'VIVOV' },
    { name: 'Sari', username: 'sari', pin: '1234' },
  )
  const context = {
    db,
    files: storage.files,
    deviceValues: storage.deviceValues,
    user: loadSessionUser(db, owner),
    progress: () => {},
    barrierTo: () => undefined,
  }
  changeGroupKind(context, 'LINGKUNGAN')
  // The time comes from the app's clock, so a caller who wants another date sets the clock first.
  saveDuesSettings(db, { setUpAt: nowIso() })
  return context
}

function copyMonths({ db }: ServiceContext, first: string): void {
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
  // Columns that hold a row's own id or point to another copied row. All get the same ending, so
  // the copies of month 5 belong together: bill `x` becomes `x-5`, and its lines point to `x-5`.
  // An empty link stays NULL, since NULL joined to text is NULL in SQLite.
  const links = ['id', 'invoice_id', 'sale_id', 'ref_id', 'idempotency_key']
  inTransaction(db, () => {
    for (const table of tables) {
      // Read from the database, so a new column is copied without a change here. One that points
      // to a copied row must be added to `links`, or its copies point to the first month.
      const columns = queryAll<{ name: string }>(db, `PRAGMA table_info(${table})`).map(({ name }) => name)
      const copied = columns.map(column => {
        if (links.includes(column)) return `${column} || '-' || m.n`
        if (column === 'number' && table === 'sales') return `number || '-' || m.n`
        if (column === 'at') return `strftime('%Y-%m-%dT%H:%M:%fZ', t.at, '+' || m.n || ' months')`
        // Counted from the first month, not from the row's own period: with 2025-01, n = 35 gives
        // 2027-12.
        if (column === 'period') return `strftime('%Y-%m', '${first}-01', '+' || m.n || ' months')`
        return `t.${column}`
      })
      // Counts n from 1 to 35 and inserts the whole table once for each, so with the original
      // there are 36 months.
      execute(
        db,
        `WITH RECURSIVE m(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM m WHERE n < ${MONTHS - 1})
         INSERT INTO ${table} (${columns.join(', ')}) SELECT ${copied.join(', ')} FROM m CROSS JOIN ${table} t`,
      )
    }
  })
}
