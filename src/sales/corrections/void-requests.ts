/*
 * Files a request to have a sale voided and tells whether one is still waiting. Permission and
 * reason are checked before the transaction opens; inside it the sale is read and the refusals are
 * made, and then the request and its audit entry are written. The sale itself stays as it is.
 */
import { insertAuditLog } from '../../core/audit-log'
import { insertRow, inTransaction, queryOne } from '../../core/database'
import { newId } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import { requirePermission, type ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { AppError, newInvalidError, newNotFoundError } from '../../shared/errors'
import { formatGroupedInt } from '../../shared/money'
import { refuseIfCorrectedElsewhere } from './corrected-elsewhere'

/** Asks the owner to void a sale; answers the request's id. The owner decides on another program's screen. */
export function requestVoidApproval(context: ServiceContext, saleId: string, reason: string): string {
  requirePermission(context, 'sales.checkout')
  const text = reason.trim()
  // Measured after trimming, so blanks alone do not count as a reason; 300 letters pass and 301
  // are refused.
  if (text.length < 3 || text.length > 300) throw newInvalidError('Alasan wajib diisi')
  return inTransaction(context.db, () => requestVoidApprovalTransaction(context, saleId, text))
}

function requestVoidApprovalTransaction(context: ServiceContext, saleId: string, reason: string): string {
  const { db, user } = context
  const sale = queryOne<Row<'sales'>>(db, 'SELECT * FROM sales WHERE id = ?', [saleId])
  if (!sale) throw newNotFoundError('Transaksi')
  if (sale.status !== 'COMPLETED') throw newInvalidError('Transaksi ini sudah dibatalkan')
  refuseIfCorrectedElsewhere(db, saleId)
  // Looked up in the same transaction as the insert below, which keeps a sale to one waiting
  // request.
  if (findPendingVoidRequest(context, saleId)) {
    throw new AppError(
      'REQUEST_PENDING',
      'Permintaan pembatalan untuk dokumen ini masih menunggu persetujuan',
    )
  }
  const id = newId()
  const now = nowIso()
  // Only this line for the reader is cut to 500 characters; payload_json keeps the reason whole.
  const summary = `Void ${sale.number} Rp ${formatGroupedInt(sale.grand_total)}: ${reason}`
  insertRow(db, 'approval_requests', {
    id,
    kind: 'VOID',
    ref_type: 'sale',
    ref_id: saleId,
    amount: sale.grand_total,
    summary: summary.slice(0, 500),
    requested_by: user.id,
    payload_json: JSON.stringify({ id: saleId, reason }),
    note: JSON.stringify({ requestNote: null, decisions: [] }),
    created_at: now,
    updated_at: now,
  })
  insertAuditLog(db, user.id, 'CREATE', 'approval_requests', {
    entityId: id,
    after: { kind: 'VOID', refId: saleId },
  })
  return id
}

/**
 * Compares the sale and the status but not the kind, so a waiting request of another kind about
 * this sale counts too.
 */
export const findPendingVoidRequest = ({ db }: ServiceContext, saleId: string): boolean =>
  queryOne(
    db,
    "SELECT id FROM approval_requests WHERE ref_type = 'sale' AND ref_id = ? AND status = 'PENDING' LIMIT 1",
    [saleId],
  ) !== undefined
