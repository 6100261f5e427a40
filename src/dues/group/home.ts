/*
 * Puts together the one answer from which the home is drawn. `loadHome` gives everybody the header
 * and leaves out the figures for a collector; `loadHomeFigures` adds the month's state for the
 * others, and `loadMoneyFigures` the money for those who may see finance. Rights and set-up are
 * checked before the loaders they guard are called, so a part that is left out is never computed.
 */
import { roleDisplayLabel } from '../../access/roles'
import { loadMonthBillStatus } from '../../billing/month-status'
import { isCollectorUser } from '../../billing/payment-methods'
import { type AppDatabase, queryOne } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { hasPermission, type ServiceContext } from '../../core/service-context'
import { computeVivovBalances } from '../cashbook/balances'
import { loadCollectorsCash } from '../cashbook/cash-holders'
import { nextClosingDue } from '../cashbook/cash-tab'
import { listExpensesAwaitingApproval } from '../cashbook/expense-records'
import { canSeeFinance } from '../cashbook/money-rights'
import { closingAwaitsCheckBy, listClosingsSentForCheck } from '../closings/closings'
import { listVivovReliefs, reliefEndingReminderText, reliefsEndingSoon } from '../community/reliefs'
import { countPaidMembers } from '../members/bill-board'
import { listLongUnpaidMembers } from '../members/long-unpaid'
import { canSeeNames } from '../members/members'
import { isGroupSetUp } from './first-setup'
import { currentGroupKind, currentMemberKind } from './group-kind'
import { homeTitle } from './group-name'
import { loadDuesSettings, todayKeyInZone } from './settings'

/** All that the home shows, in one answer. Below the same header, a collector's home is another. */
export function loadHome(context: ServiceContext) {
  const { db, user } = context
  return {
    title: homeTitle(db),
    user,
    roleLabel: roleDisplayLabel(user.systemRole, user.roleName),
    kind: currentGroupKind(db),
    figures: isCollectorUser(context) ? undefined : loadHomeFigures(context),
  }
}

/** How far the month's dues have come, and what waits for this officer. What the officer may not see is missing. */
function loadHomeFigures(context: ServiceContext) {
  const { db } = context
  const isSetUp = isGroupSetUp(db)
  // The month by the group's own clock, cut from the day: 2025-01-05 gives 2025-01.
  const month = todayKeyInZone(db).slice(0, 7)
  const activeMembers = countActiveMembers(db)
  // Houses are counted only where members are houses and at least one is active; otherwise the
  // figure is missing rather than 0.
  const countsHouses = activeMembers > 0 && currentMemberKind(db) === 'RUMAH'
  // Before the set-up there is no bill status for anybody, whatever their rights.
  const maySeeBills = isSetUp && hasPermission(context, 'services.operate')
  // For an officer who may not see names, the contact's name is emptied before the reminder is
  // worded, so it can't reach the text.
  return {
    isSetUp,
    month,
    dueDay: loadDuesSettings(db).dueDay,
    activeMembers,
    houses: countsHouses ? countPaidMembers(context, month) : undefined,
    bills: maySeeBills ? loadMonthBillStatus(context, month) : undefined,
    longUnpaid: isSetUp ? listLongUnpaidMembers(context).length : 0,
    money: isSetUp && canSeeFinance(context) ? loadMoneyFigures(context) : undefined,
    cashHolders: loadCollectorsCash(context),
    waitingReliefs: listVivovReliefs(db, { status: 'MENUNGGU' }).length,
    endingReliefs: reliefsEndingSoon(db).map(relief => ({
      id: relief.id,
      memberId: relief.memberId,
      text: reliefEndingReminderText(canSeeNames(context) ? relief : { ...relief, contactName: '' }),
    })),
  }
}

function loadMoneyFigures(context: ServiceContext) {
  const { db } = context
  // The chair is told by this permission, not by a role's name. Others get an empty list of
  // waiting expenses, which looks the same as none waiting.
  const isChair = hasPermission(context, 'sales.discount.unlimited')
  return {
    balances: computeVivovBalances(db),
    waitingExpenses: isChair ? listExpensesAwaitingApproval(db) : [],
    /** The period whose books should be closed now. */
    closingDue: nextClosingDue(context),
    closingsToCheck: listClosingsSentForCheck(db)
      .filter(closing => closingAwaitsCheckBy(context, closing))
      .map(({ period }) => period),
  }
}

/**
 * Counts the active, undeleted members of this location alone. COUNT gives a row even when nothing
 * matches, so the result can be taken without a check.
 */
const countActiveMembers = (db: AppDatabase): number =>
  queryOne<{ n: number }>(
    db,
    "SELECT COUNT(*) AS n FROM vivov_members WHERE deleted_at IS NULL AND status = 'AKTIF' AND location_id = ?",
    [requireStoreLocationId(db)],
  )!.n
