import { type BillInvoice, isPayable, requireBillInvoice, unpaidRest } from '../../billing/invoices'
import { allowedBillPaymentMethods, isPaidFromBalance } from '../../billing/payment-methods'
import {
  type BillPaymentResult,
  billPaymentIdFor,
  type IncomingBillPayment,
  receiveInvoicePayment,
} from '../../billing/receive-payment'
import { openDuesAutoShift } from '../../cash/auto-shifts'
import { type AppDatabase, inTransaction, queryAll, queryOne, sqlPlaceholders } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import { requirePermission, type ServiceContext } from '../../core/service-context'
import { freeCreditBalance } from '../../customers/credit'
import { resolveMergedCustomerId } from '../../customers/families'
import { requireServedBlock } from '../../group/collector-blocks'
import { todayKeyInZone } from '../../group/settings'
import { isMonthPeriodCode } from '../../shared/bill-periods'
import { AppError, newInvalidError } from '../../shared/errors'
import { bookOverpaymentDeposit } from '../ledger/deposits'
import { allocateBillPaymentToFunds } from '../ledger/fund-shares'
import { type DuesInvoiceRow, oldestDebtFirst, requireDuesInvoiceRow } from './dues-invoices'
import { prepayMemberMonths } from './prepayment'

export interface MemberPayment {
  invoiceIds: readonly string[]
  /** Spread over the bills by their due dates; the last one takes what is left over. */
  amount: number
  method: string
  /** On which the group holds the money already. Left out, it comes into that of the method. */
  accountId?: string
  /** A payment that comes again with its key is the one already recorded. */
  key: string
  /** Needed when only months ahead are paid. */
  memberId?: string
  monthsAhead?: number
  /** Today, unless it was paid earlier. */
  paidOn?: string
}

/** Takes one payment from a house or member for several of its bills, and for months to come. */
export function payMemberInvoices(context: ServiceContext, payment: MemberPayment): BillPaymentResult[] {
  const { db } = context
  const { invoiceIds, amount, method, accountId, key, monthsAhead = 0 } = payment
  const { paidOn = todayKeyInZone(db) } = payment
  requirePermission(context, 'services.operate')
  requirePermission(context, 'sales.checkout')
  if (!allowedBillPaymentMethods(context).some(allowed => allowed === method))
    throw new AppError('FORBIDDEN', 'Penagih hanya menerima tunai')
  if (amount < 1) throw newInvalidError('Nominal harus lebih dari 0')
  const shareOf = (invoiceId: string, share: number): IncomingBillPayment => ({
    amount: share,
    method,
    accountId,
    key: shareKey(key, invoiceId),
    paidOn,
  })
  const recorded = invoicesPaidUnder(db, key, invoiceIds)
  if (recorded.length > 0) return recorded.map(id => receiveInvoicePayment(context, id, shareOf(id, amount)))

  const rows = [...new Set(invoiceIds)].map(id => requireDuesInvoiceRow(context, id))
  const memberId = payment.memberId ?? rows[0]?.memberId
  if (!memberId) throw newInvalidError('Pilih tagihan yang dibayar')
  if (rows.some(row => row.memberId !== memberId))
    throw newInvalidError('Pilih tagihan dari satu rumah atau anggota')
  if (!rows.every(row => isPayable(row.invoice)))
    throw newInvalidError('Tagihan ini sudah lunas atau belum terbit')
  const scheduleAhead = monthsAhead > 0 ? scheduleOfMember(context, memberId) : undefined
  const bills = rows.filter(row => !scheduleAhead || !isAheadAgain(row)).sort(oldestDebtFirst)

  return inTransaction(db, () => {
    const takes = isPaidFromBalance(method) ? restWithinCredit(context) : unpaidRest
    const target = (invoice: BillInvoice) => ({ invoiceId: invoice.id, takes: takes(invoice) })
    const chosen = bills.map(({ invoice }) => target(invoice))
    const left = chosen.reduce((rest, bill) => rest - bill.takes, amount)
    const ahead = scheduleAhead ? billMonthsAhead(context, scheduleAhead, monthsAhead, paidOn, left) : []
    openDuesAutoShift(context)
    return distributePayment([...chosen, ...ahead.map(target)], amount).map(({ invoiceId, share }) => {
      const result = receiveInvoicePayment(context, invoiceId, shareOf(invoiceId, share))
      allocateBillPaymentToFunds(context, invoiceId, result)
      bookOverpaymentDeposit(context, result, method)
      return result
    })
  })
}

/** A month that was given back is one of the months ahead. */
const isAheadAgain = ({ isOwed, invoice }: DuesInvoiceRow): boolean =>
  !isOwed && isMonthPeriodCode(invoice.period)

/**
 * The bills that an earlier call with this key paid. Those whose whole share became credit have no sale, so they are
 * found among the chosen ones. "}" is the character after "|".
 */
const invoicesPaidUnder = (db: AppDatabase, key: string, chosen: readonly string[]): string[] =>
  queryAll<{ invoice_id: string }>(
    db,
    `SELECT invoice_id FROM bill_payments
     WHERE sale_id IN (SELECT id FROM sales WHERE idempotency_key > ? AND idempotency_key < ?)
       OR id IN (${sqlPlaceholders(chosen)}) GROUP BY invoice_id ORDER BY min(rowid)`,
    [`${key}|`, `${key}}`, ...chosen.map(id => billPaymentIdFor(shareKey(key, id)))],
  ).map(row => row.invoice_id)

/** The key of what one bill gets of a payment. */
export const shareKey = (key: string, invoiceId: string): string => `${key}|${invoiceId}`

/** Chosen bills are in the officer's blocks already; a member who pays only ahead must be too. */
function scheduleOfMember(context: ServiceContext, memberId: string): string {
  const { db } = context
  const member = queryOne<Row<'vivov_members'>>(db, 'SELECT * FROM vivov_members WHERE id = ?', [memberId])
  requireServedBlock(context, member?.block ?? null)
  if (!member?.schedule_id) throw newInvalidError('Anggota ini belum punya jadwal tagihan')
  return member.schedule_id
}

/** A month for which nothing is asked, through a relief, is paid already and takes no money. */
const billMonthsAhead = (
  context: ServiceContext,
  scheduleId: string,
  months: number,
  paidOn: string,
  money: number,
): BillInvoice[] =>
  prepayMemberMonths(context, scheduleId, months, paidOn, money)
    .map(id => requireBillInvoice(context.db, id))
    .filter(isPayable)

/**
 * What credit pays of one bill after the other. It is its payer's alone: a house can still owe for whoever lived there
 * before.
 */
function restWithinCredit(context: ServiceContext): (invoice: BillInvoice) => number {
  const credits = new Map<string, number>()
  return invoice => {
    const payer = resolveMergedCustomerId(context.db, invoice.customer_id)
    const credit = credits.get(payer) ?? freeCreditBalance(context, payer)
    const paid = Math.min(credit, unpaidRest(invoice))
    credits.set(payer, credit - paid)
    return paid
  }
}

/** The oldest debt first, then the months ahead. Whatever exceeds them all goes to the last bill. */
function distributePayment(
  targets: readonly { invoiceId: string; takes: number }[],
  amount: number,
): { invoiceId: string; share: number }[] {
  if (targets.length === 0) throw newInvalidError('Pilih tagihan yang dibayar')
  let rest = amount
  return targets
    .map(({ invoiceId, takes }, index) => {
      const share = index === targets.length - 1 ? rest : Math.min(rest, takes)
      rest -= share
      return { invoiceId, share }
    })
    .filter(({ share }) => share > 0)
}
