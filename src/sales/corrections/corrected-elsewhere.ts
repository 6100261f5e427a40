import { type AppDatabase, queryOne } from '../../core/database'
import { newInvalidError } from '../../shared/errors'
import { boxMoneyRefusal } from '../../shared/labels/cashbook'
import { refuseWhileBillIsPaid } from './bill-payments'

/** Refuses a sale that belongs to a bill or a box. With its key, the cancellation of the bill's payment passes. */
export function refuseIfCorrectedElsewhere(db: AppDatabase, saleId: string, idempotencyKey?: string): void {
  refuseWhileBillIsPaid(db, saleId, idempotencyKey)
  refuseBoxSale(db, saleId)
}

/** The sale behind a donation box is put right from its count: undone by itself, the count would keep the money. */
function refuseBoxSale(db: AppDatabase, saleId: string): void {
  if (queryOne(db, 'SELECT 1 FROM vivov_box_counts WHERE sale_id = ? AND deleted_at IS NULL', [saleId]))
    throw newInvalidError(boxMoneyRefusal)
}
