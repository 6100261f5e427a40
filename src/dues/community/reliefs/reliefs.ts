import { type AppDatabase, queryAll, queryOne } from '../../../core/database'
import { joinContact } from '../../../customers/families'
import { inTheseBooks } from '../../../group/group-kind'
import { presentMonth } from '../../../group/settings'
import { monthNames } from '../../../shared/dates'
import { newNotFoundError } from '../../../shared/errors'
import { type ReliefStatus, reliefSettings } from '../../../shared/labels/community'
import { formatRupiah } from '../../../shared/money'
import { nextMonthKey } from '../../../shared/periods'

/** How a relief lowers a fee: the whole of it, an amount each month, or a share. */
export type ReliefForm = 'FREE' | 'AMOUNT' | 'PERCENT'

export interface VivovRelief {
  id: string
  memberId: string
  memberCode: string
  /** Empty while nobody is known to the group. */
  contactName: string
  feeCode: string
  feeLabel: string
  form: ReliefForm
  amount: number
  /** In hundredths of a percent, for a share. */
  bps: number | null
  fromPeriod: string | null
  /** None until somebody ends it. */
  untilPeriod: string | null
  reason: string
  requestedBy: string | null
  approvedBy: string | null
  /** An approved one keeps this status when it is over. */
  status: ReliefStatus
  /** An officer ended it; it still covers its last month. */
  wasEnded: 0 | 1
}

/** Those of the group's arisan are its own. */
const selectReliefs = (
  db: AppDatabase,
) => `SELECT r.id, r.member_id AS memberId, m.code AS memberCode, coalesce(c.name, '') AS contactName,
    r.fee_code AS feeCode, coalesce(f.label, r.fee_code) AS feeLabel, r.mode AS form, r.amount_idr AS amount, r.bps,
    r.from_period AS fromPeriod, r.until_period AS untilPeriod, r.reason, r.requested_by AS requestedBy,
    r.approved_by AS approvedBy, r.status,
    EXISTS (SELECT 1 FROM audit_logs WHERE entity = 'vivov_reliefs' AND entity_id = r.id AND action = 'VIVOV_RELIEF_END') AS wasEnded
  FROM vivov_reliefs r JOIN vivov_members m ON m.id = r.member_id ${joinContact('m.customer_id')}
    LEFT JOIN vivov_fee_catalog f ON f.code = r.fee_code AND f.location_id = m.location_id AND f.deleted_at IS NULL
  WHERE r.deleted_at IS NULL AND ${inTheseBooks(db, 'm.location_id')}`

/** Those that wait for the chair first, then the newest. */
export const listVivovReliefs = (
  db: AppDatabase,
  { memberId, status }: { memberId?: string; status?: ReliefStatus } = {},
): VivovRelief[] =>
  queryAll(
    db,
    `${selectReliefs(db)} AND r.member_id = coalesce(?, r.member_id) AND r.status = coalesce(?, r.status)
     ORDER BY r.status <> 'MENUNGGU', r.created_at DESC`,
    [memberId ?? null, status ?? null],
  )

export function getVivovRelief(db: AppDatabase, id: string): VivovRelief {
  const relief = queryOne<VivovRelief>(db, `${selectReliefs(db)} AND r.id = ?`, [id])
  if (!relief) throw newNotFoundError('Keringanan')
  return relief
}

/** The approved ones that end this month or the next, while there is time to prolong them. */
export function reliefsEndingSoon(db: AppDatabase): VivovRelief[] {
  const month = presentMonth(db)
  return listVivovReliefs(db, { status: 'DISETUJUI' }).filter(
    ({ untilPeriod, wasEnded }) =>
      untilPeriod !== null && untilPeriod >= month && untilPeriod <= nextMonthKey(month) && !wasEnded,
  )
}

/** "Keringanan Budi berakhir Maret. Perpanjang?" */
export const reliefEndingReminderText = ({ contactName, memberCode, untilPeriod }: VivovRelief): string =>
  reliefSettings.endingReminder
    .replaceAll('{nama}', () => contactName || memberCode)
    .replaceAll('{bulan}', monthNames[Number(untilPeriod!.slice(5, 7)) - 1])

/** "Potongan 12,50% Keamanan" */
export function reliefLabel({ form, amount, bps, feeLabel }: VivovRelief): string {
  const fee = feeLabel.slice(0, 1).toUpperCase() + feeLabel.slice(1)
  if (form === 'FREE') return `Bebas ${fee}`
  return `Potongan ${form === 'PERCENT' ? percentFromBps(bps ?? 0) : formatRupiah(amount)} ${fee}`
}

const percentFromBps = (bps: number): string =>
  `${(bps / 100).toFixed(bps % 100 === 0 ? 0 : 2).replace('.', ',')}%`
