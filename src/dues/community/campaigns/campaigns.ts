import { type AppDatabase, queryAll, queryOne } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import type { Row } from '../../../core/schema/rows'
import { inTheseBooks } from '../../../group/group-kind'
import { formatBillPeriod } from '../../../shared/bill-periods'
import { newInvalidError, newNotFoundError } from '../../../shared/errors'
import { parseJsonObject } from '../../../shared/json'
import { type CampaignStatus, campaignStatusLabel } from '../../../shared/labels/community'
import { loadVivovMembers, type VivovMember } from '../../members/members'

/** Dues that the group raises once, for a purpose: billed to its members, or given freely. */
export interface VivovCampaign {
  id: string
  code: string
  name: string
  purpose: string
  status: CampaignStatus
  /** Billed to every targeted member. */
  mandatory: boolean
  /** What a member owes, by the id of the member's class. */
  classPrices: Record<string, number>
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
  /** Ids of members who aren't asked all the same, such as the family for whom it collects. */
  except?: string[]
}

/** The running ones first, then the newest. */
export const listVivovCampaigns = (db: AppDatabase, { activeOnly = false } = {}): VivovCampaign[] =>
  queryAll<Row<'vivov_campaigns'>>(
    db,
    `SELECT * FROM vivov_campaigns WHERE deleted_at IS NULL AND location_id = ? AND (status = 'AKTIF' OR NOT ?)
     ORDER BY status = 'AKTIF' DESC, created_at DESC`,
    [requireStoreLocationId(db), activeOnly],
  ).map(campaignFromRow)

/** Only in its own books: elsewhere a gift would go into another group's cash. */
export function requireCampaign(db: AppDatabase, id: string): VivovCampaign {
  const row = queryOne<Row<'vivov_campaigns'>>(
    db,
    `SELECT * FROM vivov_campaigns WHERE id = ? AND deleted_at IS NULL AND ${inTheseBooks(db, 'location_id')}`,
    [id],
  )
  if (!row) throw newNotFoundError('Vivov khusus')
  return campaignFromRow(row)
}

export function requireRunning({ status }: VivovCampaign): void {
  if (status !== 'AKTIF')
    throw newInvalidError(`Vivov khusus ini sudah ${campaignStatusLabel(status).toLowerCase()}`)
}

/** What its bills have for a period, and its money for a purpose in the cash book. */
export const campaignPeriodKey = (code: string): string => formatBillPeriod({ kind: 'campaign', code })

function campaignFromRow(row: Row<'vivov_campaigns'>): VivovCampaign {
  // `_amount`, one price for all, stands where there are no prices, and is always 0.
  const { _amount, ...classPrices } = parseJsonObject<Record<string, number>>(row.prices_json) ?? {}
  return {
    id: row.id,
    code: row.code,
    name: row.name,
    purpose: row.purpose ?? '',
    status: row.status as CampaignStatus,
    mandatory: row.mandatory === 1,
    classPrices,
    minIdr: row.min_idr,
    targetIdr: row.target_idr,
    target: parseJsonObject<CampaignTarget>(row.target_json) ?? {},
    dueOn: row.due_on,
    fundId: row.fund_id,
  }
}

/** The members whom the campaign asks, as they are now. */
export const campaignTargetMembers = (db: AppDatabase, { target }: VivovCampaign): VivovMember[] =>
  loadVivovMembers(db, { status: 'AKTIF' }).filter(
    member => isTargeted(member, target) && !target.except?.includes(member.id),
  )

type CampaignTargetMember = Pick<VivovMember, 'block' | 'classId'>

/** How many they are. The home asks this after every change, so no member is loaded for it. */
export const countTargetMembers = (db: AppDatabase, { target }: VivovCampaign): number =>
  queryAll<CampaignTargetMember & { count: number }>(
    db,
    `SELECT block, class_id AS classId, count(*) AS count FROM vivov_members
     WHERE deleted_at IS NULL AND location_id = ? AND status = 'AKTIF'
       AND id NOT IN (SELECT value FROM json_each(?)) GROUP BY block, class_id`,
    [requireStoreLocationId(db), JSON.stringify(target.except ?? [])],
  )
    .filter(alike => isTargeted(alike, target))
    .reduce((sum, { count }) => sum + count, 0)

/** By block or class. Announcements choose their recipients by the same rule. */
export function isTargeted(
  { block, classId }: CampaignTargetMember,
  { mode, blocks = [], classes = [] }: CampaignTarget,
): boolean {
  if (mode === 'BLOK') return blocks.some(name => name.toUpperCase() === (block ?? '').toUpperCase())
  return mode !== 'GOLONGAN' || (classId !== null && classes.includes(classId))
}
