import { takeBackFoundCash } from '../../cash/differences/unheard-differences'
import type { Shift } from '../../cash/shifts'
import { insertAuditLog } from '../../core/audit-log'
import { editionConfig } from '../../core/config'
import {
  type AppDatabase,
  insertRow,
  inTransaction,
  queryAll,
  queryOne,
  updateRows,
} from '../../core/database'
import { nextDocumentNumber } from '../../core/document-numbers'
import { stableIdFromKey } from '../../core/ids'
import type { ServiceContext } from '../../core/service-context'
import { getMeta, putMeta } from '../../core/settings'
import { heardUntil } from '../../core/sync-settings'
import { nowIso } from '../../core/time'
import { parseJsonObject } from '../../shared/json'
import { totalOf } from '../../shared/numbers'
import { depositMovementId } from '../ledger/deposits'

/*
 * A collector hands over on one phone, and collects on another that hasn't heard of it. What he took there lands in a
 * closed shift, as if the treasurer had it. He still carries it, unless the count found just that much more than its phone
 * knew. So it goes to a shift of its own, as on one phone, where the next payment opens one.
 */

const MET = 'vivov_handovers_met'

/** What this phone and others hadn't heard of each other: ids of an officer's closed shifts, his sales and movements. */
interface Met {
  here: string[]
  there: string[]
}

const whatMet = (db: AppDatabase): Met => ({
  here: [],
  there: [],
  ...parseJsonObject<Partial<Met>>(getMeta(db, MET)),
})

/** For each shift that another phone has closed, and what was taken there: before this phone's own rows are sent. */
export function noteHandoverMet(
  db: AppDatabase,
  id: string,
  { user_id, closed_at }: Record<string, unknown>,
): void {
  const isKnown = 'SELECT 1 FROM shifts WHERE id = ? AND closed_at = ?'
  if (closed_at && queryOne(db, isKnown, [id, String(closed_at)])) return
  const unheard = (table: CashTable) => listUnheard(db, table, String(user_id))
  const handovers = unheard('shifts')
  if (!closed_at && handovers.length === 0) return
  const mine = [...handovers, ...unheard('sales'), ...unheard('cash_movements')]
  if (mine.length === 0) return
  const { here, there } = whatMet(db)
  const met: Met = { here: [...new Set([...here, ...mine])], there: [...there, id] }
  putMeta(db, MET, JSON.stringify(met))
}

type CashTable = 'shifts' | 'sales' | 'cash_movements'

const listUnheard = (db: AppDatabase, table: CashTable, userId: string): string[] =>
  queryAll<{ id: string }>(
    db,
    `SELECT id FROM ${table} WHERE ${table === 'shifts' ? 'closed_at' : 'at'} >= ? AND user_id = ?
       AND EXISTS (SELECT 1 FROM sync_outbox WHERE table_name = '${table}' AND row_id = ${table}.id)`,
    [heardUntil(db), userId],
  ).map(({ id }) => id)

/** After a run. */
export function settleHandovers(context: ServiceContext): void {
  const { db } = context
  const met = whatMet(db)
  if (met.there.length === 0) return
  inTransaction(db, () => {
    const [here, there] = [met.here, met.there].map(side => [...side, ...listReturnedDeposits(db, side)])
    const carried = [...listCarried(context, here, there), ...listCarried(context, there, here)]
    const shiftIds = carried.map(({ shiftId }) => shiftId)
    for (const shift of listHandovers(db, shiftIds)) {
      const left = carried.filter(({ shiftId }) => shiftId === shift.id)
      // Below zero, he gave away on one phone a part of what he then handed over on the other.
      if (sumOf(left) > 0) moveCash(db, left, openNextShift(context, shift))
    }
    putMeta(db, MET, '')
  })
}

interface Cash {
  id: string
  shiftId: string
  userId: string
  at: string
  amount: number
}

const sumOf = (cash: readonly Cash[]): number => totalOf(cash.map(({ amount }) => amount))

/** What was taken on one side and handed over on neither. What a count on the other side has found belongs to that. */
function listCarried(context: ServiceContext, side: readonly string[], other: readonly string[]): Cash[] {
  const { db } = context
  let left = listCash(db, side)
  for (const shift of listHandovers(db, other)) {
    const unheard = left.filter(({ userId, at }) => userId === shift.user_id && at <= shift.closed_at!)
    if (!takeBackFoundCash(context, shift, sumOf(unheard))) continue
    moveCash(db, unheard, shift.id)
    left = left.filter(cash => !unheard.includes(cash))
  }
  return left.filter(({ shiftId }) => !side.includes(shiftId))
}

