import { type AppDatabase, execute, queryAll, queryOne } from '../../core/database'
import { startOfDay } from '../../group/days'
import { add, addMoved, type BookSums, groupClosingMoves, noSums } from './balance-sums'
import {
  type AccountMovement,
  type BookFacts,
  entriesOfMovement,
  movementColumns,
  readBookFacts,
} from './cash-book-movements'
import { listBookCashAccounts } from './funds'

/*
 * After some years the money's tables hold a hundred thousand rows, and every change asks for the balances. Rows are
 * nearly always added, so their sums are kept in memory and only new rows are read. Whatever else happens (an edit, a
 * deletion, a share that arrives after its money, another general fund) begins the count anew. `INSERT OR REPLACE`
 * would go unnoticed: these tables are never written with it.
 */

interface Count {
  /** What moved in each year, as the group counts its days. */
  years: Map<number, BookSums>
  /** All that the sums depend on, besides new rows. */
  basis: string
  /** The last row that has been added, of each table. */
  readUpTo: Record<MoneyTable, number>
  /** What the money without shares refers to. A row that names one of these would have changed how it counted. */
  awaited: Set<string>
  /** The newest movement at the last reading: a return counts by its sale's money, which may arrive after it. */
  lastMovement: number
}

/** In the order of reading: money is looked at when all shares are known. With the columns that sums depend on. */
const watchedColumns = {
  vivov_cash_links: ['fund_id', 'amount_idr', 'sale_id', 'expense_id', 'at', 'deleted_at'],
  refunds: ['sale_id'],
  vivov_fund_moves: ['from_fund_id', 'to_fund_id', 'amount_idr', 'at', 'deleted_at'],
  account_transactions: ['account_id', 'direction', 'amount', 'ref_type', 'ref_id', 'at'],
}

type MoneyTable = keyof typeof watchedColumns

const moneyTables = Object.keys(watchedColumns) as MoneyTable[]

const counts = new WeakMap<AppDatabase, Count>()

/** What has moved since the opening balances, until now or the end of a year. */
export const movedSums = (db: AppDatabase, lastYear?: number): BookSums =>
  sumsOfYears(countOn(db, Number.POSITIVE_INFINITY).count, lastYear)

/** The sums as a phone that has just started would count them. */
export function recountMovedSums(db: AppDatabase): BookSums {
  const book = readBook(db)
  const count = newCount('')
  for (const table of moneyTables) addRows(book, count, table, lastRowOf(db, table))
  return sumsOfYears(count)
}

function sumsOfYears({ years }: Count, lastYear = Number.POSITIVE_INFINITY): BookSums {
  const sums = noSums()
  for (const [year, moved] of years) if (year <= lastYear) addMoved(sums, moved)
  return sums
}

function sumsOfYear({ years }: Count, year: number): BookSums {
  const sums = years.get(year) ?? noSums()
  years.set(year, sums)
  return sums
}

const ROWS_AT_A_TIME = 2000

/** Counts a little at each step, so that the sums are there when the home asks for them. */
export function* countAhead(db: AppDatabase): Generator<void> {
  while (!countOn(db, ROWS_AT_A_TIME).isComplete) yield
}

function countOn(db: AppDatabase, mostRows: number): { count: Count; isComplete: boolean } {
  const book = readBook(db)
  const count = countToGoOnWith(book)
  // Should the reading fail half-way, no half of it stays.
  const keeps = db.depth === 0 && counts.delete(db)
  const isComplete = moneyTables.every(table => {
    const last = lastRowOf(db, table)
    addRows(book, count, table, Math.min(last, count.readUpTo[table] + mostRows))
    return count.readUpTo[table] === last
  })
  count.lastMovement = lastRowOf(db, 'account_transactions')
  if (keeps) counts.set(db, count)
  return { count, isComplete }
}

function countToGoOnWith(book: Book): Count {
  const { db } = book
  const inTransaction = db.depth > 0
  const kept = counts.get(db)
  if (!kept && inTransaction) return newCount('')
  if (!kept) watchEdits(db)
  const edits = queryOne<{ n: number | null }>(db, 'SELECT max(n) AS n FROM money_edits')!.n
  const basis = JSON.stringify([edits, book.fallback, [...book.funds], [...book.accounts], book.newYear])
  const count = kept?.basis === basis && !hasAwaitedArrived(db, kept) ? kept : newCount(basis)
  // What a transaction has written may yet be rolled back.
  if (inTransaction) return structuredClone(count)
  counts.set(db, count)
  return count
}

const newCount = (basis: string): Count => ({
  basis,
  years: new Map(),
  readUpTo: { vivov_cash_links: 0, refunds: 0, vivov_fund_moves: 0, account_transactions: 0 },
  awaited: new Set(),
  lastMovement: 0,
})

/** Temporary, so that no copy of the books takes them along. */
function watchEdits(db: AppDatabase): void {
  execute(db, 'CREATE TEMP TABLE IF NOT EXISTS money_edits (n INTEGER PRIMARY KEY)')
  for (const [table, columns] of Object.entries(watchedColumns)) {
    const of = (row: string) => `(${columns.map(column => `${row}.${column}`).join(', ')})`
    const note = 'BEGIN INSERT INTO money_edits VALUES (NULL); END'
    execute(
      db,
      `CREATE TEMP TRIGGER IF NOT EXISTS ${table}_deleted AFTER DELETE ON ${table} ${note};
       CREATE TEMP TRIGGER IF NOT EXISTS ${table}_edited AFTER UPDATE ON ${table}
       WHEN ${of('OLD')} IS NOT ${of('NEW')} ${note}`,
    )
  }
}

