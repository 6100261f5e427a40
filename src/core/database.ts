import {
  newStorageError,
  type SqliteConnection,
  type SqliteStatement,
  type SqlParameter,
  type SqlRow,
} from '../platform/sqlite'
import { contractHasTable, type EditionContract } from './schema/contract'
import type { NewRow, RevisedTable, TableName } from './schema/rows'
import { nowIso } from './time'

const MOST_STATEMENTS = 300

/** The one handle on a group's books. Every read and write goes through the functions below. */
export interface AppDatabase {
  readonly connection: SqliteConnection
  readonly contract: EditionContract
  /** How many `inTransaction` calls are running; 0 outside. */
  depth: number
  /** Prepared statements by their text, the least recently used first. */
  readonly statements: Map<string, SqliteStatement>
  /** The insert that a table took last: rows of one kind come in runs. */
  readonly inserts: Map<TableName, { columns: string[]; sql: string }>
}

/** Closes the handle; nothing may use it afterwards. */
export function disposeStatementCache(db: AppDatabase): void {
  for (const statement of db.statements.values()) statement.finalize()
  db.statements.clear()
  db.connection.close()
}

export const hasContractTable = (db: AppDatabase, name: string): boolean =>
  contractHasTable(db.contract, name)

/** The prepared statement for exactly this text. */
export function cachedStatement(db: AppDatabase, sql: string): SqliteStatement {
  requireWholeTransaction(db)
  let statement = db.statements.get(sql)
  if (statement) db.statements.delete(sql)
  else {
    if (db.statements.size >= MOST_STATEMENTS) {
      const [oldestSql, oldest] = db.statements.entries().next().value!
      db.statements.delete(oldestSql)
      oldest.finalize()
    }
    statement = db.connection.prepare(sql)
  }
  db.statements.set(sql, statement)
  return statement
}

/** Gives the statement's rows. One without parameters stays prepared too: that takes longer than running it. */
export const selectRows = (db: AppDatabase, sql: string, values: readonly SqlParameter[] = []): SqlRow[] =>
  cachedStatement(db, sql).all(values)

/** Every row, typed by the caller, who knows what the statement gives. */
export const queryAll = <R = SqlRow>(db: AppDatabase, sql: string, values?: readonly SqlParameter[]): R[] =>
  selectRows(db, sql, values) as R[]

export const queryOne = <R = SqlRow>(
  db: AppDatabase,
  sql: string,
  values?: readonly SqlParameter[],
): R | undefined => selectRows(db, sql, values)[0] as R | undefined

export function execute(db: AppDatabase, sql: string, values: readonly SqlParameter[] = []): void {
  if (values.length > 0) cachedStatement(db, sql).run(values)
  else runDirectly(db, sql)
}

export function insertRow<T extends TableName>(db: AppDatabase, table: T, row: NewRow<T>): void {
  const values = givenColumns(row)
  const columns = Object.keys(values)
  let insert = db.inserts.get(table)
  if (!insert || !sameTexts(insert.columns, columns)) {
    insert = { columns, sql: insertStatement(table, columns) }
    db.inserts.set(table, insert)
  }
  cachedStatement(db, insert.sql).run(Object.values(values))
}

/** The condition has its own `?` marks; its values are bound after those of the columns. */
export function updateRows<T extends TableName>(
  db: AppDatabase,
  table: T,
  changes: Partial<NewRow<T>>,
  condition: string,
  conditionValues: readonly SqlParameter[],
): void {
  const values = givenColumns(changes)
  const sql = `UPDATE "${table}" SET ${assignments(values)} WHERE ${condition}`
  cachedStatement(db, sql).run([...Object.values(values), ...conditionValues])
}

/** What a change of a record may set: its version counts up by itself. */
type Revision<T extends RevisedTable> = Partial<Omit<NewRow<T>, 'version'>>

/** Changes a record and stamps it: when phones meet, the stamps tell whose change is the later. */
export const reviseRow = <T extends RevisedTable>(
  db: AppDatabase,
  table: T,
  id: string,
  changes: Revision<T>,
): void => reviseRows(db, table, changes, 'id = ?', [id])

/** Changes and stamps every record that meets the condition. */
export function reviseRows<T extends RevisedTable>(
  db: AppDatabase,
  table: T,
  changes: Revision<T>,
  condition: string,
  conditionValues: readonly SqlParameter[] = [],
): void {
  const values = { updated_at: nowIso(), ...givenColumns(changes) }
  const sql = `UPDATE "${table}" SET ${assignments(values)}, version = version + 1 WHERE ${condition}`
  cachedStatement(db, sql).run([...Object.values(values), ...conditionValues])
}

const assignments = (values: object): string =>
  Object.keys(values)
    .map(column => `"${column}" = ?`)
    .join(', ')

/** One "?" per element, for the parentheses of an IN condition. */
export const sqlPlaceholders = (values: readonly unknown[]): string => values.map(() => '?').join(', ')

/**
 * Runs the body as one piece: all of it is written, or nothing. Calls nest; an inner call that throws
 * undoes only its own work when the outer one catches the error.
 */
export function inTransaction<R>(db: AppDatabase, body: () => R): R {
  const depth = db.depth
  const savepoint = `sp${depth}`
  runDirectly(db, depth === 0 ? 'BEGIN IMMEDIATE' : `SAVEPOINT ${savepoint}`)
  try {
    db.depth = depth + 1
    const result = body()
    runDirectly(db, depth === 0 ? 'COMMIT' : `RELEASE ${savepoint}`)
    return result
  } catch (error) {
    undo(db, depth, savepoint)
    throw error
  } finally {
    db.depth = depth
  }
}

function undo(db: AppDatabase, depth: number, savepoint: string): void {
  try {
    db.connection.exec(depth === 0 ? 'ROLLBACK' : `ROLLBACK TO ${savepoint}; RELEASE ${savepoint}`)
  } catch {
    // Some failures (a full disk) make SQLite roll back by itself: the first error is the one to tell.
  }
}

function runDirectly(db: AppDatabase, sql: string): void {
  requireWholeTransaction(db)
  db.connection.exec(sql)
}

/**
 * On a full device SQLite drops the whole transaction, also when a body inside caught the error. What that body
 * wrote afterwards would stay, without what belongs to it.
 */
function requireWholeTransaction({ depth, connection }: AppDatabase): void {
  if (depth > 0 && !connection.inTransaction()) throw newStorageError('the transaction was dropped')
}

function insertStatement(table: string, columns: string[]): string {
  const names = columns.map(column => `"${column}"`).join(', ')
  return `INSERT INTO "${table}" (${names}) VALUES (${sqlPlaceholders(columns)})`
}

/** A column given as `undefined` was left out: its default holds. */
function givenColumns(row: object): Record<string, SqlParameter> {
  const values = row as Record<string, SqlParameter>
  for (const column in values) {
    if (values[column] === undefined)
      return Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined))
  }
  return values
}

function sameTexts(a: string[], b: string[]): boolean {
  if (a.length !== b.length) return false
  for (let i = 0; i < a.length; i++) if (a[i] !== b[i]) return false
  return true
}
