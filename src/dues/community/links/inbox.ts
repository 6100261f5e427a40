import { type AppDatabase, queryAll, queryOne } from '../../../core/database'
import type { Row } from '../../../core/schema/rows'
import { inTheseBooks } from '../../../group/group-kind'
import type { linkTexts } from '../../../shared/labels/community'
import { describeBillPeriod } from '../../ledger/period-labels'
import { type LinkRequest, type LinkRequestRow, readLinkRequest } from './requests'

/** The same request again within this time is a resident who pressed twice. */
const REPEAT_MINUTES = 30

/**
 * The undecided requests, and what their senders sent shortly before, which they may repeat. The home reads the inbox
 * after every change, and the decided requests of years must not be carried out of the database for it.
 */
const UNDECIDED_AND_JUST_BEFORE = `SELECT near.rowid
  FROM vivov_link_requests sent CROSS JOIN vivov_link_requests near
  WHERE CASE WHEN json_valid(sent.payload_json)
      THEN coalesce(sent.payload_json ->> 'decision', '') NOT IN ('ACCEPTED', 'REJECTED') ELSE TRUE END
    AND near.member_id IS sent.member_id AND near.at <= sent.at
    AND near.at >= min(sent.at, coalesce(strftime('%Y-%m-%dT%H:%M', sent.at, '-${REPEAT_MINUTES} minutes'), ''))`

export type LinkRequestProblem = keyof typeof linkTexts.proofProblems

/** A request with what this phone's books know about it. */
export interface WaitingLinkRequest extends LinkRequest {
  memberCode?: string
  /** What its bills are for. */
  periodLabels: string[]
  problem?: LinkRequestProblem
}

type InboxRow = LinkRequestRow & { member_code: string | null }

/**
 * The requests that wait for an officer, oldest first. A gift is the group's that collects for it, a proof that of its
 * member, and one whose member is unknown the main group's.
 */
export function loadLinkRequestInbox(db: AppDatabase): WaitingLinkRequest[] {
  const requests = queryAll<InboxRow>(
    db,
    `SELECT r.id, r.kind, r.member_id, r.typed_name, r.at, r.payload_json, r.file_ids_json, m.code AS member_code
     FROM vivov_link_requests r LEFT JOIN vivov_members m ON m.id = r.member_id
       LEFT JOIN vivov_campaigns k ON r.kind = 'SUMBANG'
         AND k.id = CASE WHEN json_valid(r.payload_json) THEN r.payload_json ->> 'campaignId' END
     WHERE r.rowid IN (${UNDECIDED_AND_JUST_BEFORE})
       AND r.deleted_at IS NULL AND r.kind IN ('BUKTI', 'SUMBANG') AND ${inTheseBooks(db, 'coalesce(k.location_id, m.location_id)')}
     ORDER BY r.at, r.id`,
  ).map(row => ({ ...readLinkRequest(row), memberCode: row.member_code ?? undefined }))
  return stillWaiting(requests).map(request => ({
    ...request,
    ...(request.kind === 'BUKTI' ? checkProof(db, request) : checkGift(db, request)),
  }))
}

/** A repetition hides behind the request that it repeats, unless that one was rejected. */
function stillWaiting<Request extends LinkRequest>(oldestFirst: readonly Request[]): Request[] {
  const lastSent = new Map<string, number>()
  return oldestFirst.filter(request => {
    const { decision } = request
    if (decision === 'REJECTED') return false
    const fingerprint = fingerprintOf(request)
    const sent = Date.parse(request.at)
    const since = sent - (lastSent.get(fingerprint) ?? Number.NEGATIVE_INFINITY)
    if (decision === undefined && since >= 0 && since < REPEAT_MINUTES * 60_000) return false
    if (!Number.isNaN(sent)) lastSent.set(fingerprint, sent)
    return decision !== 'ACCEPTED'
  })
}

const fingerprintOf = ({ kind, memberId, invoiceIds, campaignId, amount }: LinkRequest): string =>
  JSON.stringify([kind, memberId, kind === 'BUKTI' ? [...invoiceIds].sort() : campaignId, amount])

type Findings = Pick<WaitingLinkRequest, 'periodLabels' | 'problem' | 'campaignName'>

function checkProof(db: AppDatabase, { invoiceIds }: LinkRequest): Findings {
  const bills = queryAll<Pick<Row<'bill_invoices'>, 'period' | 'status' | 'app' | 'deleted_at'>>(
    db,
    `SELECT i.period, i.status, i.app, i.deleted_at
     FROM json_each(?) named CROSS JOIN bill_invoices i ON i.id = named.value ORDER BY named.key`,
    [JSON.stringify(invoiceIds)],
  )
  const periodLabels = bills.map(({ period }) => describeBillPeriod(db, period))
  const live = bills.filter(({ app, deleted_at }) => app === 'VIVOV' && deleted_at === null)
  if (live.length < invoiceIds.length) return { periodLabels, problem: 'UNKNOWN' }
  const isSettled = live.every(({ status }) => status === 'PAID' || status === 'VOID')
  return { periodLabels, problem: isSettled ? 'PAID' : undefined }
}

function checkGift(db: AppDatabase, { campaignId = '', campaignName }: LinkRequest): Findings {
  const campaign = queryOne<Pick<Row<'vivov_campaigns'>, 'name' | 'status' | 'deleted_at'>>(
    db,
    'SELECT name, status, deleted_at FROM vivov_campaigns WHERE id = ?',
    [campaignId],
  )
  const named = { periodLabels: [], campaignName: campaign?.name ?? campaignName }
  if (!campaign || campaign.deleted_at !== null) return { ...named, problem: 'UNKNOWN' }
  return { ...named, problem: campaign.status === 'AKTIF' ? undefined : 'CLOSED' }
}
