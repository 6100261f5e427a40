import { execute, insertRow } from '../core/database'
import { newId } from '../core/ids'
import type { ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { newInvalidError } from '../shared/errors'
import { customerMergeIds, resolveMergedCustomerId, sumByCustomerIds } from './families'

export interface LoyaltyEntry {
  customerId: string
  /** Above zero earns, below zero spends or takes back. */
  points: number
  kind: 'EARN' | 'REDEEM' | 'REVERSAL' | 'EXPIRE' | 'ADJUST'
  note: string
  refType: string
  refId?: string
  /** A fixed id for what several phones may note for the same reason. */
  id?: string
  at?: string
}

/** The only writer of points; answers the new balance. Who spends points checks the balance first. */
export function postLoyaltyPoints(context: ServiceContext, entry: LoyaltyEntry): number {
  const { db, user } = context
  if (entry.points === 0) throw newInvalidError('Jumlah poin tidak valid')
  const customerId = resolveMergedCustomerId(db, entry.customerId)
  const now = nowIso()
  insertRow(db, 'loyalty_ledger', {
    id: entry.id ?? newId(),
    customer_id: customerId,
    at: entry.at ?? now,
    points: entry.points,
    kind: entry.kind,
    ref_type: entry.refType,
    ref_id: entry.refId,
    note: entry.note,
    user_id: user.id,
    created_at: now,
  })
  const balance = loyaltyPointsBalance(context, customerId)
  execute(db, 'UPDATE customers SET points = ? WHERE id = ?', [balance, customerId])
  return balance
}

export const loyaltyPointsBalance = ({ db }: ServiceContext, customerId: string): number =>
  sumByCustomerIds(db, 'loyalty_ledger', 'points', customerMergeIds(db, customerId))
