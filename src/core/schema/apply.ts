/*
 * Makes a database match the contract that it is opened with, and keeps the notes in mobile_meta
 * by which the next opening knows whether anything is left to do. ensureSchema first settles whose
 * database it is, then compares version and table lists, and only on a difference runs
 * applyContractSchema in one transaction. That step marks tables to fetch again before it changes
 * anything, because it needs the old list of synced tables and the old set of existing ones. The
 * stock triggers stand apart: ensureStockPullTriggers makes them, and programStatements lists them
 * with the rest.
 */
import { type AppDatabase, execute, hasContractTable, inTransaction, queryAll, queryOne } from '../database'
import { getMeta, putMeta } from '../settings'
import { contractTables, type EditionContract, editionContract } from './contract'

/**
 * These two stand outside the contract because getMeta reads mobile_meta before it is known
 * whether the contract has ever been applied.
 */
const STORES = [
  'CREATE TABLE IF NOT EXISTS mobile_meta (key text PRIMARY KEY NOT NULL, value text NOT NULL)',
  'CREATE TABLE IF NOT EXISTS sync_row_extras (table_name text NOT NULL, row_id text NOT NULL, data_json text NOT NULL, PRIMARY KEY (table_name, row_id))',
]

/** Brings a database to the program's schema; costs a few reads when it is there already. */
export function ensureSchema(db: AppDatabase, beforeUpgrade?: (older: AppDatabase) => void): void {
  // Must come first: the reads of mobile_meta below need the table, also in a database that is
  // still empty.
  for (const statement of STORES) execute(db, statement)
  const app = getMeta(db, 'app')
  const version = getMeta(db, 'contract')
  // With no app name stored there are two cases. Without a version the database is new and takes
  // the name of the contract; with a version it is taken for 'laundry', so any other program
  // refuses it.
  const owner = app ?? (version === undefined ? db.contract.app : 'laundry')
  // Thrown before the upgrade and before any name is stored, so the tables of the other program
  // stay as they are.
  if (owner !== db.contract.app)
    throw new Error(`database aplikasi lain (${owner}), bukan ${db.contract.app}`)
  if (app === undefined) putMeta(db, 'app', db.contract.app)

  // Compared as one text, so the order of the tables counts as well as their names.
  const tables = db.contract.tables.map(table => table.name).join(',')
  const synced = contractTables(db.contract)
    .map(table => table.name)
    .join(',')
  // All three must agree. The lists catch what the version doesn't: dropForeignObjects deletes
  // contract_tables for just this reason, so that the next opening makes dropped indexes and
  // triggers again.
  const current =
    version === db.contract.version &&
    getMeta(db, 'contract_tables') === tables &&
    getMeta(db, 'contract_synced') === synced
  // Runs ahead of the transaction, while the database still has its old form. Versions compare as
  // text, so '0004_...' comes before '0005_...'. A new database, a newer one and one where only
  // the lists differ don't get this call.
  if (version !== undefined && version < db.contract.version) beforeUpgrade?.(db)
  // The new version is stored in the same transaction as the changes it stands for, so the two
  // belong together.
  if (!current) inTransaction(db, () => applyContractSchema(db, tables, synced))
}

/**
 * Works from what exists, not from the version, so one pass serves a new database and one of any
 * age. Nothing is dropped except triggers, which are made again at once; tables and columns that
 * the contract doesn't know stay.
 */
