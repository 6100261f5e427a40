/*
 * Handles the lines of a cart that are paid with points. The lines are grouped by reward and
 * checked, and the cost of all groups is held against the customer's balance before the sale.
 * After it, each group is recorded as a redemption and its points are taken off. Recording checks
 * neither the reward nor the balance again, so the check has to come first.
 */
import { insertRow, queryOne } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { nextDocumentNumber } from '../../core/document-numbers'
import { stableIdFromKey } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { loyaltyPointsBalance, postLoyaltyPoints } from '../../customers/loyalty-points'
import { AppError, newInvalidError } from '../../shared/errors'
import type { SaleCart } from '../cart'
import type { FinishedSale } from '../sale-hooks'

/**
 * `units` tells how many times the reward is taken, as a whole number, and not the quantity of the
 * product.
 */
interface RedeemedReward {
  reward: Row<'loyalty_rewards'>
  units: number
}

/** The lines that are paid with points, by their reward. Refuses what the customer can't have. */
export function groupCartRewards(
  context: ServiceContext,
  { lines, customerId }: SaleCart,
  at: string,
): RedeemedReward[] {
  // Lines without a reward add nothing to the set, and a cart with none of them needs no customer.
  const rewardIds = new Set(lines.flatMap(line => line.rewardId ?? []))
  if (rewardIds.size === 0) return []
  if (!customerId) throw newInvalidError('Pilih member untuk menukar hadiah')
  return [...rewardIds].map(id => {
    const own = lines.filter(line => line.rewardId === id)
    const reward = findAvailableReward(context, id, at)
    // One wrong line refuses the whole reward. Lines in another unit are refused too, since their
    // quantities are added up and divided by the reward's own.
    if (!reward || own.some(line => line.variantId !== reward.variant_id || line.variantUnitId))
      throw new AppError('REWARD_UNAVAILABLE', 'Hadiah tidak tersedia')
    // For a reward of 500, lines of 500 and 1000 make 3 units, while a single line of 750 makes
    // 1.5 and is refused. A reward without a quantity counts as 1000.
    const units = own.reduce((sum, line) => sum + line.qtyMilli, 0) / (reward.qty_milli || 1000)
    if (!Number.isInteger(units)) throw newInvalidError(`Jumlah hadiah ${reward.name} tidak sesuai`)
    return { reward, units }
  })
}

/**
 * A missing start or end is replaced by `at` itself and so sets no limit; both limits are
 * inclusive.
 */
const findAvailableReward = (
  { db }: ServiceContext,
  id: string,
  at: string,
): Row<'loyalty_rewards'> | undefined =>
  queryOne(
    db,
    `SELECT * FROM loyalty_rewards WHERE id = ?1 AND active = 1 AND deleted_at IS NULL
       AND coalesce(starts_at, ?2) <= ?2 AND coalesce(ends_at, ?2) >= ?2`,
    [id, at],
  )

/** Before the sale, whose own points don't count yet. */
export function requirePointsForRewards(context: ServiceContext, cart: SaleCart, at: string): void {
  // The costs are summed over all rewards, because a balance may cover each of them but not all
  // together.
  const cost = groupCartRewards(context, cart, at).reduce(
    (sum, { reward, units }) => sum + units * reward.points_cost,
    0,
  )
  // A cost above zero means that there were reward lines, and those were refused without a
  // customer. Free rewards need no balance.
  if (cost > 0 && cost > loyaltyPointsBalance(context, cart.customerId!))
    throw new AppError('INSUFFICIENT_POINTS', 'Poin tidak cukup')
}

export function recordRewardRedemption(
  context: ServiceContext,
  { reward, units }: RedeemedReward,
  { at, cart, saleId, saleNumber }: FinishedSale,
): void {
  const { db, user } = context
  const customerId = cart.customerId!
  // The id is made from the sale and the reward, which fits one redemption for each reward of a
  // sale.
  const id = stableIdFromKey(`reward|${saleId}|${reward.id}`)
  const number = nextDocumentNumber(db, 'RDM')
  const points = units * reward.points_cost
  const isProduct = reward.type === 'FREE_PRODUCT'
  insertRow(db, 'reward_redemptions', {
    id,
    number,
    reward_id: reward.id,
    customer_id: customerId,
    reward_name: reward.name,
    type: reward.type,
    points,
    qty: units,
    sale_id: saleId,
    variant_id: reward.variant_id,
    qty_milli: isProduct ? units * (reward.qty_milli || 1000) : null,
    location_id: isProduct ? requireStoreLocationId(db) : null,
    at,
    user_id: user.id,
    note: saleNumber,
    created_at: at,
    updated_at: at,
  })
  // A reward that costs nothing is still recorded, but there are no points to post.
  if (points === 0) return
  postLoyaltyPoints(context, {
    id: stableIdFromKey(`reward-redeem|${id}`),
    customerId,
    points: -points,
    kind: 'REDEEM',
    note: `${number} · ${reward.name}${units > 1 ? ` ×${units}` : ''}`,
    refType: 'reward_redemption',
    refId: id,
    at,
  })
}
