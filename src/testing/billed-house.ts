import { insertScheduleTermsVersion, type ScheduleTerms } from '../billing/schedules/schedule-terms'
import { insertRow } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import type { ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { newestTerms } from '../dues/members/fees/newest-terms'

export interface BilledHouse {
  code: string
  scheduleId: string
  /** The day from which it is billed, which is also its first due date. */
  startOn: string
  /** Prices by the code of the fee. */
  fees: Record<string, number>
  block?: string
  relief?: ScheduleTerms['relief']
}

/** A house with its payer and schedule under ids that a test can name; answers the member's id. */
export function aBilledHouse(context: ServiceContext, house: BilledHouse): string {
  const { db } = context
  const { code, scheduleId, startOn, fees, block, relief = [] } = house
  const stamps = { created_at: startOn, updated_at: startOn }
  const member = {
    id: `member-${code}`,
    customer_id: `payer-${code}`,
    schedule_id: scheduleId,
    location_id: requireStoreLocationId(db),
  }
  insertRow(db, 'customers', { id: member.customer_id, name: `Warga ${code}`, ...stamps })
  insertRow(db, 'vivov_members', { ...member, code, block, ...stamps })
  insertRow(db, 'bill_schedules', {
    id: scheduleId,
    app: 'VIVOV',
    ref_type: 'vivov_member',
    ref_id: member.id,
    customer_id: member.customer_id,
    start_on: startOn,
    ...stamps,
  })
  const terms = newestTerms(db, { ...member, class_id: null }, startOn.slice(0, 7))
  const priced = Object.entries(fees).map(([fee, amount_idr]) => ({
    code: fee,
    label: `Vivov ${fee}`,
    amount_idr,
  }))
  insertScheduleTermsVersion(
    context,
    scheduleId,
    `${startOn.slice(0, 7)}-01`,
    { ...terms, fees: priced, relief },
    null,
    nowIso(),
  )
  return member.id
}
