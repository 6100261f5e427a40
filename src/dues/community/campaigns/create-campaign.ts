/*
 * Turns a typed draft into a stored campaign. The draft is first filled with defaults and checked,
 * and only then does one transaction write the fund, the campaign that points to it, the audit
 * entry and, for a mandatory campaign, one bill per member who has a price. The ids of fund and
 * campaign derive from the location and a code made from the name, so the code must be settled
 * before anything is written. Bills are built from the campaign as read back from the database,
 * not from the draft.
 */
import { buildScheduleInvoice } from '../../../billing/schedules/special-invoices'
import { insertAuditLog } from '../../../core/audit-log'
import { insertRow, inTransaction, queryAll } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import { stableIdFromKey } from '../../../core/ids'
import { requirePermission, type ServiceContext } from '../../../core/service-context'
import { nowIso } from '../../../core/time'
import { nextSort } from '../../../group/next-sort'
import { requireVivovManage } from '../../../group/rights'
import { todayKeyInZone } from '../../../group/settings'
import { newInvalidError } from '../../../shared/errors'
import { isWholeBetween } from '../../../shared/numbers'
import { uniqueFeeCodeFromName } from '../../ledger/fee-codes'
import { fundIdFor, newFundName } from '../../ledger/funds'
import {
  type CampaignTarget,
  campaignPeriodKey,
  campaignTargetMembers,
  requireCampaign,
  type VivovCampaign,
} from './campaigns'

export interface CampaignDraft {
  name: string
  purpose: string
  mandatory: boolean
  /** By the id of the class; a class with 0 isn't billed. */
  classPrices?: Readonly<Record<string, number>>
  minIdr?: number
  targetIdr?: number
  target?: CampaignTarget
  dueOn?: string | null
}

/** The same campaign has the same id on every phone of the group. */
const campaignIdFor = (locationId: string, code: string): string =>
  stableIdFromKey(`vivov-campaign|${locationId}|${code}`)

/** With a fund of its own and, where it is mandatory, its bills as drafts; answers its id. */
export function createCampaign(context: ServiceContext, typed: CampaignDraft): string {
  requireVivovManage(context)
  const { db, user } = context
  const draft = cleanDraft(typed)
  // Today is taken in the group's time zone, since the due date is compared with it as a day.
  checkDraft(draft, todayKeyInZone(db))
  const { name, mandatory, classPrices, targetIdr } = draft
  const locationId = requireStoreLocationId(db)
  // Also those of the group's arisan: a bill names its campaign by the code alone.
  const taken = queryAll<{ code: string }>(db, 'SELECT code FROM vivov_campaigns')
  // The query has no filter on deleted_at, so the code of a deleted campaign stays taken too;
  // using it again would give the new campaign the same id as the deleted one.
  const code = uniqueFeeCodeFromName(
    name,
    taken.map(row => row.code),
  )
  const id = campaignIdFor(locationId, code)
  const fundId = fundIdFor(locationId, campaignPeriodKey(code))
  const now = nowIso()
  // Shared by the fund and the campaign, so both rows hold the same target and the same
  // timestamps.
  const common = { location_id: locationId, target_idr: targetIdr, created_at: now, updated_at: now }
  return inTransaction(db, () => {
    insertRow(db, 'vivov_funds', {
      ...common,
      id: fundId,
      name: newFundName(db, locationId, name),
      kind: 'TERIKAT',
      sort: nextSort(db, 'vivov_funds', locationId),
    })
    insertRow(db, 'vivov_campaigns', {
      ...common,
      id,
      code,
      name,
      purpose: draft.purpose,
      mandatory,
      prices_json: JSON.stringify(Object.keys(classPrices).length > 0 ? classPrices : { _amount: 0 }),
      min_idr: draft.minIdr,
      target_json: JSON.stringify(draft.target),
      due_on: draft.dueOn,
      fund_id: fundId,
    })
    insertAuditLog(db, user.id, 'CREATE', 'vivov_campaigns', {
      entityId: id,
      after: { code, mandatory, target: targetIdr },
    })
    // Must follow the insert, because requireCampaign reads the new row. It stays within the
    // transaction so that a failure while billing doesn't leave a campaign without its bills.
    if (mandatory) draftCampaignBills(context, requireCampaign(db, id))
    return id
  })
}

