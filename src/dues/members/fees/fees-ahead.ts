import type { SavedTermsVersion } from '../../../billing/schedules/schedule-terms'
import { type AppDatabase, queryAll } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import { presentMonth } from '../../../group/settings'
import { addMonthsToKey, nextMonthKey } from '../../../shared/periods'
import {
  isChargedAlike,
  loadMemberTerms,
  monthOfNewest,
  notBeforeStart,
  type ScheduledMember,
  termsOfMonth,
} from './member-terms'
import { startOfCycle } from './new-cycle'
import {
  type CatalogFee,
  cycleOf,
  isInCycle,
  loadFeeCatalog,
  newestForm,
  standingForm,
  startOf,
} from './newest-terms'

/** What was saved of a fee and isn't in the members' bills yet. */
export interface FeeAhead {
  /** The later month for which it waits. */
  startsIn?: string
  /** Nobody has applied it. */
  isPutOff: boolean
  /** Of one that can't begin in its newest cycle next month: the last one for which the old one still asks. */
  oldCycleUntil?: string
}

/** By the id of the fee. The catalog only knows what is newest: in which month it holds is known to the members' terms. */
export function loadFeesAhead(db: AppDatabase): Map<string, FeeAhead> {
  const members = listTermedMembers(db)
  const now = presentMonth(db)
  const startsOfCycles = loadStartsOfCycles(db, nextMonthKey(now), members)
  return new Map(
    loadFeeCatalog(db, requireStoreLocationId(db)).map(fee => {
      const starts = [startOf(fee), ...members.flatMap(member => monthsOfChange(db, member, fee))]
      const month = starts
        .filter(month => month > now)
        .sort()
        .at(-1)
      const startOfCycle = startsOfCycles.get(fee.id)
      const ahead = {
        startsIn: month && firstTurn(fee, month),
        isPutOff: members.some(member => isPutOff(db, member, fee)),
        oldCycleUntil: startOfCycle && addMonthsToKey(startOfCycle, -1),
      }
      return [fee.id, ahead]
    }),
  )
}

/** A fee for August that holds from March is first asked for in August. */
function firstTurn(fee: CatalogFee, fromMonth: string): string {
  const { months } = cycleOf(fee)
  const isTurn = !months?.length || months.includes(Number(fromMonth.slice(5)))
  return isTurn ? fromMonth : firstTurn(fee, nextMonthKey(fromMonth))
}

/** Of those in one class whose terms are the same, one speaks for all. */
const listTermedMembers = (db: AppDatabase): TermedMember[] =>
  queryAll<ScheduledMember & { alike: number }>(
    db,
    `SELECT *, count(*) AS alike FROM vivov_members m
     WHERE deleted_at IS NULL AND status = 'AKTIF' AND schedule_id IS NOT NULL AND location_id = ?
     GROUP BY class_id, (
       SELECT group_concat(effective_on || coalesce(reason, '') || terms_json ORDER BY at, id)
       FROM bill_schedule_terms t WHERE t.schedule_id = m.schedule_id AND t.deleted_at IS NULL)`,
    [requireStoreLocationId(db)],
  ).map(member => ({ ...member, versions: loadMemberTerms(db, member) }))

type TermedMember = ScheduledMember & { versions: SavedTermsVersion[]; alike: number }

/** Those with which the member pays the fee otherwise than before, unless that is the member's own change. */
function monthsOfChange(db: AppDatabase, member: TermedMember, fee: CatalogFee): string[] {
  const { versions } = member
  const begins = notBeforeStart(db, member, '')
  const ownChange = monthOfNewest(db, member)
  return versions.flatMap(({ effectiveOn }) => {
    const month = effectiveOn.slice(0, 7)
    const stood = standingForm(fee, termsOfMonth(versions, addMonthsToKey(month, -1)))
    const stands = standingForm(fee, termsOfMonth(versions, month))
    if (month <= begins || month === ownChange || isChargedAlike(stood, stands)) return []
    // Who paid ahead takes a new cycle later than all others.
    return stood && !isInCycle(fee, stood) ? startOf(fee) : month
  })
}

function isPutOff(db: AppDatabase, member: TermedMember, fee: CatalogFee): boolean {
  const atLast = standingForm(fee, member.versions.at(-1)?.terms)
  const month = notBeforeStart(db, member, presentMonth(db))
  return !isChargedAlike(newestForm(fee, member.class_id, month, atLast), atLast)
}

/**
 * With which month a fee begins in its newest cycle, where the old one still asks for the one given. It is that of most who
 * pay the fee: others have paid ahead, or count from a month of their own.
 */
export const loadStartsOfCycles = (
  db: AppDatabase,
  fromMonth: string,
  members = listTermedMembers(db),
): Map<string, string> =>
  new Map(
    loadFeeCatalog(db, requireStoreLocationId(db)).flatMap(fee => {
      const starts = members
        .filter(({ versions }) => standingForm(fee, termsOfMonth(versions, fromMonth)))
        .flatMap(({ versions, alike }) => Array<string>(alike).fill(startOfCycle(fee, fromMonth, versions)))
        .sort()
      const start = starts.at(starts.length / 2)
      return start && start > fromMonth ? [[fee.id, start]] : []
    }),
  )
