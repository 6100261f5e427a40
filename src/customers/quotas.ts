import { insertRow } from '../core/database'
import { newId } from '../core/ids'
import type { NewRow } from '../core/schema/rows'
import type { ServiceContext } from '../core/service-context'

/*
 * In editions that sell packages, a customer has grants of so many kilograms or sessions. Every other entry names
 * the grant that it takes from or gives back to.
 */

export const NEVER_EXPIRES = '9999-12-31T23:59:59.999Z'

/** What is left of a grant, in a statement over `laundry_quota_txns`. */
export const REMAINING_QUOTA =
  'qty_milli + (SELECT coalesce(sum(u.qty_milli), 0) FROM laundry_quota_txns u WHERE u.grant_id = laundry_quota_txns.id)'

type QuotaEntry = Omit<NewRow<'laundry_quota_txns'>, 'id'> & { id?: string }

/** Answers the entry's id. */
export function insertQuotaEntry(
  { db, user }: ServiceContext,
  at: string,
  { id = newId(), ...entry }: QuotaEntry,
): string {
  insertRow(db, 'laundry_quota_txns', { id, ...entry, user_id: user.id, at, created_at: at, updated_at: at })
  return id
}
