/*
 * Approves, refuses or ends a relief. Each of these checks the status and the officer before its
 * transaction opens, so a refusal by those checks leaves the row as it was. Approving and ending
 * then have the member's bills follow through `takeReliefs`, while rejecting changes the row and
 * the log alone.
 */
import { type ApprovalCredentials, approveWithChairPin, needsOtherApprover } from '../../../access/approvals'
import { insertAuditLog } from '../../../core/audit-log'
import { type AppDatabase, inTransaction, reviseRow } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import { nowIso } from '../../../core/time'
import { isChair, requireVivovManage } from '../../../group/rights'
import { presentMonth } from '../../../group/settings'
import { newInvalidError } from '../../../shared/errors'
import { reliefStatusLabel } from '../../../shared/labels/community'
import { nextMonthKey } from '../../../shared/periods'
import { takeReliefs } from '../../members/fees/member-terms'
import { endRelief } from '../../members/fees/relief-end'
import { getVivovRelief, type VivovRelief } from './reliefs'

const TABLE = 'vivov_reliefs'

/** The member's bills follow from this month on; those of earlier months stay as they are. */
export function approveVivovRelief(
  context: ServiceContext,
  id: string,
  credentials?: ApprovalCredentials,
): void {
  const { db } = context
  const relief = requireWaitingRelief(db, id)
  const approverId = approveReliefAsChair(context, relief, credentials)
  // Month keys sort as text, so the second of the two is the later month. In 2025-08 a relief from
  // 2025-06 counts from 2025-08; one without a first month gives '', which sorts first, and the
  // present month is taken.
  const [, firstMonth] = [presentMonth(db), relief.fromPeriod ?? ''].sort()
  inTransaction(db, () => {
    reviseRow(db, TABLE, id, { status: 'DISETUJUI', approved_by: approverId, approved_at: nowIso() })
    takeReliefs(context, relief.memberId, firstMonth, 'Keringanan disetujui')
    // Logged under whoever approved, which may be the chair who typed a PIN on another officer's
    // screen; `asked` keeps the requester apart from them.
    insertAuditLog(db, approverId, 'VIVOV_RELIEF_APPROVE', TABLE, {
      entityId: id,
      after: { member: relief.memberCode, by: approverId, asked: relief.requestedBy },
    })
  })
}

/** Whoever asked for it may take it back without the chair. */
export function rejectVivovRelief(
  context: ServiceContext,
  id: string,
  reason: string,
  credentials?: ApprovalCredentials,
): void {
  const { db, user } = context
  const relief = requireWaitingRelief(db, id)
  // For a withdrawal the requester is the decider, so `approved_by` then holds their own id. It
  // names who decided, also for a refused relief.
  const deciderId =
    relief.requestedBy === user.id ? user.id : approveReliefAsChair(context, relief, credentials)
  inTransaction(db, () => {
    reviseRow(db, TABLE, id, { status: 'DITOLAK', approved_by: deciderId, approved_at: nowIso() })
    insertAuditLog(db, deciderId, 'VIVOV_RELIEF_REJECT', TABLE, { entityId: id, note: reason.trim() })
  })
}

export function endVivovRelief(context: ServiceContext, id: string): void {
  // Ending needs no chair, just the right to manage.
  requireVivovManage(context)
  const { db } = context
  const relief = getVivovRelief(db, id)
  if (relief.status !== 'DISETUJUI') throw newInvalidError('Hanya keringanan yang disetujui bisa diakhiri')
  const month = presentMonth(db)
  inTransaction(db, () => {
    // The present month stays covered and the bills change from the next: ended in 2025-07, the
    // July bill keeps its discount and the August one has none.
    endRelief(context, relief, month)
    takeReliefs(context, relief.memberId, nextMonthKey(month), 'Keringanan diakhiri')
  })
}

/** Without a chair's username and PIN. */
export const canApproveReliefDirectly = (context: ServiceContext, { requestedBy }: VivovRelief): boolean =>
  requestedBy === context.user.id ? !needsOtherApprover(context) : isChair(context)

/**
 * Returns the id of the one who approves. The requester is passed along so that the check can
 * refuse them when another officer has to decide.
 */
const approveReliefAsChair = (
  context: ServiceContext,
  { requestedBy }: VivovRelief,
  credentials: ApprovalCredentials | undefined,
): string =>
  approveWithChairPin(
    context,
    credentials,
    {
      notAllowed: 'Pengurus ini tidak bisa menyetujui keringanan',
      required: 'Keringanan perlu disetujui Ketua. Minta Ketua mengisi username dan PIN-nya.',
      ownItem: 'Keringanan disetujui pengurus lain. Yang mengajukan tidak bisa menyetujui sendiri.',
    },
    requestedBy,
  )

/**
 * Both decisions start here, so a relief that was approved, refused or ended can't be decided a
 * second time.
 */
function requireWaitingRelief(db: AppDatabase, id: string): VivovRelief {
  const relief = getVivovRelief(db, id)
  if (relief.status !== 'MENUNGGU')
    throw newInvalidError(`Keringanan ini sudah ${reliefStatusLabel(relief.status).toLowerCase()}`)
  return relief
}
