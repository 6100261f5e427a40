/*
 * Records an officer's decision on a transfer proof or a donation that a resident sent. Accepting
 * and rejecting follow the same path: check the permission, load the row only if it has no
 * decision yet, then open a transaction that writes the decision into the row's JSON payload and
 * adds an audit entry. Accepting also books the money inside that transaction, before the decision
 * is written. The row loaded at the start is the one handed to the final write, so the new payload
 * is built on that reading.
 */
import type { BillPaymentResult } from '../../../billing/receive-payment'
import { insertAuditLog } from '../../../core/audit-log'
import { type AppDatabase, inTransaction, queryOne, reviseRow } from '../../../core/database'
import { requirePermission, type ServiceContext } from '../../../core/service-context'
import { nowIso } from '../../../core/time'
import { isCollectorUser } from '../../../group/rights'
import { markPaymentsVerified } from '../../../sales/sale-rows'
import { AppError, newInvalidError, newNotFoundError } from '../../../shared/errors'
import { linkTexts } from '../../../shared/labels/community'
import { payMemberInvoices } from '../../bills/pay-member-invoices'
import { recordCampaignDonation } from '../campaigns/donations'
import { type LinkRequestKind, type LinkRequestRow, readLinkRequest, readPayload } from './requests'

const TABLE = 'vivov_link_requests'

/**
 * Both permissions are asked for, and a collector is turned away even when holding them. Accepting
 * and rejecting call this first, before anything is read from the database.
 */
export function requireLinkReviewPermission(context: ServiceContext): void {
  requirePermission(context, 'services.operate')
  requirePermission(context, 'sales.checkout')
  if (isCollectorUser(context)) throw new AppError('FORBIDDEN', 'Bukti transfer dicek Bendahara atau Ketua')
}

/** Pays what really arrived on those of the proof's bills that are still open; what is too much becomes credit. */
export function acceptLinkProof(context: ServiceContext, id: string, amount: number): BillPaymentResult[] {
  requireLinkReviewPermission(context)
  const { db, user } = context
  const row = loadUndecidedLinkRequest(db, id, 'BUKTI')
  // Written as a negated comparison so that NaN is refused too: `amount < 1` would be false for
  // NaN and let it through. 0.5 is refused, 1 passes.
  if (!(amount >= 1)) throw newInvalidError(linkTexts.amountHint)
  const { invoiceIds: named, memberId } = readLinkRequest(row)
  // Bills may have been settled since the resident sent the proof. Of three named bills with one
  // already paid, two remain and take the whole amount. With none left the error comes before the
  // transaction, so the request stays undecided and can still be rejected.
  const invoiceIds = named.filter(invoiceId => isOpenBill(db, invoiceId))
  if (invoiceIds.length === 0) throw newInvalidError(linkTexts.proofProblems.PAID)
  // The key depends on the request id alone, so a second attempt at the same proof carries the
  // same key even with another amount. An id "a|b" becomes "vivov-proof|a%7Cb", which leaves a
  // single "|" in the key.
  const key = proofPaymentKey(id)
  return inTransaction(db, () => {
    const paid = payMemberInvoices(context, { invoiceIds, amount, key, method: 'TRANSFER', memberId })
    // The payments have to be booked before they can be marked. A result without a saleId is
    // passed over.
    for (const { saleId } of paid) if (saleId) markPaymentsVerified(context, saleId)
    decideLinkRequest(context, row, { decision: 'ACCEPTED', acceptedAmount: amount })
    // Lists the bills that were still open and handed to the payment, not all those the resident
    // named.
    const after = { amount, invoices: invoiceIds }
    insertAuditLog(db, user.id, 'VIVOV_PROOF_ACCEPT', TABLE, { entityId: id, after })
    return paid
  })
}

/** A payment is known by the beginning of its key, so the id must not bring a "|" of its own. */
export const proofPaymentKey = (requestId: string): string => `vivov-proof|${encodeURIComponent(requestId)}`

/**
 * An id that matches no row counts as not open, just like a deleted bill or one with another
 * status. Ids from a payload that fit nothing therefore drop out without an error of their own.
 */
const isOpenBill = (db: AppDatabase, id: string): boolean =>
  queryOne(
    db,
    "SELECT 1 FROM bill_invoices WHERE id = ? AND status IN ('ISSUED', 'PART') AND deleted_at IS NULL",
    [id],
  ) !== undefined

