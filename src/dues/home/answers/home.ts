/*
 * Gathers the home's answer from the other features and decides which figures an officer gets. The
 * header and the rights go to every officer; the figures are left out for a collector. Within
 * them, a missing right or an unfinished set-up shows as undefined, an empty list or 0, so the
 * page can tell what to leave out. The chair's lists serve twice: in full among the money figures,
 * and as one number for the arisan group's card.
 */
import { roleDisplayLabel } from '../../../access/roles'
import { type AppDatabase, queryOne } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import type { ServiceContext } from '../../../core/service-context'
import { currentGroupKind, currentMemberKind } from '../../../group/group-kind'
import { homeTitle } from '../../../group/group-name'
import {
  canSeeBills,
  canSeeFinance,
  canTakeDues,
  isChair,
  isCollectorUser,
  officerRights,
} from '../../../group/rights'
import { presentMonth } from '../../../group/settings'
import { isGroupSetUp } from '../../../setup/first-setup'
import { loadArisanGroupCard } from '../../arisan/answers/arisan-pages'
import { loadDoubtfulBills } from '../../bills/answers/doubtful-bills'
import { loadMonthBillStatus } from '../../bills/answers/month-status'
import { billDays } from '../../bills/bill-words'
import { nobodyBilledNote } from '../../bills/waiting-bills'
import { beginningIsTakenBack, loadClosingDue } from '../../cashbook/answers/cash-tab'
import { loadCollectorsCash } from '../../cashbook/collectors/cash-holders'
import { cashInHand } from '../../cashbook/collectors/collector-cash'
import { listExpensesAwaitingApproval } from '../../cashbook/expense-records'
import { closingAwaitsCheckBy, listClosingsSentForCheck } from '../../closings/closings'
import { loadAnnouncementCards } from '../../community/announcements/answers/announcement-pages'
import { loadCampaignsCard } from '../../community/campaigns/answers/campaign-pages'
import { loadLinkRequestInbox } from '../../community/links/inbox'
import { listEndingReliefs, listWaitingReliefs } from '../../community/reliefs/answers/relief-pages'
import { computeVivovBalances } from '../../ledger/balances'
import { listLongUnpaidMembers } from '../../members/answers/long-unpaid'
import { countPaidMembers } from '../../members/bill-board'
import { listBilledFees } from '../../members/fees/fees'

/** All that the home shows, in one answer. Below the same header, a collector's home is another. */
export function loadHome(context: ServiceContext) {
  const { db, user } = context
  // For a collector loadHomeFigures is not even called, so none of its queries run.
  return {
    title: homeTitle(db),
    userName: user.name,
    ...officerRights(context),
    roleLabel: roleDisplayLabel(user.systemRole, user.roleName),
    kind: currentGroupKind(db),
    figures: isCollectorUser(context) ? undefined : loadHomeFigures(context),
  }
}

/** How far the month's dues have come, and what waits for this officer. What the officer may not see is missing. */
function loadHomeFigures(context: ServiceContext) {
  const { db } = context
  const isSetUp = isGroupSetUp(db)
  const month = presentMonth(db)
  const activeMembers = countActiveMembers(db)
  // Houses are counted only where the members are houses and at least one is active. Otherwise
  // houses is undefined, and nobodyBilledNote is asked below, just as when billable is 0.
  const countsHouses = activeMembers > 0 && currentMemberKind(db) === 'RUMAH'
  const houses = countsHouses ? countPaidMembers(context, month) : undefined
  const maySeeBills = isSetUp && canSeeBills(context)
  // The arisan card gets countWaitingForChair as a function, not as a number, so that
  // loadArisanGroupCard decides when it counts and in which books.
  return {
    isSetUp,
    month,
    isBilled: listBilledFees(db).length > 0,
    billDays: billDays(db),
    nobodyBilled: houses?.billable ? undefined : nobodyBilledNote(context),
    activeMembers,
    houses,
    bills: maySeeBills ? loadMonthBillStatus(context, month) : undefined,
    doubtfulBills: loadDoubtfulBills(context),
    longUnpaid: isSetUp ? listLongUnpaidMembers(context).length : 0,
    money: isSetUp && canSeeFinance(context) ? loadMoneyFigures(context) : undefined,
    cashHolders: loadCollectorsCash(context),
    /** The officer carries cash from before he got a role that keeps no shifts. */
    carriesOldCash: !officerRights(context).canKeepShift && cashInHand(context) !== undefined,
    announcements: loadAnnouncementCards(context),
    arisanGroup: loadArisanGroupCard(context, countWaitingForChair),
    campaigns: loadCampaignsCard(context),
    waitingProofs: canTakeDues(context) ? listWaitingProofs(db) : [],
    waitingReliefs: listWaitingReliefs(context),
    endingReliefs: listEndingReliefs(context),
  }
}

/**
 * The caller has to check the set-up and canSeeFinance first: the balances are computed here
 * without asking again.
 */
function loadMoneyFigures(context: ServiceContext) {
  const { db } = context
  return {
    balances: computeVivovBalances(db),
    ...loadClosingDue(context),
    beginningIsTakenBack: beginningIsTakenBack(db),
    ...listMoneyForChair(context),
  }
}

/**
 * Expenses depend on the officer alone, so anyone but the chair gets an empty list without a
 * query. Closings are tested one by one, since the answer depends on the closing as well. The home
 * and the arisan card share this, and so go by the same rules.
 */
const listMoneyForChair = (context: ServiceContext) => ({
  waitingExpenses: isChair(context) ? listExpensesAwaitingApproval(context.db) : [],
  closingsToCheck: listClosingsSentForCheck(context.db)
    .filter(closing => closingAwaitsCheckBy(context, closing))
    .map(({ period }) => period),
})

/** In the books that are open. It asks for no balance: those of two groups in turn are counted anew each time. */
function countWaitingForChair(context: ServiceContext): number {
  if (!isChair(context)) return 0
  const { waitingExpenses, closingsToCheck } = listMoneyForChair(context)
  // Two expenses, one closing and three reliefs give 6. Reliefs are added here because the home
  // lists them apart from the money.
  return waitingExpenses.length + closingsToCheck.length + listWaitingReliefs(context).length
}

/**
 * Passes on only the code and the amount; whatever else the inbox holds about a request stays out
 * of the answer.
 */
const listWaitingProofs = (db: AppDatabase) =>
  loadLinkRequestInbox(db).map(({ memberCode, amount }) => ({ memberCode, amount }))

/**
 * COUNT gives one row even where nobody matches, so a new group gets 0 and the result is never
 * missing. Deleted members keep their row, and those of another location are not counted.
 */
const countActiveMembers = (db: AppDatabase): number =>
  queryOne<{ n: number }>(
    db,
    "SELECT COUNT(*) AS n FROM vivov_members WHERE deleted_at IS NULL AND status = 'AKTIF' AND location_id = ?",
    [requireStoreLocationId(db)],
  )!.n
