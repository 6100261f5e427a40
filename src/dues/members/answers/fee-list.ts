/*
 * Prepares what the page of fees and the page of member classes show. Both answers start from the
 * fee catalogue in the database, add figures worked out per fee or per class, and carry a
 * canManage flag for the user who asks. The list of fees also brings the configured templates
 * whose codes the catalogue doesn't have yet.
 */
import { editionConfig } from '../../../core/config'
import { type AppDatabase, queryAll } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import type { ServiceContext } from '../../../core/service-context'
import { currentGroupKind, currentMemberKind, groupKindWords } from '../../../group/group-kind'
import { canManageVivov } from '../../../group/rights'
import { presentMonth } from '../../../group/settings'
import { feeCycleLabel } from '../../../shared/fee-cycles'
import { listMemberClasses, memberClassIdFor } from '../fees/classes'
import { listFeeCatalog, monthlyDuesOf, nextTurnOf } from '../fees/fees'
import { loadFeesAhead } from '../fees/fees-ahead'
import { firstMonthChoice, isBeginning } from '../fees/group-start'

/** The fees with all that their list and their form show. */
export function loadFeeList(context: ServiceContext) {
  // The catalogue is read without activeOnly, and its codes decide which templates are left to
  // offer. In each fee the later spreads win: fields from ahead replace the fee's own of the same
  // name, and a fee that ahead doesn't know simply gains nothing.
  const { db } = context
  const fees = listFeeCatalog(db)
  const ahead = loadFeesAhead(db)
  return {
    fees: fees.map(fee => ({
      ...fee,
      ...ahead.get(fee.id),
      cycleLabel: feeCycleLabel(fee.cycle),
      nextTurn: nextTurnOf(db, fee),
    })),
    classes: listMemberClasses(db, { kind: currentMemberKind(db), activeOnly: true }),
    templates: unusedTemplates(
      db,
      fees.map(({ code }) => code),
    ),
    memberWord: groupKindWords(db).member,
    currentMonth: presentMonth(db),
    /** Until the first bills are out: they are to ask for what was saved last. */
    firstMonth: isBeginning(db) ? firstMonthChoice(db).earliestMonth : undefined,
    canManage: canManageVivov(context),
  }
}

/** With prices by the id of the class, as fees have them. */
function unusedTemplates(db: AppDatabase, used: readonly string[]) {
  // Templates price by class code, but fees price by class id, and that id depends on the
  // location. A price of 50000 under code A comes out as 50000 under memberClassIdFor(locationId,
  // 'A').
  const locationId = requireStoreLocationId(db)
  return editionConfig.feeTemplates[currentGroupKind(db)]
    .filter(({ code }) => !used.includes(code))
    .map(({ code, label, purpose, mandatory, cycle, prices }) => ({
      code,
      label,
      purpose,
      mandatory,
      cycle,
      prices: Object.fromEntries(
        Object.entries(prices).map(([classCode, price]) => [memberClassIdFor(locationId, classCode), price]),
      ),
    }))
}

/** The classes with what each pays a month, and how many active members it has. */
export function loadClassList(context: ServiceContext) {
  // Only active fees count towards monthlyDues, so one that is switched off doesn't raise what a
  // class pays.
  const { db } = context
  const fees = listFeeCatalog(db, { activeOnly: true })
  const membersOf = new Map(
    queryAll<{ id: string; n: number }>(
      db,
      "SELECT class_id AS id, COUNT(*) AS n FROM vivov_members WHERE deleted_at IS NULL AND status = 'AKTIF' GROUP BY class_id",
    ).map(({ id, n }) => [id, n]),
  )
  // GROUP BY gives no row for a class without active members, hence the fallback to 0.
  return {
    classes: listMemberClasses(db, { kind: currentMemberKind(db) }).map(memberClass => ({
      ...memberClass,
      activeMembers: membersOf.get(memberClass.id) ?? 0,
      monthlyDues: monthlyDuesOf(fees, memberClass.id),
    })),
    canManage: canManageVivov(context),
  }
}
