/*
 * Carries out a refund: it takes back lines of a sale, lowers an open debt first and pays out the
 * rest. Cheap checks of the request come before the transaction; inside it a repeated key is
 * answered, then the sale, the approval and the plan are settled before anything of the refund is
 * written. The refund row and its payout are booked against a shift where there is one, followed
 * by the debt, the lines, the stock and the audit log. A correction approved under another rule
 * takes the same path but chooses its approver, shift and account differently.
 */
import { type ApprovalCredentials, resolveVoidApprover } from '../../access/approvals'
import { ensureDocumentInUserScope } from '../../access/outlet-scope'
import { insertAccountTransaction, resolvePaymentCashAccountId } from '../../cash/accounts'
import { openDuesAutoShift } from '../../cash/auto-shifts'
import { takeBackCausedDifference } from '../../cash/differences/caused-differences'
import { takingBackFromShift } from '../../cash/shift-cash'
import { findOpenStaffShift, findShiftToCorrect, requireOpenShift } from '../../cash/shifts'
import { insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, insertRow, inTransaction, queryOne, updateRows } from '../../core/database'
import { nextDocumentNumber } from '../../core/document-numbers'
import { actIds, stableIdFromKey } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import { requirePermission, type ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { postCustomerCreditEntry } from '../../customers/credit'
import { newInvalidError } from '../../shared/errors'
import { listSaleHooks } from '../sale-hooks'
import { returnRefundedStock } from '../stock/returned-stock'
import { hasSaleStockMovements } from '../stock/stock-movements'
import { refuseIfCorrectedElsewhere } from './corrected-elsewhere'
import { reduceReceivable } from './receivables'
import { planRefund, type RefundLineInput, type RefundPlan, requireRefundableSale } from './refund-plan'

/**
 * One list feeds both the type and the runtime check, so a new method is added in one place.
 * payBack treats whatever isn't store credit as money leaving an account.
 */
const refundMethods = ['CASH', 'TRANSFER', 'STORE_CREDIT'] as const

export type RefundMethod = (typeof refundMethods)[number]

export interface RefundRequest {
  /** The same key never refunds twice: it answers the first refund. */
  idempotencyKey: string
  saleId: string
  lines: readonly RefundLineInput[]
  method: RefundMethod
  reason: string
  /** A supervisor's, from an officer who may not refund alone. */
  credentials?: ApprovalCredentials
}

export interface RefundResult {
  refundId: string
  number: string
  total: number
  /** The part that lowered the customer's debt. */
  receivableCredit: number
  payout: number
}

/**
 * Takes back lines of a sale and gives the money back. `correctedBy` says that the sale was recorded by mistake:
 * it is whoever approved the correction by another rule than that of refunds.
 */
export function refundSale(
  context: ServiceContext,
  request: RefundRequest,
  correctedBy?: string,
): RefundResult {
  requirePermission(context, 'sales.checkout')
  const { idempotencyKey, lines, method } = request
  const reason = request.reason.trim()
  if (reason.length < 3) throw newInvalidError('Alasan retur wajib diisi')
  if (lines.length === 0) throw newInvalidError('Pilih barang yang dikembalikan')
  // The type doesn't hold at run time for input from outside, so the value is checked as well.
  if (!refundMethods.includes(method)) throw newInvalidError('Cara pengembalian uang tidak valid')
  if (idempotencyKey.length < 8 || idempotencyKey.length > 100)
    throw newInvalidError('Kunci retur tidak valid')
  // The trimmed reason replaces the typed one, so that is what the refund and the audit log store.
  return inTransaction(context.db, () => refundTransaction(context, { ...request, reason }, correctedBy))
}

/**
 * Does the work under the caller's transaction. Anything thrown in here leaves the key unused, so
 * the same request can be sent again once the obstacle is gone.
 */
function refundTransaction(
  context: ServiceContext,
  request: RefundRequest,
  correctedBy: string | undefined,
): RefundResult {
  const { db, user } = context
  const { idempotencyKey, saleId, method, reason } = request
  // Comes before the checks on purpose of repetition: after a full refund the plan would refuse a
  // second attempt, while the stored refund answers it.
  const stored = findStoredRefund(db, idempotencyKey, saleId)
  if (stored) return stored

  const { location_id } = requireRefundableSale(db, saleId)
  ensureDocumentInUserScope(db, user.id, location_id)
  // The key is passed along because the cancellation of a bill's payment is let through by its own
  // key.
  refuseIfCorrectedElsewhere(db, saleId, idempotencyKey)
  // With an approver given, the typed credentials aren't looked at.
  const approvedBy = correctedBy ?? resolveVoidApprover(context, request.credentials)
  const plan = planRefund(db, saleId, request.lines)
  const payout = plan.total - plan.receivableCredit
  // A correction looks for a shift starting from the sale's own; an ordinary refund uses the
  // officer's current one. Either may find none.
  let shift = correctedBy ? findShiftToCorrect(context, plan.sale.shift_id) : findOpenStaffShift(context)
  // Only cash that really leaves needs a shift. A cash refund that the debt absorbs completely, or
  // a transfer, goes on without one and is stored with a null shift.
  if (!shift && method === 'CASH' && payout > 0) {
    // May open a shift by itself, depending on the settings; the next line then fetches it or
    // refuses.
    openDuesAutoShift(context)
    shift = requireOpenShift(context, 'SHIFT_REQUIRED', 'Refund tunai memerlukan shift yang terbuka')
  }
  if (method === 'STORE_CREDIT' && !plan.sale.customer_id)
    throw newInvalidError('Refund ke saldo pelanggan hanya untuk transaksi yang memiliki pelanggan')
  // A sale that took nothing out of stock must put nothing back, whatever was asked. The plan is
  // changed before the lines are written, so refund items, hooks and audit log show what really
  // happened.
  if (!hasSaleStockMovements(db, saleId)) for (const line of plan.lines) line.restock = false

  // The refund, its lines, the debt note and the payout share this moment.
  const at = nowIso()
  // Row ids derive from the request's key; payBack uses the same function for its own rows.
  const ids = actIds(idempotencyKey)
  const refund: Row<'refunds'> = {
    id: ids('refunds'),
    number: nextDocumentNumber(db, 'RFD'),
    sale_id: saleId,
    at,
    user_id: user.id,
    approved_by: approvedBy,
    reason,
    method,
    total: plan.total,
    receivable_credit: plan.receivableCredit,
    shift_id: shift?.id ?? null,
    created_at: at,
    idempotency_key: idempotencyKey,
  }
  const takenBack = { recordId: refund.id, reason: `Retur ${refund.number}`, at }
  // The refund row and the payout are written inside the callback, so the shift's handling wraps
  // both. The debt, lines and stock follow outside it.
  takingBackFromShift(context, shift, takenBack, () => {
    insertRow(db, 'refunds', refund)
    // Only a correction looks up the account that the sale was paid into. Otherwise, or when none
    // is found, payBack falls back on the account of the refund's method.
    payBack(context, plan.sale, refund, ids, correctedBy ? accountPaidInto(db, refund) : undefined)
    takeBackCausedDifference(context, plan.sale.shift_id, plan.sale.at)
  })
  const { receivable, receivableCredit } = plan
  // Without an open debt, or with nothing credited to it, no debt row is touched and no note is
  // written.
  if (receivable && receivableCredit > 0) {
    const note = `Dikurangi retur ${refund.number} sebesar ${receivableCredit}`
    reduceReceivable(context, receivable, receivableCredit, note, at)
  }
  returnLines(context, plan, refund)
  insertAuditLog(db, user.id, 'REFUND', 'sales', {
    entityId: saleId,
    note: reason,
    after: {
      refundId: refund.id,
      number: refund.number,
      total: plan.total,
      receivableCredit,
      payout,
      method,
      approvedBy,
      lines: plan.lines.map(({ item, qtyMilli, restock, amount }) => ({
        saleItemId: item.id,
        qtyMilli,
        restock,
        amount,
      })),
    },
  })
  return toResult(refund)
}

function findStoredRefund(db: AppDatabase, key: string, saleId: string): RefundResult | undefined {
  const refund = queryOne<Row<'refunds'>>(db, 'SELECT * FROM refunds WHERE idempotency_key = ?', [key])
  if (!refund) return undefined
  // Answering with the other sale's refund would report money as returned that this sale never
  // gave back.
  if (refund.sale_id !== saleId) throw newInvalidError('Kunci retur sudah dipakai untuk transaksi lain')
  return toResult(refund)
}

const toResult = ({ id, number, total, receivable_credit }: Row<'refunds'>): RefundResult => ({
  refundId: id,
  number,
  total,
  receivableCredit: receivable_credit,
  payout: total - receivable_credit,
})

/**
 * Stores the lines, then raises the refunded quantities and total that the next plan subtracts.
 * The new values build on rows read by the plan, which is sound because both happen in one
 * transaction.
 */
function returnLines(
  context: ServiceContext,
  { sale, lines, total }: RefundPlan,
  refund: Row<'refunds'>,
): void {
  const { db } = context
  for (const { item, qtyMilli, restock, amount } of lines) {
    insertRow(db, 'refund_items', {
      // From the line, not its place in the list, which another phone may give in another order.
      id: stableIdFromKey(`${refund.id}|${item.id}`),
      refund_id: refund.id,
      sale_item_id: item.id,
      variant_id: item.variant_id,
      qty_milli: qtyMilli,
      amount,
      restock,
    })
    // An item occurs once in a plan, so the quantity read earlier is still current here.
    const refunded = { refunded_qty_milli: item.refunded_qty_milli + qtyMilli }
    updateRows(db, 'sale_items', refunded, 'id = ?', [item.id])
    if (restock) returnRefundedStock(context, sale, item, qtyMilli, refund)
    const returned = { at: refund.at, qtyMilli, refundId: refund.id, restock, sale, item }
    // Hooks hear of lines that aren't restocked too, and run after the item's quantity and stock
    // are updated.
    for (const hook of listSaleHooks()) hook.onRefundLine?.(context, returned)
  }
  // Adds the whole refund, including the part that only lowered the debt.
  const refunded = { refunded_total: sale.refunded_total + total, updated_at: refund.at }
  updateRows(db, 'sales', refunded, 'id = ?', [sale.id])
}

/**
 * Books the payout as store credit or as money leaving an account, one or the other.
 */
function payBack(
  context: ServiceContext,
  sale: Row<'sales'>,
  refund: Row<'refunds'>,
  ids: ReturnType<typeof actIds>,
  accountId: string | undefined,
): void {
  const { db, user } = context
  const { payout } = toResult(refund)
  // The debt took everything, so there is nothing to book.
  if (payout <= 0) return
  const note = `${refund.number} retur ${sale.number}`
  if (refund.method === 'STORE_CREDIT') {
    postCustomerCreditEntry(context, {
      id: ids('customer_credits'),
      customerId: sale.customer_id!,
      amount: payout,
      kind: 'REFUND',
      note,
      refType: 'refund',
      refId: refund.id,
      at: refund.at,
    })
    return
  }
  insertAccountTransaction(db, {
    id: ids('account_transactions'),
    account_id: accountId ?? resolvePaymentCashAccountId(db, refund.method),
    at: refund.at,
    direction: 'OUT',
    amount: payout,
    category: 'REFUND',
    ref_type: 'refund',
    ref_id: refund.id,
    note,
    user_id: user.id,
  })
}

/** What was recorded by mistake leaves the account on which it stands, also where that isn't the method's own. */
const accountPaidInto = (db: AppDatabase, { method, sale_id }: Row<'refunds'>): string | undefined =>
  method === 'TRANSFER'
    ? queryOne<{ id: string }>(
        db,
        `SELECT account_id AS id FROM account_transactions
         WHERE ref_type = 'sale' AND ref_id = ?1 AND direction = 'IN'
           AND NOT EXISTS (SELECT 1 FROM payments WHERE sale_id = ?1 AND method = 'CASH') LIMIT 1`,
        [sale_id],
      )?.id
    : undefined
