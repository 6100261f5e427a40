/*
 * Records a gift to a running campaign as a sale, a contribution row and a link that assigns the
 * cash to a fund. Rights, payment method, campaign, amount and giver are all checked before the
 * transaction starts. One idempotency key, built from the campaign and the caller's key, ties the
 * steps together: it finds a gift that was already recorded, goes into the sale and yields the
 * contribution's id.
 */
import { insertAuditLog } from '../../../core/audit-log'
import { editionConfig } from '../../../core/config'
import { type AppDatabase, insertRow, inTransaction, queryOne } from '../../../core/database'
import { stableIdFromKey } from '../../../core/ids'
import { requirePermission, type ServiceContext } from '../../../core/service-context'
import { activeDeviceCode } from '../../../core/sync-settings'
import { nowIso } from '../../../core/time'
import { requireServedBlock } from '../../../group/collector-blocks'
import { markPaymentsVerified } from '../../../sales/sale-rows'
import { newInvalidError } from '../../../shared/errors'
import { publicReport } from '../../../shared/labels/community'
import { formatRupiah } from '../../../shared/money'
import { trimToNull } from '../../../shared/text'
import { postIncomeSale, requireIncomeMethod } from '../../cashbook/income-sale'
import { insertCashLink } from '../../ledger/cash-links'
import { generalFundId } from '../../ledger/funds'
import { stripVivovPrefix } from '../../ledger/period-labels'
import { getVivovMember } from '../../members/members'
import { campaignPeriodKey, requireCampaign, requireRunning } from './campaigns'

/** Entered by an officer, or accepted from a resident's page. */
type CampaignDonationSource = 'PETUGAS' | 'TAUTAN'

export interface Donation {
  campaignId: string
  /** The caller's own for this gift: recorded twice, it counts once. */
  key: string
  amount: number
  /** One of the bills' methods. */
  method: string
  /** None for a giver from outside the group. */
  memberId?: string | null
  /** The name of such a giver. */
  donorLabel?: string | null
  /**
   * Hides the typed name of a giver from outside; for a member it is only stored as a flag beside
   * the member's id.
   */
  anonymous?: boolean
  source?: CampaignDonationSource
}

/** As a sale like all money, into the campaign's fund; answers the contribution's id. */
export function recordCampaignDonation(context: ServiceContext, donation: Donation): string {
  const { db, user } = context
  const { campaignId, amount, method, anonymous = false, source = 'PETUGAS' } = donation
  requirePermission(context, 'services.operate')
  requirePermission(context, 'sales.checkout')
  requireIncomeMethod(context, method)
  const idempotencyKey = `vivov-gift|${campaignId}|${donation.key}`
  // Looked up before the campaign is checked, so repeating a recorded gift still answers its id
  // after the campaign has ended or its minimum was raised.
  const recorded = findContributionId(db, idempotencyKey)
  if (recorded) return recorded
  const campaign = requireCampaign(db, campaignId)
  requireRunning(campaign)
  // A campaign without a minimum has 0 here, which would let a gift of 0 through; the least is
  // then 1.
  const least = Math.max(campaign.minIdr, 1)
  // Written as a negated comparison so that NaN is refused too, which amount < least would let
  // pass.
  if (!(amount >= least)) throw newInvalidError(`Sumbangan paling sedikit ${formatRupiah(least)}`)
  const { memberId, customerId, label, shownName } = resolveDonor(context, donation)
  // The replacement is a function because a plain string would have patterns such as $& in a
  // campaign's name interpreted by replace.
  const line = {
    key: 'gift',
    sku: `BILL-VIVOV-GIFT-${campaign.code.toUpperCase()}`,
    text: editionConfig.saleLines.DONATION.replace('{nama}', () => stripVivovPrefix(campaign.name)),
  }

  return inTransaction(db, () => {
    // The sale comes first: the contribution and the cash link both store its id.
    const saleId = postIncomeSale(context, {
      idempotencyKey,
      line,
      detail: shownName,
      amount,
      method,
      customerId,
    })
    // Who accepts a gift has looked whether it arrived.
    if (source === 'TAUTAN') markPaymentsVerified(context, saleId)
    // Two offline phones may both accept the gift that a resident sent.
    const id = stableIdFromKey(`${idempotencyKey}|contribution`)
    const now = nowIso()
    insertRow(db, 'vivov_contributions', {
      id,
      campaign_id: campaignId,
      member_id: memberId,
      donor_label: label,
      anonymous,
      amount_idr: amount,
      sale_id: saleId,
      source,
      user_id: user.id,
      device_code: activeDeviceCode(db),
      at: now,
      created_at: now,
      updated_at: now,
    })
    // The campaign's own fund goes first, then the general one. With neither, the gift is still
    // recorded, just without a cash link.
    const fundId = campaign.fundId ?? generalFundId(db)
    const period = campaignPeriodKey(campaign.code)
    // The campaign's period key serves as both fee code and period, the same key that its bills
    // carry.
    if (fundId) insertCashLink(context, { saleId, fundId, amount, feeCode: period, period })
    insertAuditLog(db, user.id, 'VIVOV_CONTRIBUTION', 'vivov_contributions', {
      entityId: id,
      after: { campaign: campaign.code, amount, method },
    })
    return id
  })
}

/**
 * Goes through the sale, since the contribution row doesn't hold the key; a sale without a
 * contribution finds nothing.
 */
const findContributionId = (db: AppDatabase, idempotencyKey: string): string | undefined =>
  queryOne<{ id: string }>(
    db,
    'SELECT g.id FROM sales s JOIN vivov_contributions g ON g.sale_id = s.id WHERE s.idempotency_key = ?',
    [idempotencyKey],
  )?.id

/** Who gave, as the contribution stores it and as the sale shows it. */
function resolveDonor(context: ServiceContext, { memberId, donorLabel, anonymous }: Donation) {
  // A blank name becomes null, and the limit of 60 applies to what remains after trimming.
  const typed = trimToNull(donorLabel)
  if (typed && typed.length > 60) throw newInvalidError('Nama penyumbang paling banyak 60 huruf')
  if (!memberId) {
    // An anonymous outsider's name is dropped here, so it reaches neither the contribution nor the
    // sale. Without a name the sale shows the general wording for an anonymous giver.
    const label = anonymous ? null : typed
    return { label, shownName: label ?? publicReport.anonymousDonor }
  }
  const { code, block, customerId } = getVivovMember(context.db, memberId)
  // Applies to members only, as a giver from outside has no block and has already been answered
  // above.
  requireServedBlock(context, block)
  // No label is returned for a member: the contribution names them by id, and the sale shows the
  // house code.
  return { memberId, customerId: customerId ?? undefined, shownName: code }
}
