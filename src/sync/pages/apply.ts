import type { SyncService } from '../../app/sync-service'
import { type AppDatabase, queryOne } from '../../core/database'
import { type ContractTable, contractRow } from '../../core/schema/contract'
import { SqliteError, type SqlRow } from '../../platform/sqlite'
import type { PulledChange, TravellingRow } from '../protocol'
import { asOwnChange, findRival, giveWay, stepAside } from './clashes'
import { hasAnyExtras, listHeldRows, saveExtras, unknownColumns } from './extras'
import { filledSide, mergeRow, sayTheSame, sideOfParent, terminalSide } from './merge'
import { deleteRow, dropFromOutbox, findRow, isWaiting, syncedTables, upsertRow } from './rows'

/** What the pages of one run have brought so far. */
export interface Pulled {
  changes: number
  skipped: number
  /** This phone's rows that stood whole against the pulled ones; what both made under them goes with them. */
  readonly keptWhole: Set<string>
}

export const nothingPulled = (): Pulled => ({ changes: 0, skipped: 0, keptWhole: new Set() })

/** A pulled change of a table that this phone synchronises. */
interface Incoming extends Omit<PulledChange, 'table'> {
  table: ContractTable
}

/** What is to be written for a change; no row for a deletion. */
interface Write {
  table: ContractTable
  id: string
  row: SqlRow | undefined
  unknown?: TravellingRow
  /** Nothing of this phone's change is left to push. */
  endsWaiting?: boolean
}

/** Writes a page into the books; the caller's `withoutOutbox` makes it one piece. */
export function applyChanges(service: SyncService, changes: readonly PulledChange[], pulled: Pulled): void {
  const { db } = service
  const incoming = changes.flatMap(change => accept(change) ?? [])
  const anyWaits = queryOne(db, 'SELECT 1 FROM sync_outbox LIMIT 1') !== undefined
  const newTerms = anyWaits ? listNewTerms(db, incoming) : []
  const writes = anyWaits ? mergedWrites(service, incoming, pulled) : incoming.map(takeAsPulled)
  const anyExtras = hasAnyExtras(db)
  const refused = writes.filter(write => !tryWrite(db, write, anyExtras))
  const held = settleClashes(service, refused)
  if (anyExtras) retryHeldRows(service)
  for (const { table, id, row, unknown } of held)
    saveExtras(db, table.name, id, { columns: unknown, held: row })
  if (newTerms.length > 0)
    asOwnChange(db, () => service.rules.joinDecisions(db, new Set(newTerms.map(({ id }) => id))))
  pulled.skipped += changes.length - incoming.length + held.length
  pulled.changes += changes.length
  for (const { table } of incoming) service.changedTables.add(table.name)
}

const listNewTerms = (db: AppDatabase, incoming: readonly Incoming[]): Incoming[] =>
  incoming.filter(({ table, id }) => table.name === 'bill_schedule_terms' && !findRow(db, table, id))

/** The server is not trusted with more than the other phones may change. */
function accept({ table: name, id, row, was }: PulledChange): Incoming | undefined {
  const table = syncedTables.get(name)
  if (!table || typeof id !== 'string' || typeof row !== 'object') return undefined
  return (table.syncFilter?.values.includes(id) ?? true) ? { table, id, row, was } : undefined
}

function takeAsPulled({ table, id, row }: Incoming): Write {
  if (!row) return { table, id, row: undefined }
  const keyed = row[table.syncKey] === id ? row : { ...row, [table.syncKey]: id }
  const known = contractRow(table.name, keyed)
  const hasMore = Object.keys(keyed).length > Object.keys(known).length
  return { table, id, row: known, unknown: hasMore ? unknownColumns(table, row) : undefined }
}

function mergedWrites(service: SyncService, incoming: readonly Incoming[], pulled: Pulled): Write[] {
  const { db, rules } = service
  for (const { table, id, row, was } of incoming) if (row) rules.withdrawRivals(db, table.name, id, row, was)
  // What goes with another row can only be decided after that one.
  const follows = ({ table }: Incoming) => table.merge?.goesWith !== undefined
  return [...incoming.filter(change => !follows(change)), ...incoming.filter(follows)].flatMap(change =>
    isWaiting(db, change.table.name, change.id)
      ? (merge(service, change, pulled) ?? [])
      : takeAsPulled(change),
  )
}

/** Nothing to write when this phone's row stays as it is. */
function merge({ db, rules }: SyncService, change: Incoming, { keptWhole }: Pulled): Write | undefined {
  const { table, id } = change
  const asPulled = { ...takeAsPulled(change), endsWaiting: true }
  const mine = findRow(db, table, id)
  const was = change.was ? contractRow(table.name, change.was) : undefined
  // A change beats a deletion, on whichever side. A row can also wait unchanged: switching on queues them all.
  if (!mine || (was && sayTheSame(mine, was))) return asPulled
  if (!asPulled.row) return undefined
  const versions = { mine, pulled: asPulled.row, was }
  const whole =
    terminalSide(table, versions) ?? filledSide(table, versions) ?? sideOfParent(table, versions, keptWhole)
  if (whole === mine) keptWhole.add(id)
  const row = whole ?? mergeRow(table, versions, rules)
  return sayTheSame(row, asPulled.row) ? asPulled : { ...asPulled, row, endsWaiting: false }
}

const CONSTRAINT = 19

/** False when the table refuses the row: SQLite then undoes that one statement, and the page goes on. */
function tryWrite(
  db: AppDatabase,
  { table, id, row, unknown, endsWaiting }: Write,
  anyExtras = true,
): boolean {
  try {
    if (row) upsertRow(db, table, row)
    else deleteRow(db, table, id)
  } catch (error) {
    const isRefusal = error instanceof SqliteError && error.resultCode % 256 === CONSTRAINT
    if (isRefusal || error instanceof RangeError) return false
    throw error
  }
  if (unknown || anyExtras) saveExtras(db, table.name, id, { columns: unknown })
  if (endsWaiting) dropFromOutbox(db, table.name, id)
  return true
}

/** The rest of the page may have made room; else this phone's row has to. Answers the rows that still can't be written. */
function settleClashes(service: SyncService, refused: readonly Write[]): Write[] {
  const { db } = service
  const unwritten = new Set(refused.map(({ id }) => id))
  return refused.filter(write => {
    const rival = write.row && findRival(db, write.table, write.row)
    if (rival && unwritten.has(rival.id)) stepAside(db, rival)
    // A rival that doesn't wait is the server's own row, whose newer version is on its way.
    else if (rival && isWaiting(db, rival.table, rival.id)) giveWay(service, rival)
    unwritten.delete(write.id)
    return !tryWrite(db, write)
  })
}

function retryHeldRows(service: SyncService): void {
  const { db } = service
  const writes = listHeldRows(db)
    .filter(({ table, id }) => !isWaiting(db, table.name, id))
    .map(({ table, id, columns, held }) => takeAsPulled({ table, id, row: { ...columns, ...held } }))
  settleClashes(service, writes)
  for (const { table } of writes) service.changedTables.add(table.name)
}
