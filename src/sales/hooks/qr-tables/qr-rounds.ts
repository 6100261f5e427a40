/*
 * Rewrites the bills of a table's guests after a sale or a void. After a sale, each order
 * concerned has its items matched to the sold lines: those become a receipt, and the guest's other
 * unpaid items are priced again as the open part. A void moves the receipt to the voided ones and
 * adds a line to the order's history. Both do nothing where the online orders' table doesn't
 * exist.
 */
import { hasContractTable, queryAll, updateRows } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import { AppError } from '../../../shared/errors'
import { parseJsonObject } from '../../../shared/json'
import { priceCart } from '../../pricing/pricing'
import type { FinishedSale, SaleHook, VoidedSale } from '../../sale-hooks'
import { buildFnbBillCart, unpaidOrderItems } from './bill-cart'
import { type BillPart, receiptPartFromPricing } from './bill-parts'
import {
  type BillReceipt,
  type OnlineOrder,
  readQrBill,
  splitVoidedReceipts,
  withReceiptVoided,
  writeQrBill,
} from './qr-bill'
import { matchQrOrderItems, qrOrdersForItems } from './qr-orders'

/** Keeps the bill that guests see on their phones in step with what the cashier sells of their table. */
export const qrRoundSaleHook: SaleHook = {
  key: 'webstore.qrRounds',
  afterSale: refreshQrBillsAfterSale,
  onVoid: moveVoidedSaleReceipt,
}

function refreshQrBillsAfterSale(context: ServiceContext, sale: FinishedSale): void {
  const { db } = context
  if (!hasContractTable(db, 'online_orders')) return
  // The key of a sold table item is the item's id. Other keys, such as that of the service charge,
  // match no item.
  const soldKeys = sale.pricing.lines.map(({ key }) => key)
  for (const order of qrOrdersForItems(db, soldKeys)) {
    const itemMap = matchQrOrderItems(db, order)
    const part = receiptPartFromPricing(sale.pricing, itemMap)
    // An order is also found because it shares the table, though nothing of its own was sold; its
    // bill stays as it is.
    if (!part) continue
    const receipt = receiptOf(part, sale)
    const bill = splitVoidedReceipts(db, readQrBill(order))
    // The sold items have no sale in their rows yet, so they are told apart by their keys.
    // Otherwise they would be on the receipt and open as well.
    const unsold = new Map([...itemMap].filter(([key]) => !soldKeys.includes(key)))
    // An earlier receipt of the same sale is replaced, so a repeated run doesn't count it twice.
    writeQrBill(db, order, {
      ...bill,
      receipts: [...bill.receipts.filter(({ saleId }) => saleId !== sale.saleId), receipt],
      open: openPartOf(context, order, unsold, () => withoutLines(bill.open, receipt.lineIds)),
    })
  }
}

const receiptOf = (
  { lines, ...totals }: BillPart,
  { saleId, saleNumber, pricing }: FinishedSale,
): BillReceipt => ({
  ...totals,
  saleId,
  number: saleNumber,
  receiptTotal: pricing.grandTotal,
  couponCode: null,
  lineIds: lines.map(({ id }) => id),
  lines: lines.map(line => ({ ...line, paid: true })),
})

/** What can't be priced any more must not stop the sale, nor make the bill look paid: `asBefore` stands in. */
function openPartOf(
  context: ServiceContext,
  { fnb_order_id: tableOrderId }: OnlineOrder,
  unsold: ReadonlyMap<string, string>,
  asBefore: () => BillPart | null,
): BillPart | null {
  // Null means that this guest owes nothing more, and it is what lets the bill count as paid.
  if (!tableOrderId || !unpaidOrderItems(context.db, tableOrderId).some(({ id }) => unsold.has(id)))
    return null
  try {
    // The whole table is priced and the guest's lines are picked afterwards, because the service
    // charge is shared by net amount: with 30.000 of a table's 90.000, a guest bears 3.000 of a
    // charge of 9.000.
    const { lines, ...options } = buildFnbBillCart(context, tableOrderId)
    return receiptPartFromPricing(priceCart(context, lines, options), unsold) ?? null
  } catch (error) {
    if (error instanceof AppError) return asBefore()
    throw error
  }
}

const withoutLines = (part: BillPart | null, ids: readonly string[]): BillPart | null =>
  part && { ...part, lines: (part.lines ?? []).filter(({ id }) => !ids.includes(id)) }

/** The open part stays as it is until the table's next sale. */
function moveVoidedSaleReceipt({ db }: ServiceContext, { at, sale }: VoidedSale): void {
  if (!hasContractTable(db, 'online_orders')) return
  // The text search relies on `JSON.stringify` putting no spaces after colons. It also finds sales
  // among the voided receipts, so the receipt is looked up again below.
  const orders = queryAll<OnlineOrder>(
    db,
    "SELECT * FROM online_orders WHERE channel = 'QR_TABLE' AND bill_json LIKE ?",
    [`%"saleId":"${sale.id}"%`],
  )
  for (const order of orders) {
    const bill = readQrBill(order)
    const receipt = bill.receipts.find(({ saleId }) => saleId === sale.id)
    // The history grows only when the bill was changed, so a void that is already noted adds no
    // second entry.
    if (!receipt || !writeQrBill(db, order, withReceiptVoided(bill, receipt, at))) continue
    const before = parseJsonObject(order.history_json)
    const entry = { at, status: order.status, by: null, note: `Struk ${receipt.number} dibatalkan kasir` }
    const history_json = JSON.stringify([...(Array.isArray(before) ? before : []), entry])
    updateRows(db, 'online_orders', { history_json, updated_at: at }, 'id = ?', [order.id])
  }
}
