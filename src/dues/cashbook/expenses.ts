import type { ApprovalCredentials } from '../../access/approvals'
import { requireActiveCashAccount } from '../../cash/accounts'
import { openDuesAutoShift } from '../../cash/auto-shifts'
import { type ExpenseInput, type RecordedExpense, recordExpense, voidExpense } from '../../cash/expenses'
import { insertAuditLog } from '../../core/audit-log'
import { insertRow, inTransaction, reviseRow, reviseRows } from '../../core/database'
import { actIds, newId } from '../../core/ids'
import type { NewRow } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { isChair, requireNotCollectorForOutflow, requireVivovManage } from '../../group/rights'
import { newInvalidError, unlessRefused } from '../../shared/errors'
import { boxMoneyRefusal } from '../../shared/labels/cashbook'
import { insertCashLink, listCashLinks, netCashLinksByFundAndCode } from '../ledger/cash-links'
import { expenseMoveId, insertFundMove, returnExpenseMove } from '../ledger/fund-moves'
import { generalFund, listActiveFunds } from '../ledger/funds'
import { requireChairApproval } from './chair-approval'
import { loadExpenseRecord } from './expense-records'
import { checkExpenseDraft, cleanExpenseText, type ExpenseCheck, isReceiptReason } from './expense-rules'
import { storeExpensePhoto } from './photos'

export interface ExpenseDraft {
  amount: number
  /** What the money was for. */
  purpose: string
  fundId: string
  accountId: string
  payee?: string
  note?: string
  /** Why there is no receipt. */
  noReceiptReason?: string
  /** The receipt, as JPEG. */
  photo?: Uint8Array
  /** The round of an arisan whose winner gets it, by the period of its bills. */
  period?: string
}

const SUBJECT = 'Uang keluar'

/**
 * Records money that went out, at the cost of one fund; answers the expense's id. The money has left already: where
 * the chair must agree and hasn't yet, the expense waits for the approval but counts at once.
 */
export function recordVivovExpense(
  context: ServiceContext,
  draft: ExpenseDraft,
  credentials?: ApprovalCredentials,
): string {
  const { db, user } = context
  requireNotCollectorForOutflow(context)
  const { amount, fundId, accountId, period } = draft
  const photo = draft.photo?.length ? draft.photo : undefined
  const check = checkExpenseDraft(context, { ...draft, hasPhoto: photo !== undefined })
  if (check.message) throw newInvalidError(check.message)
  const purpose = draft.purpose.trim()
  if (purpose === '' || purpose.length > 40) throw newInvalidError('Pilih untuk apa uangnya')
  const payee = cleanExpenseText(draft.payee, 60, 'Dibayar ke')
  const note = cleanExpenseText(draft.note, 120, 'Catatan')
  const reason = cleanExpenseText(draft.noReceiptReason, 120, 'Alasan nota tidak ada')
  if (!listActiveFunds(db).some(({ id }) => id === fundId)) throw newInvalidError('Pilih pos dana')
  const account = requireActiveCashAccount(db, accountId)
  const approvedBy = check.needsApproval ? approverAtHand(context, credentials) : null

  return inTransaction(db, () => {
    if (account.type === 'CASH_DRAWER') openDuesAutoShift(context)
    const expense = postExpense(
      context,
      { accountId, amount, category: purpose, note: note ?? undefined, payee: payee ?? undefined },
      {
        no_receipt_reason: !photo && isReceiptReason(reason) ? reason : null,
        needs_approval: check.needsApproval,
        approved_by: approvedBy,
      },
    )
    insertCashLink(context, { expenseId: expense.id, fundId, amount: -amount, feeCode: null, period })
    if (check.borrow > 0) lendFromGeneralFund(context, expense, fundId, check, approvedBy)
    if (photo) storeExpensePhoto(context, photo, expense.id)
    insertAuditLog(db, user.id, 'VIVOV_EXPENSE', 'expenses', {
      entityId: expense.id,
      after: { amount, fund: fundId, approval: check.needsApproval, approvedBy, borrow: check.borrow },
    })
    return expense.id
  })
}

