/*
 * Carries a closing from the cash count to the published report. A step checks the caller's right
 * or the chair's approval, loads the stored closing, refuses what its stage doesn't allow, and
 * writes the changed columns together with an audit entry. The working notes (count, reason,
 * sender, fix note) live in one JSON column that is merged at every write, while the report itself
 * is frozen in another from the moment it is sent. Publishing takes the checked report as it was
 * frozen, or composes a new one from the books if none was checked, and books the difference in
 * the same transaction.
 */
import { type ApprovalCredentials, approveWithChairPin, needsOtherApprover } from '../../access/approvals'
import { type AuditDetails, insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, inTransaction, queryOne } from '../../core/database'
import type { NewRow } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { getMeta, putMeta } from '../../core/settings'
import { activeDeviceCode } from '../../core/sync-settings'
import { nowIso } from '../../core/time'
import { isArisanGroupLocation } from '../../group/group-kind'
import { communityShortName } from '../../group/group-name'
import { listOfficersWithBlocks, officerPositionLabel } from '../../group/officers'
import { requireVivovManage } from '../../group/rights'
import { todayKeyInZone } from '../../group/settings'
import { type TypedBalances, typedOver } from '../../shared/cash-count'
import { newInvalidError } from '../../shared/errors'
import { parseJsonObject } from '../../shared/json'
import type { AuditAction } from '../../shared/labels/activity'
import { closingWords } from '../../shared/labels/closings'
import { rejectUnbrokenNik } from '../../shared/nik'
import { totalOf } from '../../shared/numbers'
import { trimToNull } from '../../shared/text'
import { type CashCount, measureCount } from './cash-counts'
import { bookCountedDifferences, refuseBesideOtherReports } from './cash-differences'
import {
  type ClosingWork,
  closingIsChecked,
  closingIsLocked,
  closingIsPublished,
  loadVivovClosing,
  throwIfClosingPublished,
  upsertVivovClosing,
  type VivovClosing,
  vivovClosingId,
} from './closings'
import { canonicalJsonSha256 } from './fingerprint'
import { refuseOvertakenDifference } from './overtaken-differences'
import { buildClosingSnapshot, reportOfTheBooks } from './report/reports'
import type { ClosingReview, ClosingSnapshot } from './report/snapshot'

/*
 * The treasurer counts the cash and sends the report; the chair checks it or gives it back; then it is published, and
 * stands for good.
 */

/** What was typed on one page. Its reason is the saved one where none was typed. */
export interface TypedCount extends Omit<CashCount, 'actual' | 'reason'> {
  /**
   * Laid over the saved count account by account: an account that isn't a key here keeps its saved
   * amount, and null clears it.
   */
  actual: TypedBalances
  /**
   * An empty string counts as typed and replaces the saved reason; only undefined keeps it.
   */
  reason?: string
}

/**
 * Saves a count without sending it. The stored amounts are merged with the typed ones first, and
 * the checks then run on the result, so a saved difference still needs its reason when a page
 * typed nothing new. The status column is left alone.
 */
export function recordClosingActualCash(context: ServiceContext, period: string, typed: TypedCount): void {
  const { db, user } = context
  requireVivovManage(context)
  const closing = loadUnpublished(db, period)
  if (closing && closingIsLocked(closing)) throw newInvalidError(closingWords.withChair)
  const { work = {} } = closing ?? {}
  const actual = typedOver(work.actual ?? {}, typed.actual)
  const reason = (typed.reason ?? work.reason ?? '').trim()
  if (Object.values(actual).some(amount => amount < 0)) throw newInvalidError('Saldo nyata tidak boleh minus')
  const report = reportOfTheBooks(context, period)
  // Keeps the counted amount beside the booked sum for each account; the difference entries are
  // later derived from these pairs.
  const measured = measureCount(context, report, work, { ...typed, actual, reason })
  // Too much on one account doesn't explain too little on another.
  const diff = totalOf(Object.values(measured).map(({ amount, sum }) => Math.abs(amount - sum)))
  // With 10,000 missing in cash and 12,000 too much in the bank the difference is 22,000 here, not
  // 2,000. Offsetting amounts therefore can't slip through without a reason.
  if (diff !== 0 && reason.length < 3)
    throw newInvalidError('Ada selisih kas. Tulis alasannya, mis. uang kembalian kurang.')
  // Not tied to a difference: the reason is stored in any case, and on publication it becomes part
  // of the cash entry's note.
  rejectUnbrokenNik(reason)
  const columns = { ...workColumn(closing, { actual, reason, measured }), diff_idr: diff }
  writeStep(db, period, columns, user.id, 'VIVOV_CLOSE_ACTUAL', { after: { period, diff } })
}

