import {
  insertScheduleTermsVersion,
  instantOfNextVersion,
  type ScheduleTerms,
  type ScheduleTermsVersion,
} from '../../billing/schedules/schedule-terms'
import { type AppDatabase, queryAll } from '../../core/database'
import { heardUntil } from '../../core/sync-settings'
import { isSameJson } from '../../shared/json'
import { findBilledMember, loadMemberTerms, termsOfMonth } from '../members/fees/member-terms'
import { newestTerms } from '../members/fees/newest-terms'

/*
 * Two phones can decide about one house apart: on one a fee rises, on the other the chair approves a relief. Each saves
 * whole terms, and the later ones would undo what the other decided. So the phone that comes later puts what it changed on
 * top of the terms that arrived. Where both changed the same, what is newest holds.
 */

/** To be called when these new terms have been written; what it saves must reach the other phones. */
export function joinDecisions(db: AppDatabase, arrived: ReadonlySet<string>): void {
  const unheard = queryAll<{ id: string; memberId: string }>(
    db,
    `SELECT t.id, s.ref_id AS memberId FROM bill_schedule_terms t JOIN bill_schedules s ON s.id = t.schedule_id
     WHERE t.created_at >= ? AND t.id IN (SELECT row_id FROM sync_outbox WHERE table_name = 'bill_schedule_terms')
       AND s.id IN (SELECT schedule_id FROM bill_schedule_terms WHERE id IN (SELECT value FROM json_each(?)))`,
    [heardUntil(db), JSON.stringify([...arrived])],
  ).filter(({ id }) => !arrived.has(id))
  const own = new Set(unheard.map(({ id }) => id))
  for (const memberId of new Set(unheard.map(one => one.memberId))) joinTerms(db, memberId, own, arrived)
}

type Ids = ReadonlySet<string>

function joinTerms(db: AppDatabase, memberId: string, own: Ids, arrived: Ids): void {
  const member = findBilledMember(db, memberId)
  if (!member) return
  const all = loadMemberTerms(db, member)
  const here = all.filter(({ id }) => !arrived.has(id))
  const there = all.filter(({ id }) => !own.has(id))
  const before = here.filter(({ id }) => !own.has(id))
  const joined: ScheduleTermsVersion[] = [...all]
  const changes = all.filter(({ id }) => own.has(id) || arrived.has(id))
  const months = new Set(changes.map(({ effectiveOn }) => effectiveOn.slice(0, 7)))
  for (const month of [...months].sort()) {
    const [was, mine, theirs] = [before, here, there].map(versions => termsOfMonth(versions, month))
    if (!was || !mine || !theirs) continue
    const terms = joinParts(was, mine, theirs, newestTerms(db, member, month))
    if (isSameJson(terms, termsOfMonth(joined, month))) continue
    const version = { effectiveOn: `${month}-01`, terms }
    const at = instantOfNextVersion(db, member.schedule_id)
    insertScheduleTermsVersion(
      { db },
      member.schedule_id,
      version.effectiveOn,
      terms,
      'Digabung dari 2 HP',
      at,
    )
    joined.push(version)
  }
}

type Sides<T> = [was: T, mine: T, theirs: T, newest: T]

const joinParts = (...sides: Sides<ScheduleTerms>): ScheduleTerms => ({
  ...sides[2],
  due: choose(...(sides.map(({ due }) => due) as Sides<ScheduleTerms['due']>)),
  fees: joinByCode(sides.map(({ fees = [] }) => fees)),
  relief: joinByCode(sides.map(({ relief = [] }) => relief)),
})

const joinByCode = <T extends { code: string }>(sides: readonly T[][]): T[] =>
  [...new Set(sides.flat().map(({ code }) => code))].flatMap(
    code =>
      choose(...(sides.map(side => side.find(entry => entry.code === code)) as Sides<T | undefined>)) ?? [],
  )

function choose<T>(...[was, mine, theirs, newest]: Sides<T>): T {
  if (isSameJson(was, mine) || isSameJson(mine, theirs)) return theirs
  return isSameJson(was, theirs) ? mine : newest
}
