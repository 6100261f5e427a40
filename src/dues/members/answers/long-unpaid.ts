import { editionConfig } from '../../../core/config'
import { queryAll } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import { joinContact } from '../../../customers/families'
import { inTheseBooks } from '../../../group/group-kind'
import { canSeeNames, isCollectorUser } from '../../../group/rights'
import { OF_MONTH } from '../../../shared/bill-periods'
import { compareNatural } from '../../../shared/text'
import { OF_FORMER, OWED } from '../../ledger/owed-bills'
import { shownName } from '../members'

export interface LongUnpaidMember {
  memberId: string
  code: string
  name: string
  /** Owed for how many months, and from which on. */
  months: number
  earliest: string
  total: number
}

/**
 * Who has owed the dues of several months, whoever owes longest first; not for those who lived there before. Only for
 * officers who know the members: the list is there to talk with them, not to expose them.
 */
export function listLongUnpaidMembers(context: ServiceContext): LongUnpaidMember[] {
  if (isCollectorUser(context) || !canSeeNames(context)) return []
  return queryAll<LongUnpaidMember>(
    context.db,
    `SELECT m.id AS memberId, m.code, coalesce(c.name, '') AS name, COUNT(DISTINCT i.period) AS months,
       MIN(i.period) AS earliest, SUM(i.subtotal_idr - i.paid_idr) AS total
     FROM bill_invoices i JOIN bill_schedules s ON s.id = i.schedule_id JOIN vivov_members m ON m.id = s.ref_id
       ${joinContact('i.customer_id')}
     WHERE i.app = 'VIVOV' AND i.deleted_at IS NULL AND ${OWED} AND (${OF_FORMER}) IS NOT TRUE
       AND ${inTheseBooks(context.db, 'i.location_id')}
       AND ${OF_MONTH}
     GROUP BY m.id HAVING months >= ?`,
    [editionConfig.defaults.longUnpaidMonths],
  )
    .map(member => ({ ...member, name: shownName(member.code, member.name) }))
    .sort((a, b) => b.months - a.months || b.total - a.total || compareNatural(a.code, b.code))
}
