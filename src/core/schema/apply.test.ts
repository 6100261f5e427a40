/*
 * Runs the schema code against real SQLite databases, mostly in memory, and looks at what stands
 * in them afterwards rather than at the statements that were built. An older or foreign database
 * is imitated by opening a current one, damaging it by hand and opening it again on the same
 * connection. The trigger tests steer by two rows in sync_flags: with "enabled" set, local changes
 * land in the outbox, and with "applying" set, changes count as coming from another device, so the
 * outbox stays still and the stock levels move instead.
 */
import { expect, test } from 'vitest'
import type { SqliteConnection } from '../../platform/sqlite'
import { connect } from '../../platform/sqlite'
import { memoryDatabase, sqlite } from '../../testing/database'
import { temporaryStorage } from '../../testing/storage'
import { type AppDatabase, disposeStatementCache, execute, insertRow, queryAll, queryOne } from '../database'
import { openAppDatabase } from '../open-database'
import { getMeta, putMeta, putSetting } from '../settings'
import { pendingOutboxCount, setSyncFlag } from '../sync-settings'
import { repullTables } from './apply'
import { contractRow, editionContract } from './contract'

/**
 * The condition goes into the SQL as it stands, so pass only literals written here. The rows come
 * in no promised order, which is why callers sort both sides before comparing.
 */
const namesOf = (db: AppDatabase, condition: string) =>
  queryAll<{ name: string }>(db, `SELECT name FROM sqlite_master WHERE ${condition}`).map(({ name }) => name)

/**
 * COUNT gives one row even when nothing matches, so the non-null assertion holds.
 */
const count = (db: AppDatabase, condition: string) =>
  queryOne<{ n: number }>(db, `SELECT COUNT(*) AS n FROM sqlite_master WHERE ${condition}`)!.n

test('a new database has every table, index and trigger, and says whose it is', () => {
  const db = memoryDatabase()
  // SQLite keeps objects of its own under this prefix, such as sqlite_sequence for the
  // AUTOINCREMENT outbox and the automatic indexes behind text primary keys. Without the condition
  // they would be counted as the program's.
  const own = "name NOT LIKE 'sqlite_%'"
  const { tables } = editionContract
  const synced = tables.filter(table => table.synced)
  // The first two names come from STORES in apply.ts and not from the contract, so they have to be
  // added by hand.
  expect(namesOf(db, `type = 'table' AND ${own}`).sort()).toEqual(
    ['mobile_meta', 'sync_row_extras', ...tables.map(({ name }) => name)].sort(),
  )
  // Three triggers for a synced table: after delete, after insert and after update. A trigger on a
  // local table would make the lists differ.
  expect(namesOf(db, "type = 'trigger' AND name LIKE 'sync_%'").sort()).toEqual(
    synced.flatMap(({ name }) => ['ad', 'ai', 'au'].map(on => `sync_${name}_${on}`)).sort(),
  )
  // The stock triggers belong to no table of the contract, so the list above doesn't cover them.
  expect(count(db, "type = 'trigger' AND name LIKE 'kvat_stock_%'")).toBe(2)
  expect(count(db, `type = 'index' AND ${own}`)).toBe(tables.flatMap(t => t.indexes).length)
  expect(getMeta(db, 'app')).toBe('vivov')
  expect(getMeta(db, 'contract_tables')).toBe(tables.map(({ name }) => name).join())
  expect(getMeta(db, 'contract_synced')).toBe(synced.map(({ name }) => name).join())
  // A first opening finds no stored contract version, so there is no earlier state from which a
  // table could have begun to synchronise.
  expect(getMeta(db, 'repull_tables')).toBeUndefined()
})

test('opening current books changes nothing', async () => {
  const storage = await temporaryStorage()
  // The first opening makes the file; the second connection below then meets finished books, and
  // its change counter starts from zero.
  disposeStatementCache(openAppDatabase(storage.open('lumeka.db')))
  const statements: string[] = []
  const connection = storage.open('lumeka.db')
  // Only what passes through exec is recorded here. Writes by prepared statements escape the list,
  // so the change counter at the end is needed as well.
  const watched: SqliteConnection = {
    ...connection,
    exec: sql => {
      statements.push(sql)
      connection.exec(sql)
    },
  }
  openAppDatabase(watched)
  // Statements with IF NOT EXISTS run at every opening and do nothing when their object is there,
  // so they don't count as writes.
  const writes = statements.filter(
    sql => /^(ALTER|CREATE|DROP|INSERT)/.test(sql) && !/IF NOT EXISTS/.test(sql),
  )
  expect(writes).toEqual([])
  // Even rewriting a meta value with the same text would raise this counter.
  expect(connection.totalChanges()).toBe(0)
})

