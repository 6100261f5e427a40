import type { ApprovalCredentials } from '../../access/approvals'
import { hasPermission, requirePermission, type ServiceContext } from '../../core/service-context'
import { AppError, newInvalidError } from '../../shared/errors'
import type { RefundRequest } from './refund'
import type { VoidRequest } from './void'

/* What the forms must hold before the sale is claimed, and another phone kept waiting for it. */

export const needsSupervisor = (context: ServiceContext): boolean => !hasPermission(context, 'sales.void')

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
  if (reason.trim().length < 3) throw new AppError('VALIDATION', `Isi alasan ${of} (minimal 3 huruf)`)
}

function requireSupervisorFields(context: ServiceContext, typed: ApprovalCredentials | undefined): void {
  if (needsSupervisor(context) && !(typed?.username.trim() && typed.pin))
    throw new AppError('APPROVAL_REQUIRED', 'Isi username dan PIN supervisor')
}
