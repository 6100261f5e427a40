import { insertAuditLog } from '../core/audit-log'
import { editionConfig } from '../core/config'
import { type AppDatabase, inTransaction, queryAll, queryOne } from '../core/database'
import { stableIdFromKey } from '../core/ids'
import type { ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { totalOf } from '../shared/numbers'
import { insertAccountTransaction } from './accounts'
import { shortfallId } from './shift-cash'
import { computeShiftSummary, expectedCash } from './shift-summary'
import { insertCashMovement, type Shift } from './shifts'

/*
 * A payment that was noted by mistake is missing when its shift is counted, and the count books that. Once the payment is
 * cancelled, its money leaves the books a second time, though nobody ever had it. So what a count has booked goes away
 * with the record that caused it: once, and only where both are of the same sum.
 */

/** Part of undoing a record of this shift, when what it moved is noted. Nothing was booked while the shift is open. */
export function takeBackCausedDifference(context: ServiceContext, shiftId: string | null | undefined): void {
  const { db } = context
  const shifts = shiftsCountedWith(db, shiftId)
  const differences = listDifferences(db, shifts)
  if (differences.length === 0) return
  const undone = listUndoneSince(db, shifts)
  // One payment for several bills is cancelled bill by bill.
  const cause = undone
    .map((_, last) => undone.slice(0, last + 1))
    .find(records => sumOf(records) === sumOf(differences))
  if (!cause) return
  takeBack(context, differences)
  returnToShift(context, cause, cancelledNote(differences[0]))
}

/**
 * After a run: a count may not have known what another phone had done in the shift. Then it found too little, or too
 * much, by just that. Only the last counts can be so: those before have been met by both phones.
 */
export function takeBackUnheardDifferences(context: ServiceContext): void {
  const { db } = context
  const counted = queryAll<{ id: string }>(
    db,
    `SELECT ref_id AS id FROM account_transactions WHERE ref_type = 'shift_close'
     GROUP BY ref_id HAVING sum(iif(direction = 'IN', amount, -amount)) <> 0 ORDER BY min(at) DESC LIMIT 10`,
  )
  for (const { id } of counted) {
    const shifts = shiftsCountedWith(db, id).filter(shift => !shift.closed_itself)
    const differences = listDifferences(db, shifts)
    const unheard = shifts.map(shift => expectedCash(computeShiftSummary(db, shift)) - shift.expected_cash!)
    if (totalOf(unheard) === sumOf(differences)) inTransaction(db, () => takeBack(context, differences))
  }
}

const sumOf = (records: readonly { amount: number }[]): number => totalOf(records.map(({ amount }) => amount))

/**
 * The shifts whose cash was counted at once with that of this one: what an officer took on two phones, and what he took
 * since his count before in shifts that closed by themselves. None as long as nobody has counted it.
 */
const shiftsCountedWith = (db: AppDatabase, shiftId: string | null | undefined) =>
  queryAll<Shift & { closed_itself: 0 | 1 }>(
    db,
    `WITH his AS (
       SELECT o.*, instr(coalesce(o.note, ''), ?2) > 0 AS closed_itself FROM shifts s JOIN shifts o
         ON o.user_id = s.user_id AND o.location_id = s.location_id WHERE s.id = ?1 AND o.status = 'CLOSED'),
     count AS (
       SELECT opened_at, closed_at FROM his WHERE NOT closed_itself
         AND closed_at >= (SELECT closed_at FROM his WHERE id = ?1) ORDER BY closed_at LIMIT 1),
     count_before AS (
       SELECT max(his.closed_at) AS at FROM his, count WHERE NOT closed_itself AND his.closed_at <= count.opened_at)
     SELECT his.* FROM his, count, count_before WHERE his.opened_at < count.closed_at
       AND (his.closed_at > count.opened_at OR (closed_itself AND his.closed_at > coalesce(count_before.at, '')))`,
    [shiftId ?? null, editionConfig.cash.autoCloseNote],
  )

const idsOf = (shifts: readonly Shift[]): string => JSON.stringify(shifts.map(({ id }) => id))

interface Difference {
  shiftId: string
  accountId: string
  /** Below 0 where money was missing. */
  amount: number
  note: string
}

/** What the counts of these shifts have booked, and nobody has taken back. */
const listDifferences = (db: AppDatabase, shifts: readonly Shift[]): Difference[] =>
  queryAll<Difference>(
    db,
    `SELECT * FROM (
       SELECT ref_id AS shiftId, account_id AS accountId, note, sum(iif(direction = 'IN', amount, -amount)) AS amount
       FROM account_transactions WHERE ref_type = 'shift_close' AND ref_id IN (SELECT value FROM json_each(?))
       GROUP BY ref_id)
     WHERE amount <> 0`,
    [idsOf(shifts)],
  )

interface Undone {
  id: string
  /** Below 0 where it was a payment. */
  amount: number
  /** The shift out of which the money was taken, by the books. */
  shiftId: string | null
}

/**
 * What was undone of these shifts' records after their count, the newest first: payments, what was paid too much with
 * them, and expenses. A later count that found the same has booked it already.
 */
const listUndoneSince = (db: AppDatabase, shifts: readonly Shift[]): Undone[] =>
  queryAll<Undone>(
    db,
    `WITH own AS (SELECT value AS id FROM json_each(?)),
     returned AS (
       SELECT r.*, s.id AS sale FROM own JOIN sales s ON s.shift_id = own.id JOIN refunds r ON r.sale_id = s.id
       LEFT JOIN shifts t ON t.id = r.shift_id
       WHERE r.method = 'CASH' AND r.at > ?2 AND coalesce(t.cash_diff, 0) = 0)
     SELECT id, at, receivable_credit - total AS amount, shift_id AS shiftId FROM returned
     UNION ALL SELECT p.id, d.at, -d.amount, r.shift_id FROM returned r JOIN bill_payments p ON p.sale_id = r.sale
       JOIN account_transactions d ON d.ref_type = 'vivov_titipan_void' AND d.ref_id = p.id
     UNION ALL SELECT id, voided_at, amount, NULL FROM expenses WHERE shift_id IN own AND voided_at > ?2
     ORDER BY at DESC`,
    [
      idsOf(shifts),
      shifts
        .map(shift => shift.closed_at!)
        .sort()
        .at(-1) ?? '~',
    ],
  )

/** Under an id that two phones find, so that it happens once. */
export const takenBackId = (shiftId: string): string =>
  stableIdFromKey(`shift-difference-taken-back|${shiftId}`)

const cancelledNote = ({ note }: Difference): string => `Batal: ${note}`

function takeBack({ db, user }: ServiceContext, differences: readonly Difference[]): void {
  for (const difference of differences) {
    const { shiftId, accountId, amount } = difference
    const note = cancelledNote(difference)
    const wasShort = amount < 0
    insertAccountTransaction(db, {
      id: takenBackId(shiftId),
      account_id: accountId,
      at: nowIso(),
      direction: wasShort ? 'IN' : 'OUT',
      amount: Math.abs(amount),
      category: wasShort ? 'OTHER_IN' : 'OTHER_OUT',
      ref_type: 'shift_close',
      ref_id: shiftId,
      note,
      user_id: user.id,
    })
    insertAuditLog(db, user.id, 'UPDATE', 'shifts', { entityId: shiftId, note })
  }
}

/** By the books the cash was given back out of the canceller's shift, or out of earlier days' cash. It never was. */
function returnToShift(context: ServiceContext, cause: readonly Undone[], reason: string): void {
  const [{ id, shiftId }] = cause
  if (!shiftId) return
  const given = cause.filter(record => record.shiftId === shiftId)
  const amount = -sumOf(given) - totalOf(given.map(record => fromEarlierDaysFor(context.db, record.id)))
  if (amount <= 0) return
  insertCashMovement(context, {
    id: returnedId(id),
    shift_id: shiftId,
    type: 'IN',
    amount,
    reason,
    at: nowIso(),
  })
}

/** Of the movement that the record of the last cancellation brought. */
export const returnedId = (recordId: string): string => stableIdFromKey(`never-given-back|${recordId}`)

const fromEarlierDaysFor = (db: AppDatabase, recordId: string): number =>
  queryOne<{ amount: number }>(db, 'SELECT amount FROM cash_movements WHERE id = ?', [shortfallId(recordId)])
    ?.amount ?? 0