/** What is booked is what the screen shows: a stored count that was cleared there is gone. */
function keepTypedCount(context: ServiceContext, period: string, typed: TypedCount | undefined): void {
  // Stored and typed accounts are put together just to see whether there is a count at all. If
  // neither side has one, nothing is written, so sending without a count leaves no audit entry for
  // it. A typed null is still a key and goes through, which is how a stored amount gets cleared.
  const stored = loadVivovClosing(context.db, period)?.work.actual
  if (typed && Object.keys({ ...stored, ...typed.actual }).length > 0)
    recordClosingActualCash(context, period, typed)
}

/** A report that was checked already must be checked again. */
export function sendClosingForReview(context: ServiceContext, period: string, count?: TypedCount): void {
  const { db, user } = context
  requireVivovManage(context)
  keepTypedCount(context, period, count)
  // Loaded after the typed count was saved; loaded earlier, the report would be composed from the
  // old count.
  const closing = loadUnpublished(db, period)
  const report = buildClosingSnapshot(context, period, closing?.work ?? {}, { mode: 'NONE' })
  // The sender's id is what later keeps that person from checking the report. A note from an
  // earlier return is wiped, as this report is the answer to it.
  const sent = { sentAt: nowIso(), sentBy: user.id, fixNote: null, isRecalled: false }
  // A sent report still has the status DRAF; requireSent tells it from an unsent one by its stored
  // snapshot and its lock.
  const columns = { status: 'DRAF', ...reportColumns(db, closing, report, sent) }
  writeStep(db, period, columns, user.id, 'VIVOV_CLOSE_SEND', { after: { period } })
}

/** The chair approves exactly what was sent, whatever has happened to the books since. */
export function checkClosingReport(
  context: ServiceContext,
  period: string,
  credentials?: ApprovalCredentials,
): void {
  const { db } = context
  const closing = requireSent(db, period)
  if (closingIsChecked(closing)) throw newInvalidError('Laporan ini sudah disetujui')
  refuseOvertakenDifference(db, closing)
  // This is the approver's id, which differs from the context's user when the chair enters a PIN
  // on the treasurer's phone. The check and its audit entry are therefore written under the chair.
  const chair = approveClosingAsChair(context, closing, credentials)
  // The review becomes part of the report, so the fingerprint is computed again and differs from
  // that of the sent report. The figures are copied from the snapshot untouched.
  const review = { mode: 'CHECKED', ...closingCheckerIdentity(db, chair), on: todayKeyInZone(db) } as const
  const columns = {
    status: 'DIPERIKSA',
    ...reportColumns(db, closing, { ...closing.snapshot, review }),
    checked_by: chair,
    checked_at: nowIso(),
  }
  writeStep(db, period, columns, chair, 'VIVOV_CLOSE_CHECK', { after: { period } })
}

