/*
 * Carries tier discounts and point rewards through the life of a sale. Before pricing it supplies
 * a promotion for the member's tier and a price of 0 for reward lines; then it checks the points,
 * and after the sale it records each redemption. A void or a refund works back from the stored
 * redemptions, not from the cart. Their status keeps the two apart: both look for COMPLETED rows,
 * and each moves a row on once its points are back.
 */
import {
  type AppDatabase,
  execute,
  queryAll,
  queryOne,
  sqlPlaceholders,
  updateRows,
} from '../../core/database'
import { stableIdFromKey } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { postLoyaltyPoints } from '../../customers/loyalty-points'
import { isLoyaltyEnabled, loadLoyaltySettings } from '../../customers/loyalty-settings'
import { proportion } from '../../shared/numbers'
import type { SaleCart } from '../cart'
import type { Promotion } from '../pricing/promotions'
import type { PricingMoment, PricingPrefetch, ReturnedLine, SaleHook, VoidedSale } from '../sale-hooks'
import { groupCartRewards, recordRewardRedemption, requirePointsForRewards } from './rewards'

/**
 * Gives members their tier's discount, and takes points for rewards. No sale here offers a voucher, but other
 * programs of the suite do: their sales arrive from the group's other devices and can be undone here.
 */
export const voucherSaleHook: SaleHook = {
  key: 'crm.rewards',
  pricingPrefetch: rewardsPricingPrefetch,
  // There is no sale yet to take a time from, so the current time stands in; afterSale groups the
  // rewards again by the time of the sale itself.
  checkPricedCart: (context, { cart }) => requirePointsForRewards(context, cart, nowIso()),
  afterSale(context, sale) {
    for (const redeemed of groupCartRewards(context, sale.cart, sale.at))
      recordRewardRedemption(context, redeemed, sale)
  },
  onVoid: undoRewards,
  onRefundLine: giveBackRewardPoints,
}

function rewardsPricingPrefetch(context: ServiceContext, { cart }: PricingMoment): PricingPrefetch {
  const discount = memberTierDiscount(context, cart)
  const rewards = cart.lines.filter(line => line.rewardId)
  // Prices are keyed by cart line, not by variant, so the same product can be free on one line and
  // paid for on another.
  return { promotions: discount && [discount], unitPrices: new Map(rewards.map(({ key }) => [key, 0])) }
}

function memberTierDiscount(context: ServiceContext, { customerId, lines }: SaleCart): Promotion | undefined {
  if (!customerId || !isLoyaltyEnabled(context)) return undefined
  const customer = queryOne<{ tier: string | null }>(
    context.db,
    'SELECT tier FROM customers WHERE id = ? AND deleted_at IS NULL',
    [customerId],
  )
  // A customer who is deleted, unknown or without a tier matches no tier key and gets no discount.
  const tier = loadLoyaltySettings(context).tiers.find(({ key }) => key === customer?.tier)
  if (!tier || tier.discountBps <= 0) return undefined
  // Dues are no goods: nobody gets them cheaper for buying much.
  const goods = lines.filter(line => !line.key.startsWith('fee:')).map(line => line.variantId)
  const targetIds = activeVariantIds(context.db, goods)
  // With no goods left to discount there is no promotion at all, rather than one with an empty
  // list of targets.
  if (targetIds.length === 0) return undefined
  return {
    id: `tier:${tier.key}`,
    name: `Diskon member ${tier.name}`,
    type: 'PERCENT_OFF',
    scope: 'VARIANT',
    targetIds,
    value: tier.discountBps,
    usageCount: 0,
  }
}

/**
 * Leaves out variants of archived items. A variant on several cart lines comes back once.
 */
function activeVariantIds(db: AppDatabase, ids: readonly string[]): string[] {
  if (ids.length === 0) return []
  return queryAll<{ id: string }>(
    db,
    `SELECT v.id FROM item_variants v JOIN items i ON i.id = v.item_id WHERE v.id IN (${sqlPlaceholders(ids)}) AND i.archived = 0`,
    ids,
  ).map(variant => variant.id)
}

