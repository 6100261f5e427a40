/*
 * Brings a customer's points, deposit and debt to what the file says. Planning compares the cells
 * with what earlier imports posted for the whole merge family, and turns conflicts with later use
 * into row errors; writing then posts the plan. Points and deposit are ledgers that get one more
 * entry for the difference, while the debt is a single receivable that is corrected in place or
 * cancelled. The texts that describe a plan serve both as preview and as count of entries, so they
 * must follow the same conditions as the writing.
 */
import { insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, insertRow, queryOne, sqlPlaceholders, updateRows } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { nextDocumentNumber } from '../../core/document-numbers'
import { stableIdFromKey } from '../../core/ids'
import type { Row, TableName } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { type ImportRowContext, type ImportRowResult, importOpening } from '../../documents/imports/importer'
import { parseImportIntInRange } from '../../documents/imports/number-cells'
import { readDateCell, readImportCell, readMoneyCell } from '../../documents/imports/row-readers'
import { formatRupiah } from '../../shared/money'
import { familyCredit, postCustomerCreditEntry } from '../credit'
import { sumByCustomerIds } from '../families'
import { postLoyaltyPoints } from '../loyalty-points'

/*
 * A file says what a customer had in the old book. Only the difference to what earlier imports posted is written,
 * so that the same file can be imported twice.
 */

const MOST_POINTS = 100_000_000

/**
 * An empty cell and a 0 differ from here on: undefined leaves a balance alone, 0 takes back what
 * was imported.
 */
export const readOpeningCells = (row: ImportRowContext) => ({
  points: readImportCell(row, 'poin', (text, label, numeric) =>
    parseImportIntInRange(text, label, numeric, MOST_POINTS),
  ),
  deposit: readMoneyCell(row, 'saldo_deposit'),
  receivable: readMoneyCell(row, 'saldo_piutang'),
  dueDate: readDateCell(row, 'jatuh_tempo'),
})

type OpeningCells = ReturnType<typeof readOpeningCells>

export interface OpeningChanges {
  /**
   * Points and credit are signed differences, 0 meaning nothing to post. The receivable instead
   * carries the full amount it shall have.
   */
  points: number
  credit: number
  /** A new one has no id; an amount of 0 cancels. */
  receivable?: { id?: string; amount: number; dueDate: string | null }
}

/** `family` are the ids whose entries count as the customer's: none for a new one. */
export function planOpeningChanges(
  db: AppDatabase,
  family: readonly string[],
  cells: OpeningCells,
  result: ImportRowResult,
): OpeningChanges {
  const points = differenceTo(db, 'loyalty_ledger', 'points', family, cells.points)
  if (points.overdraws) {
    result.errors.push(
      `poin sudah terpakai (sisa ${points.balance}), tidak bisa diturunkan ke ${cells.points} lewat impor — koreksi di rincian pelanggan`,
    )
  }
  const credit = differenceTo(db, 'customer_credits', 'amount', family, cells.deposit)
  if (credit.overdraws) {
    result.errors.push(
      `saldo deposit sudah terpakai (sisa ${formatRupiah(credit.balance)}), tidak bisa diubah ke ${formatRupiah(cells.deposit!)} lewat impor`,
    )
  }
  return { points: points.delta, credit: credit.delta, receivable: planReceivable(db, family, cells, result) }
}

function differenceTo(
  db: AppDatabase,
  table: 'loyalty_ledger' | 'customer_credits',
  column: 'points' | 'amount',
  family: readonly string[],
  wanted: number | undefined,
) {
  // For a new customer the wanted amount is itself the difference, and for an empty cell there is
  // none. This also keeps an empty list out of the IN clause below.
  if (wanted === undefined || family.length === 0) return { delta: wanted ?? 0, balance: 0, overdraws: false }
  // The plus keeps the database from the index of references, under which every imported customer stands.
  const { imported } = queryOne<{ imported: number }>(
    db,
    `SELECT coalesce(sum(${column}), 0) AS imported FROM ${table} WHERE +ref_type = ? AND customer_id IN (${sqlPlaceholders(family)})`,
    [importOpening.refType, ...family],
  )!
  // Measured against the imports, not the balance: with 100 imported and 70 spent since, a file
  // that still says 100 gives 0 and does not refill the account.
  const delta = wanted - imported
  const balance =
    table === 'customer_credits' ? familyCredit(db, family) : sumByCustomerIds(db, table, column, family)
  // With 100 imported and 30 left, a file saying 80 gives -20 and passes; one saying 50 gives -50,
  // which would leave -20, and is refused. A difference of 0 is never refused, whatever the
  // balance.
  return { delta, balance, overdraws: delta !== 0 && balance + delta < 0 }
}

