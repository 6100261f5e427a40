import type { AppDatabase } from '../core/database'
import { totalOf } from '../shared/numbers'
import { allocatePaymentsOverLines, findDuplicatePayments } from './allocation'
import {
  type BillInvoiceLine,
  type BillPayment,
  listInvoiceLines,
  listInvoicePayments,
  paymentExcess,
  readPaymentAllocation,
  standingPayments,
  toAllocationLines,
  toAllocationPayments,
} from './invoices'
import { isPaidFromBalance } from './payment-methods'

/*
 * The same money can be noted twice. Until an officer has cancelled one of the two payments, or said that both are real,
 * nobody knows whose the surplus is: it becomes no credit.
 */

type Pair = [earlier: BillPayment, later: BillPayment]

/** What is paid from credit brought no money that could be noted twice. */
export function listPossibleDuplicatePayments(db: AppDatabase, invoiceId: string): Pair[] {
  const standing = standingPayments(listInvoicePayments(db, invoiceId))
  const unconfirmed = standing.filter(
    payment => !isPaidFromBalance(payment.method) && readPaymentAllocation(payment).keptTwice !== true,
  )
  if (unconfirmed.length < 2) return []
  const lines = listInvoiceLines(db, invoiceId)
  const surplus = totalOf(standing.map(appliedAmount)) - dueOf(lines)
  // One of the two may have been paid late.
  const due = dueOf(lines.filter(({ kind }) => kind !== 'LATE_FEE'))
  return unconfirmed
    .flatMap((earlier, place) => unconfirmed.slice(place + 1).map((later): Pair => [earlier, later]))
    .filter(pair => isSoonAgain(pair) || isOneTooMany(pair, due, surplus))
}

export const isSoonAgain = (pair: Pair): boolean =>
  findDuplicatePayments(toAllocationPayments(pair)).length > 0

/**
 * Two phones took what the bill needs only once: all of it, or the same rest. However far apart they are, one phone
 * alone never takes both.
 */
function isOneTooMany(pair: Pair, due: number, surplus: number): boolean {
  const [first, second] = pair.map(appliedAmount)
  const less = Math.min(first, second)
  return isOnTwoPhones(pair) && less <= surplus && (first === second || less >= due)
}

/** What was taken before the group had a second phone names none. */
export const isOnTwoPhones = ([earlier, later]: Pair): boolean =>
  earlier.device_code !== null && later.device_code !== null && earlier.device_code !== later.device_code

const appliedAmount = (payment: BillPayment): number => payment.amount_idr - paymentExcess(payment)

const dueOf = (lines: readonly BillInvoiceLine[]): number =>
  allocatePaymentsOverLines(toAllocationLines(lines), []).dueIdr
