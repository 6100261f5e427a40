/*
 * Writes one audit entry that holds the accepted version, both addresses, the statement, the
 * device and the time.
 */
import { insertAuditLog } from '../core/audit-log'
import { type AppDatabase, queryOne } from '../core/database'
import { nowIso } from '../core/time'
import { terms } from '../shared/terms'

/** Notes that the owner agreed to the maker's documents, and to which versions. */
export function recordTermsAcceptance(db: AppDatabase, deviceModel: string, userId: string): void {
  // Taken once, so the time inside the entry equals the time of the entry itself.
  const acceptedAt = nowIso()
  // Without a profile the entry is still written, with no entityId.
  const profile = queryOne<{ id: string }>(db, 'SELECT id FROM business_profile LIMIT 1')
  const { version, termsAddress, privacyAddress, statement } = terms
  insertAuditLog(db, userId, 'ACCEPT_TERMS', 'business_profile', {
    entityId: profile?.id,
    after: { version, terms: termsAddress, privacy: privacyAddress, acceptedAt, device: deviceModel },
    note: statement,
    at: acceptedAt,
  })
}
