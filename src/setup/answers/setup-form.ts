import { editionConfig } from '../../core/config'
import type { AppDatabase } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { hasPermission, type ServiceContext } from '../../core/service-context'
import { getMemberClass, memberClassIdFor } from '../../dues/members/fees/classes'
import { listBilledFees, listFeeCatalog, standingCycle } from '../../dues/members/fees/fees'
import { firstMonthChoice, isBeginning, startOfGroup } from '../../dues/members/fees/group-start'
import { existingMemberCodes } from '../../dues/members/member-codes'
import { currentGroupKind, currentMemberKind } from '../../group/group-kind'
import { homeTitle } from '../../group/group-name'
import { requireVivovManage } from '../../group/rights'
import { loadDuesSettings, presentMonth } from '../../group/settings'
import { AppIdentity } from '../../shared/identity'
import { monthIndexOfKey } from '../../shared/periods'
import { isGroupSetUp } from '../first-setup'

const usualInNeighbourhoods = ['keamanan', 'sampah', 'kas']

/** What the set-up offers this group. */
export function loadSetupForm(context: ServiceContext) {
  requireVivovManage(context)
  const { db } = context
  const kind = currentGroupKind(db)
  const isFirst = !isGroupSetUp(db)
  const hasHouses = currentMemberKind(db) === 'RUMAH'
  const hasMembers = existingMemberCodes(db).size > 0
  const templates = editionConfig.feeTemplates[kind]
  // A fee that the group has is changed on its own page: the template would take it back to its first prices.
  const used = new Set(listFeeCatalog(db).map(({ code }) => code))
  const [firstClass, ...otherClasses] = editionConfig.defaultClasses[kind]
  return {
    kind,
    /** A group that is set up adds what it lacks; its houses would be refused as registered. */
    isFirst,
    /** Many bring their list before anything else: houses that are only proposed would be billed beside theirs. */
    hasMembers,
    groupName: homeTitle(db),
    takesFees: templates.length > 0,
    billedFees: listStandingFees(db),
    firstClass: { code: firstClass.code, name: firstClass.name },
    /** Those that the group still uses, by its own names. */
    otherClasses: otherClasses.flatMap(({ code }) => {
      const stored = getMemberClass(db, memberClassIdFor(requireStoreLocationId(db), code))
      return stored?.active ? [{ code, name: stored.name }] : []
    }),
    templates: templates
      .filter(({ code }) => !used.has(code))
      .map(template => ({
        ...template,
        /** Later on, who only adds a block must not bill everybody for a fee that the group once declined. */
        isProposed:
          isFirst && (hasHouses ? usualInNeighbourhoods.includes(template.code) : template.mandatory),
      })),
    ...monthChoice(db, isBeginning(db) || (isFirst && hasMembers)),
    dueDay: loadDuesSettings(db).dueDay,
    maySetPayments: hasPermission(context, 'settings.manage'),
    /** The sample looks regions up too. */
    listsVillages: AppIdentity.current.apiBaseAddress !== '',
    hasResidentPages: !context.barrierTo('server'),
  }
}

/** As long as the group begins, they move along to the month that it chooses. */
function listStandingFees(db: AppDatabase) {
  const fees = listBilledFees(db)
  return isBeginning(db) ? fees : fees.map(fee => ({ ...fee, cycle: standingCycle(fee) }))
}

/** With which month the group or, once its bills are out, what is added now begins. */
function monthChoice(db: AppDatabase, movesAll: boolean) {
  if (!movesAll) {
    const { earliestMonth, proposedMonth } = firstMonthChoice(db)
    return { earliestMonth, monthCount: 4, startMonth: proposedMonth, movesAll }
  }
  const [startMonth, month] = [startOfGroup(db), presentMonth(db)]
  const apart = Math.abs(monthIndexOfKey(startMonth) - monthIndexOfKey(month))
  return {
    earliestMonth: [startMonth, month].sort()[0],
    monthCount: Math.max(4, apart + 1),
    startMonth,
    movesAll,
  }
}
