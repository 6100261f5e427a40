import { hasOtherUnlimitedApprover } from '../../../access/approvals'
import { editionConfig } from '../../../core/config'
import type { AppDatabase } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import { localDateOf } from '../../../group/days'
import { currentGroupKind } from '../../../group/group-kind'
import { vivovPhotoPath } from '../../../group/photo-cloud'
import {
  canManageVivov,
  canSeeSales,
  isChair,
  requireFinanceView,
  requireNotCollectorForOutflow,
} from '../../../group/rights'
import { expenseCategories } from '../../../shared/labels/cashbook'
import { listArisans } from '../../arisan/arisans'
import { undoingNeedsShift } from '../../arisan/payouts'
import { type BalanceLine, computeVivovBalances } from '../../ledger/balances'
import { generalFund, listActiveFunds, TITIPAN } from '../../ledger/funds'
import { loadExpenseRecord } from '../expense-records'
import { incomeMethods } from '../income-sale'
import { listExpensePhotoIds } from '../photos'

/** What the forms for money out, money in, moves and transfers offer. */
export function loadMoneyForm(context: ServiceContext) {
  requireNotCollectorForOutflow(context)
  const { db } = context
  const { accounts, funds } = computeVivovBalances(db)
  const { receiptPhotoAtIdr, approvalAtIdr } = editionConfig.defaults
  const ownFunds = funds.filter(({ id }) => id !== TITIPAN)
  return {
    funds: ownFunds,
    fundsToSpendFrom: fundsToSpendFrom(db, ownFunds),
    /** The fund that lends to the others isn't called the same in every kind of group. */
    generalFundName: generalFund(db)?.name,
    accounts,
    expenseCategories: expenseCategoriesForGroup(db),
    incomeMethods: incomeMethods(context),
    canSeeSales: canSeeSales(context),
    receiptPhotoAtIdr,
    approvalAtIdr,
    /** Whoever may approve as chair isn't asked for the chair's PIN. */
    isChair: isChair(context),
  }
}

/**
 * An arisan group's "Dana arisan" belongs to none of its circles. Beside their own funds it looks like the pot: it is
 * offered once it holds something.
 */
function fundsToSpendFrom(db: AppDatabase, funds: readonly BalanceLine[]): BalanceLine[] {
  const arisans = listArisans(db)
  const isPot = (id: string) => arisans.some(({ fund_id }) => fund_id === id)
  const ofNoCircle =
    arisans.length > 0 ? listActiveFunds(db).filter(({ id, kind }) => kind === 'ARISAN' && !isPot(id)) : []
  return funds.filter(({ id, balance }) => balance > 0 || !ofNoCircle.some(fund => fund.id === id))
}

/** Only an arisan hands a pot over. */
const expenseCategoriesForGroup = (db: AppDatabase) =>
  expenseCategories.filter(({ code }) => code !== 'SERAH_ARISAN' || currentGroupKind(db) === 'ARISAN')

/** One expense with what the signed-in officer may do about it. */
export function loadExpenseDetail(context: ServiceContext, id: string) {
  requireFinanceView(context)
  const { db, files, user } = context
  const expense = loadExpenseRecord(db, id)
  const canManageMoney = canManageVivov(context)
  const approvesAlone =
    isChair(context) && (expense.userId !== user.id || !hasOtherUnlimitedApprover(db, user.id))
  return {
    ...expense,
    date: localDateOf(db, expense.at),
    /** Other phones keep the pictures that they took. */
    photos: listExpensePhotoIds(db, id).map(vivovPhotoPath).filter(files.exists),
    canApprove: expense.waits && (isChair(context) || canManageMoney),
    asksChairPin: !approvesAlone,
    canCancel: !expense.voided && canManageMoney,
    needsShift: undoingNeedsShift(context, id),
  }
}
