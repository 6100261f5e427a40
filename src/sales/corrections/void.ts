/*
 * Cancels a sale by writing the opposite of what it did, in one transaction. The sale must first
 * pass its guards and an approver must be found; then the debt, stock, store credit and account
 * money are reversed, and last the sale is marked VOIDED and its hooks run. The reversals share
 * one timestamp. Credit and money are found through rows with ref_type 'sale' and go back under
 * 'sale_void', so a reversal is not mistaken for a receipt.
 */
import { type ApprovalCredentials, resolveVoidApprover } from '../../access/approvals'
import { ensureDocumentInUserScope } from '../../access/outlet-scope'
import { insertAccountTransaction } from '../../cash/accounts'
import { takeBackCausedDifference } from '../../cash/differences/caused-differences'
import { takingBackFromShift } from '../../cash/shift-cash'
import { insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, inTransaction, queryAll, queryOne, updateRows } from '../../core/database'
import { stableIdFromKey } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import { requirePermission, type ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { postCustomerCreditEntry } from '../../customers/credit'
import { AppError, newInvalidError, newNotFoundError } from '../../shared/errors'
import { listSaleHooks } from '../sale-hooks'
import { returnVoidedStock } from '../stock/returned-stock'
import { hasSaleStockMovements } from '../stock/stock-movements'
import { refuseIfCorrectedElsewhere } from './corrected-elsewhere'

export interface VoidRequest {
  saleId: string
  reason: string
  /** A supervisor's, from an officer who may not void alone. */
  credentials?: ApprovalCredentials
}

export interface VoidResult {
  /** The vouchers that the sale had used: other devices may take them again. */
  voucherIds: string[]
}

/** Cancels a whole sale while its shift is open; later only a refund can. */
export function voidSale(context: ServiceContext, request: VoidRequest): VoidResult {
  // Lets a cashier begin; whether this user may void alone is settled later by
  // resolveVoidApprover.
  requirePermission(context, 'sales.checkout')
  const reason = request.reason.trim()
  if (reason.length < 3) throw newInvalidError('Alasan void wajib diisi')
  return inTransaction(context.db, () => voidTransaction(context, { ...request, reason }))
}

function voidTransaction(context: ServiceContext, { saleId, reason, credentials }: VoidRequest): VoidResult {
  const { db, user } = context
  // The guards and the approval come before the first write, and the order also decides which
  // refusal is shown: a sale that cannot be voided is reported before a supervisor is asked for.
  const sale = requireVoidableSale(context, saleId)
  const approvedBy = resolveVoidApprover(context, credentials)
  const at = nowIso()
  cancelReceivable(db, saleId, reason, at)
  const items = queryAll<Row<'sale_items'>>(db, 'SELECT * FROM sale_items WHERE sale_id = ? ORDER BY rowid', [
    saleId,
  ])
  // A sale that moved no stock must return none, or the shelves would gain goods that never left
  // them.
  if (hasSaleStockMovements(db, saleId))
    for (const item of items) returnVoidedStock(context, sale, item, reason, at)
  returnCredit(context, sale, at)
  returnMoney(context, sale, at)
  // Read before the hooks run, so the answer does not depend on what a hook does to these rows.
  const vouchers = queryAll<{ id: string }>(
    db,
    "SELECT id FROM loyalty_vouchers WHERE used_sale_id = ? AND status = 'USED' ORDER BY rowid",
    [saleId],
  )
  const voided = {
    status: 'VOIDED',
    voided_at: at,
    voided_by: approvedBy,
    void_reason: reason,
    updated_at: at,
  }
  const takenBack = { recordId: saleId, reason: `Void ${sale.number}`, at }
  // The shift id cannot be null here, since requireVoidableSale found an open shift by it. The
  // change runs as a callback because the shift may hold less cash than the sale brought in: after
  // 100,000 received and 60,000 spent, a void adds a cash movement of 60,000, so the shift expects
  // 0 and not -60,000.
  takingBackFromShift(context, { id: sale.shift_id! }, takenBack, () => {
    updateRows(db, 'sales', voided, 'id = ?', [saleId])
    // Hooks get the sale as it was read at the start, still COMPLETED, although its row already
    // says VOIDED. A hook without onVoid is passed over.
    for (const hook of listSaleHooks()) hook.onVoid?.(context, { at, items, sale })
    takeBackCausedDifference(context, sale.shift_id, sale.at)
  })
  // Keeps two people apart: the user who carried out the void, and approvedBy, who allowed it.
  insertAuditLog(db, user.id, 'VOID', 'sales', {
    entityId: saleId,
    note: reason,
    before: { status: sale.status },
    after: { status: 'VOIDED', approvedBy },
  })
  return { voucherIds: vouchers.map(voucher => voucher.id) }
}

function requireVoidableSale({ db, user }: ServiceContext, saleId: string): Row<'sales'> {
  const sale = queryOne<Row<'sales'>>(db, 'SELECT * FROM sales WHERE id = ?', [saleId])
  if (!sale) throw newNotFoundError('Transaksi')
  ensureDocumentInUserScope(db, user.id, sale.location_id)
  if (sale.status !== 'COMPLETED') throw newInvalidError('Transaksi sudah di-void')
  refuseIfCorrectedElsewhere(db, saleId)
  // A void reverses the full receipts, so after a partial refund it would pay that part out twice.
  if (sale.refunded_total > 0) {
    throw newInvalidError('Transaksi yang sudah diretur tidak bisa di-void; gunakan retur untuk sisa barang')
  }
  // A sale without a shift ends here too, because in SQL a comparison with NULL matches no row.
  const openShift = queryOne(db, "SELECT 1 FROM shifts WHERE id = ? AND status = 'OPEN'", [sale.shift_id])
  if (!openShift) {
    throw new AppError(
      'VOID_WINDOW_CLOSED',
      'Void hanya bisa selama shift transaksi masih terbuka. Gunakan retur/refund.',
    )
  }
  return sale
}

/**
 * Does nothing for a sale without a debt. Throws once something has been paid on it, since that
 * later payment is not among the receipts that a void returns.
 */
function cancelReceivable(db: AppDatabase, saleId: string, reason: string, at: string): void {
  const receivable = queryOne<Row<'receivables'>>(db, 'SELECT * FROM receivables WHERE sale_id = ?', [saleId])
  if (!receivable) return
  if (receivable.paid_amount > 0)
    throw newInvalidError('Piutang transaksi ini sudah ada pembayaran; void tidak diizinkan')
  const cancelled = { status: 'CANCELLED', note: `Void: ${reason}`, updated_at: at }
  updateRows(db, 'receivables', cancelled, 'id = ?', [receivable.id])
}

/*
 * A sale is voided once. Two phones that do it offline write the same rows, because each takes its id from
 * what it reverses.
 */

function returnCredit(context: ServiceContext, sale: Row<'sales'>, at: string): void {
  // Nets the sale's credit entries per customer and keeps those who spent more than they got:
  // -20,000 is posted back as +20,000, while a net of zero or above posts nothing.
  const spent = queryAll<{ customer_id: string; amount: number }>(
    context.db,
    "SELECT customer_id, sum(amount) AS amount FROM customer_credits WHERE ref_type = 'sale' AND ref_id = ? GROUP BY customer_id HAVING sum(amount) < 0",
    [sale.id],
  )
  for (const { customer_id, amount } of spent) {
    postCustomerCreditEntry(context, {
      id: stableIdFromKey(`void|${sale.id}|${customer_id}`),
      customerId: customer_id,
      amount: -amount,
      kind: 'ADJUST',
      note: `Void ${sale.number}`,
      refType: 'sale_void',
      refId: sale.id,
      at,
    })
  }
}

function returnMoney({ db, user }: ServiceContext, sale: Row<'sales'>, at: string): void {
  // Takes each receipt out of the account it went into. The id comes from the receipt's own row,
  // so two receipts in one account still get separate reversals.
  const received = queryAll<Row<'account_transactions'>>(
    db,
    "SELECT * FROM account_transactions WHERE ref_type = 'sale' AND ref_id = ? AND direction = 'IN' ORDER BY rowid",
    [sale.id],
  )
  for (const { id, account_id, amount } of received) {
    insertAccountTransaction(db, {
      id: stableIdFromKey(`void|${id}`),
      account_id,
      at,
      direction: 'OUT',
      amount,
      category: 'SALE',
      ref_type: 'sale_void',
      ref_id: sale.id,
      note: `Void ${sale.number}`,
      user_id: user.id,
    })
  }
}