/**
 * Puts back the points of the redemptions that still stand and marks them VOIDED. One that is
 * RETURNED is passed over, because refunds have given back its points already.
 */
function undoRewards(context: ServiceContext, { at, sale }: VoidedSale): void {
  const { db, user } = context
  const redemptions = queryAll<Row<'reward_redemptions'>>(
    db,
    "SELECT * FROM reward_redemptions WHERE sale_id = ? AND status = 'COMPLETED' ORDER BY rowid",
    [sale.id],
  )
  for (const redemption of redemptions) {
    // A redemption that cost no points gets no ledger entry but is voided all the same.
    if (redemption.points !== 0) {
      postLoyaltyPoints(context, {
        id: stableIdFromKey(`reward-void|${redemption.id}`),
        customerId: redemption.customer_id,
        points: redemption.points,
        kind: 'REVERSAL',
        note: `Void ${sale.number} · ${redemption.reward_name}`,
        refType: 'reward_redemption_void',
        refId: redemption.id,
        at,
      })
    }
    const voided = {
      status: 'VOIDED',
      voided_at: at,
      voided_by: user.id,
      void_reason: `Void ${sale.number}`,
      updated_at: at,
    }
    updateRows(db, 'reward_redemptions', voided, 'id = ?', [redemption.id])
  }
  // Frees the vouchers that this sale used. The check on status leaves a voucher alone if it has
  // moved on from USED.
  execute(
    db,
    "UPDATE loyalty_vouchers SET status = 'ACTIVE', used_sale_id = NULL, used_at = NULL, updated_at = ? WHERE used_sale_id = ? AND status = 'USED'",
    [at, sale.id],
  )
}

/** A free product that comes back gives its share of the points back. */
function giveBackRewardPoints(context: ServiceContext, returned: ReturnedLine): void {
  const { at, qtyMilli, refundId, sale, item } = returned
  const { db } = context
  // Reward lines are sold at 0, so a line with a price was paid for and has no points to return.
  if (item.unit_price !== 0) return
  const redemption = queryOne<Row<'reward_redemptions'>>(
    db,
    "SELECT * FROM reward_redemptions WHERE sale_id = ? AND status = 'COMPLETED' AND channel = 'POS' AND variant_id = ? ORDER BY rowid LIMIT 1",
    [sale.id, item.variant_id],
  )
  // A redemption without a quantity is no product reward, or has nothing to divide by below.
  if (!redemption?.qty_milli) return
  const left = redemption.points - givenBackPoints(db, redemption.id)
  // The share is rounded, so it is capped by what is left. For 50 points on 3 pieces returned one
  // by one, the shares are 17, 17 and then 16, where the rounded 17 would give back one point too
  // many.
  const points = Math.min(left, proportion(redemption.points, qtyMilli, redemption.qty_milli))
  if (points <= 0) return
  postLoyaltyPoints(context, {
    id: stableIdFromKey(`reward-refund|${refundId}|${item.id}`),
    customerId: redemption.customer_id,
    points,
    kind: 'REVERSAL',
    note: `Retur ${sale.number} · ${redemption.reward_name}`,
    refType: 'reward_redemption_refund',
    refId: redemption.id,
    at,
  })
  // The last points are back, so the redemption leaves COMPLETED and neither a further return nor
  // a void finds it.
  if (points === left)
    updateRows(db, 'reward_redemptions', { status: 'RETURNED', updated_at: at }, 'id = ?', [redemption.id])
}

/**
 * A sum without grouping yields one row even when nothing matches, and coalesce makes that 0, so
 * the result is there to read.
 */
const givenBackPoints = (db: AppDatabase, redemptionId: string): number =>
  queryOne<{ v: number }>(
    db,
    "SELECT coalesce(sum(points), 0) AS v FROM loyalty_ledger WHERE ref_type = 'reward_redemption_refund' AND ref_id = ?",
    [redemptionId],
  )!.v
