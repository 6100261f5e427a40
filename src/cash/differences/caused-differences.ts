import { editionConfig } from '../../core/config'
import { type AppDatabase, queryAll, queryOne } from '../../core/database'
import { stableIdFromKey } from '../../core/ids'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { inTheseBooks } from '../../group/group-kind'
import { totalOf } from '../../shared/numbers'
import { shortfallId } from '../shift-cash'
import { insertCashMovement, type Shift } from '../shifts'
import {
  cancelledNote,
  listDifferences,
  listPublished,
  shiftsCountedWith,
  sumOf,
  takeBack,
  wasPutRight,
} from './booked-differences'

/*
 * A payment that was noted by mistake is missing when its shift is counted, and the count books that. Once the payment is
 * cancelled, its money leaves the books a second time, though nobody ever had it. So what a count has booked goes away
 * with the record that caused it: once, and only where both are of the same sum.
 */

/** Part of undoing a record, when what it moved is noted: of its shift, if it has one, and when it was made. */
export function takeBackCausedDifference(
  context: ServiceContext,
  shiftId: string | null | undefined,
  recordedAt: string,
): void {
  const { db } = context
  const ofBox = laterCountsOfBox(db, shiftId, recordedAt).map(shift => [shift])
  for (const shifts of [shiftsCountedWith(db, shiftId), ...ofBox])
    if (takeBackIfCaused(context, shifts)) return
  takeBackPublished(context, recordedAt)
}

/** `newest` names the record that was undone last, where more were undone since. */
function takeBackIfCaused(context: ServiceContext, shifts: readonly Shift[], newest?: string): boolean {
  const { db } = context
  const differences = listDifferences(db, shifts)
  if (differences.length === 0) return false
  const { countedAt } = differences[0]
  const undone = listUndone(db, differences[0].accountId, countedAt).filter(
    record => !record.isFound && record.recordedAt <= countedAt,
  )
  const last = newest ? undone.findIndex(({ id }) => id === newest) : 0
  const cause = last < 0 ? undefined : findCause(undone.slice(last), sumOf(differences))
  if (!cause || wasPutRight(db, differences, countedAt)) return false
  takeBack(context, differences)
  returnToShift(context, cause, cancelledNote(differences[0]))
  return true
}

/** After a run: one phone has counted the box, while another undid what made the count differ. */
export function takeBackMetDifferences(
  context: ServiceContext,
  countIds: readonly string[],
  undoneIds: readonly string[],
): void {
  const { db } = context
  const counts = queryAll<Shift>(
    db,
    'SELECT * FROM shifts WHERE id IN (SELECT value FROM json_each(?)) ORDER BY closed_at',
    [JSON.stringify(countIds)],
  )
  for (const count of counts) {
    const [difference] = listDifferences(db, [count])
    if (!difference) continue
    const hasFound = ({ recordedIn, recordedAt }: Undone) =>
      [...shiftsCountedWith(db, recordedIn), ...laterCountsOfBox(db, recordedIn, recordedAt)].some(
        ({ id }) => id === count.id,
      )
    const undone = listUndone(db, difference.accountId, difference.countedAt)
      .filter(record => undoneIds.includes(record.id) && hasFound(record))
      .reverse()
    for (const { id } of undone) if (takeBackIfCaused(context, [count], id)) break
  }
}

/** That of the record which is being undone; none where no account ever moved, as with points. */
const accountJustChanged = (db: AppDatabase): string | undefined =>
  queryOne<{ id: string }>(
    db,
    'SELECT account_id AS id FROM account_transactions ORDER BY rowid DESC LIMIT 1',
  )?.id

/**
 * A published report stands: the next one tells the correction. What a closing found too much on another account was only
 * noted on the wrong one.
 */
function takeBackPublished(context: ServiceContext, recordedAt: string): void {
  const { db } = context
  const published = listPublished(db, accountJustChanged(db)).filter(
    ({ countedAt }) => countedAt >= recordedAt,
  )
  for (const difference of published) {
    const { accountId, amount, countedAt, publishedAt } = difference
    const undone = listUndone(db, accountId, publishedAt).filter(record => record.recordedAt <= countedAt)
    const cause = findCause(undone, amount)
    if (!cause || wasPutRight(db, [difference], publishedAt)) continue
    takeBack(context, [difference])
    returnToShift(context, cause, cancelledNote(difference))
    return
  }
}

/** Whether what a count found on an account comes from a record that was older, and has been undone since. */
export function isOfUndoneRecord(
  db: AppDatabase,
  { accountId, countedAt, difference }: { accountId: string; countedAt: string; difference: number },
  since: string,
): boolean {
  const undone = listUndone(db, accountId, since).filter(({ recordedAt }) => recordedAt <= countedAt)
  return undone.some((_, newest) => findCause(undone.slice(newest), difference))
}

