/*
 * Posts a customer's points when a sale is finished and posts negative entries when it is voided
 * or refunded. The ledger is the shared state: entries carry the sale's id and a reference type,
 * and later steps sum them to learn what was earned and what was already taken back. Entry ids are
 * derived from the sale or refund, so the same event leads to the same id. The customer's tier is
 * worked out before earning, as it sets the rate, and again after points are taken back.
 */
import { type AppDatabase, queryOne, sqlPlaceholders } from '../../core/database'
import { stableIdFromKey } from '../../core/ids'
import type { ServiceContext } from '../../core/service-context'
import { postLoyaltyPoints } from '../../customers/loyalty-points'
import { isLoyaltyEnabled, loadLoyaltySettings } from '../../customers/loyalty-settings'
import { recomputeCustomerTier } from '../../customers/loyalty-tiers'
import { isModuleEnabled } from '../../group/modules'
import { formatGroupedInt } from '../../shared/money'
import { proportion } from '../../shared/numbers'
import type { FinishedSale, ReturnedLine, SaleHook, VoidedSale } from '../sale-hooks'

/** Credits points for a sale, and takes them back when the sale is voided or refunded. */
export const loyaltyPointsSaleHook: SaleHook = {
  key: 'crm.loyalty',
  afterSale: earnPoints,
  onVoid: takeBackAllPoints,
  onRefundLine: takeBackShareOfPoints,
}

/** Gift cards are sold as a product of this SKU; points are earned when somebody pays with them. */
const GIFT_CARD_SKU = 'SYS-GIFTCARD'

function earnPoints(context: ServiceContext, { at, cart, pricing, saleId, saleNumber }: FinishedSale): void {
  const { customerId } = cart
  if (!customerId || !isLoyaltyEnabled(context)) return
  const settings = loadLoyaltySettings(context)
  const tier = recomputeCustomerTier(context, customerId, settings)
  const giftCards = pricing.lines.filter(line => line.sku === GIFT_CARD_SKU)
  // Gift cards earn when they are spent, and store credit isn't new money, so both are taken off
  // the total.
  const eligible =
    pricing.grandTotal -
    paidFromCredit(context.db, saleId) -
    giftCards.reduce((sum, line) => sum + line.totals.total, 0)
  // Even with a minimum of 0, a sale with nothing eligible stops here.
  if (eligible < Math.max(1, settings.minSpend)) return
  const rate = tier?.multiplierBps ?? 10_000
  // Whole-number arithmetic, as the product may be too large for a number to hold exactly. The
  // division cuts off: 25,000 at a rate of 15,000 and 10,000 rupiah per point is 3.75, so 3
  // points.
  const points = Number((BigInt(eligible) * BigInt(rate)) / (BigInt(settings.earnPerRupiah) * 10_000n))
  if (points <= 0) return
  const bonus = tier && rate !== 10_000 ? ` · ${tier.name} ×${rate / 10_000}` : ''
  postLoyaltyPoints(context, {
    id: stableIdFromKey(`loyalty-earn|${saleId}`),
    customerId,
    points,
    kind: 'EARN',
    note: `${saleNumber} · Rp${formatGroupedInt(eligible)}${bonus}`,
    refType: 'sale',
    refId: saleId,
    at,
  })
}

function takeBackAllPoints(context: ServiceContext, { at, sale }: VoidedSale): void {
  if (!sale.customer_id) return
  // Refund entries are negative, so this sum is what the refunds have left of the points.
  const earned = loyaltyPointsForSale(context.db, sale.id, ['sale', 'sale_refund'])
  if (earned > 0) {
    postLoyaltyPoints(context, {
      id: stableIdFromKey(`loyalty-void|${sale.id}`),
      customerId: sale.customer_id,
      points: -earned,
      kind: 'REVERSAL',
      note: `Void ${sale.number}`,
      refType: 'sale_void',
      refId: sale.id,
      at,
    })
  }
  // Runs also when there were no points to take back.
  refreshTier(context, sale.customer_id)
}

/** Works with the running totals, so that several small refunds take back what one large refund would. */
function takeBackShareOfPoints(context: ServiceContext, returned: ReturnedLine): void {
  const { at, refundId, sale, item } = returned
  const { db } = context
  // The total is the divisor below, so a free sale must stop here.
  if (!sale.customer_id || sale.grand_total <= 0) return
  const earned = loyaltyPointsForSale(db, sale.id, ['sale'])
  if (earned <= 0) return
  // The rows of the current refund must be stored before this runs, or its share would be missed.
  // The cap keeps the share from exceeding what was earned.
  const refunded = Math.min(sale.grand_total, refundedAmount(db, sale.id))
  // Adding the negative refund entries leaves what is still owed. Of 100 points on 200,000, a
  // refund of 50,000 takes 25; when 199,800 has come back the share is 100, and 100 - 25 = 75 are
  // due.
  const due =
    proportion(earned, refunded, sale.grand_total) + loyaltyPointsForSale(db, sale.id, ['sale_refund'])
  if (due > 0) {
    const refund = queryOne<{ number: string }>(db, 'SELECT number FROM refunds WHERE id = ?', [refundId])!
    // The item is part of the id because one refund can post an entry for each of its lines.
    postLoyaltyPoints(context, {
      id: stableIdFromKey(`loyalty-refund|${refundId}|${item.id}`),
      customerId: sale.customer_id,
      points: -due,
      kind: 'REVERSAL',
      note: `Retur ${refund.number} (${sale.number})`,
      refType: 'sale_refund',
      refId: sale.id,
      at,
    })
  }
  refreshTier(context, sale.customer_id)
}

/**
 * With the module off the tier stays as it is, though points are still taken back.
 */
function refreshTier(context: ServiceContext, customerId: string): void {
  if (isModuleEnabled(context, 'loyalty')) recomputeCustomerTier(context, customerId)
}

const loyaltyPointsForSale = (db: AppDatabase, saleId: string, refTypes: readonly string[]): number =>
  queryOne<{ v: number }>(
    db,
    `SELECT coalesce(sum(points), 0) AS v FROM loyalty_ledger WHERE ref_id = ? AND ref_type IN (${sqlPlaceholders(refTypes)})`,
    [saleId, ...refTypes],
  )!.v

const refundedAmount = (db: AppDatabase, saleId: string): number =>
  queryOne<{ v: number }>(
    db,
    'SELECT coalesce(sum(i.amount), 0) AS v FROM refunds r JOIN refund_items i ON i.refund_id = r.id WHERE r.sale_id = ?',
    [saleId],
  )!.v

const paidFromCredit = (db: AppDatabase, saleId: string): number =>
  queryOne<{ v: number }>(
    db,
    "SELECT coalesce(sum(amount), 0) AS v FROM payments WHERE sale_id = ? AND method = 'STORE_CREDIT'",
    [saleId],
  )!.v