/** The chair gives the report back. The count stays, to be put right and sent again. */
export function requestClosingFix(
  context: ServiceContext,
  period: string,
  typedNote: string,
  credentials?: ApprovalCredentials,
): void {
  const { db } = context
  // Approval is no obstacle: a report that was checked but not yet published can be given back
  // too, which is the way out when another report overtook it.
  const closing = requireSent(db, period)
  const note = typedNote.trim()
  if (note.length < 3) throw newInvalidError('Tulis apa yang perlu diperbaiki')
  const chair = approveClosingAsChair(context, closing, credentials)
  // Dropping the snapshot makes the next sending or publishing compose the report from the books
  // as they are then. Count, reason and measured sums survive because workColumn merges into the
  // stored notes.
  const columns = {
    status: 'DRAF',
    snapshot_json: null,
    text_hash: null,
    checked_by: null,
    checked_at: null,
    ...workColumn(closing, { sentAt: null, fixNote: note, fixBy: chair }),
  }
  writeStep(db, period, columns, chair, 'VIVOV_CLOSE_FIX', { note })
}

/** Locks the report and books what the count differed by; answers the report's fingerprint. */
export function publishClosing(
  context: ServiceContext,
  period: string,
  { count, skipReason }: { count?: TypedCount; skipReason?: string } = {},
): string {
  const { db, user } = context
  requireVivovManage(context)
  // A sent or checked report is locked, so a count passed along with it is refused here; publish
  // such a report without one.
  keepTypedCount(context, period, count)
  const closing = loadUnpublished(db, period)
  const work = closing?.work ?? {}
  // Only a checked report is published as it was frozen. One that was sent but not checked is
  // composed again from today's books, and needs a reason for skipping the check where another
  // officer could have done it.
  const checked = closing && closingIsChecked(closing) ? closing : undefined
  if (checked) refuseOvertakenDifference(db, checked)
  const report =
    checked?.snapshot ?? buildClosingSnapshot(context, period, work, reviewWithoutCheck(context, skipReason))
  const skip = report.review.mode === 'SKIPPED' ? report.review.reason : null
  // Built before the transaction opens, so a clash with another report is refused before any cash
  // entry exists. The difference stored here is the report's whole signed one, including what
  // other closings in the period found: -6,000 where this closing itself books 1,000.
  const columns = {
    status: 'TERBIT',
    ...reportColumns(db, closing, report),
    skip_reason: skip,
    published_at: nowIso(),
    published_by: user.id,
    diff_idr: report.diff?.amount ?? 0,
  }
  const hash = columns.text_hash
  // The cash entries, the published status and the noted fingerprint stand or fall together.
  // Otherwise a failure halfway could leave money booked for a report that is still open.
  inTransaction(db, () => {
    bookCountedDifferences(context, report, work.reason ?? '')
    writeStep(db, period, columns, user.id, 'VIVOV_CLOSE_PUBLISH', { after: { period, hash, skip } })
    // An arisan's closing is noted under its own id, so it can't overwrite a fingerprint kept
    // under the bare period.
    const key = isArisanGroupLocation(db) ? vivovClosingId(db, period) : period
    putMeta(db, PUBLISHED_HERE, JSON.stringify({ ...publishedHereHashes(db), [key]: hash }))
  })
  return hash
}

/** Where somebody could have checked, the report says why nobody did. */
function reviewWithoutCheck(context: ServiceContext, typedReason: string | undefined): ClosingReview {
  const reason = trimToNull(typedReason)
  if (needsOtherApprover(context) && (reason ?? '').length < 3)
    throw newInvalidError(
      'Laporan belum diperiksa Ketua. Kirim ke Ketua, atau tulis alasan melewati pemeriksaan.',
    )
  return reason ? { mode: 'SKIPPED', reason } : { mode: 'NONE' }
}

const PUBLISHED_HERE = 'vivov_published_here'

/** The fingerprints of what this phone published, by period; of the group's arisan by the closing's id. */
const publishedHereHashes = (db: AppDatabase): Record<string, string> =>
  parseJsonObject<Record<string, string>>(getMeta(db, PUBLISHED_HERE)) ?? {}

