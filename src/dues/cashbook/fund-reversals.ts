import type { BillInvoice, BillPayment } from '../../billing/invoices'
import { insertAccountTransaction } from '../../cash/accounts'
import { findOpenStaffShift, insertCashMovement } from '../../cash/shifts'
import { type AppDatabase, queryOne } from '../../core/database'
import { actIds } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { insertCashLink, listCashLinks, netCashLinksByFundAndCode } from './cash-links'

/**
 * Takes back from the funds what a bill payment gave them, and from the accounts what its payer had left over.
 * Part of cancelling the payment; safe to run again.
 */
export function reverseCashLinksOnVoid(
  context: ServiceContext,
  payment: BillPayment,
  { period }: BillInvoice,
): void {
  reverseDepositOnVoid(context, payment)
  const { sale_id: saleId } = payment
  if (!saleId) return
  const ids = actIds(`fund-shares-void|${payment.id}`)
  for (const portion of netCashLinksByFundAndCode(listCashLinks(context.db, 'sale_id', saleId))) {
    const id = ids('vivov_cash_links')
    insertCashLink(context, { ...portion, amount: -portion.amount, id, saleId, period })
  }
}

/** An overpayment lies on an account as the resident's deposit: it leaves with the payment. */
function reverseDepositOnVoid(context: ServiceContext, payment: BillPayment): void {
  const { db, user } = context
  const deposit = depositTransaction(db, 'vivov_titipan', payment.id)
  if (!deposit || depositTransaction(db, 'vivov_titipan_void', payment.id)) return
  const { account_id, amount } = deposit
  const ids = actIds(`vivov_titipan_void|${payment.id}`)
  const note = `Batal kelebihan bayar ${payment.number}`
  const at = nowIso()
  insertAccountTransaction(db, {
    id: ids('account_transactions'),
    account_id,
    at,
    direction: 'OUT',
    amount,
    category: 'OTHER_OUT',
    ref_type: 'vivov_titipan_void',
    ref_id: payment.id,
    note,
    user_id: user.id,
  })
  const shift = payment.method === 'CASH' ? findOpenStaffShift(context) : undefined
  if (!shift) return
  const id = ids('cash_movements')
  insertCashMovement(context, { id, shift_id: shift.id, type: 'OUT', amount, reason: note, at })
}

const depositTransaction = (
  db: AppDatabase,
  refType: 'vivov_titipan' | 'vivov_titipan_void',
  paymentId: string,
): Row<'account_transactions'> | undefined =>
  queryOne(db, 'SELECT * FROM account_transactions WHERE ref_type = ? AND ref_id = ?', [refType, paymentId])
