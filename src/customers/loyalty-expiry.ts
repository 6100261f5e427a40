/*
 * Writes off loyalty points that are older than the configured number of months. It sums the
 * ledger by customer, joins the sums of merged customers into families, and posts one negative
 * entry for each family with something left to expire. The entry's id follows from the customer
 * and the cut-off day, so repeating the pass that day adds nothing.
 */
import { queryAll, queryOne } from '../core/database'
import { stableIdFromKey } from '../core/ids'
import type { ServiceContext } from '../core/service-context'
import { formatUtcTimestamp } from '../core/time'
import { formatYmdKey } from '../shared/dates'
import { resolveMergedCustomerId } from './families'
import { postLoyaltyPoints } from './loyalty-points'
import { loadLoyaltySettings } from './loyalty-settings'

interface PointSums {
  customer_id: string
  /** Earned before the cut-off. */
  old: number
  /** Spent or written off, at any time. */
  spent: number
  balance: number
}

/** Writes off what was earned too long ago. Whatever a customer spent counts against the oldest points first. */
export function expireOldPoints(context: ServiceContext, now: Date): void {
  const { db } = context
  const { expiryMonths } = loadLoyaltySettings(context)
  // Zero months means that points do not expire.
  if (expiryMonths === 0) return
  const cutoff = new Date(now)
  cutoff.setMonth(now.getMonth() - expiryMonths)
  const before = formatUtcTimestamp(cutoff)

  for (const { customer_id, old, spent, balance } of sumByFamily(context, before)) {
    // With 100 old points, 30 spent and 20 newer ones, the balance is 90 and 70 expire. The
    // write-off then counts as spent, so the next pass finds 0 left of those 100. The balance caps
    // the amount, so it cannot fall below zero.
    const points = Math.min(balance, old - spent)
    // Each phone makes this pass: the same points must not be written off twice.
    const id = stableIdFromKey(`loyalty-expiry|${customer_id}|${formatYmdKey(cutoff)}`)
    if (points < 1 || queryOne(db, 'SELECT id FROM loyalty_ledger WHERE id = ?', [id])) continue
    postLoyaltyPoints(context, {
      id,
      customerId: customer_id,
      points: -points,
      kind: 'EXPIRE',
      note: `Poin kedaluwarsa (diperoleh sebelum ${before.slice(0, 10)})`,
      refType: 'loyalty_expiry',
      at: formatUtcTimestamp(now),
    })
  }
}

function sumByFamily({ db }: ServiceContext, before: string): PointSums[] {
  const families = new Map<string, PointSums>()
  // Entries of a merge count towards the balance only: as earned or spent they would count points
  // twice that the family's original entries already hold.
  const customers = queryAll<PointSums>(
    db,
    `SELECT customer_id,
       sum(CASE WHEN points > 0 AND at < ? AND ref_type IS NOT 'customer_merge' THEN points ELSE 0 END) AS old,
       sum(CASE WHEN points < 0 AND ref_type IS NOT 'customer_merge' THEN -points ELSE 0 END) AS spent,
       sum(points) AS balance
     FROM loyalty_ledger GROUP BY customer_id ORDER BY customer_id`,
    [before],
  )
  for (const sums of customers) {
    const customer_id = resolveMergedCustomerId(db, sums.customer_id)
    const family = families.get(customer_id) ?? { customer_id, old: 0, spent: 0, balance: 0 }
    family.old += sums.old
    family.spent += sums.spent
    family.balance += sums.balance
    families.set(customer_id, family)
  }
  return [...families.values()]
}
