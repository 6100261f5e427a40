import { insertAuditLog } from '../core/audit-log'
import { editionConfig } from '../core/config'
import { type AppDatabase, inTransaction, queryAll, queryOne, updateRows } from '../core/database'
import { stableIdFromKey } from '../core/ids'
import type { ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { inTheseBooks } from '../group/group-kind'
import type { DifferenceCause } from '../shared/cash-count'
import { totalOf } from '../shared/numbers'
import { findLocationDrawer, insertAccountTransaction } from './accounts'
import { cashInBox } from './cash-box'
import { shortfallId } from './shift-cash'
import { computeShiftSummary, expectedCash } from './shift-summary'
import { insertCashMovement, type Shift } from './shifts'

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

/** The account that the record moved which is being undone. */
const JUST_CHANGED = '(SELECT account_id FROM account_transactions ORDER BY rowid DESC LIMIT 1)'

/**
 * A published report stands: the next one tells the correction. What a closing found too much on another account was only
 * noted on the wrong one.
 */
function takeBackPublished(context: ServiceContext, recordedAt: string): void {
  const { db } = context
  const published = listPublished(db, JUST_CHANGED).filter(({ countedAt }) => countedAt >= recordedAt)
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

interface Published extends Difference {
  publishedAt: string
  /** What should have lain there. */
  sum: number
  cause: DifferenceCause | null
}

/** What published reports have booked on an account, and nobody has taken back. `account` is SQL. */
const listPublished = (db: AppDatabase, account: string, values: string[] = []): Published[] =>
  queryAll<Published>(
    db,
    `SELECT t.ref_id AS countId, 1 AS isPublished, t.account_id AS accountId, t.note, t.created_at AS publishedAt,
       m.value ->> 'at' AS countedAt, m.value ->> 'sum' AS sum, m.value ->> 'cause' AS cause,
       iif(t.direction = 'IN', t.amount, -t.amount) AS amount
     FROM account_transactions t JOIN vivov_closings c ON c.id = t.ref_id
       JOIN json_each(c.actual_json, '$.measured') m ON m.key = t.account_id
     WHERE t.ref_type = 'vivov_close_diff' AND t.account_id = ${account}
       AND NOT EXISTS (SELECT 1 FROM account_transactions o WHERE o.ref_id = t.ref_id AND o.amount = t.amount
         AND o.direction <> t.direction AND o.ref_type IN ('vivov_close_diff', 'vivov_close_diff_void'))`,
    values,
  )

/** Whether a later count has found the same money again: then the books are right, whatever is cancelled. */
const wasPutRight = (db: AppDatabase, differences: readonly Difference[], countedAt: string): boolean =>
  queryOne(
    db,
    `SELECT 1 FROM account_transactions WHERE account_id = ? AND ref_type IN ('shift_close', 'vivov_close_diff')
     GROUP BY ref_id HAVING min(created_at) > ? AND sum(iif(direction = 'IN', amount, -amount)) = ?`,
    [differences[0].accountId, countedAt, -sumOf(differences)],
  ) !== undefined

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

/** A shift that was counted, or a closing whose report has booked what its count found. */
type Count = Pick<Shift, 'id' | 'closed_at' | 'expected_cash' | 'cash_diff'> & {
  /** Collectors never know the box. */
  isHandover: 0 | 1
  published?: Published
}

/**
 * After a run: counts may not have known what another phone had done. Then the books now differ from what was counted, by
 * just what the newest of them have booked. What was wrong before a count of the box, that count has put right.
 */
export function takeBackUnheardDifferences(context: ServiceContext): void {
  const { db } = context
  for (const { id } of queryAll<{ id: string }>(db, 'SELECT DISTINCT location_id AS id FROM shifts')) {
    const drawer = findLocationDrawer(db, id)?.id
    if (!drawer) continue
    const counts = listNewestCounts(db, id, drawer)
    const ofBox = counts.findIndex(count => !count.isHandover)
    if (ofBox >= 0) takeBackIfBooked(context, { locationId: id, drawer }, counts.slice(ofBox))
    for (const handover of ofBox < 0 ? counts : counts.slice(0, ofBox)) {
      const shifts = shiftsCountedWith(db, handover.id).filter(shift => !closedItself(shift))
      const unheard = shifts.map(shift => expectedCash(computeShiftSummary(db, shift)) - shift.expected_cash!)
      takeBackUnlessPutRight(context, findBooked(shifts, totalOf(unheard)))
    }
  }
}

/** The newest first. */
function listNewestCounts(db: AppDatabase, locationId: string, drawer: string): Count[] {
  const shifts = queryAll<Shift & Count>(
    db,
    `SELECT s.*, r.system_role IS ? AS isHandover
     FROM shifts s JOIN users u ON u.id = s.user_id JOIN roles r ON r.id = u.role_id
     WHERE s.location_id = ? AND s.status = 'CLOSED' ORDER BY s.closed_at DESC LIMIT 30`,
    [editionConfig.collector.role, locationId],
  )
  // Of the last evening of a month nobody has noted what its phone had heard by then.
  const ofTheirDay = listPublished(db, '?', [drawer]).filter(({ cause }) => cause !== 'LAST_DAY')
  const closings = ofTheirDay.map(
    (published): Count => ({
      id: published.countId,
      closed_at: published.countedAt,
      expected_cash: published.sum,
      cash_diff: published.amount,
      isHandover: 0,
      published,
    }),
  )
  return [...shifts.filter(shift => !closedItself(shift)), ...closings].sort((a, b) =>
    a.closed_at! < b.closed_at! ? 1 : -1,
  )
}

interface Box {
  locationId: string
  drawer: string
}

function takeBackIfBooked(context: ServiceContext, box: Box, counts: readonly Count[]): void {
  const { db } = context
  const unheard = unheardInBox(db, box, counts[0])
  // What it counted was beside the books also through records that are undone by now.
  const undone = undoneSince(db, box.drawer, counts[0].closed_at!)
  const booked = [unheard, unheard + undone].map(sum => findBooked(counts, sum)).find(some => some.length > 0)
  // Asked last, as each answer reads all that the box ever held.
  const oneKnewAll = booked?.some(count => !count.isHandover && unheardInBox(db, box, count) === 0)
  if (booked && !oneKnewAll) takeBackUnlessPutRight(context, booked)
}

/** The newest of these counts that have booked just this sum. */
function findBooked<Any extends Pick<Count, 'cash_diff'>>(
  counts: readonly Any[],
  sum: number,
): readonly Any[] {
  if (sum === 0) return []
  const newest = counts.map((_, last) => counts.slice(0, last + 1))
  return newest.find(some => totalOf(some.map(({ cash_diff }) => cash_diff ?? 0)) === sum) ?? []
}

function takeBackUnlessPutRight(
  context: ServiceContext,
  counts: readonly Pick<Count, 'id' | 'closed_at' | 'published'>[],
): void {
  const { db } = context
  const differences = [...listDifferences(db, counts), ...counts.flatMap(({ published }) => published ?? [])]
  if (differences.length === 0 || wasPutRight(db, differences, counts[0].closed_at!)) return
  inTransaction(db, () => takeBack(context, differences))
}

/** By how much more the box should have held when it was counted, than the books of that phone knew. */
function unheardInBox(
  db: AppDatabase,
  { locationId, drawer }: Box,
  { closed_at, expected_cash }: Count,
): number {
  const { balance } = queryOne<{ balance: number }>(
    db,
    `SELECT opening_balance + (
       SELECT coalesce(sum(iif(direction = 'IN', amount, -amount)), 0) FROM account_transactions
       WHERE account_id = a.id AND created_at < ?) AS balance
     FROM cash_accounts a WHERE id = ?`,
    [closed_at, drawer],
  )!
  return cashInBox(db, locationId, balance, closed_at!).sum - expected_cash!
}

/** What a count found too much was cash that another phone had noted. Answers whether it was. */
export function takeBackFoundCash(context: ServiceContext, shift: Shift, unheard: number): boolean {
  const { db } = context
  const differences = listDifferences(db, [shift])
  if (differences.length === 0 || sumOf(differences) !== unheard) return false
  takeBack(context, differences)
  const known = { expected_cash: shift.counted_cash, cash_diff: 0, updated_at: nowIso() }
  updateRows(db, 'shifts', known, 'id = ?', [shift.id])
  return true
}

const sumOf = (records: readonly { amount: number }[]): number => totalOf(records.map(({ amount }) => amount))

/**
 * The shifts whose cash was counted at once with that of this one: what an officer took on two phones, and what he took
 * since his count before in shifts that closed by themselves. None as long as nobody has counted it.
 */
function shiftsCountedWith(db: AppDatabase, shiftId: string | null | undefined): Shift[] {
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

const closedItself = ({ note }: Shift): boolean => note?.includes(editionConfig.cash.autoCloseNote) === true

interface Difference {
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
const listDifferences = (db: AppDatabase, shifts: readonly Pick<Shift, 'id'>[]): Difference[] =>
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

/** Under an id that two phones find, so that it happens once. */
export const takenBackId = (shiftId: string): string =>
  stableIdFromKey(`shift-difference-taken-back|${shiftId}`)

const cancelledNote = ({ note }: Difference): string => `Batal: ${note}`

function takeBack({ db, user }: ServiceContext, differences: readonly Difference[]): void {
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