const listHandovers = (db: AppDatabase, ids: readonly string[]): Shift[] =>
  queryAll<Shift>(
    db,
    `SELECT s.* FROM shifts s JOIN users u ON u.id = s.user_id JOIN roles r ON r.id = u.role_id
     WHERE s.id IN (SELECT value FROM json_each(?)) AND s.status = 'CLOSED' AND r.system_role = ? ORDER BY s.closed_at`,
    [JSON.stringify(ids), editionConfig.collector.role],
  )

/** What was paid too much, and cancelled with the sale by another officer. */
const listReturnedDeposits = (db: AppDatabase, saleIds: readonly string[]): string[] =>
  queryAll<{ id: string }>(
    db,
    'SELECT id FROM bill_payments WHERE sale_id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(saleIds)],
  ).map(({ id }) => depositMovementId('vivov_titipan_void', id))

const listCash = (db: AppDatabase, ids: readonly string[]): Cash[] =>
  queryAll(
    db,
    `SELECT s.id, s.shift_id AS shiftId, h.user_id AS userId, s.at, sum(p.amount) - s.change_amount
       - (SELECT coalesce(sum(total - receivable_credit), 0) FROM refunds
          WHERE sale_id = s.id AND shift_id = s.shift_id AND method = 'CASH') AS amount
     FROM sales s JOIN shifts h ON h.id = s.shift_id JOIN payments p ON p.sale_id = s.id AND p.method = 'CASH'
     WHERE s.id IN (SELECT value FROM json_each(?1)) AND s.status = 'COMPLETED' GROUP BY s.id
     UNION ALL SELECT m.id, m.shift_id, h.user_id, m.at, iif(m.type = 'IN', m.amount, -m.amount)
     FROM cash_movements m JOIN shifts h ON h.id = m.shift_id WHERE m.id IN (SELECT value FROM json_each(?1))`,
    [JSON.stringify(ids)],
  )

/** With what was given back of it out of the same shift. */
function moveCash(db: AppDatabase, cash: readonly Cash[], shiftId: string): void {
  const these = '(SELECT value FROM json_each(?))'
  const ids = [JSON.stringify(cash.map(({ id }) => id))]
  const returned = `sale_id IN ${these} AND shift_id = (SELECT shift_id FROM sales WHERE id = sale_id)`
  updateRows(db, 'refunds', { shift_id: shiftId }, returned, ids)
  updateRows(db, 'payments', { shift_id: shiftId }, `sale_id IN ${these}`, ids)
  updateRows(db, 'sales', { shift_id: shiftId, updated_at: nowIso() }, `id IN ${these}`, ids)
  updateRows(db, 'cash_movements', { shift_id: shiftId }, `id IN ${these}`, ids)
}

/** What one phone gave back out of a shift follows its sale, which another has moved meanwhile. */
export function moveReturnsAfterSales(db: AppDatabase): void {
  const left = queryAll<{ id: string; shiftId: string }>(
    db,
    `SELECT r.id, s.shift_id AS shiftId FROM refunds r JOIN sales s ON s.id = r.sale_id AND s.shift_id <> r.shift_id
       JOIN shifts closed ON closed.id = r.shift_id JOIN shifts next ON next.id = s.shift_id
     WHERE closed.closed_at < r.at AND next.user_id = closed.user_id AND next.opened_at >= closed.closed_at`,
  )
  for (const { id, shiftId } of left) updateRows(db, 'refunds', { shift_id: shiftId }, 'id = ?', [id])
}

/** The first one after it that is open, the same for all phones. */
function openNextShift(context: ServiceContext, shift: Shift): string {
  const { db, user } = context
  const id = stableIdFromKey(`shift-after|${shift.id}`)
  const next = queryOne<Shift>(db, 'SELECT * FROM shifts WHERE id = ?', [id])
  if (next) return next.status === 'OPEN' ? id : openNextShift(context, next)
  const number = nextDocumentNumber(db, 'SFT')
  const { user_id, location_id, closed_at } = shift
  const note = editionConfig.cash.autoNote
  const now = nowIso()
  const opened = {
    number,
    user_id,
    location_id,
    opened_at: closed_at!,
    note,
    created_at: now,
    updated_at: now,
  }
  insertRow(db, 'shifts', { id, ...opened })
  insertAuditLog(db, user.id, 'SHIFT_OPEN_AUTO', 'shifts', { entityId: id, after: { number } })
  return id
}
