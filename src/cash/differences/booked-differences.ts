import { insertAuditLog } from '../../core/audit-log'
import { editionConfig } from '../../core/config'
import { type AppDatabase, queryAll, queryOne } from '../../core/database'
import { stableIdFromKey } from '../../core/ids'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import type { DifferenceCause } from '../../shared/cash-count'
import { totalOf } from '../../shared/numbers'
import { insertAccountTransaction } from '../accounts'
import type { Shift } from '../shifts'

/* What counts of cash have booked as missing or too much, and how that is taken back. */

export interface Difference {
  /** The shift, or the closing whose report is published. */
  countId: string
  isPublished?: 1
  accountId: string
  /** Below 0 where money was missing. */
  amount: number
  note: string
  /** Another phone may have closed the shift later, without a count. */
  countedAt: string
}

/** What the counts of these shifts have booked, and nobody has taken back. */
export const listDifferences = (db: AppDatabase, shifts: readonly Pick<Shift, 'id'>[]): Difference[] =>
  queryAll<Difference>(
    db,
    `SELECT * FROM (
       SELECT ref_id AS countId, account_id AS accountId, note, min(at) AS countedAt,
         sum(iif(direction = 'IN', amount, -amount)) AS amount
       FROM account_transactions WHERE ref_type = 'shift_close' AND ref_id IN (SELECT value FROM json_each(?))
       GROUP BY ref_id)
     WHERE amount <> 0 ORDER BY countedAt DESC`,
    [JSON.stringify(shifts.map(({ id }) => id))],
  )

export interface Published extends Difference {
  publishedAt: string
  /** What should have lain there. */
  sum: number
  cause: DifferenceCause | null
  period: string
}

/** What published reports have booked on an account, and nobody has taken back. */
export const listPublished = (db: AppDatabase, accountId: string | undefined): Published[] =>
  queryAll<Published>(
    db,
    `SELECT t.ref_id AS countId, 1 AS isPublished, t.account_id AS accountId, t.note, t.created_at AS publishedAt,
       m.value ->> 'at' AS countedAt, m.value ->> 'sum' AS sum, m.value ->> 'cause' AS cause,
       c.period, iif(t.direction = 'IN', t.amount, -t.amount) AS amount
     FROM account_transactions t JOIN vivov_closings c ON c.id = t.ref_id
       JOIN json_each(c.actual_json, '$.measured') m ON m.key = t.account_id
     WHERE t.ref_type = 'vivov_close_diff' AND t.account_id = ?
       AND NOT EXISTS (SELECT 1 FROM account_transactions o WHERE o.ref_id = t.ref_id AND o.amount = t.amount
         AND o.direction <> t.direction AND o.ref_type IN ('vivov_close_diff', 'vivov_close_diff_void'))`,
    [accountId ?? null],
  )

/** Whether a later count has found the same money again: then the books are right, whatever is cancelled. */
export const wasPutRight = (
  db: AppDatabase,
  differences: readonly Difference[],
  countedAt: string,
): boolean =>
  queryOne(
    db,
    `SELECT 1 FROM account_transactions WHERE account_id = ? AND ref_type IN ('shift_close', 'vivov_close_diff')
     GROUP BY ref_id HAVING min(created_at) > ? AND sum(iif(direction = 'IN', amount, -amount)) = ?`,
    [differences[0].accountId, countedAt, -sumOf(differences)],
  ) !== undefined

/** Under an id that two phones find, so that it happens once. */
export const takenBackId = (shiftId: string): string =>
  stableIdFromKey(`shift-difference-taken-back|${shiftId}`)

export const cancelledNote = ({ note }: Difference): string => `Batal: ${note}`

export function takeBack({ db, user }: ServiceContext, differences: readonly Difference[]): void {
  for (const difference of differences) {
    const { countId, isPublished, accountId, amount } = difference
    const note = cancelledNote(difference)
    const wasShort = amount < 0
    insertAccountTransaction(db, {
      id: takenBackId(isPublished ? `${countId}|${accountId}` : countId),
      account_id: accountId,
      at: nowIso(),
      direction: wasShort ? 'IN' : 'OUT',
      amount: Math.abs(amount),
      category: wasShort ? 'OTHER_IN' : 'OTHER_OUT',
      ref_type: isPublished ? 'vivov_close_diff_void' : 'shift_close',
      ref_id: countId,
      note,
      user_id: user.id,
    })
    const entity = isPublished ? 'account_transactions' : 'shifts'
    insertAuditLog(db, user.id, 'UPDATE', entity, { entityId: countId, note })
  }
}

/**
 * The shifts whose cash was counted at once with that of this one: what an officer took on two phones, and what he took
 * since his count before in shifts that closed by themselves. None as long as nobody has counted it.
 */
export function shiftsCountedWith(db: AppDatabase, shiftId: string | null | undefined): Shift[] {
  const his = queryAll<Shift>(
    db,
    `SELECT o.* FROM shifts s JOIN shifts o ON o.user_id = s.user_id AND o.location_id = s.location_id
     WHERE s.id = ? AND o.status = 'CLOSED' ORDER BY o.closed_at`,
    [shiftId ?? null],
  )
  const closedAt = his.find(({ id }) => id === shiftId)?.closed_at
  const counted = his.filter(shift => !closedItself(shift))
  const count = closedAt && counted.find(shift => shift.closed_at! >= closedAt)
  if (!count) return []
  const before = counted.findLast(shift => shift.closed_at! <= count.opened_at)?.closed_at ?? ''
  return his.filter(
    shift =>
      shift.opened_at < count.closed_at! &&
      shift.closed_at! > (closedItself(shift) ? before : count.opened_at),
  )
}

export const closedItself = ({ note }: Shift): boolean =>
  note?.includes(editionConfig.cash.autoCloseNote) === true

export const sumOf = (records: readonly { amount: number }[]): number =>
  totalOf(records.map(({ amount }) => amount))
