/*
 * Builds the detail view of one sale: its receipt as text, payments with their proofs, refunds and
 * the correction buttons. An unknown sale or one from an outlet beyond the user's reach returns a
 * message string, so callers must tell a string from an object before reading fields. The access
 * check comes before the receipt, payments and refunds are read.
 */
import { userCanAccessLocation } from '../../access/outlet-scope'
import { type AppDatabase, queryAll, queryOne } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import { hasPermission, type ServiceContext } from '../../core/service-context'
import { paperColumns, readPrinterSettings } from '../../printing/printer-settings'
import { formatShortDateTime, formatShortIndonesianDate } from '../../shared/dates'
import { labelOf } from '../../shared/labels/label-of'
import { paymentMethods } from '../../shared/labels/payments'
import { formatRupiah } from '../../shared/money'
import { formatQtyMilli } from '../../shared/quantities'
import { renderLinesToText } from '../../shared/receipt-lines'
import { type PaymentProof, paymentProofPhotoPath } from '../proofs/payment-proofs'
import { canAttachSalePaymentProof, latestPaymentProof, proofEligiblePayments } from '../proofs/sale-proofs'
import { buildSaleReceipt } from '../sale-receipts'
import { saleActionState } from './action-state'

/** A text in place of the sale says why it can't be shown. */
export function loadSaleDetail(context: ServiceContext, saleId: string) {
  const { db, user } = context
  const sale = queryOne<Row<'sales'>>(db, 'SELECT * FROM sales WHERE id = ?', [saleId])
  if (!sale) return 'Transaksi tidak ditemukan'
  if (!userCanAccessLocation(db, user.id, sale.location_id))
    return 'Transaksi ini milik outlet lain — di luar akses Anda'
  // The same column count goes into building the receipt, rendering it and the answer; differing
  // widths would break the alignment.
  const columns = paperColumns(readPrinterSettings(db))
  // Without a completed sale and the checkout permission, actions is undefined, which differs from
  // an answer with both buttons off.
  const mayCorrect = sale.status === 'COMPLETED' && hasPermission(context, 'sales.checkout')
  return {
    number: sale.number,
    voidReason: sale.status === 'VOIDED' ? sale.void_reason || '-' : undefined,
    receipt: renderLinesToText(buildSaleReceipt(context, saleId, columns, { showDevice: true }), columns),
    columns,
    payments: paymentsWithProofs(context, saleId),
    canEditProofs: canAttachSalePaymentProof(context, saleId),
    refunds: refundsOfSale(db, saleId),
    actions: mayCorrect ? saleActionState(db, sale) : undefined,
  }
}

function paymentsWithProofs(context: ServiceContext, saleId: string) {
  // A label is needed only to tell several payments apart, so a single one has none.
  const payments = proofEligiblePayments(context.db, saleId)
  return payments.map(({ id, method, amount }) => {
    const proof = latestPaymentProof(context.db, id)
    return {
      id,
      label: payments.length > 1 ? `${labelOf(paymentMethods, method)} · ${formatRupiah(amount)}` : undefined,
      proof: proof && showProof(context, proof),
    }
  })
}

function showProof({ files, barrierTo }: ServiceContext, proof: PaymentProof) {
  // The photo's path follows from the proof's id. The file may be missing here while the server
  // has it, so path and isOnServer are worked out separately.
  const path = paymentProofPhotoPath(proof.id)
  return {
    id: proof.id,
    /** None while the photo isn't on this phone. */
    path: files.exists(path) ? path : undefined,
    isOnServer: Boolean(proof.cloud && proof.uploaded_at),
    storage: paymentProofStorageLabel(proof, !barrierTo('sync')),
    keptUntil: formatShortIndonesianDate(proof.purge_at),
  }
}

function paymentProofStorageLabel({ cloud, uploaded_at }: PaymentProof, isSynced: boolean): string {
  // An upload counts only with both cloud and uploaded_at. With cloud alone the label says it is
  // waiting, but where sync is barred it says the photo is only on this phone.
  if (cloud && uploaded_at) return 'Tersimpan juga di server'
  return cloud && isSynced ? 'Menunggu dikirim ke server' : 'Hanya di HP ini'
}

function refundsOfSale(db: AppDatabase, saleId: string) {
  // Reads the items of all the sale's refunds in one query; they are handed out to their refunds
  // in memory below.
  const items = queryAll<Row<'refund_items'> & { name: string }>(
    db,
    `SELECT ri.*, si.name_snapshot AS name FROM refunds r JOIN refund_items ri ON ri.refund_id = r.id
     JOIN sale_items si ON si.id = ri.sale_item_id WHERE r.sale_id = ? ORDER BY ri.rowid`,
    [saleId],
  )
  const refunds = queryAll<Row<'refunds'>>(db, 'SELECT * FROM refunds WHERE sale_id = ? ORDER BY at, rowid', [
    saleId,
  ])
  // The detail is one line joined by dots. A receivable credit of 0 gives false and an empty
  // reason is falsy, so the filter drops both and leaves no stray separators.
  return refunds.map(({ id, number, total, at, method, receivable_credit, reason }) => ({
    id,
    number,
    total,
    detail: [
      formatShortDateTime(at),
      labelOf(paymentMethods, method),
      receivable_credit > 0 && `memotong piutang ${formatRupiah(receivable_credit)}`,
      reason,
      ...items
        .filter(item => item.refund_id === id)
        .map(
          item =>
            `${item.name} ×${formatQtyMilli(item.qty_milli)}${item.restock ? '' : ' (tidak kembali ke stok)'}`,
        ),
    ]
      .filter(Boolean)
      .join(' · '),
  }))
}
