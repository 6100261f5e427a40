import { type AppDatabase, execute, queryOne, updateRows } from '../../core/database'
import { proportion } from '../../shared/numbers'
import { amountForQty } from '../pricing/line-totals'
import type { SoldLine } from '../sale-hooks'

/** Adds what a line used up to its cost. The sale's cost stays the sum of its lines', however they round. */
export function addSaleItemExtraCost(
  db: AppDatabase,
  { saleId, saleItemId, line }: SoldLine,
  extra: number,
): void {
  if (extra <= 0) return
  const { before } = queryOne<{ before: number }>(
    db,
    'SELECT cost_snapshot AS "before" FROM sale_items WHERE id = ?',
    [saleItemId],
  )!
  const after = before + proportion(extra, 1000, line.qtyMilli)
  updateRows(db, 'sale_items', { cost_snapshot: after }, 'id = ?', [saleItemId])
  const added = amountForQty(after, line.qtyMilli) - amountForQty(before, line.qtyMilli)
  execute(db, 'UPDATE sales SET cost_total = cost_total + ? WHERE id = ?', [added, saleId])
}
