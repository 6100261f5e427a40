import { type AppDatabase, queryAll, queryOne } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { groupKindWords } from '../../group/group-kind'
import { todayKeyInZone } from '../../group/settings'
import { formatBillPeriod } from '../../shared/bill-periods'
import { newNotFoundError } from '../../shared/errors'
import { parseJsonObject } from '../../shared/json'
import type { CampaignStatus } from '../../shared/labels/community'
import { formatRupiah } from '../../shared/money'
import { loadVivovMembers, type VivovMember } from '../members/members'

/** Dues that the group raises once, for a purpose: billed to its members, or given freely. */
export interface VivovCampaign {
  id: string
  code: string
  name: string
  purpose: string
  status: CampaignStatus
  /** Billed to every targeted member. */
  mandatory: boolean
  /** What a member owes, by the id of the member's class; where there is none, everybody owes `flatAmount`. */
  classPrices: Record<string, number>
  flatAmount: number
  /** The smallest gift. */
  minIdr: number
  /** What the group hopes for; 0 without a target. */
  targetIdr: number
  target: CampaignTarget
  dueOn: string | null
  fundId: string | null
}

/** Whom a campaign asks; by default everybody. */
export interface CampaignTarget {
  mode?: 'SEMUA' | 'BLOK' | 'GOLONGAN'
  blocks?: string[]
  /** Ids of member classes. */
  classes?: string[]
}

/** The running ones first, then the newest. */
export const listVivovCampaigns = (db: AppDatabase, { activeOnly = false } = {}): VivovCampaign[] =>
  queryAll<Row<'vivov_campaigns'>>(
    db,
    `SELECT * FROM vivov_campaigns WHERE deleted_at IS NULL AND location_id = ? AND (status = 'AKTIF' OR NOT ?)
     ORDER BY status = 'AKTIF' DESC, created_at DESC`,
    [requireStoreLocationId(db), activeOnly],
  ).map(campaignFromRow)

export function requireCampaign(db: AppDatabase, id: string): VivovCampaign {
  const row = queryOne<Row<'vivov_campaigns'>>(
    db,
    'SELECT * FROM vivov_campaigns WHERE id = ? AND deleted_at IS NULL',
    [id],
  )
  if (!row) throw newNotFoundError('Vivov khusus')
  return campaignFromRow(row)
}

function campaignFromRow(row: Row<'vivov_campaigns'>): VivovCampaign {
  const { _amount: flatAmount = 0, ...classPrices } =
    parseJsonObject<Record<string, number>>(row.prices_json) ?? {}
  return {
    id: row.id,
    code: row.code,
    name: row.name,
    purpose: row.purpose ?? '',
    status: row.status as CampaignStatus,
    mandatory: row.mandatory === 1,
    classPrices,
    flatAmount,
    minIdr: row.min_idr,
    targetIdr: row.target_idr,
    target: parseJsonObject<CampaignTarget>(row.target_json) ?? {},
    dueOn: row.due_on,
    fundId: row.fund_id,
  }
}

/** The members whom the campaign asks, as they are now. */
export const campaignTargetMembers = (db: AppDatabase, { target }: VivovCampaign): VivovMember[] =>
  loadVivovMembers(db, { status: 'AKTIF' }).filter(member => isTargeted(member, target))

function isTargeted(
  { block, classId }: VivovMember,
  { mode, blocks = [], classes = [] }: CampaignTarget,
): boolean {
  if (mode === 'BLOK') return blocks.some(name => name.toUpperCase() === (block ?? '').toUpperCase())
  return mode !== 'GOLONGAN' || (classId !== null && classes.includes(classId))
}

export interface CampaignProgress {
  collected: number
  payers: number
  /** Of how many. */
  base: number
  overdue: boolean
  /** 0 to 100; none without a target. */
  percent: number | null
  targetReached: boolean
  text: string
}

export function campaignProgress({ db }: ServiceContext, campaign: VivovCampaign): CampaignProgress {
  const { mandatory, targetIdr, status, dueOn } = campaign
  const bills = sumBills(db, campaign)
  const gifts = sumGifts(db, campaign)
  const collected = bills.paid + gifts.amount
  const payers = mandatory ? bills.settled : gifts.givers
  const base = mandatory ? bills.count : campaignTargetMembers(db, campaign).length
  const ofTarget = targetIdr > 0 ? ` dari ${formatRupiah(targetIdr)}` : ''
  const member = groupKindWords(db).member.toLowerCase()
  return {
    collected,
    payers,
    base,
    overdue: status === 'AKTIF' && !!dueOn && todayKeyInZone(db) > dueOn,
    percent: targetIdr > 0 ? Math.min(Math.max(Math.floor((collected * 100) / targetIdr), 0), 100) : null,
    targetReached: targetIdr > 0 && collected >= targetIdr,
    text: `Terkumpul ${formatRupiah(collected)}${ofTarget} · ${payers} dari ${base} ${member}`,
  }
}

const sumBills = (db: AppDatabase, { code }: VivovCampaign) =>
  queryOne<{ paid: number; settled: number; count: number }>(
    db,
    `SELECT coalesce(sum(paid_idr), 0) AS paid, count(CASE status WHEN 'PAID' THEN 1 END) AS settled, count(*) AS count
     FROM bill_invoices WHERE app = 'VIVOV' AND period = ? AND deleted_at IS NULL
       AND status NOT IN ('DRAFT', 'READY', 'WAITING_METER', 'VOID')`,
    [formatBillPeriod({ kind: 'campaign', code })],
  )!

/** Who gave without a name, or from outside the group, counts with the money only. */
const sumGifts = (db: AppDatabase, { id }: VivovCampaign) =>
  queryOne<{ amount: number; givers: number }>(
    db,
    `SELECT coalesce(sum(amount_idr), 0) AS amount, count(DISTINCT CASE anonymous WHEN 0 THEN member_id END) AS givers
     FROM vivov_contributions WHERE campaign_id = ? AND deleted_at IS NULL`,
    [id],
  )!
