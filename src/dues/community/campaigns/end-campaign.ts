/*
 * Closes a campaign as finished or cancelled, and moves what is left in its own fund to another
 * fund. Both endings run through one function, which changes the status, drops the bills not yet
 * issued and writes the audit log in one transaction. Moving the leftover finishes a running
 * campaign first, inside its own transaction, and leaves a mark on the campaign so that it happens
 * once.
 */
import { BEFORE_ISSUE } from '../../../billing/invoices'
import { insertAuditLog } from '../../../core/audit-log'
import { type AppDatabase, inTransaction, queryOne, reviseRow, reviseRows } from '../../../core/database'
import { stableIdFromKey } from '../../../core/ids'
import type { ServiceContext } from '../../../core/service-context'
import { nowIso } from '../../../core/time'
import { inTheseBooks } from '../../../group/group-kind'
import { requireNotCollectorForOutflow, requireVivovManage } from '../../../group/rights'
import { newInvalidError } from '../../../shared/errors'
import { fundBalance } from '../../ledger/balances'
import { insertFundMove } from '../../ledger/fund-moves'
import { listActiveFunds, nameBehindDana } from '../../ledger/funds'
import { campaignPeriodKey, requireCampaign, requireRunning } from './campaigns'

export const finishCampaign = (context: ServiceContext, id: string): void =>
  endCampaign(context, id, 'SELESAI')

export const cancelCampaign = (context: ServiceContext, id: string, reason: string): void =>
  endCampaign(context, id, 'BATAL', reason)

/** Bills that were never issued go; the issued ones can still be paid, into the campaign's fund. */
function endCampaign(context: ServiceContext, id: string, status: 'SELESAI' | 'BATAL', reason = ''): void {
  requireVivovManage(context)
  const { db, user } = context
  const campaign = requireCampaign(db, id)
  requireRunning(campaign)
  // Trimmed before it is measured, so spaces don't count: " ok " leaves 2 characters and is
  // refused for a cancellation. Finishing passes no reason and logs an empty note.
  const note = reason.trim()
  if (status === 'BATAL' && note.length < 3) throw newInvalidError('Tulis alasan pembatalan')
  const now = nowIso()
  inTransaction(db, () => {
    reviseRow(db, 'vivov_campaigns', id, { status, closed_at: now })
    // Bills are tied to the campaign by a period key made from its code, not by its id. The rows
    // are only marked deleted, with the same instant as `closed_at`.
    reviseRows(
      db,
      'bill_invoices',
      { deleted_at: now },
      `app = 'VIVOV' AND period = ? AND deleted_at IS NULL AND ${inTheseBooks(db, 'location_id')}
       AND status IN ${BEFORE_ISSUE}`,
      [campaignPeriodKey(campaign.code)],
    )
    const action = status === 'BATAL' ? 'VIVOV_CAMPAIGN_CANCEL' : 'VIVOV_CAMPAIGN_DONE'
    insertAuditLog(db, user.id, action, 'vivov_campaigns', { entityId: id, note })
  })
}

/** Empties the campaign's fund into another, once, and finishes it if it still runs; answers the amount. */
export function moveCampaignLeftover(context: ServiceContext, id: string, toId: string): number {
  // A campaign that still runs also needs the manage right, because `finishCampaign` checks it
  // below. One that has ended needs this check alone.
  requireNotCollectorForOutflow(context)
  const { db, user } = context
  const { name, status, fundId } = requireCampaign(db, id)
  if (!fundId) throw newInvalidError('Vivov khusus ini tidak punya pos dana sendiri')
  if (isLeftoverMoved(db, id)) throw newInvalidError('Sisa dana vivov khusus ini sudah dipindah')
  // The target must be an active fund other than the campaign's own, so a stale or made-up id is
  // refused before anything is written.
  if (!leftoverTargets(db, fundId).some(fund => fund.id === toId))
    throw newInvalidError('Pilih pos dana lain untuk sisa dana')
  const amount = fundBalance(db, fundId)
  if (amount < 0) throw newInvalidError(`Saldo ${name} minus. Periksa uang keluarnya dulu.`)
  return inTransaction(db, () => {
    // Done inside the transaction, so that a failure in the move also takes back the finish and
    // the removal of drafts.
    if (status === 'AKTIF') finishCampaign(context, id)
    if (amount > 0)
      insertFundMove(context, {
        id: leftoverMoveId(id),
        fromId: fundId,
        toId,
        amount,
        reason: `Sisa dana ${nameBehindDana(name)}`,
      })
    // Set even when the balance was 0 and no fund move was made. It is then the only trace by
    // which `isLeftoverMoved` refuses a second try.
    reviseRow(db, 'vivov_campaigns', id, { leftover_fund_id: toId })
    insertAuditLog(db, user.id, 'VIVOV_CAMPAIGN_LEFTOVER', 'vivov_campaigns', {
      entityId: id,
      after: { to: toId, amount },
    })
    return amount
  })
}

export const leftoverTargets = (db: AppDatabase, ownFundId: string | null) =>
  listActiveFunds(db).filter(({ id }) => id !== ownFundId)

export const isLeftoverMoved = (db: AppDatabase, campaignId: string): boolean =>
  queryOne(
    db,
    `SELECT 1 FROM vivov_fund_moves WHERE id = ?
     UNION ALL SELECT 1 FROM vivov_campaigns WHERE id = ? AND leftover_fund_id IS NOT NULL`,
    [leftoverMoveId(campaignId), campaignId],
  ) !== undefined

/** Two phones that both move it make one move. */
const leftoverMoveId = (campaignId: string): string => stableIdFromKey(`vivov-leftover|${campaignId}`)
