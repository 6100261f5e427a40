/*
 * Books the excess of a bill payment as an account transaction of its own, and one of the same
 * amount in the other direction when the payment is cancelled. Both ways end in book, which looks
 * for an earlier transaction of the same booking and payment first and then writes nothing. Cash
 * also moves a shift's drawer, under an id that follows from booking and payment; through that id
 * the cancelling finds the shift that took the money.
 */
import type { BillPayment } from '../../billing/invoices'
import { isPaidFromBalance, saleMethodForBillMethod } from '../../billing/payment-methods'
import type { BillPaymentResult } from '../../billing/receive-payment'
import { insertAccountTransaction, resolvePaymentCashAccountId } from '../../cash/accounts'
import { takeBackCausedDifference } from '../../cash/differences/caused-differences'
import { takingBackFromShift } from '../../cash/shift-cash'
import { findOpenStaffShift, findShiftToCorrect, insertCashMovement, type Shift } from '../../cash/shifts'
import { type AppDatabase, queryOne } from '../../core/database'
import { actIds } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'

/*
 * What a resident paid too much is the resident's, but the money lies with the group: the accounts must show it.
 * It comes in with the payment, and leaves when that is cancelled.
 */

type Booking = 'vivov_titipan' | 'vivov_titipan_void'

/** Part of taking the payment. */
export function bookOverpaymentDeposit(
  context: ServiceContext,
  { excess, paymentId, paymentNumber }: BillPaymentResult,
  method: string,
): void {
  // Paying from a balance brings no new money to an account, so there is nothing to book.
  if (excess <= 0 || isPaidFromBalance(method)) return
  book(context, 'vivov_titipan', paymentId, {
    accountId: resolvePaymentCashAccountId(context.db, saleMethodForBillMethod(method)),
    amount: excess,
    note: `Kelebihan bayar ${paymentNumber}`,
    shift: method === 'CASH' ? findOpenStaffShift(context) : undefined,
  })
}

/** Part of cancelling the payment. */
export function reverseDepositOnVoid(context: ServiceContext, { id, method, number, at }: BillPayment): void {
  // The account and amount come from the row written at payment time, not from the payment method,
  // so the money leaves the account it entered even if the method resolves to another one by now.
  const deposit = findBooking(context.db, 'vivov_titipan', id)
  if (!deposit) return
  const { account_id: accountId, amount } = deposit
  // Stays undefined when the cash came in while no shift was open, since no drawer movement was
  // written then.
  const takenBy = method === 'CASH' ? shiftOfDeposit(context.db, id) : undefined
  const shift = method === 'CASH' ? findShiftToCorrect(context, takenBy) : undefined
  const note = `Batal kelebihan bayar ${number}`
  takingBackFromShift(context, shift, { recordId: id, reason: note, at: nowIso() }, () => {
    book(context, 'vivov_titipan_void', id, { accountId, amount, note, shift })
    takeBackCausedDifference(context, takenBy, at)
  })
}

const findBooking = (
  db: AppDatabase,
  booking: Booking,
  paymentId: string,
): Row<'account_transactions'> | undefined =>
  queryOne(db, 'SELECT * FROM account_transactions WHERE ref_type = ? AND ref_id = ?', [booking, paymentId])

/**
 * The key must stay as it is: shiftOfDeposit works out the id of a stored drawer movement from it
 * again, and would no longer find those written under another key.
 */
const idsOfBooking = (booking: Booking, paymentId: string) => actIds(`${booking}|${paymentId}`)

/** What the booking moved in a shift's drawer. */
export const depositMovementId = (booking: Booking, paymentId: string): string =>
  idsOfBooking(booking, paymentId)('cash_movements')

const shiftOfDeposit = (db: AppDatabase, paymentId: string): string | undefined =>
  queryOne<{ shift_id: string }>(db, 'SELECT shift_id FROM cash_movements WHERE id = ?', [
    depositMovementId('vivov_titipan', paymentId),
  ])?.shift_id

interface Deposit {
  accountId: string
  amount: number
  note: string
  /** Whose drawer the cash goes into or comes out of. */
  shift: Shift | undefined
}

function book(
  context: ServiceContext,
  booking: Booking,
  paymentId: string,
  { accountId, amount, note, shift }: Deposit,
): void {
  const { db, user } = context
  // Another phone may have done it.
  if (findBooking(db, booking, paymentId)) return
  // The amount is positive both ways and the direction alone carries the sign: an excess of 5000
  // is IN 5000 under OTHER_IN, and its cancelling OUT 5000 under OTHER_OUT.
  const direction = booking === 'vivov_titipan' ? 'IN' : 'OUT'
  const ids = idsOfBooking(booking, paymentId)
  const at = nowIso()
  insertAccountTransaction(db, {
    id: ids('account_transactions'),
    account_id: accountId,
    at,
    direction,
    amount,
    category: `OTHER_${direction}`,
    ref_type: booking,
    ref_id: paymentId,
    note,
    user_id: user.id,
  })
  // Without a shift the account transaction stands alone, as for every method but cash.
  if (!shift) return
  const id = ids('cash_movements')
  insertCashMovement(context, { id, shift_id: shift.id, type: direction, amount, reason: note, at })
}
