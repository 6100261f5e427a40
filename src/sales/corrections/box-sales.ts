import { type AppDatabase, queryOne } from '../../core/database'
import { newInvalidError } from '../../shared/errors'
import { boxMoneyRefusal } from '../../shared/labels/cashbook'

/** The sale behind a donation box is put right from its count: undone by itself, the count would keep the money. */
export function refuseBoxSale(db: AppDatabase, saleId: string): void {
  if (queryOne(db, 'SELECT 1 FROM vivov_box_counts WHERE sale_id = ? AND deleted_at IS NULL', [saleId]))
    throw newInvalidError(boxMoneyRefusal)
}
