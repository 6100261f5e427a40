/*
 * Tells the sales list which corrections a sale still allows, and checks typed refund and void
 * forms before they are sent on. The state of a sale is worked out from its status, then from
 * whether a bill or a donation box owns it, then from what is left to refund and what stands
 * against a void. Refusals that other modules throw are turned into text to show. The form checks
 * are separate from this and throw at the first thing that is missing.
 */
import type { ApprovalCredentials } from '../../access/approvals'
import { type AppDatabase, queryOne } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import { hasPermission, requirePermission, type ServiceContext } from '../../core/service-context'
import { AppError, newInvalidError } from '../../shared/errors'
import { refuseWhileBillIsPaid } from './bill-payments'
import { refuseBoxSale } from './box-sales'
import type { RefundRequest } from './refund'
import type { VoidRequest } from './void'

/*
 * What an officer may still do with a sale of the list, and what the forms must hold before another phone is kept
 * waiting for it. Refund and void make their own checks.
 */

export interface SaleActionState {
  canRefund: boolean
  canVoid: boolean
  voidBlockReason?: string
  /** Where the sale is put right, when it isn't here. */
  correctedElsewhere?: string
}

/**
 * The first obstacle found decides the answer. Refund and void are judged apart: a sale of 3000
 * with 1000 refunded can still be refunded, as 3000 > 1000, but can't be voided any more.
 */
export function saleActionState(db: AppDatabase, sale: Row<'sales'>): SaleActionState {
  if (sale.status !== 'COMPLETED')
    return { canRefund: false, canVoid: false, voidBlockReason: 'Transaksi sudah dibatalkan' }
  const correctedElsewhere = whyNotByItself(db, sale.id)
  // A sale owned elsewhere gets neither action, and the message says where to go instead of giving
  // a void reason.
  if (correctedElsewhere) return { canRefund: false, canVoid: false, correctedElsewhere }
  // One line with some quantity left is enough; the query finds no row once all lines are fully
  // refunded.
  const rest = queryOne(db, 'SELECT 1 FROM sale_items WHERE sale_id = ? AND qty_milli > refunded_qty_milli', [
    sale.id,
  ])
  const voidBlockReason = whyNoVoid(db, sale)
  return { canRefund: rest !== undefined, canVoid: !voidBlockReason, voidBlockReason }
}

/**
 * Runs the same refusals as the correction itself, so list and correction agree. No key is passed,
 * so a sale behind a paid bill is refused here even though the bill's own correction would pass.
 */
function whyNotByItself(db: AppDatabase, saleId: string): string | undefined {
  try {
    refuseWhileBillIsPaid(db, saleId)
    refuseBoxSale(db, saleId)
    return undefined
  } catch (error) {
    // An AppError is an expected refusal and becomes the text shown. Anything else, such as a
    // failing query, must not look like a business rule and is thrown on.
    if (error instanceof AppError) return error.message
    throw error
  }
}

function whyNoVoid(db: AppDatabase, sale: Row<'sales'>): string | undefined {
  // Comes first because a refund rules out a void whatever the state of the shift.
  if (sale.refunded_total > 0) return 'Sudah ada retur — gunakan retur untuk sisa barang'
  // A sale without a shift matches no row, since SQL's comparison with null is not true, so it is
  // treated like one whose shift is closed.
  if (!queryOne(db, "SELECT 1 FROM shifts WHERE id = ? AND status = 'OPEN'", [sale.shift_id]))
    return 'Shift transaksi sudah ditutup — gunakan retur'
  // Money already received on the debt blocks the void; an unpaid debt doesn't.
  if (queryOne(db, 'SELECT 1 FROM receivables WHERE sale_id = ? AND paid_amount > 0', [sale.id]))
    return 'Piutang transaksi ini sudah ada pembayaran'
  return undefined
}

export const needsSupervisor = (context: ServiceContext): boolean => !hasPermission(context, 'sales.void')

/**
 * The supervisor check comes last, so the approval error means that the checks before it have
 * passed.
 */
export function checkRefundForm(context: ServiceContext, form: RefundRequest): void {
  requirePermission(context, 'sales.checkout')
  // Under a bill's own key the money would go back while the bill stays paid.
  if (!form.idempotencyKey.startsWith('refund-')) throw newInvalidError('Kunci retur tidak valid')
  if (form.lines.length === 0) throw new AppError('VALIDATION', 'Pilih barang yang dikembalikan')
  requireReason(form.reason, 'retur')
  requireSupervisorFields(context, form.credentials)
}

export function checkVoidForm(context: ServiceContext, form: VoidRequest): void {
  requirePermission(context, 'sales.checkout')
  requireReason(form.reason, 'pembatalan')
  requireSupervisorFields(context, form.credentials)
}

function requireReason(reason: string, of: string): void {
  // Spaces around the text don't count: " x " has one letter and is refused.
  if (reason.trim().length < 3) throw new AppError('VALIDATION', `Isi alasan ${of} (minimal 3 huruf)`)
}

function requireSupervisorFields(context: ServiceContext, typed: ApprovalCredentials | undefined): void {
  // Asks only that both fields are filled in; whether they are right is decided elsewhere. A
  // username of blanks counts as missing.
  if (needsSupervisor(context) && !(typed?.username.trim() && typed.pin))
    throw new AppError('APPROVAL_REQUIRED', 'Isi username dan PIN supervisor')
}
