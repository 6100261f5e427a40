import { editionConfig } from '../../core/config'
import { type AppDatabase, inTransaction, queryAll, queryOne, updateRows } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { startOfDay } from '../../group/days'
import { addDaysToKey } from '../../shared/dates'
import { totalOf } from '../../shared/numbers'
import { periodDateRange } from '../../shared/periods'
import { findLocationDrawer } from '../accounts'
import { cashWithCollectors } from '../cash-box'
import { computeShiftSummary, expectedCash } from '../shift-summary'
import type { Shift } from '../shifts'
import {
  closedItself,
  listDifferences,
  listPublished,
  type Published,
  shiftsCountedWith,
  sumOf,
  takeBack,
  wasPutRight,
} from './booked-differences'
import { undoneSince } from './caused-differences'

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
  const closings = listPublished(db, drawer).map(
    (published): Count => ({
      id: published.countId,
      closed_at: countedOn(db, published),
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

/** One that was typed later tells of the last evening of its period. */
const countedOn = (db: AppDatabase, { cause, period, countedAt }: Published): string =>
  cause === 'LAST_DAY' ? startOfDay(db, addDaysToKey(periodDateRange(period).last, 1)) : countedAt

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
  // Where the newest has found nothing, that money isn't in the box: another count then found it too much by chance. Asked
  // last, as each answer reads all that the box ever held.
  const oneKnewAll =
    !counts[0].cash_diff && booked?.some(count => !count.isHandover && unheardInBox(db, box, count) === 0)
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
  return balance - cashWithCollectors(db, locationId, closed_at!) - expected_cash!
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
