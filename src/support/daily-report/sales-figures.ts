import { queryAll } from '../../core/database'
import { requireReportsView, type ServiceContext, userLocationScope } from '../../core/service-context'

/** From the first instant to the last, both included. */
export type Range = readonly [from: string, to: string]

/** A gift card is money kept for later, and no sale. */
const GIFT_CARD = "'SYS-GIFTCARD'"

/** Runs a query in which `seen` stands for the sales of the user's locations, and ?1 and ?2 for the range. */
function querySales<R>(context: ServiceContext, range: Range, sql: string): R[] {
  const { db, user } = context
  requireReportsView(context)
  const scope = userLocationScope(db, user.id)
  const seen = `SELECT * FROM sales WHERE ?3 IS NULL OR location_id IN (SELECT value FROM json_each(?3))`
  return queryAll<R>(db, `WITH seen AS NOT MATERIALIZED (${seen}) ${sql}`, [
    ...range,
    scope ? JSON.stringify(scope) : null,
  ])
}

const completed = "s.status = 'COMPLETED' AND s.at BETWEEN ?1 AND ?2"

export function dailyReportFigures(context: ServiceContext, range: Range) {
  const [sales] = querySales<{ transactions: number; netSales: number; unpaid: number }>(
    context,
    range,
    `SELECT count(*) AS transactions, total(subtotal - coalesce(gift, 0) - discount_total) AS netSales, total(due_amount) AS unpaid
     FROM (SELECT s.*, (SELECT sum(net) FROM sale_items WHERE sale_id = s.id AND sku = ${GIFT_CARD}) AS gift
       FROM seen s WHERE ${completed})
     WHERE gift IS NOT subtotal`,
  )
  const [voids] = querySales<{ voidCount: number; voidTotal: number }>(
    context,
    range,
    "SELECT count(*) AS voidCount, total(grand_total) AS voidTotal FROM seen WHERE status = 'VOIDED' AND at BETWEEN ?1 AND ?2",
  )
  const [refunds] = querySales<{ refundCount: number; refunds: number }>(
    context,
    range,
    `SELECT count(*) AS refundCount, total(total - coalesce(gift, 0)) AS refunds
     FROM (SELECT r.total, (SELECT sum(ri.amount) FROM refund_items ri JOIN sale_items si ON si.id = ri.sale_item_id
         WHERE ri.refund_id = r.id AND si.sku = ${GIFT_CARD}) AS gift
       FROM refunds r JOIN seen s ON s.id = r.sale_id WHERE r.at BETWEEN ?1 AND ?2 AND s.status <> 'VOIDED')
     WHERE gift IS NULL OR total > gift`,
  )
  return { ...sales, ...voids, ...refunds }
}

export interface PaymentMethodTotals {
  method: string
  amount: number
  count: number
  /** What waits for a look at the bank, or didn't match. */
  toCheck: number
}

/** The largest first. Cash counts without the change that was given. */
export function paymentsByMethodAndVerification(
  context: ServiceContext,
  range: Range,
): PaymentMethodTotals[] {
  const [{ change }] = querySales<{ change: number }>(
    context,
    range,
    `SELECT total(change_amount) AS change FROM seen s WHERE ${completed}`,
  )
  return querySales<PaymentMethodTotals>(
    context,
    range,
    `SELECT p.method, sum(p.amount) AS amount, count(*) AS count,
       total(p.amount) FILTER (WHERE p.verification_status IN ('PENDING', 'MISMATCH')) AS toCheck
     FROM seen s JOIN payments p ON p.sale_id = s.id WHERE ${completed} GROUP BY p.method`,
  )
    .map(totals => (totals.method === 'CASH' ? { ...totals, amount: totals.amount - change } : totals))
    .sort((a, b) => b.amount - a.amount)
}

/** What was sold and not given back, under the name of its first line; the most first. */
export const itemSalesForRange = (
  context: ServiceContext,
  range: Range,
): { name: string; qtyMilli: number }[] =>
  querySales(
    context,
    range,
    `SELECT si.name_snapshot AS name, sum(si.qty_milli - si.refunded_qty_milli) AS qtyMilli, min(si.rowid) AS first
     FROM seen s JOIN sale_items si ON si.sale_id = s.id WHERE ${completed} AND si.sku IS NOT ${GIFT_CARD}
     GROUP BY si.variant_id ORDER BY qtyMilli DESC, first`,
  )
