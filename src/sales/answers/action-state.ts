/*
 * Works out which correction buttons a sale gets and, where voiding is barred, the reason to show.
 * A sale that must be corrected elsewhere gets neither button, and the other checks are then
 * skipped.
 */
import { type AppDatabase, queryOne } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import { AppError } from '../../shared/errors'
import { refuseIfCorrectedElsewhere } from '../corrections/corrected-elsewhere'

export interface SaleActionState {
  canRefund: boolean
  canVoid: boolean
  voidBlockReason?: string
  /** Where the sale is put right, when it isn't here. */
  correctedElsewhere?: string
}

/** Which buttons a sale that still stands gets. Refund and void make their own checks. */
export function saleActionState(db: AppDatabase, sale: Row<'sales'>): SaleActionState {
  const correctedElsewhere = whyNotByItself(db, sale.id)
  if (correctedElsewhere) return { canRefund: false, canVoid: false, correctedElsewhere }
  // One line with something left is enough: 2000 sold and 500 refunded still allows a refund, 2000
  // and 2000 does not.
  const rest = queryOne(db, 'SELECT 1 FROM sale_items WHERE sale_id = ? AND qty_milli > refunded_qty_milli', [
    sale.id,
  ])
  const voidBlockReason = whyNoVoid(db, sale)
  return { canRefund: rest !== undefined, canVoid: !voidBlockReason, voidBlockReason }
}

function whyNotByItself(db: AppDatabase, saleId: string): string | undefined {
  try {
    refuseIfCorrectedElsewhere(db, saleId)
    return undefined
  } catch (error) {
    // Only an AppError is a refusal to show; other failures go on to the caller.
    if (error instanceof AppError) return error.message
    throw error
  }
}

/**
 * The first reason found wins. A sale without a shift id matches no open shift, so it counts as
 * closed.
 */
function whyNoVoid(db: AppDatabase, sale: Row<'sales'>): string | undefined {
  if (sale.refunded_total > 0) return 'Sudah ada retur — gunakan retur untuk sisa barang'
  if (!queryOne(db, "SELECT 1 FROM shifts WHERE id = ? AND status = 'OPEN'", [sale.shift_id]))
    return 'Shift transaksi sudah ditutup — gunakan retur'
  if (queryOne(db, 'SELECT 1 FROM receivables WHERE sale_id = ? AND paid_amount > 0', [sale.id]))
    return 'Piutang transaksi ini sudah ada pembayaran'
  return undefined
}
