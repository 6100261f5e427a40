/*
 * Books the overpaid part of a bill payment into a cash account, and books it out again when the
 * payment is voided. Both ways end in book, which writes one account transaction that refers to
 * the payment. The void finds its counterpart by that reference, so ref_type and ref_id must keep
 * the form in which they are written.
 */
import type { BillPayment } from '../../billing/invoices'
import { isPaidFromBalance, saleMethodForBillMethod } from '../../billing/payment-methods'
import type { BillPaymentResult } from '../../billing/receive-payment'
import { insertAccountTransaction, resolvePaymentCashAccountId } from '../../cash/accounts'
import { findHoldingShift, insertCashMovement } from '../../cash/shifts'
import { queryOne } from '../../core/database'
import { actIds } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'

/*
 * What a resident paid too much is the resident's, but the money lies with the group: the accounts must show it.
 * It comes in with the payment, and leaves when that is cancelled.
 */

type Booking = 'vivov_titipan' | 'vivov_titipan_void'

export function bookOverpaymentDeposit(
  context: ServiceContext,
  { excess, paymentId, paymentNumber }: BillPaymentResult,
  method: string,
): void {
  // A payment from a balance brings no new money into an account, so there is nothing to book.
  if (excess <= 0 || isPaidFromBalance(method)) return
  const account = resolvePaymentCashAccountId(context.db, saleMethodForBillMethod(method))
  const payment = { id: paymentId, method }
  book(context, 'vivov_titipan', payment, account, excess, `Kelebihan bayar ${paymentNumber}`)
}

export function reverseDepositOnVoid(context: ServiceContext, payment: BillPayment): void {
  const deposit = queryOne<Row<'account_transactions'>>(
    context.db,
    "SELECT * FROM account_transactions WHERE ref_type = 'vivov_titipan' AND ref_id = ?",
    [payment.id],
  )
  // A payment without a booked excess has no such row, and its void needs nothing here.
  if (!deposit) return
  // Account and amount come from the row that was booked, not from the payment method, so the
  // money leaves the account it entered: 5,000 in, 5,000 out.
  const { account_id, amount } = deposit
  book(context, 'vivov_titipan_void', payment, account_id, amount, `Batal kelebihan bayar ${payment.number}`)
}

/** Once for each payment: its id makes those of the rows. */
function book(
  context: ServiceContext,
  booking: Booking,
  payment: Pick<BillPayment, 'id' | 'method'>,
  accountId: string,
  amount: number,
  note: string,
): void {
  const { db, user } = context
  const comesIn = booking === 'vivov_titipan'
  const at = nowIso()
  // The booking is part of the key, so the incoming and the outgoing row of one payment get
  // different ids.
  const ids = actIds(`${booking}|${payment.id}`)
  insertAccountTransaction(db, {
    id: ids('account_transactions'),
    account_id: accountId,
    at,
    direction: comesIn ? 'IN' : 'OUT',
    amount,
    category: comesIn ? 'OTHER_IN' : 'OTHER_OUT',
    ref_type: booking,
    ref_id: payment.id,
    note,
    user_id: user.id,
  })
}
