import { type AppDatabase, execute, queryAll, queryOne } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { appClock, formatUtcTimestamp } from '../core/time'
import { hasStaffCashAdvanceFlag } from '../shared/json'
import { roundHalfAwayFromZero } from '../shared/numbers'
import { type LoyaltySettings, type LoyaltyTier, loadLoyaltySettings } from './loyalty-settings'

const YEAR_MS = 365 * 24 * 60 * 60 * 1000

/** Places a customer in the tier that a year's spending earns, and answers it. */
export function recomputeCustomerTier(
  context: ServiceContext,
  customerId: string,
  settings: LoyaltySettings = loadLoyaltySettings(context),
  now: Date = appClock(),
): LoyaltyTier | undefined {
  const { db } = context
  const tier = pickTier(settings.tiers, yearlySpend(db, customerId, now))
  // Every phone works the tier out for itself: the change is no new version of the customer.
  execute(db, 'UPDATE customers SET tier = ? WHERE id = ? AND tier IS NOT ?', [
    tier?.key ?? null,
    customerId,
    tier?.key ?? null,
  ])
  return tier
}

/** Answers how many customers moved. The advances that staff take are kept as customers too, but earn nothing. */
export function recomputeAllTiers(context: ServiceContext, now: Date): number {
  const settings = loadLoyaltySettings(context)
  const customers = queryAll<{ id: string; tier: string | null; flags_json: string | null }>(
    context.db,
    'SELECT id, tier, flags_json FROM customers WHERE deleted_at IS NULL',
  ).filter(customer => !hasStaffCashAdvanceFlag(customer.flags_json))
  return customers.filter(
    ({ id, tier }) => (recomputeCustomerTier(context, id, settings, now)?.key ?? null) !== tier,
  ).length
}

/** The highest tier that the spending reaches; of two equal ones the later. */
export const pickTier = (tiers: readonly LoyaltyTier[], spend: number): LoyaltyTier | undefined =>
  tiers.reduce<LoyaltyTier | undefined>(
    (best, tier) =>
      tier.minSpendYear <= spend && tier.minSpendYear >= (best?.minSpendYear ?? -Infinity) ? tier : best,
    undefined,
  )

/** What a customer kept of the last year's purchases. A gift card counts when somebody pays with it. */
function yearlySpend(db: AppDatabase, customerId: string, now: Date): number {
  const from = formatUtcTimestamp(new Date(now.getTime() - YEAR_MS))
  const sales = queryOne<{ total: number }>(
    db,
    "SELECT coalesce(sum(grand_total - refunded_total), 0) AS total FROM sales WHERE customer_id = ? AND status = 'COMPLETED' AND at >= ?",
    [customerId, from],
  )!
  const giftCards = queryOne<{ total: number }>(
    db,
    `SELECT coalesce(sum(i.total * 1.0 * (i.qty_milli - i.refunded_qty_milli) / i.qty_milli), 0) AS total
     FROM sales s JOIN sale_items i ON i.sale_id = s.id
     WHERE s.customer_id = ? AND s.status = 'COMPLETED' AND s.at >= ? AND i.sku = 'SYS-GIFTCARD'`,
    [customerId, from],
  )!
  return Math.max(0, sales.total - roundHalfAwayFromZero(giftCards.total))
}