/** Answers the id of the contribution. */
export function acceptLinkGift(context: ServiceContext, id: string, amount: number): string {
  requireLinkReviewPermission(context)
  const { db, user } = context
  const row = loadUndecidedLinkRequest(db, id, 'SUMBANG')
  const { campaignId = '', memberId, anonymous } = readLinkRequest(row)
  // The amount is the officer's figure, while the campaign, the member and the wish for anonymity
  // come from the stored request.
  const gift = { campaignId, key: `link|${id}`, amount, memberId, anonymous }
  return inTransaction(db, () => {
    const contributionId = recordCampaignDonation(context, { ...gift, method: 'TRANSFER', source: 'TAUTAN' })
    decideLinkRequest(context, row, { decision: 'ACCEPTED', acceptedAmount: amount })
    insertAuditLog(db, user.id, 'VIVOV_GIFT_ACCEPT', TABLE, { entityId: id, after: { amount } })
    return contributionId
  })
}

/**
 * The kind is part of the lookup, so the id of a donation given here ends as not found instead of
 * being rejected as a proof.
 */
export const rejectLinkProof = (context: ServiceContext, id: string, reason: string): void =>
  rejectLinkRequest(context, id, 'BUKTI', reason)

export const rejectLinkGift = (context: ServiceContext, id: string, reason: string): void =>
  rejectLinkRequest(context, id, 'SUMBANG', reason)

/** The resident's page shows the beginning of the reason; the audit log keeps all of it. */
function rejectLinkRequest(context: ServiceContext, id: string, kind: LinkRequestKind, reason: string): void {
  requireLinkReviewPermission(context)
  const { db, user } = context
  const row = loadUndecidedLinkRequest(db, id, kind)
  const note = reason.trim()
  // Counted after trimming: " ok " has two characters left and is refused.
  if (note.length < 3) throw newInvalidError(linkTexts.rejectHint)
  inTransaction(db, () => {
    // Spreading the string splits it by code points, so the cut at 120 cannot fall inside a
    // surrogate pair and leave half an emoji. A note of 130 such characters keeps its first 120.
    decideLinkRequest(context, row, { decision: 'REJECTED', reason: [...note].slice(0, 120).join('') })
    const action = kind === 'BUKTI' ? 'VIVOV_PROOF_REJECT' : 'VIVOV_GIFT_REJECT'
    insertAuditLog(db, user.id, action, TABLE, { entityId: id, note })
  })
}

function loadUndecidedLinkRequest(db: AppDatabase, id: string, kind: LinkRequestKind): LinkRequestRow {
  const row = queryOne<LinkRequestRow>(db, `SELECT * FROM ${TABLE} WHERE id = ? AND kind = ?`, [id, kind])
  if (!row) throw newNotFoundError(kind === 'BUKTI' ? 'Bukti transfer' : 'Sumbangan')
  // The loose comparison lets a missing decision and a null one both count as undecided. Any other
  // value blocks the request, even one that is neither "ACCEPTED" nor "REJECTED".
  if (readPayload(row).decision != null) throw new AppError('ALREADY_DECIDED', 'Sudah diputuskan di HP lain')
  return row
}

/**
 * These keys go into the payload under the same names, and `decision` is the one that
 * loadUndecidedLinkRequest looks at later. The union ties an amount to an acceptance and a reason
 * to a rejection.
 */
type Decision = { decision: 'ACCEPTED'; acceptedAmount: number } | { decision: 'REJECTED'; reason: string }

/** Beside what the resident wrote, where the server and the other phones look for it. */
function decideLinkRequest({ db, user }: ServiceContext, row: LinkRequestRow, decision: Decision): void {
  const now = nowIso()
  // Starts from the raw payload, not from readLinkRequest, so that keys this code doesn't know
  // survive the rewrite. The decision is spread later and wins over keys of the same name that
  // came from outside. The accepted figure has its own key: if 50000 was written and 45000
  // arrived, `amount` stays 50000 and `acceptedAmount` is 45000.
  const payload = { ...readPayload(row), ...decision, decided_at: now, decided_by: user.id }
  reviseRow(db, TABLE, row.id, { payload_json: JSON.stringify(payload), updated_at: now })
}