/**
 * An expense, with what the group's rules keep beside it. Without `rules` it needs neither a receipt nor the chair.
 * The caller's transaction takes it from a fund.
 */
export function postExpense(
  context: ServiceContext,
  expense: ExpenseInput,
  rules: Pick<NewRow<'vivov_expense_meta'>, 'no_receipt_reason' | 'needs_approval' | 'approved_by'> = {},
): RecordedExpense {
  const recorded = recordExpense(context, expense)
  const now = nowIso()
  insertRow(context.db, 'vivov_expense_meta', {
    id: newId(),
    expense_id: recorded.id,
    category: expense.category,
    paid_to: expense.payee,
    ...rules,
    approved_at: rules.approved_by && now,
    created_at: now,
    updated_at: now,
  })
  return recorded
}

/** The chair who typed a PIN, or who records the expense and may approve it alone; else nobody yet. */
function approverAtHand(
  context: ServiceContext,
  credentials: ApprovalCredentials | undefined,
): string | null {
  const approve = () => requireChairApproval(context, SUBJECT, context.user.id, credentials)
  if (credentials) return approve()
  return isChair(context) ? unlessRefused(approve, null) : null
}

function lendFromGeneralFund(
  context: ServiceContext,
  expense: RecordedExpense,
  fundId: string,
  { borrow }: ExpenseCheck,
  approvedBy: string | null,
): void {
  const { id: fromId, name } = generalFund(context.db)!
  insertFundMove(context, {
    id: expenseMoveId('loan', expense.id),
    fromId,
    toId: fundId,
    amount: borrow,
    reason: `Dipinjam dari ${name} untuk ${expense.number}`,
    approvedBy,
  })
}

/** The chair's consent to an expense that waits for it. */
export function approveExpenseLater(
  context: ServiceContext,
  expenseId: string,
  credentials?: ApprovalCredentials,
): void {
  if (!isChair(context)) requireVivovManage(context)
  const { db } = context
  const expense = loadExpenseRecord(db, expenseId)
  if (!expense.waits) throw newInvalidError('Uang keluar ini tidak menunggu persetujuan')
  const approver = requireChairApproval(context, SUBJECT, expense.userId, credentials)
  inTransaction(db, () => {
    const now = nowIso()
    reviseRows(db, 'vivov_expense_meta', { approved_by: approver, approved_at: now }, 'expense_id = ?', [
      expenseId,
    ])
    reviseRow(db, 'vivov_fund_moves', expenseMoveId('loan', expenseId), { approved_by: approver })
    insertAuditLog(db, approver, 'VIVOV_EXPENSE_APPROVE', 'expenses', {
      entityId: expenseId,
      after: { number: expense.number, amount: expense.amount },
    })
  })
}

/**
 * Puts the money back to its account and its fund. The expense stays in the book, with its correction.
 * `undoMore` takes back what a room above wrote with it, in the same transaction.
 */
export function cancelVivovExpense(
  context: ServiceContext,
  expenseId: string,
  typedReason: string,
  undoMore?: (context: ServiceContext, expenseId: string, reason: string) => void,
): void {
  const { db } = context
  requireNotCollectorForOutflow(context)
  const reason = typedReason.trim()
  if (reason.length < 3) throw newInvalidError('Tulis alasan pembatalan')
  // Its money would be back in the books, and missing in the sum of the box's count.
  if (listCashLinks(db, 'expense_id', expenseId).some(link => link.box_count_id))
    throw newInvalidError(boxMoneyRefusal)
  inTransaction(db, () => {
    voidExpense(context, expenseId, reason)
    const ids = actIds(`expense-void|${expenseId}|vivov`)
    for (const portion of netCashLinksByFundAndCode(listCashLinks(db, 'expense_id', expenseId)))
      insertCashLink(context, { ...portion, id: ids('vivov_cash_links'), amount: -portion.amount, expenseId })
    undoMore?.(context, expenseId, reason)
    returnExpenseMove(context, 'loan', expenseId, 'Pinjaman dikembalikan (uang keluar dibatalkan)')
  })
}
