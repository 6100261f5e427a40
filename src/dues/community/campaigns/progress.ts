import { BEFORE_ISSUE } from '../../../billing/invoices'
import { SURPLUS } from '../../../billing/settle-invoice'
import { type AppDatabase, queryAll, queryOne } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import { groupKindWords, inTheseBooks } from '../../../group/group-kind'
import { todayKeyInZone } from '../../../group/settings'
import { publicReport } from '../../../shared/labels/community'
import { formatRupiah } from '../../../shared/money'
import { campaignPeriodKey, countTargetMembers, type VivovCampaign } from './campaigns'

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
  const base = mandatory ? bills.count : countTargetMembers(db, campaign)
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

/**
 * What a campaign had collected at an instant. All its money came as sales, and goes back with them, but for what two
 * phones took too much for one bill: that is the payer's.
 */
export const campaignMoneyBefore = (db: AppDatabase, { id, code }: VivovCampaign, instant: string): number =>
  queryOne<{ money: number }>(
    db,
    `WITH bills AS (SELECT id FROM bill_invoices
       WHERE app = 'VIVOV' AND period = ?3 AND ${inTheseBooks(db, 'location_id')})
     SELECT coalesce(sum(s.grand_total), 0) - coalesce(sum((SELECT sum(r.total) FROM refunds r
         WHERE r.sale_id = s.id AND r.at < ?1)), 0)
       - (SELECT coalesce(sum(amount), 0) FROM customer_credits
         WHERE ref_type = '${SURPLUS}' AND ref_id IN bills AND at < ?1) AS money
     FROM sales s WHERE s.at < ?1 AND (s.voided_at IS NULL OR s.voided_at >= ?1) AND s.id IN (
       SELECT sale_id FROM vivov_contributions WHERE campaign_id = ?2 AND deleted_at IS NULL
       UNION SELECT sale_id FROM bill_payments WHERE invoice_id IN bills AND deleted_at IS NULL)`,
    [instant, id, campaignPeriodKey(code)],
  )!.money

const sumBills = (db: AppDatabase, { code }: VivovCampaign) =>
  queryOne<{ paid: number; settled: number; count: number }>(
    db,
    `SELECT coalesce(sum(paid_idr), 0) AS paid, count(CASE status WHEN 'PAID' THEN 1 END) AS settled, count(*) AS count
     FROM bill_invoices WHERE app = 'VIVOV' AND period = ? AND deleted_at IS NULL
       AND ${inTheseBooks(db, 'location_id')} AND status <> 'VOID' AND status NOT IN ${BEFORE_ISSUE}`,
    [campaignPeriodKey(code)],
  )!

/** A gift counts with what was not given back, and not at all once voided. Its sale may still be on its way from another phone. */
const STANDING_GIFTS = `(SELECT g.id, g.at, g.anonymous, g.member_id, g.donor_label,
    g.amount_idr - coalesce(s.refunded_total, 0) AS amount
  FROM vivov_contributions g LEFT JOIN sales s ON s.id = g.sale_id
  WHERE g.campaign_id = ? AND g.deleted_at IS NULL AND s.status IS NOT 'VOIDED' AND amount > 0) g`

/** Who gave without a name, or from outside the group, counts with the money only. */
const sumGifts = (db: AppDatabase, { id }: VivovCampaign) =>
  queryOne<{ amount: number; givers: number }>(
    db,
    `SELECT coalesce(sum(g.amount), 0) AS amount, count(DISTINCT CASE g.anonymous WHEN 0 THEN g.member_id END) AS givers
     FROM ${STANDING_GIFTS}`,
    [id],
  )!

export interface CampaignContribution {
  id: string
  amount: number
  at: string
  /** A member's code, or the name that was typed. Nothing here tells who gave without a name. */
  donorLabel: string
}

/** The newest first. */
export const listCampaignContributions = (db: AppDatabase, campaignId: string): CampaignContribution[] =>
  queryAll(
    db,
    `SELECT g.id, g.amount, g.at,
       coalesce(CASE g.anonymous WHEN 0 THEN coalesce(nullif(g.donor_label, ''), m.code) END, ?) AS donorLabel
     FROM ${STANDING_GIFTS} LEFT JOIN vivov_members m ON m.id = g.member_id ORDER BY g.at DESC, g.id`,
    [publicReport.anonymousDonor, campaignId],
  )