test('older books get what is new, and newly shared tables are fetched again', () => {
  // One connection serves both openings, because an in-memory database is gone once its connection
  // closes.
  const connection = connect(sqlite, ':memory:')
  const old = openAppDatabase(connection)
  // The columns taken away differ on purpose: currency has a default, permissions_json below has
  // none, and the two come back in different forms.
  execute(old, 'DROP TABLE vivov_photos; ALTER TABLE business_profile DROP COLUMN currency')
  execute(old, 'ALTER TABLE roles DROP COLUMN permissions_json; DROP INDEX audit_at_idx')
  // The trigger keeps its name but loses its work. An upgrade that only looked for missing names
  // would leave this one standing.
  execute(
    old,
    'DROP TRIGGER sync_units_ai; CREATE TRIGGER sync_units_ai AFTER INSERT ON units BEGIN SELECT 1; END',
  )
  // Sorts before every real version, since those begin with a number of at least 0001.
  putMeta(old, 'contract', '0000_before')
  // Makes vivov_photos look like a table that the older program didn't share. The comma in front
  // can be removed with it because the table isn't first in the list.
  putMeta(old, 'contract_synced', getMeta(old, 'contract_synced')!.replace(',vivov_photos', ''))
  // A fetch that was still waiting from before; the upgrade must add to it and not replace it.
  putMeta(old, 'repull_tables', 'sales')

  const db = openAppDatabase(connection)
  // The name notnull is quoted because SQLite also knows it as an operator.
  const column = (table: string, name: string) =>
    queryOne(db, `SELECT type, "notnull", dflt_value FROM pragma_table_info('${table}') WHERE name = ?`, [
      name,
    ])
  // SQLite reports a default as SQL text, so the quotes belong to the expected value.
  expect(column('business_profile', 'currency')).toEqual({ type: 'TEXT', notnull: 1, dflt_value: "'IDR'" })
  // The schema declares this column NOT NULL, but without a default it can only be added to an
  // existing table as one that may be empty.
  expect(column('roles', 'permissions_json')).toEqual({ type: 'TEXT', notnull: 0, dflt_value: null })
  expect(count(db, "name IN ('vivov_photos', 'audit_at_idx')")).toBe(2)
  expect(count(db, "name = 'sync_units_ai' AND sql LIKE '%sync_outbox%'")).toBe(1)
  // The table that was waiting already keeps its place in front of the new one.
  expect(repullTables(db)).toEqual(['sales', 'vivov_photos'])
})

test('the books of another program are refused', () => {
  const connection = connect(sqlite, ':memory:')
  // The stored version and table lists stay current, so the refusal rests on the app name alone.
  putMeta(openAppDatabase(connection), 'app', 'kos')
  expect(() => openAppDatabase(connection)).toThrow('database aplikasi lain (kos), bukan vivov')
})

test('the outbox notes shared changes, a changed key as removal and new row', () => {
  const db = memoryDatabase()
  // Until this flag is '1' the triggers note nothing.
  setSyncFlag(db, 'enabled', '1')
  // The key is what identifies a settings row on every device, so changing it must remove the old
  // row elsewhere and bring a new one.
  const rename = (from: string, to: string) =>
    execute(db, 'UPDATE settings SET key = ? WHERE key = ?', [to, from])
  // "vivov" is among the shared keys and is noted; "payments" isn't and leaves no trace.
  putSetting(db, 'vivov', {}, 'now')
  putSetting(db, 'payments', {}, 'now')
  // Both keys are shared: a DELETE for vivov, then an UPSERT for cash.
  rename('vivov', 'cash')
  // Only the new key is shared, so this gives a single UPSERT for vivov and no DELETE for
  // payments.
  rename('payments', 'vivov')
  execute(db, "DELETE FROM settings WHERE key = 'cash'")
  // From here on changes count as received, so the deletion of everything that follows must not be
  // noted.
  setSyncFlag(db, 'applying', '1')
  execute(db, 'DELETE FROM settings')
  expect(queryAll(db, "SELECT row_id || ' ' || op AS entry FROM sync_outbox ORDER BY id")).toEqual(
    ['vivov UPSERT', 'vivov DELETE', 'cash UPSERT', 'vivov UPSERT', 'cash DELETE'].map(entry => ({ entry })),
  )
  // Five entries, but they concern only two rows, vivov and cash.
  expect(pendingOutboxCount(db)).toBe(2)
})

test('stock that arrives from other devices keeps levels and average cost', () => {
  const db = memoryDatabase()
  // Variant and location are the same for each movement, so all of them fall on one row of
  // stock_levels, which level() can read without a condition.
  const move = (id: string, qty_milli: number, type: string, unit_cost?: number) =>
    insertRow(db, 'stock_movements', {
      ...{ id, qty_milli, type, unit_cost, at: 'now', created_at: 'now' },
      ...{ variant_id: 'v', location_id: 'l' },
    })
  const level = () => queryOne(db, 'SELECT on_hand_milli AS qty, avg_cost AS cost FROM stock_levels')
  // The applying flag isn't set yet, so this counts as a local movement and the trigger leaves the
  // levels alone.
  move('0', 5000, 'INITIAL', 1)
  expect(level()).toBeUndefined()
  setSyncFlag(db, 'applying', '1')
  move('1', 1000, 'INITIAL', 1200)
  // Weighted by quantity: (1000 * 1200 + 2000 * 1500) / 3000 = 1400.
  move('2', 2000, 'PURCHASE_RECEIPT', 1500)
  expect(level()).toEqual({ qty: 3000, cost: 1400 })
  // Goods going out lower the quantity only; the odd cost of 9 must not touch the average.
  move('3', -500, 'SALE', 9)
  expect(level()).toEqual({ qty: 2500, cost: 1400 })
  // The trigger runs for each deleted row and clears the levels when no movement is left.
  execute(db, 'DELETE FROM stock_movements')
  expect(level()).toBeUndefined()
})

test('a row from elsewhere brings only known columns', () => {
  // One case for each rule: a boolean becomes 1, a list becomes JSON text, and names that the
  // table doesn't have are dropped, even one that carries SQL. Columns of the table that the row
  // lacks are left out rather than filled with null.
  const row = { id: '1', active: true, 'name" = 1; --': 'x', extra: 1, location_ids_json: ['a'] }
  expect(contractRow('users', row)).toEqual({ id: '1', active: 1, location_ids_json: '["a"]' })
  // The table name is looked up and never put into a statement, so an unknown one ends in an error
  // even with an empty row.
  expect(() => contractRow('users; DROP TABLE users', {})).toThrow('tabel tidak dikenal')
})
