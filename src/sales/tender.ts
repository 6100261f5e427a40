import type { ServiceContext } from '../core/service-context'
import { customerCreditBalance, newInsufficientCreditError } from '../customers/credit'
import { AppError, newInvalidError } from '../shared/errors'
import type { PaymentMethod } from '../shared/labels/payments'
import { formatGroupedInt } from '../shared/money'

export interface PaymentInput {
  method: PaymentMethod
  amount: number
  /** On which the group holds the money already. Left out, it comes into that of the method. */
  accountId?: string
}

export interface Tender {
  tendered: number
  /** What stays with the group. */
  applied: number
  change: number
  due: number
}

/** Change is only ever handed back out of cash. */
function computeTender(grandTotal: number, payments: readonly PaymentInput[]): Tender {
  const tendered = sumOf(payments)
  const cash = sumOf(payments.filter(isCash))
  const change = Math.min(Math.max(0, tendered - grandTotal), cash)
  const applied = tendered - change
  return { tendered, applied, change, due: Math.max(0, grandTotal - applied) }
}

/** A sale is paid in full, with money that exists, or it is refused. */
export function requireFullTender(
  context: ServiceContext,
  grandTotal: number,
  payments: readonly PaymentInput[],
  customerId: string | undefined,
): Tender {
  const other = sumOf(payments.filter(payment => !isCash(payment)))
  if (other > grandTotal) throw newInvalidError('Pembayaran non-tunai tidak boleh melebihi total belanja')
  const credit = creditPaid(payments)
  if (credit > 0) {
    if (!customerId) throw newInvalidError('Pilih pelanggan untuk membayar dengan saldo pelanggan')
    const balance = customerCreditBalance(context, customerId)
    if (balance < credit) throw newInsufficientCreditError(balance)
  }
  const tender = computeTender(grandTotal, payments)
  if (tender.due > 0)
    throw new AppError('PAYMENT_INSUFFICIENT', `Pembayaran kurang ${formatGroupedInt(tender.due)}`)
  return tender
}

export const creditPaid = (payments: readonly PaymentInput[]): number =>
  sumOf(payments.filter(payment => payment.method === 'STORE_CREDIT'))

/**
 * Whether the group holds the money already, as credit or on the account that the payment names: nothing comes in for
 * which an officer's shift would answer.
 */
export const isHeldAlready = (payments: readonly PaymentInput[]): boolean =>
  payments.length > 0 && payments.every(({ method, accountId }) => method === 'STORE_CREDIT' || accountId)

const isCash = (payment: PaymentInput) => payment.method === 'CASH'

const sumOf = (payments: readonly PaymentInput[]) =>
  payments.reduce((sum, payment) => sum + payment.amount, 0)