const hasAwaitedArrived = (db: AppDatabase, { awaited, readUpTo, lastMovement }: Count): boolean =>
  awaited.size > 0 &&
  queryAll<{ id: string }>(
    db,
    `SELECT coalesce(sale_id, expense_id, id) AS id FROM vivov_cash_links WHERE rowid > ?
     UNION ALL SELECT id FROM refunds WHERE rowid > ?
     UNION ALL SELECT ref_id FROM account_transactions NOT INDEXED WHERE rowid > ? AND ref_type = 'sale'`,
    [readUpTo.vivov_cash_links, readUpTo.refunds, lastMovement],
  ).some(({ id }) => awaited.has(id))

interface Book extends BookFacts {
  accounts: ReadonlySet<string>
  /** When a year begins for the group, without the year. By UTC that is still December. */
  newYear: string
}

const readBook = (db: AppDatabase): Book => ({
  ...readBookFacts(db),
  accounts: new Set(listBookCashAccounts(db).map(({ id }) => id)),
  newYear: startOfDay(db, '2000-01-01').slice(5),
})

/** The group's year of a row, where `newYear` is the third value. */
const yearOfRow = 'substr(at, 1, 4) + (substr(at, 6) >= ?3)'

const yearOfDay = (day: string): number => Number(day.slice(0, 4))

const lastRowOf = (db: AppDatabase, table: MoneyTable): number =>
  queryOne<{ last: number }>(db, `SELECT coalesce(max(rowid), 0) AS last FROM ${table}`)!.last

/** After the first row, up to the second. */
type Rows = readonly [after: number, upTo: number]

function addRows(book: Book, count: Count, table: MoneyTable, upTo: number): void {
  const rows: Rows = [count.readUpTo[table], upTo]
  if (upTo <= count.readUpTo[table]) return
  if (table === 'vivov_cash_links') addShares(book, count, rows)
  if (table === 'vivov_fund_moves') addFundMoves(book, count, rows)
  if (table === 'account_transactions') {
    addAccountMovements(book, count, rows)
    addMoneyWithoutShares(book, count, rows)
  }
  count.readUpTo[table] = upTo
}

type Sum = { id: string; year: number; amount: number }

function addShares({ db, funds, newYear }: Book, count: Count, rows: Rows): void {
  const sums = queryAll<Sum>(
    db,
    `SELECT fund_id AS id, ${yearOfRow} AS year, sum(amount_idr) AS amount FROM vivov_cash_links NOT INDEXED
     WHERE rowid > ?1 AND rowid <= ?2 AND deleted_at IS NULL AND (sale_id IS NOT NULL OR expense_id IS NOT NULL)
     GROUP BY fund_id, year`,
    [...rows, newYear],
  )
  for (const { id, year, amount } of sums) if (funds.has(id)) add(sumsOfYear(count, year).funds, id, amount)
}

function addFundMoves({ db, funds, dayOf }: Book, count: Count, rows: Rows): void {
  const moves = queryAll<{ fromId: string; toId: string; amount: number; at: string }>(
    db,
    `SELECT from_fund_id AS fromId, to_fund_id AS toId, amount_idr AS amount, at FROM vivov_fund_moves
     WHERE rowid > ? AND rowid <= ? AND deleted_at IS NULL`,
    rows,
  )
  for (const { fromId, toId, amount, at } of moves) {
    if (!funds.has(fromId) && !funds.has(toId)) continue
    const moved = sumsOfYear(count, yearOfDay(dayOf(at))).funds
    add(moved, fromId, -amount)
    add(moved, toId, amount)
  }
}

function addAccountMovements({ db, accounts, newYear }: Book, count: Count, rows: Rows): void {
  const sums = queryAll<Sum>(
    db,
    `SELECT account_id AS id, ${yearOfRow} AS year, sum(CASE direction WHEN 'IN' THEN amount ELSE -amount END) AS amount
     FROM account_transactions NOT INDEXED WHERE rowid > ?1 AND rowid <= ?2 GROUP BY account_id, year`,
    [...rows, newYear],
  )
  for (const { id, year, amount } of sums)
    if (accounts.has(id)) add(sumsOfYear(count, year).accounts, id, amount)
}

/** It is little, and follows the rules of the cash book. Both sides of a transfer are among it: they cancel out. */
function addMoneyWithoutShares(book: Book, count: Count, rows: Rows): void {
  const hasShares = (column: string, id: string) =>
    `EXISTS (SELECT 1 FROM vivov_cash_links l WHERE l.${column} = ${id} AND l.deleted_at IS NULL
       AND (l.amount_idr > 0) = (t.direction = 'IN') AND +l.fund_id IN (SELECT value FROM json_each(?3)))`
  const movements = queryAll<AccountMovement & { saleId: string | null }>(
    book.db,
    `SELECT ${movementColumns}, r.sale_id AS saleId
     FROM account_transactions t LEFT JOIN refunds r ON t.ref_type = 'refund' AND r.id = t.ref_id
     WHERE t.rowid > ?1 AND t.rowid <= ?2 AND NOT ${hasShares('sale_id', 'coalesce(r.sale_id, t.ref_id)')}
       AND NOT ${hasShares('expense_id', 't.ref_id')}`,
    [...rows, JSON.stringify([...book.funds])],
  )
  for (const movement of movements) {
    if (!book.accounts.has(movement.accountId)) continue
    for (const entry of entriesOfMovement(book, movement))
      groupClosingMoves(new Map(), sumsOfYear(count, yearOfDay(entry.date)).funds, entry)
    for (const id of [movement.refId, movement.saleId]) if (id) count.awaited.add(id)
  }
}