/** Also where this phone published too, and the other's report prevailed. */
export const closingPublishedElsewhere = (db: AppDatabase, closing: VivovClosing): boolean =>
  closingIsPublished(closing) && !Object.values(publishedHereHashes(db)).includes(closing.textHash ?? '')

/**
 * A period without a stored closing gives undefined and passes; callers then work from empty
 * notes.
 */
function loadUnpublished(db: AppDatabase, period: string): VivovClosing | undefined {
  const closing = loadVivovClosing(db, period)
  throwIfClosingPublished(closing)
  return closing
}

/**
 * A published closing is refused first, with the message for locked reports. The result's type
 * promises a snapshot, so callers can copy it without testing again.
 */
function requireSent(db: AppDatabase, period: string): VivovClosing & { snapshot: ClosingSnapshot } {
  const closing = loadUnpublished(db, period)
  if (!closing?.snapshot || !closingIsLocked(closing)) throw newInvalidError('Laporan belum dikirim ke Ketua')
  return { ...closing, snapshot: closing.snapshot }
}

/**
 * Passing the sender along lets the approval refuse a chair who made the report herself, even with
 * a correct PIN.
 */
const approveClosingAsChair = (
  context: ServiceContext,
  { work }: VivovClosing,
  credentials: ApprovalCredentials | undefined,
): string =>
  approveWithChairPin(
    context,
    credentials,
    {
      notAllowed: 'Pengurus ini tidak bisa memeriksa laporan',
      required: 'Laporan diperiksa Ketua. Minta Ketua mengisi username dan PIN-nya.',
      ownItem: 'Laporan diperiksa pengurus lain. Yang membuat tidak bisa memeriksa sendiri.',
    },
    work.sentBy,
  )

/** As the residents know the person: "Citra", "Ketua RT 05". */
function closingCheckerIdentity(db: AppDatabase, userId: string): { name: string; position: string } {
  // The officers' list comes first for name and position. Someone who isn't in it gets the name of
  // the user account and the title of chair, so the id must belong to an existing user.
  const officer = listOfficersWithBlocks(db).find(listed => listed.userId === userId)
  const user = queryOne<{ name: string }>(db, 'SELECT name FROM users WHERE id = ?', [userId])!
  const position = officerPositionLabel(officer?.position ?? 'KETUA')
  return { name: officer?.name ?? user.name, position: `${position} ${communityShortName(db)}`.trim() }
}

/**
 * Sending, checking and publishing all store their report through here, so the clash with other
 * reports is tested anew at each of them; one may have come out in between. Fingerprint and JSON
 * are made from the same object and must stay together.
 */
function reportColumns(
  db: AppDatabase,
  closing: VivovClosing | undefined,
  report: ClosingSnapshot,
  noted: ClosingWork = {},
) {
  refuseBesideOtherReports(db, report)
  return {
    snapshot_json: JSON.stringify(report),
    text_hash: canonicalJsonSha256(report),
    ...workColumn(closing, { ...noted, storedBy: activeDeviceCode(db) }),
  }
}

/**
 * The column is written whole, so the old notes are spread in first and the new ones win. A note
 * is removed by setting it to null; leaving it out keeps the old value.
 */
const workColumn = (closing: VivovClosing | undefined, noted: ClosingWork) => ({
  actual_json: JSON.stringify({ ...closing?.work, ...noted }),
})

function writeStep(
  db: AppDatabase,
  period: string,
  columns: Partial<NewRow<'vivov_closings'>>,
  userId: string,
  action: AuditAction,
  details: AuditDetails,
): void {
  // Closing and audit entry are written together, so no step goes unrecorded. Publishing calls
  // this from inside its own transaction, so inTransaction has to allow nesting.
  inTransaction(db, () => {
    upsertVivovClosing(db, period, columns)
    insertAuditLog(db, userId, action, 'vivov_closings', { entityId: vivovClosingId(db, period), ...details })
  })
}
