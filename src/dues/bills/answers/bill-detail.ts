/*
 * Gathers what the page of a single bill shows, together with flags for what the signed-in user
 * may do there. The flags combine the user's rights with the state of the bill, so a screen can
 * read them without knowing the rules. A possible double payment is looked for before the payments
 * are shaped, because it decides whether their notes about carried cash are given. The exported
 * types are derived from the returned object and change with it.
 */
import { cancellingNeedsShift } from '../../../billing/cancel-payment'
import { isOnTwoPhones, isSoonAgain, listPossibleDuplicatePayments } from '../../../billing/doubtful-payments'
import { isOpenForRemoval } from '../../../billing/edit-invoice'
import {
  type BillPayment,
  isPayable,
  listInvoiceLines,
  listInvoicePayments,
  requireBillInvoice,
  voidedPaymentIds,
} from '../../../billing/invoices'
import type { AppDatabase } from '../../../core/database'
import { hasPermission, type ServiceContext } from '../../../core/service-context'
import { canManageVivov, canTakeDues } from '../../../group/rights'
import { stillCarriedNote } from '../../cashbook/collectors/collector-cash'
import { billingWords } from '../bill-words'
import { loadBill } from '../kit-invoices'
import { userName } from '../payment-receipt'

/** What has to be filled in or settled elsewhere can't be waved through as checked. */
const unsettledWarnings = ['MISSING', 'CONFLICT', 'SMALLER', 'BELOW_ZERO']

/** One bill with its lines and payments, and what the signed-in officer may do with it. */
export function loadBillDetail(context: ServiceContext, invoiceId: string) {
  const { db } = context
  const bill = loadBill(context, invoiceId)
  // The same invoice is read in two forms. `bill` has the status and warnings that confirming
  // depends on, and `invoice` has the stored status, period and late fee.
  const invoice = requireBillInvoice(db, invoiceId)
  const { status, period_from, period_to, late_fee_idr } = invoice
  const payments = listInvoicePayments(db, invoiceId)
  const canManage = canManageVivov(context)
  // A right of its own, apart from managing: someone with canManage alone can edit an open bill
  // but can't waive its late fee.
  const canCorrect = hasPermission(context, 'settings.manage')
  // Ends editing and waiving. Removing a line and taking a payment are decided by their own checks
  // on the invoice.
  const isClosed = status === 'PAID' || status === 'VOID'
  const doubt = doubtAboutPayments(db, invoiceId)
  // Confirming needs the right to manage, the status CHECK and no unsettled warning. One CONFLICT
  // among several warnings is enough to block it, while codes outside that list do not.
  return {
    bill,
    periodFrom: period_from,
    periodTo: period_to,
    lateFee: late_fee_idr,
    payerWord: billingWords(context).payer,
    lines: listInvoiceLines(db, invoiceId).map(line => ({
      id: line.id,
      label: line.label,
      amount: line.amount_idr,
      canRemove: canManage && isOpenForRemoval(invoice) && line.source === 'MANUAL',
    })),
    payments: shownPayments(context, payments, doubt !== undefined),
    doubt,
    canManage,
    canTakePayment: canTakeDues(context) && isPayable(invoice),
    canCorrect,
    canEdit: canManage && !isClosed,
    canWaiveLateFee: canCorrect && !isClosed && late_fee_idr > 0,
    canConfirm:
      canManage &&
      bill.status === 'CHECK' &&
      !bill.warnings.some(({ code }) => unsettledWarnings.includes(code)),
  }
}

/** Two payments that were probably one. */
function doubtAboutPayments(db: AppDatabase, invoiceId: string) {
  // Only the first pair is reported, even if there are more. No pair means no doubt, and the
  // answer is then undefined.
  const [pair] = listPossibleDuplicatePayments(db, invoiceId)
  if (!pair) return
  // paymentId names the second payment of the pair. For a pair from two phones `either` lists both
  // with who took them, so people can pick; otherwise it stays undefined.
  return {
    paymentId: pair[1].id,
    isSoonAgain: isSoonAgain(pair),
    /** Which of them to cancel only people know, where either phone's officer may have the money. */
    either: isOnTwoPhones(pair)
      ? pair.map(({ id, number, method, at, user_id }) => ({
          id,
          number,
          method,
          at,
          takenBy: userName(db, user_id),
        }))
      : undefined,
  }
}

/** Of what may have been noted twice, nobody knows whether its cash is there. */
function shownPayments(context: ServiceContext, payments: readonly BillPayment[], isDoubtful: boolean) {
  // Worked out once from the whole list, then looked up for each payment. Cancelled payments stay
  // in the answer and are only marked.
  const cancelled = voidedPaymentIds(payments)
  return payments.map(payment => {
    const { id, number, method, amount_idr, at, reason, sale_id } = payment
    const isCancelled = cancelled.has(id)
    return {
      id,
      number,
      method,
      amount: amount_idr,
      at,
      reason,
      isCancelled,
      needsShift: cancellingNeedsShift(context, payment),
      carriedNote: isDoubtful ? undefined : stillCarriedNote(context, sale_id),
    }
  })
}

export type BillDetail = ReturnType<typeof loadBillDetail>
export type ShownPayment = BillDetail['payments'][number]
