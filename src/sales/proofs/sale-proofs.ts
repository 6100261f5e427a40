/*
 * Attaches, replaces and removes the photos that prove non-cash payments of a sale. A new photo
 * passes the checks, is written to the file store under a fresh id, and then gets its row and
 * audit entry in one transaction. Files take no part in that transaction, so the order of file and
 * database steps decides what is left after a failure. Removed proofs keep their row with
 * deleted_at set, and the lookups here pass over such rows.
 */
import { insertAuditLog } from '../../core/audit-log'
import {
  type AppDatabase,
  insertRow,
  inTransaction,
  queryAll,
  queryOne,
  reviseRow,
} from '../../core/database'
import { newId } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import { hasPermission, type ServiceContext } from '../../core/service-context'
import { appClock, formatUtcTimestamp, nowIso } from '../../core/time'
import { newForbiddenError, newInvalidError, newNotFoundError } from '../../shared/errors'
import { stripPhotoMetadata } from '../../shared/photo-metadata'
import { type PaymentProof, paymentProofPhotoPath, storePaymentProofPhoto } from './payment-proofs'

/**
 * Counted from the moment of attaching, so a replacement photo starts its own 90 days.
 */
const KEPT_MS = 90 * 86_400_000

/** Also the right to replace and to delete. Who doesn't verify payments has it for the own sales alone. */
export function canAttachSalePaymentProof(context: ServiceContext, saleId: string): boolean {
  // Answers true without looking the sale up, even for an id that doesn't exist; checkNewProof
  // therefore reads the sale itself.
  if (hasPermission(context, 'payments.verify')) return true
  if (!hasPermission(context, 'sales.checkout')) return false
  return (
    queryOne(context.db, 'SELECT 1 FROM sales WHERE id = ? AND user_id = ?', [saleId, context.user.id]) !==
    undefined
  )
}

export const proofEligiblePayments = (db: AppDatabase, saleId: string): Row<'payments'>[] =>
  queryAll(
    db,
    "SELECT * FROM payments WHERE sale_id = ? AND method IN ('TRANSFER', 'QRIS_STATIC', 'EWALLET') ORDER BY at, rowid",
    [saleId],
  )

/**
 * The id settles the order of proofs with the same taken_at, so that the answer stays the same
 * from call to call.
 */
export const latestPaymentProof = (db: AppDatabase, paymentId: string): PaymentProof | undefined =>
  queryOne(
    db,
    'SELECT * FROM payment_proofs WHERE payment_id = ? AND deleted_at IS NULL ORDER BY taken_at DESC, id DESC LIMIT 1',
    [paymentId],
  )

export function requirePaymentProof(db: AppDatabase, id: string): PaymentProof {
  const proof = queryOne<PaymentProof>(
    db,
    'SELECT * FROM payment_proofs WHERE id = ? AND deleted_at IS NULL',
    [id],
  )
  if (!proof) throw newNotFoundError('Foto bukti')
  return proof
}

export interface NewPaymentProof {
  saleId: string
  paymentId: string
  photo: Uint8Array<ArrayBuffer>
  source: 'CAMERA' | 'GALLERY'
}

/** A payment has one proof: a second takes the place of the first. Answers the proof's id. */
export function attachSalePaymentProof(context: ServiceContext, proof: NewPaymentProof): string {
  const { db, files } = context
  checkNewProof(context, proof)
  const id = newId()
  // The path is split off because the row doesn't hold it; paymentProofPhotoPath finds it again
  // from the id.
  const { path, ...content } = storePaymentProofPhoto(files, id, stripPhotoMetadata(proof.photo))
  const previous = latestPaymentProof(db, proof.paymentId)
  try {
    inTransaction(db, () => attachPaymentProofTransaction(context, proof, { id, ...content }, previous))
  } catch (error) {
    // The transaction left no row for the new photo, so its file goes too, while the previous
    // proof still has both row and file.
    files.delete(path)
    throw error
  }
  // Waits for the commit: deleted any earlier, a failed transaction would leave the old proof
  // without its photo.
  if (previous) files.delete(paymentProofPhotoPath(previous.id))
  return id
}

function checkNewProof(context: ServiceContext, { saleId, paymentId, source }: NewPaymentProof): void {
  const { db } = context
  if (!canAttachSalePaymentProof(context, saleId)) throw newForbiddenError()
  // The type promises this already, but it isn't checked at run time.
  if (source !== 'CAMERA' && source !== 'GALLERY') throw newInvalidError('Sumber foto tidak valid')
  const sale = queryOne<{ status: string }>(db, 'SELECT status FROM sales WHERE id = ?', [saleId])
  if (!sale) throw newNotFoundError('Transaksi')
  if (sale.status === 'VOIDED') throw newInvalidError('Transaksi ini sudah dibatalkan')
  // Also refuses a payment that belongs to another sale, because the list holds this sale's
  // payments alone.
  if (!proofEligiblePayments(db, saleId).some(({ id }) => id === paymentId))
    throw newInvalidError('Foto bukti hanya untuk pembayaran transfer, QRIS, atau e-wallet')
}

function attachPaymentProofTransaction(
  { db, user }: ServiceContext,
  { saleId, paymentId, source }: NewPaymentProof,
  stored: Pick<PaymentProof, 'id' | 'bytes' | 'sha256'>,
  previous: PaymentProof | undefined,
): void {
  // One reading of the clock serves all the times: a proof attached on 1 March gets a purge_at of
  // 30 May at the same hour.
  const now = appClock()
  const at = formatUtcTimestamp(now)
  if (previous) reviseRow(db, 'payment_proofs', previous.id, { deleted_at: at, updated_at: at })
  insertRow(db, 'payment_proofs', {
    ...stored,
    payment_id: paymentId,
    sale_id: saleId,
    user_id: user.id,
    source,
    taken_at: at,
    cloud: true,
    purge_at: formatUtcTimestamp(new Date(now.getTime() + KEPT_MS)),
    created_at: at,
    updated_at: at,
  })
  insertAuditLog(db, user.id, 'PAYMENT_PROOF_ADD', 'sales', {
    entityId: saleId,
    after: { paymentId, proofId: stored.id, source, replaced: previous?.id },
    note: previous ? 'Foto bukti bayar diganti' : 'Foto bukti bayar',
  })
}

export function deletePaymentProof(context: ServiceContext, proofId: string): void {
  const { db, files, user } = context
  // The right hangs on the sale, which is known once the proof is read. A second delete of the
  // same proof ends here as not found.
  const { sale_id, payment_id } = requirePaymentProof(db, proofId)
  if (!canAttachSalePaymentProof(context, sale_id)) throw newForbiddenError()
  inTransaction(db, () => {
    reviseRow(db, 'payment_proofs', proofId, { deleted_at: nowIso() })
    insertAuditLog(db, user.id, 'PAYMENT_PROOF_DELETE', 'sales', {
      entityId: sale_id,
      after: { paymentId: payment_id, proofId },
      note: 'Foto bukti bayar dihapus',
    })
  })
  files.delete(paymentProofPhotoPath(proofId))
}