/**
 * Trims before checkDraft measures the lengths, so spaces don't count towards the minimum of 3. An
 * empty dueOn becomes null like a missing one.
 */
const cleanDraft = (draft: CampaignDraft): Required<CampaignDraft> => ({
  name: draft.name.trim(),
  purpose: draft.purpose.trim(),
  mandatory: draft.mandatory,
  classPrices: draft.classPrices ?? {},
  minIdr: draft.minIdr ?? 0,
  targetIdr: draft.targetIdr ?? 0,
  target: draft.target ?? { mode: 'SEMUA' },
  dueOn: draft.dueOn || null,
})

function checkDraft(draft: Required<CampaignDraft>, today: string): void {
  const { name, purpose, mandatory, dueOn } = draft
  const prices = Object.values(draft.classPrices)
  if (name.length < 3 || name.length > 60) throw newInvalidError('Nama vivov khusus 3 sampai 60 huruf')
  if (purpose.length < 3 || purpose.length > 120)
    throw newInvalidError('Tulis untuk apa uangnya (3 sampai 120 huruf)')
  checkTarget(draft.target)
  // 0 passes here, as it means no minimum, no target or a class that isn't billed.
  if (![draft.minIdr, draft.targetIdr, ...prices].every(amount => isWholeBetween(amount, 0)))
    throw newInvalidError('Nominal tidak valid')
  // One priced class is enough: with prices 0 and 5000 the draft passes, and members of the first
  // class get no bill.
  if (mandatory && !prices.some(price => price >= 1)) throw newInvalidError('Isi nominal per rumah')
  if (mandatory && !dueOn) throw newInvalidError('Isi batas waktu bayar')
  // Both are day keys with the year first, so comparing them as text compares the dates. Today
  // itself is still accepted, and a voluntary campaign with a due date is held to the same rule.
  if (dueOn && dueOn < today) throw newInvalidError('Batas waktu sudah lewat')
}

/**
 * A list is required only by the mode that reads it; for SEMUA both may be empty.
 */
function checkTarget({ mode = 'SEMUA', blocks = [], classes = [] }: CampaignTarget): void {
  if (!['SEMUA', 'BLOK', 'GOLONGAN'].includes(mode)) throw newInvalidError('Sasaran tidak dikenal')
  if (mode === 'BLOK' && blocks.length === 0) throw newInvalidError('Pilih blok sasaran')
  if (mode === 'GOLONGAN' && classes.length === 0) throw newInvalidError('Pilih golongan sasaran')
}

/** Only once: who joins the group later gets no bill of this campaign. */
function draftCampaignBills(context: ServiceContext, campaign: VivovCampaign): void {
  // Needed on top of the right to manage, but only when the campaign is mandatory, since nothing
  // else calls this.
  requirePermission(context, 'services.operate')
  const { code, name, classPrices, dueOn } = campaign
  const members = campaignTargetMembers(context.db, campaign)
  members.forEach(({ classId, scheduleId }, index) => {
    // Reported before the member may be skipped, so the progress runs over all targeted members
    // and not just the billed ones.
    context.progress(index, members.length)
    // A member without a class, or with a class that has no price, ends up at 0 and is skipped
    // below, as is one without a schedule to bill on.
    const amountIdr = classPrices[classId ?? ''] ?? 0
    if (amountIdr < 1 || !scheduleId) return
    // dueOn can't be null here: checkDraft refuses a mandatory campaign without a due date.
    buildScheduleInvoice(context, scheduleId, {
      period: campaignPeriodKey(code),
      dueOn: dueOn!,
      note: name,
      lines: [{ kind: 'FEE', code: `CAMPAIGN:${code}`, label: name, amountIdr }],
    })
  })
}