function applyContractSchema(db: AppDatabase, tables: string, synced: string): void {
  // Taken once, before any table is made: below, it must tell the tables that were there from
  // those that this pass adds.
  const existing = namesOf(db, "type = 'table'")
  // Has to run before the tables are made and before contract_synced is overwritten at the end,
  // since it compares with both old states.
  markTablesForRepull(db, db.contract, existing)
  for (const table of db.contract.tables) {
    // A table that exists gets only the columns it lacks. A changed type, default or key of an old
    // column doesn't reach it.
    if (existing.has(table.name)) addMissingColumns(db, table)
    else execute(db, table.ddl)
  }
  const objects = namesOf(db, "type IN ('index','trigger')")
  for (const table of db.contract.tables) {
    // Indexes are matched by name alone, so one whose columns change needs a new name to reach
    // existing books.
    for (const statement of table.indexes) if (!objects.has(objectName(statement))) execute(db, statement)
    for (const statement of table.triggers) {
      // Triggers, unlike indexes, are always replaced: their text depends on the sync key, the
      // filter and the shared values, which can change while the name stays the same.
      execute(db, `DROP TRIGGER IF EXISTS "${objectName(statement)}"`)
      execute(db, statement)
    }
  }
  // These are the values that ensureSchema compares; once all three are written, the next opening
  // skips this whole step.
  putMeta(db, 'contract', db.contract.version)
  putMeta(db, 'contract_tables', tables)
  putMeta(db, 'contract_synced', synced)
}

/** Tables that begin to synchronise must be fetched from the start: other devices filled them long ago. */
function markTablesForRepull(
  db: AppDatabase,
  contract: EditionContract,
  existing: ReadonlySet<string>,
): void {
  // A database without a stored version is being made just now, so no table has begun to
  // synchronise later than the others.
  if (getMeta(db, 'contract') === undefined) return
  // Undefined for books that have a version but no such list yet; the filter below then goes by
  // which tables are empty.
  const before = getMeta(db, 'contract_synced')?.split(',')
  // The existence check comes first because a SELECT from a missing table would fail.
  const isEmpty = (table: string) => !existing.has(table) || !queryOne(db, `SELECT 1 FROM "${table}" LIMIT 1`)
  const marked = contractTables(contract)
    .map(table => table.name)
    .filter(name => (before ? !before.includes(name) : isEmpty(name)))
  // Without this, each upgrade would write the waiting list again though nothing had been added.
  if (marked.length === 0) return
  // Adds to the tables still waiting from an earlier upgrade. The Set drops repeats and keeps the
  // order: 'sales' waiting and vivov_photos new give 'sales,vivov_photos'.
  putMeta(db, 'repull_tables', [...new Set([...repullTables(db), ...marked])].join(','))
}

/** The tables that the sync engine must fetch again from the start. */
export const repullTables = (db: AppDatabase): string[] =>
  (getMeta(db, 'repull_tables') ?? '').split(',').filter(Boolean)

/**
 * Compares names only and appends what is missing, so in upgraded books a new column stands last,
 * wherever the contract lists it. The column's place in a primary key isn't carried over, so a new
 * key column can't come this way.
 */
function addMissingColumns(db: AppDatabase, table: EditionContract['tables'][number]): void {
  const existing = new Set(
    queryAll<{ name: string }>(db, `PRAGMA table_info("${table.name}")`).map(c => c.name),
  )
  for (const column of table.columns) {
    if (existing.has(column.name)) continue
    // The default is SQL text already, quotes included, and goes in unchanged: for currency this
    // gives " DEFAULT 'IDR'".
    const fallback = column.default === undefined ? '' : ` DEFAULT ${column.default}`
    // SQLite adds a column that must not be empty only when a default fills the rows that exist.
    const notNull = column.notNull && fallback ? ' NOT NULL' : ''
    // For currency the result ends in TEXT DEFAULT 'IDR' NOT NULL. For permissions_json, which has
    // no default, it ends in plain TEXT, so old rows read null there although the contract says
    // NOT NULL.
    execute(db, `ALTER TABLE "${table.name}" ADD COLUMN "${column.name}" ${column.type}${fallback}${notNull}`)
  }
}

/** Everything that opening makes. */
export const programStatements = (): string[] => [
  ...STORES,
  ...editionContract.tables.flatMap(({ ddl, indexes, triggers }) => [ddl, ...indexes, ...triggers]),
  STOCK_PULL,
  STOCK_RESET,
]

/**
 * The condition becomes part of the SQL, so it must be a literal from this module and never a
 * value from outside.
 */
const namesOf = (db: AppDatabase, condition: string): Set<string> =>
  new Set(
    queryAll<{ name: string }>(db, `SELECT name FROM sqlite_master WHERE ${condition}`).map(row => row.name),
  )

