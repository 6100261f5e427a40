/*
 * Turns the JSON text in an online order's `bill_json` into a bill and back. Only the receipts,
 * the open part and the voided receipts are read from it; totals, merged lines and the paid flag
 * are worked out anew at each write. A caller reads the bill, derives a changed copy and passes
 * that to `writeQrBill` with the order row it was read from, since the new text is compared with
 * that row's.
 */
import { type AppDatabase, queryAll, updateRows } from '../../../core/database'
import type { Row } from '../../../core/schema/rows'
import { nowIso } from '../../../core/time'
import { asJsonObject, isJsonObject, parseJsonObject } from '../../../shared/json'
import { type BillPart, mergeBillLines, sumBillParts } from './bill-parts'

export type OnlineOrder = Row<'online_orders'>

export interface BillReceipt extends BillPart {
  saleId: string
  number: string
  /** Of the whole sale, which may have paid for other guests too. */
  receiptTotal: number
  couponCode: string | null
  lineIds: string[]
}

/** What a guest's bill is made of. Its totals and lines follow from these. */
export interface QrBill {
  receipts: BillReceipt[]
  open: BillPart | null
  voidedReceipts: (Pick<BillReceipt, 'saleId' | 'number' | 'total'> & { voidedAt: string })[]
}

const storedBill = ({ bill_json }: OnlineOrder) => asJsonObject(parseJsonObject(bill_json))

/**
 * What is not an array gives an empty list, and entries that are not objects are dropped. The
 * fields inside are not checked, so a stored part may still lack some.
 */
const billMapList = <T>(value: unknown): T[] =>
  Array.isArray(value) ? (value.filter(isJsonObject) as T[]) : []

/** A bill that can't be read is an empty one. */
export function readQrBill(order: OnlineOrder): QrBill {
  const { receipts, open, voidedReceipts } = storedBill(order)
  // The open part is put into a list of one to pass the same check as the receipts; a stored null
  // comes out as null again.
  return {
    receipts: billMapList(receipts),
    open: billMapList<BillPart>([open])[0] ?? null,
    voidedReceipts: billMapList(voidedReceipts),
  }
}

/**
 * Any earlier note of the same sale is dropped before the new one is added, so a sale stands at
 * most once among the voided. The open part is left alone.
 */
export const withReceiptVoided = (
  bill: QrBill,
  { saleId, number, total }: BillReceipt,
  voidedAt: string,
): QrBill => ({
  ...bill,
  receipts: bill.receipts.filter(receipt => receipt.saleId !== saleId),
  voidedReceipts: [
    ...bill.voidedReceipts.filter(voided => voided.saleId !== saleId),
    { saleId, number, total, voidedAt },
  ],
})

/** Notices the voids that another device made. */
export function splitVoidedReceipts(db: AppDatabase, bill: QrBill): QrBill {
  // The ids go in as one JSON array, so a bill without receipts needs no case of its own: nothing
  // matches.
  const voidedSaleIds = queryAll<{ id: string }>(
    db,
    "SELECT id FROM sales WHERE id IN (SELECT value FROM json_each(?)) AND status = 'VOIDED'",
    [JSON.stringify(bill.receipts.map(({ saleId }) => saleId))],
  ).map(({ id }) => id)
  // A time that was already noted is kept, or the bill's text would change without a new void.
  const noticedAt = ({ saleId }: BillReceipt) =>
    bill.voidedReceipts.find(voided => voided.saleId === saleId)?.voidedAt ?? nowIso()
  return bill.receipts
    .filter(({ saleId }) => voidedSaleIds.includes(saleId))
    .reduce((rest, receipt) => withReceiptVoided(rest, receipt, noticedAt(receipt)), bill)
}

/** Answers whether it wrote: an unchanged bill would only keep the other devices busy. */
export function writeQrBill(
  db: AppDatabase,
  order: OnlineOrder,
  { receipts, open, voidedReceipts }: QrBill,
): boolean {
  // A receipt of 33.000 and an open part of 66.000 make a bill of 99.000.
  const parts = open ? [...receipts, open] : receipts
  // Without receipts a bill is not paid, even when nothing is open.
  const bill = {
    ...sumBillParts(parts),
    paid: !open && receipts.length > 0,
    couponCode: [...new Set(receipts.flatMap(({ couponCode }) => couponCode || []))].join(', ') || null,
    lines: mergeBillLines(parts.flatMap(part => part.lines ?? [])),
    receipts,
    open,
    ...(voidedReceipts.length > 0 && { voidedReceipts }),
  }
  // `JSON.stringify` leaves out a key that is undefined, so the time of the last write doesn't
  // count as a change.
  if (JSON.stringify({ ...storedBill(order), at: undefined }) === JSON.stringify(bill)) return false
  const at = nowIso()
  updateRows(db, 'online_orders', { bill_json: JSON.stringify({ at, ...bill }), updated_at: at }, 'id = ?', [
    order.id,
  ])
  return true
}
