import { type AppDatabase, queryAll, queryOne } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import { AppError } from '../../shared/errors'
import { parseJsonObject } from '../../shared/json'

/** The key under which cancelling a bill's payment refunds its sale. */
export const billCorrectionKey = (paymentId: string): string => `bill-void|${paymentId}`

/**
 * The sale behind a bill's payment is undone from the bill: undone by itself, the money would go back while
 * the bill stays paid, and nobody could correct the payment afterwards.
 */
export function refuseWhileBillIsPaid(db: AppDatabase, saleId: string, idempotencyKey?: string): void {
  const payments = queryAll<Pick<Row<'bill_payments'>, 'id' | 'invoice_id'>>(
    db,
    'SELECT id, invoice_id FROM bill_payments WHERE sale_id = ? AND deleted_at IS NULL',
    [saleId],
  )
  const paid = payments.find(
    ({ id, invoice_id }) => idempotencyKey !== billCorrectionKey(id) && !isCancelled(db, id, invoice_id),
  )
  if (!paid) return
  const invoice = queryOne<{ number: string }>(db, 'SELECT number FROM bill_invoices WHERE id = ?', [
    paid.invoice_id,
  ])
  throw new AppError(
    'INVALID',
    `Transaksi ini pembayaran tagihan ${invoice?.number ?? ''}. Pemilik atau admin bisa membatalkan pembayarannya dari tagihan itu.`,
    undefined,
    { invoiceId: paid.invoice_id },
  )
}

/** A cancelled payment stays; a correction of the same bill names it. */
const isCancelled = (db: AppDatabase, paymentId: string, invoiceId: string): boolean =>
  queryAll<{ alloc_json: string | null }>(
    db,
    'SELECT alloc_json FROM bill_payments WHERE invoice_id = ? AND deleted_at IS NULL',
    [invoiceId],
  ).some(row => parseJsonObject<{ voids?: unknown } | null>(row.alloc_json)?.voids === paymentId)