/**
 * Reads the name from the statement itself, with or without quotes: sync_units_ai from "CREATE
 * TRIGGER sync_units_ai AFTER ...". The statement must not say IF NOT EXISTS, because the pattern
 * would then take "IF" for the name; the statements of the contract don't.
 */
function objectName(statement: string): string {
  const name = /^CREATE (?:UNIQUE )?(?:INDEX|TRIGGER) [`"]?([A-Za-z0-9_]+)[`"]?/.exec(statement)?.[1]
  // Stops the upgrade rather than letting an undefined name into the DROP statement or the lookup.
  if (!name) throw new Error(`nama objek tidak terbaca: ${statement}`)
  return name
}

/** Stock levels are local: movements that arrive from other devices are added to them here. */
export function ensureStockPullTriggers(db: AppDatabase): void {
  // A contract without this table has nothing to hang the triggers on, and making them would fail.
  if (!hasContractTable(db, 'stock_movements')) return
  execute(db, STOCK_PULL)
  execute(db, STOCK_RESET)
}

/**
 * Adds a received movement to its level; zero quantities and local movements don't fire it.
 * Incoming goods with a cost give a weighted average: 1000 at 1200 plus 2000 at 1500 is 1400, with
 * 0.5 added before the cast so that it rounds. With nothing on hand, or less, the new cost is
 * taken as it is, which also keeps the divisor above zero. Other movements keep the average, or
 * start a new level at the variant's cost_price, or 0. Because of IF NOT EXISTS, a changed body
 * doesn't replace a trigger already made under this name.
 */
const STOCK_PULL = `CREATE TRIGGER IF NOT EXISTS kvat_stock_pull_ai AFTER INSERT ON stock_movements
WHEN COALESCE((SELECT value FROM sync_flags WHERE key='applying'),'0') = '1' AND NEW.qty_milli <> 0 BEGIN
  INSERT INTO stock_levels (variant_id, location_id, on_hand_milli, avg_cost, updated_at)
  VALUES (NEW.variant_id, NEW.location_id, NEW.qty_milli,
    CASE WHEN NEW.qty_milli > 0 AND NEW.unit_cost IS NOT NULL AND NEW.type IN ('PURCHASE_RECEIPT','PRODUCTION_IN','INITIAL','TRANSFER_IN') THEN NEW.unit_cost ELSE COALESCE((SELECT cost_price FROM item_variants WHERE id = NEW.variant_id), 0) END,
    COALESCE(NEW.at, strftime('%Y-%m-%dT%H:%M:%fZ','now')))
  ON CONFLICT(variant_id, location_id) DO UPDATE SET
    avg_cost = CASE WHEN NEW.qty_milli > 0 AND NEW.unit_cost IS NOT NULL AND NEW.type IN ('PURCHASE_RECEIPT','PRODUCTION_IN','INITIAL','TRANSFER_IN') THEN
        CASE WHEN stock_levels.on_hand_milli <= 0 THEN NEW.unit_cost
        ELSE CAST((stock_levels.on_hand_milli * stock_levels.avg_cost + NEW.qty_milli * NEW.unit_cost) * 1.0 / (stock_levels.on_hand_milli + NEW.qty_milli) + 0.5 AS INTEGER) END
      ELSE stock_levels.avg_cost END,
    on_hand_milli = stock_levels.on_hand_milli + NEW.qty_milli,
    updated_at = excluded.updated_at;
END`

/**
 * Clears the levels only when a received deletion has left no movement at all, so that movements
 * fetched anew aren't added on top of old levels. Deleting just some of them changes no level.
 */
const STOCK_RESET = `CREATE TRIGGER IF NOT EXISTS kvat_stock_reset_ad AFTER DELETE ON stock_movements
WHEN COALESCE((SELECT value FROM sync_flags WHERE key='applying'),'0') = '1' AND NOT EXISTS (SELECT 1 FROM stock_movements) BEGIN DELETE FROM stock_levels; END`