/** By what an account has changed since, as older records were undone. */
export const undoneSince = (db: AppDatabase, accountId: string, since: string): number =>
  sumOf(listUndone(db, accountId, since).filter(({ recordedAt }) => recordedAt < since))

/** The newest ones that come to the difference: one payment for several bills is cancelled bill by bill. */
const findCause = (undone: readonly Undone[], difference: number): readonly Undone[] | undefined =>
  undone.map((_, last) => undone.slice(0, last + 1)).find(records => sumOf(records) === difference)

/**
 * All officers but the collectors keep their cash in one box. So whoever counts it may find what another has noted, or what
 * was paid out of it in no shift. Answers the counts that found a difference since, but for a collector's record only those
 * after he handed his cash over.
 */
const laterCountsOfBox = (db: AppDatabase, shiftId: string | null | undefined, recordedAt: string): Shift[] =>
  queryAll<Shift>(
    db,
    `SELECT s.* FROM (
       SELECT ref_id AS id, min(at) AS at FROM account_transactions
       WHERE ref_type = 'shift_close' AND at >= ?1 GROUP BY ref_id) counted
     JOIN shifts s ON s.id = counted.id JOIN users u ON u.id = s.user_id JOIN roles r ON r.id = u.role_id
     WHERE r.system_role IS NOT ?2 AND ${inTheseBooks(db, 's.location_id')} AND NOT EXISTS (
       SELECT 1 FROM shifts o JOIN users u ON u.id = o.user_id JOIN roles r ON r.id = u.role_id
       WHERE o.id = ?3 AND r.system_role = ?2 AND coalesce(o.closed_at, '~') > counted.at)
     ORDER BY counted.at`,
    [recordedAt, editionConfig.collector.role, shiftId ?? null],
  )

interface Undone {
  id: string
  /** By what it has changed the account: below 0 where money had come in. */
  amount: number
  recordedAt: string
  /** The shift that the record was made in. */
  recordedIn: string | null
  /** The shift out of which the money was taken, by the books. */
  shiftId: string | null
  /** A later count of that shift has found a difference: the same, which is booked already. */
  isFound: 0 | 1
}

/**
 * What was undone on an account, the newest first: payments, what was paid too much with them, other income, expenses, and
 * what a donation box didn't hold, or held beside its count.
 */
const listUndone = (db: AppDatabase, accountId: string, since: string): Undone[] =>
  queryAll<Undone>(
    db,
    `WITH undone AS (
       SELECT t.ref_id AS id, t.at, t.direction, t.amount, coalesce(s.at, e.at, p.at) AS recordedAt,
         coalesce(s.shift_id, e.shift_id) AS recordedIn,
         iif(r.method = 'CASH', r.shift_id, NULL) AS shiftId
       FROM account_transactions t
       LEFT JOIN bill_payments p ON t.ref_type = 'vivov_titipan_void' AND p.id = t.ref_id
       LEFT JOIN refunds r ON r.id = t.ref_id OR r.sale_id = p.sale_id
       LEFT JOIN sales s ON s.id IN (r.sale_id, t.ref_id)
       LEFT JOIN expenses e ON e.id = t.ref_id
       WHERE t.ref_type IN ('refund', 'sale_void', 'vivov_titipan_void', 'expense_void')
         AND t.account_id = ?1 AND t.at > ?2
       UNION ALL
       SELECT t.ref_id, t.at, t.direction, t.amount, counted.at, counted.shift_id, coalesce(s.shift_id, e.shift_id)
       FROM vivov_box_counts c
       JOIN vivov_box_counts wrong ON wrong.id = c.denoms_json ->> 'correctionOf'
       JOIN sales counted ON counted.id = wrong.sale_id
       LEFT JOIN vivov_cash_links l ON l.box_count_id = c.id AND l.expense_id > ''
       LEFT JOIN sales s ON s.id = c.sale_id
       LEFT JOIN expenses e ON e.id = l.expense_id
       JOIN account_transactions t ON t.ref_type IN ('sale', 'expense') AND t.ref_id IN (s.id, e.id)
       WHERE c.deleted_at IS NULL AND t.account_id = ?1 AND t.at > ?2)
     SELECT id, iif(direction = 'IN', amount, -amount) AS amount, recordedAt, recordedIn, shiftId,
       coalesce((SELECT min(t.at) > undone.at FROM account_transactions t
         WHERE t.ref_type = 'shift_close' AND t.ref_id = shiftId), 0) AS isFound
     FROM undone ORDER BY at DESC`,
    [accountId, since],
  )

/** By the books the cash was given back out of the canceller's shift, or out of earlier days' cash. It never was. */
function returnToShift(context: ServiceContext, cause: readonly Undone[], reason: string): void {
  const [{ id, shiftId, recordedIn }] = cause
  if (!shiftId || shiftId === recordedIn) return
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
