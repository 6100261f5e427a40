/*
 * Gathers what the void and refund forms show before anything is corrected, and previews what a
 * chosen refund would pay. The three loaders first go through requireSale, which throws for an
 * unknown sale and then checks the user's outlet scope. Nothing is written here. Quantities stay
 * in thousandths, except for the formatted text of what was bought.
 */
import { ensureDocumentInUserScope } from '../../access/outlet-scope'
import { type AppDatabase, queryOne } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { stillCarriedNote } from '../../dues/cashbook/collectors/collector-cash'
import { AppError, newNotFoundError } from '../../shared/errors'
import { formatRefundQty } from '../../shared/quantities'
import { needsSupervisor } from '../corrections/form-checks'
import type { RefundMethod } from '../corrections/refund'
import { planRefund, type RefundLineInput } from '../corrections/refund-plan'
import { findPendingVoidRequest } from '../corrections/void-requests'
import { listSoldItems, type SoldItem } from '../sale-receipts'
import { hasSaleStockMovements } from '../stock/stock-movements'

function requireSale({ db, user }: ServiceContext, saleId: string) {
  const sale = queryOne<Row<'sales'> & { customer: string | null }>(
    db,
    'SELECT s.*, c.name AS customer FROM sales s LEFT JOIN customers c ON c.id = s.customer_id WHERE s.id = ?',
    [saleId],
  )
  if (!sale) throw newNotFoundError('Transaksi')
  ensureDocumentInUserScope(db, user.id, sale.location_id)
  return sale
}

export function loadVoidForm(context: ServiceContext, saleId: string) {
  const { number, grand_total, customer_id } = requireSale(context, saleId)
  // The pending request is looked up only for a user who needs a supervisor; for others this is
  // false.
  const isRequested = needsSupervisor(context) && findPendingVoidRequest(context, saleId)
  return {
    number,
    total: grand_total,
    hasCustomer: customer_id !== null,
    carriedNote: stillCarriedNote(context, saleId),
    needsSupervisor: needsSupervisor(context),
    isRequested,
    /** The owner decides on another program's screen, which learns of it only where the books travel. */
    canAskOwner: needsSupervisor(context) && !isRequested && !context.barrierTo('sync'),
  }
}

export function loadRefundForm(context: ServiceContext, saleId: string) {
  const { db } = context
  const sale = requireSale(context, saleId)
  // Asked once for the whole sale: a sale that moved no stock offers no restocking on any line.
  const movedStock = hasSaleStockMovements(db, saleId)
  return {
    number: sale.number,
    at: sale.at,
    total: sale.grand_total,
    refunded: sale.refunded_total,
    hasCustomer: sale.customer_id !== null,
    customer: sale.customer,
    owed: queryOne<{ owed: number }>(
      db,
      "SELECT amount - paid_amount AS owed FROM receivables WHERE sale_id = ? AND status = 'OPEN'",
      [saleId],
    )?.owed,
    wayBack: wayBack(db, saleId),
    needsSupervisor: needsSupervisor(context),
    lines: listSoldItems(db, saleId).map(item => refundableLine(item, movedStock)),
  }
}

/** Money goes back the way it came, or was said to have come: no transfer is given back from the cash box. */
function wayBack(db: AppDatabase, saleId: string): RefundMethod {
  // The largest payment decides for the whole sale: 30,000 by TRANSFER and 50,000 by CASH gives
  // CASH. A sale without payments falls back to CASH, and methods other than cash and store credit
  // come out as TRANSFER.
  const payment = queryOne<{ method: string }>(
    db,
    'SELECT method FROM payments WHERE sale_id = ? ORDER BY amount DESC LIMIT 1',
    [saleId],
  )
  const method = payment?.method ?? 'CASH'
  return method === 'CASH' || method === 'STORE_CREDIT' ? method : 'TRANSFER'
}

function refundableLine(item: SoldItem, movedStock: boolean) {
  // The step is the smallest amount the form moves by. A line sold in a unit with factor 12000
  // goes back in steps of 12000; without a unit code or factor it is 500 for fractional items and
  // 1000 for others.
  const { uom_code, uom_factor_milli, unit_code } = item
  return {
    id: item.id,
    name: item.name_snapshot,
    bought: formatRefundQty(item, item.qty_milli),
    remaining: item.qty_milli - item.refunded_qty_milli,
    step: (uom_code && uom_factor_milli) || (item.fractional ? 500 : 1000),
    unit: { uom_code, uom_factor_milli, unit_code },
    canRestock: movedStock && ['STOCKED_GOOD', 'COMPOSITE'].includes(item.item_type),
  }
}

/** What the chosen lines would give back, or why they can't be returned. */
export function previewRefund(context: ServiceContext, saleId: string, lines: readonly RefundLineInput[]) {
  // Stays outside the try, so an unknown sale is thrown and not shown as a refusal of the lines.
  requireSale(context, saleId)
  try {
    const { total, receivableCredit } = planRefund(context.db, saleId, lines)
    // The part that lowers the receivable is not paid out: a total of 50,000 with a credit of
    // 20,000 gives back 30,000.
    return { total, receivableCredit, payout: total - receivableCredit }
  } catch (error) {
    if (!(error instanceof AppError)) throw error
    return { total: 0, receivableCredit: 0, payout: 0, refusal: error.message }
  }
}
