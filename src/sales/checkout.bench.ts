/*
 * Measures paying one bill through checkout against writing the same kinds of rows with bare
 * prepared statements, in books with no earlier payments and with 50,000. The setup pays one real
 * bill, reads back its rows and turns them into insert statements. Those statements serve both to
 * fill the books beforehand and as the baseline.
 */
import { bench, describe } from 'vitest'
import { loadSessionUser } from '../access/session-user'
import { openDuesAutoShift } from '../cash/auto-shifts'
import { execute, insertRow, inTransaction, queryAll } from '../core/database'
import { openAppDatabase } from '../core/open-database'
import type { TableName } from '../core/schema/rows'
import { setupBusiness } from '../setup/setup-business'
import { temporaryStorage } from '../testing/storage'
import { checkoutSaleWithoutStock } from './checkout'

// A bill, paid half by transfer and half in cash. The first line of each group is SQLite alone: the same rows
// and triggers through plain prepared statements.

for (const stored of [0, 50_000]) {
  // Filling the books happens before the benches are declared, so it isn't part of their timings.
  const { payBill, writeRows, db } = await books(stored)
  describe(`a bill paid after ${stored} others`, () => {
    bench('SQLite', () => {
      // writeRows opens no transaction itself, so each run gets its own here and the commit is
      // measured too.
      db.connection.exec('BEGIN IMMEDIATE')
      writeRows()
      db.connection.exec('COMMIT')
    })
    bench('checkout', () => void payBill())
  })
}

/** A group that shares its books with other phones and has recorded so many payments. */
async function books(stored: number) {
  const storage = await temporaryStorage()
  const db = openAppDatabase(storage.open('lumeka.db'))
  const group = { name: 'RT 05', businessType: 'VIVOV' }
  const owner = setupBusiness(db, group, { name: 'Sari', username: 'sari', pin: '1234' })
  execute(db, "INSERT OR REPLACE INTO sync_flags (key, value) VALUES ('enabled', '1')")
  const context = {
    db,
    files: storage.files,
    deviceValues: storage.deviceValues,
    user: loadSessionUser(db, owner),
    progress: () => {},
    barrierTo: () => undefined,
  }
  openDuesAutoShift(context)
  const stamps = { created_at: '2025-01-01', updated_at: '2025-01-01' }
  insertRow(db, 'items', { id: 'dues', name: 'Iuran', item_type: 'SERVICE', taxable: 0, ...stamps })
  insertRow(db, 'item_variants', { id: 'dues', item_id: 'dues', is_default: 1, ...stamps })
  insertRow(db, 'customers', { id: 'rina', name: 'Rina', ...stamps })

  let paid = 0
  // Each call takes a new key, bill-1, bill-2 and so on. A repeated key would be answered with its
  // earlier sale, and the bench would measure a lookup.
  const payBill = () =>
    checkoutSaleWithoutStock(context, {
      idempotencyKey: `bill-${++paid}`,
      lines: [{ key: 'a', variantId: 'dues', qtyMilli: 1000, unitPriceOverride: 50_000 }],
      payments: [
        { method: 'TRANSFER', amount: 25_000 },
        { method: 'CASH', amount: 25_000 },
      ],
      note: 'Tagihan 7',
      customerId: 'rina',
    })

  // This payment is the pattern for the plain rows, so the books hold one sale more than stored
  // says.
  const { saleId } = payBill()
  const insertsOf = (table: TableName, link: string) =>
    queryAll(db, `SELECT * FROM ${table} WHERE ${link} = ?`, [saleId]).map(row => {
      // The columns come from the row itself, so the statement follows the table's schema.
      const columns = Object.keys(row)
      const marks = columns.map(() => '?').join(', ')
      return {
        row,
        statement: db.connection.prepare(`INSERT INTO ${table} (${columns.join(', ')}) VALUES (${marks})`),
      }
    })
  // The sale must stay first: writeRows gives the entry at index 0 the bare sale id, to which the
  // other rows link.
  const inserts = [
    ...insertsOf('sales', 'id'),
    ...insertsOf('sale_items', 'sale_id'),
    ...insertsOf('payments', 'sale_id'),
    ...insertsOf('account_transactions', 'ref_id'),
    ...insertsOf('audit_logs', 'entity_id'),
  ]
  let written = 0
  /** The rows of the first payment again, under new ids. */
  const writeRows = () => {
    const sale = `plain-${++written}`
    // Columns named here get the new sale's id; the rest keep the first payment's values, such as
    // the customer and amounts.
    const links: Record<string, string> = {
      sale_id: sale,
      ref_id: sale,
      entity_id: sale,
      idempotency_key: sale,
    }
    for (const [i, { row, statement }] of inserts.entries()) {
      // For the first copy the sale is plain-1 and the next rows are plain-1-1, plain-1-2 and so
      // on, which keeps ids apart across tables and copies.
      links.id = i === 0 ? sale : `${sale}-${i}`
      statement.run(Object.entries(row).map(([column, value]) => links[column] ?? value))
    }
  }
  // One transaction around the whole filling spares a commit for each of the 50,000 sales.
  inTransaction(db, () => {
    for (let n = 0; n < stored; n++) writeRows()
  })
  return { payBill, writeRows, db }
}