function planReceivable(
  db: AppDatabase,
  family: readonly string[],
  { receivable, dueDate }: OpeningCells,
  result: ImportRowResult,
): OpeningChanges['receivable'] {
  // A due date alone goes on, since it may move the date of a debt imported earlier.
  if (receivable === undefined && !dueDate) return undefined
  const current = family.length > 0 ? importedReceivable(db, family) : undefined
  if (!current) {
    if (receivable === undefined) result.warnings.push('jatuh tempo diabaikan (tidak ada saldo piutang)')
    // An amount of 0 without an earlier debt creates nothing, as there is nothing to cancel.
    return receivable ? { amount: receivable, dueDate: dueDate ?? null } : undefined
  }
  // An empty cell keeps what the debt has, so a file can move a due date but not remove it.
  const wanted = {
    id: current.id,
    amount: receivable ?? current.amount,
    dueDate: dueDate ?? current.due_date,
  }
  if (wanted.amount === current.amount && wanted.dueDate === current.due_date) return undefined
  // Reached only when something differs, so the same file still passes after the debt has been
  // paid. From the first payment on, a change is refused.
  if (current.status === 'OPEN' && current.paid_amount < 1) return wanted
  result.errors.push(
    `piutang saldo awal sudah dibayar ${formatRupiah(current.paid_amount)} — ubah lewat menu Piutang`,
  )
  return undefined
}

/**
 * Imported debts are recognised by their note, so a change of that text would hide the earlier
 * ones and the next import would add them anew. Cancelled ones are skipped: an amount that comes
 * back makes a new debt.
 */
const importedReceivable = (db: AppDatabase, family: readonly string[]): Row<'receivables'> | undefined =>
  queryOne(
    db,
    `SELECT * FROM receivables WHERE +sale_id IS NULL AND note = ? AND status <> 'CANCELLED'
     AND customer_id IN (${sqlPlaceholders(family)}) ORDER BY at DESC LIMIT 1`,
    [importOpening.note, ...family],
  )

/** One text for each entry that will be written: "poin +20", "deposit -Rp5.000". */
export function describeOpeningChanges({ points, credit, receivable }: OpeningChanges): string[] {
  // A negative number brings its own sign.
  const plus = (delta: number) => (delta > 0 ? '+' : '')
  // Parts without a change come out as false or undefined, and the filter drops them; the length
  // is thus the number of entries.
  return [
    points !== 0 && `poin ${plus(points)}${points}`,
    credit !== 0 && `deposit ${plus(credit)}${formatRupiah(credit)}`,
    receivable && `piutang ${receivable.amount > 0 ? formatRupiah(receivable.amount) : 'dibatalkan'}`,
  ].filter(text => typeof text === 'string')
}

/**
 * Two phones that import one file before they meet make the customer twice, and the merge would add both balances up.
 * So an entry's id follows from the phone number, the amount, and how often that number got that amount before.
 */
export function openingEntryId(db: AppDatabase, table: TableName, number: string, amount: number): string {
  for (let earlier = 0; ; earlier++) {
    // Files saying 20, 50, 20 and 50 points post +20, +30, -30 and +30. The second +30 finds its
    // first id taken and gets the one ending in 1. Without the count it would clash with the
    // earlier entry.
    const id = stableIdFromKey(`import-opening|${table}|${number}|${amount}|${earlier}`)
    if (!queryOne(db, `SELECT 1 FROM ${table} WHERE id = ?`, [id])) return id
  }
}

interface ImportedCustomer {
  customerId: string
  /** The phone number, as `normalizePhoneLocal` writes it. */
  number: string
}

export function writeOpeningChanges(
  context: ServiceContext,
  { customerId, number }: ImportedCustomer,
  { points, credit, receivable }: OpeningChanges,
): void {
  // The table is part of the id's key, so equal amounts of points and deposit do not share an id.
  const entry = (table: TableName, amount: number) =>
    ({
      id: openingEntryId(context.db, table, number, amount),
      customerId,
      kind: 'ADJUST',
      ...importOpening,
    }) as const
  if (points !== 0) postLoyaltyPoints(context, { ...entry('loyalty_ledger', points), points })
  if (credit !== 0) {
    // Looked up only when a deposit is written, so that rows without one need no store location.
    const refId = requireStoreLocationId(context.db)
    postCustomerCreditEntry(context, { ...entry('customer_credits', credit), amount: credit, refId })
  }
  if (receivable) writeReceivable(context, { customerId, number }, receivable)
}

function writeReceivable(
  { db, user }: ServiceContext,
  customer: ImportedCustomer,
  { id, amount, dueDate }: NonNullable<OpeningChanges['receivable']>,
): void {
  const now = nowIso()
  const { note } = importOpening
  // The row stays in the table, and with it its id. The same amount imported later therefore moves
  // on to the next id.
  if (id && amount === 0) {
    updateRows(db, 'receivables', { status: 'CANCELLED', updated_at: now }, 'id = ?', [id])
    insertAuditLog(db, user.id, 'CANCEL', 'receivables', { entityId: id, note })
    return
  }
  // Uses the phone number instead of the customer's id, which differs between phones that each
  // created the customer.
  const entityId = id ?? openingEntryId(db, 'receivables', customer.number, amount)
  const values = { amount, due_date: dueDate, updated_at: now }
  if (id) updateRows(db, 'receivables', values, 'id = ?', [id])
  else {
    // Only a new debt draws a document number; a corrected one keeps its number and its date.
    const number = nextDocumentNumber(db, 'AR')
    const debt = { id: entityId, number, customer_id: customer.customerId, at: now, note, created_at: now }
    insertRow(db, 'receivables', { ...debt, ...values })
  }
  insertAuditLog(db, user.id, id ? 'UPDATE' : 'CREATE', 'receivables', {
    entityId,
    after: { amount, dueDate, note },
  })
}
