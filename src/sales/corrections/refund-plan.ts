/*
 * Calculates what a refund would give back without writing anything. Each requested line is
 * checked against what is left of it and given an amount, then the sum is compared with what is
 * left of the sale. The refund that empties the sale absorbs the rounding difference, and an open
 * debt claims its share before any payout. Quantities are whole thousandths, so 1500 means 1.5.
 * The plan holds rows as they were read, so it must be carried out in the same transaction.
 */
import { type AppDatabase, queryAll, queryOne } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import { newInvalidError, newNotFoundError } from '../../shared/errors'
import { formatMilliQty, proportion } from '../../shared/numbers'

export interface RefundLineInput {
  saleItemId: string
  qtyMilli: number
  /** Put the goods back into stock. */
  restock: boolean
}

/**
 * One checked line with its stored item. The fields can be changed, and the code that carries out
 * the plan may still switch restocking off.
 */
export interface PlannedRefundLine {
  item: Row<'sale_items'>
  qtyMilli: number
  restock: boolean
  amount: number
}

export interface RefundPlan {
  sale: Row<'sales'>
  lines: PlannedRefundLine[]
  total: number
  /** What the customer still owes for the sale, when it isn't paid. */
  receivable?: Row<'receivables'>
  /** The part of the refund that lowers the debt instead of being paid out. */
  receivableCredit: number
}

/** What a refund would give back; refuses what can't be refunded. */
export function planRefund(db: AppDatabase, saleId: string, inputs: readonly RefundLineInput[]): RefundPlan {
  const sale = requireRefundableSale(db, saleId)
  // Only an open debt is looked up. With a settled one, or none, nothing is credited and the whole
  // total is paid out.
  const receivable = queryOne<Row<'receivables'>>(
    db,
    "SELECT * FROM receivables WHERE sale_id = ? AND status = 'OPEN'",
    [saleId],
  )
  const lines: PlannedRefundLine[] = []
  // The lines planned so far are passed along so that a second entry for the same item is noticed.
  for (const input of inputs) lines.push(planLine(db, saleId, input, lines))

  const left = sale.grand_total - sale.refunded_total
  // Positive when the sale was rounded up. For two lines of 5300 sold for 11000, the second refund
  // finds 5700 left and 5300 planned, so 400 is added to its last line.
  const difference = left - totalOf(lines)
  const last = lines.at(-1)
  // The last refund takes what rounding put on the sale as a whole: all refunds together are its total.
  if (last && difference !== 0 && isEverythingLeft(db, saleId, lines))
    last.amount = Math.max(0, last.amount + difference)
  const total = totalOf(lines)
  // Stops line amounts that together exceed the unrefunded rest of the sale, for example after a
  // sale was rounded down.
  if (total > left) throw newInvalidError('Total retur melebihi nilai transaksi')
  const owed = receivable ? receivable.amount - receivable.paid_amount : 0
  // With 10000 to refund and 5000 owed, 5000 lowers the debt and the other 5000 is left to pay
  // out.
  return { sale, lines, total, receivable, receivableCredit: Math.min(total, owed) }
}

export function requireRefundableSale(db: AppDatabase, saleId: string): Row<'sales'> {
  const sale = queryOne<Row<'sales'>>(db, 'SELECT * FROM sales WHERE id = ?', [saleId])
  if (!sale) throw newNotFoundError('Transaksi')
  if (sale.status !== 'COMPLETED') throw newInvalidError('Transaksi yang di-void tidak bisa diretur')
  return sale
}

function planLine(
  db: AppDatabase,
  saleId: string,
  { saleItemId, qtyMilli, restock }: RefundLineInput,
  before: readonly PlannedRefundLine[],
): PlannedRefundLine {
  // The checks run from the input to the database: quantity, repeated item, ownership, then the
  // remaining quantity.
  if (qtyMilli < 1) throw newInvalidError('Jumlah retur harus lebih dari 0')
  if (before.some(line => line.item.id === saleItemId))
    throw newInvalidError('Barang retur tercantum lebih dari sekali')
  // Matching the sale as well keeps an item of another sale from being refunded through this one.
  const item = queryOne<Row<'sale_items'>>(db, 'SELECT * FROM sale_items WHERE id = ? AND sale_id = ?', [
    saleItemId,
    saleId,
  ])
  if (!item) throw newNotFoundError('Barang transaksi')
  const left = item.qty_milli - item.refunded_qty_milli
  if (qtyMilli > left) {
    throw newInvalidError(`Jumlah retur ${item.name_snapshot} melebihi sisa (${formatMilliQty(left)})`)
  }
  // The refund that finishes a line takes what is left of its total instead of a share, so
  // rounding can't lose or add money. A total of 10000 over 3000, refunded by 1000, gives 3333,
  // 3333 and then 10000 - 6666 = 3334.
  const amount =
    qtyMilli === left
      ? item.total - refundedAmount(db, item.id)
      : proportion(item.total, qtyMilli, item.qty_milli)
  return { item, qtyMilli, restock, amount: Math.max(0, amount) }
}

/**
 * True when the plan takes exactly the remaining quantity of each item in the sale. An item that
 * isn't planned counts as zero, so it passes only if it was fully refunded before.
 */
function isEverythingLeft(db: AppDatabase, saleId: string, lines: readonly PlannedRefundLine[]): boolean {
  const planned = new Map(lines.map(line => [line.item.id, line.qtyMilli]))
  return queryAll<Pick<Row<'sale_items'>, 'id' | 'qty_milli' | 'refunded_qty_milli'>>(
    db,
    'SELECT id, qty_milli, refunded_qty_milli FROM sale_items WHERE sale_id = ?',
    [saleId],
  ).every(item => item.qty_milli - item.refunded_qty_milli === (planned.get(item.id) ?? 0))
}

/**
 * The aggregate query returns a row even without refunds, and coalesce turns its null sum into 0.
 */
const refundedAmount = (db: AppDatabase, saleItemId: string): number =>
  queryOne<{ s: number }>(
    db,
    'SELECT coalesce(sum(amount), 0) AS s FROM refund_items WHERE sale_item_id = ?',
    [saleItemId],
  )!.s

const totalOf = (lines: readonly PlannedRefundLine[]) => lines.reduce((sum, line) => sum + line.amount, 0)
