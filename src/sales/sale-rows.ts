/*
 * Writes the rows of one sale: its head, its items, its payments, and the account and customer
 * credit entries that follow from them. Everything is read from one SaleInMaking, so the rows
 * agree on ids, time, outlet and shift. None of the functions opens a transaction; the caller has
 * to hold one, or a failure halfway leaves part of a sale behind. Payments keep the amount handed
 * over, while the accounts get what remains after change.
 */
import { insertAccountTransaction, resolvePaymentCashAccountId } from '../cash/accounts'
import { insertRow, updateRows } from '../core/database'
import type { actIds } from '../core/ids'
import type { Row } from '../core/schema/rows'
import type { ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { postCustomerCreditEntry } from '../customers/credit'
import { loadPaymentSettings } from '../group/payment-settings'
import type { CartPricing, PricedLine, SaleCart } from './cart'
import type { CheckoutRequest } from './checkout'
import { amountForQty } from './pricing/line-totals'
import { listSaleHooks } from './sale-hooks'
import { type CostComponent, componentCost } from './stock/bundles'
import { creditPaid, type PaymentInput, type Tender } from './tender'

/** Everything that the rows of one sale share. */
export interface SaleInMaking {
  id: string
  number: string
  /**
   * One moment for the whole sale, used for its rows, its account entries and its hooks.
   */
  at: string
  locationId: string
  /** None for what is paid from credit while no shift is open. */
  shiftId: string | undefined
  request: CheckoutRequest
  cart: SaleCart
  pricing: CartPricing
  /**
   * As handed over, with the change still in them; receivePayments takes it off.
   */
  payments: readonly PaymentInput[]
  tender: Tender
  /** Bundles with their components. */
  components: ReadonlyMap<string, readonly CostComponent[]>
  /**
   * Asked with a table's name, once for each row to be written.
   */
  ids: ReturnType<typeof actIds>
}

/**
 * A bundle costs what its components cost together. One without an entry in the map falls back to
 * the cost price of the line.
 */
function costOf({ components }: SaleInMaking, line: PricedLine): number {
  const parts = line.itemType === 'COMPOSITE' ? components.get(line.variantId) : undefined
  return parts ? componentCost(parts) : line.costPrice
}

/**
 * Must use the same costOf as insertSaleItem, so that the cost of the sale and the snapshots of
 * its lines rest on the same figures.
 */
export function insertSale({ db, user }: ServiceContext, sale: SaleInMaking): void {
  const { request, pricing, tender } = sale
  insertRow(db, 'sales', {
    id: sale.id,
    number: sale.number,
    at: sale.at,
    shift_id: sale.shiftId,
    user_id: user.id,
    customer_id: request.customerId,
    location_id: sale.locationId,
    status: 'COMPLETED',
    payment_status: 'PAID',
    subtotal: pricing.subtotal,
    discount_total: pricing.discountTotal,
    tax_total: pricing.taxTotal,
    tax_inclusive: pricing.taxInclusive,
    rounding_adjustment: pricing.roundingAdjustment,
    grand_total: pricing.grandTotal,
    paid_total: tender.applied,
    change_amount: tender.change,
    due_amount: tender.due,
    cost_total: pricing.lines.reduce((sum, line) => sum + amountForQty(costOf(sale, line), line.qtyMilli), 0),
    note: request.note,
    idempotency_key: request.idempotencyKey,
    created_at: sale.at,
    updated_at: sale.at,
  })
}

export function insertSaleItem(context: ServiceContext, sale: SaleInMaking, line: PricedLine): void {
  const { totals, modifiers } = line
  // Drawn once and kept, because the hooks need the id of the row that was just written.
  const saleItemId = sale.ids('sale_items')
  const isBundle = line.itemType === 'COMPOSITE'
  insertRow(context.db, 'sale_items', {
    id: saleItemId,
    sale_id: sale.id,
    variant_id: line.variantId,
    item_type: line.itemType,
    name_snapshot: line.name,
    sku: line.sku,
    qty_milli: line.qtyMilli,
    base_price: line.basePrice,
    unit_price: line.unitPrice,
    line_discount: totals.lineDiscount,
    cart_discount_share: totals.cartDiscountShare,
    net: totals.net,
    tax: totals.tax,
    total: totals.total,
    cost_snapshot: costOf(sale, line),
    promotion_id: line.promotionId ?? null,
    note: line.note ?? null,
    components_json: isBundle ? JSON.stringify(sale.components.get(line.variantId) ?? []) : null,
    modifiers_json: modifiers.length > 0 ? JSON.stringify(modifiers) : null,
    uom_code: line.unitCode ?? null,
    uom_factor_milli: line.unitFactorMilli ?? null,
  })
  // The hooks run after the insert, so they can refer to the item's row. One that throws stops the
  // sale.
  const { at, locationId, id: saleId, number: saleNumber } = sale
  for (const hook of listSaleHooks())
    hook.onSaleLine?.(context, { at, line, locationId, saleId, saleItemId, saleNumber })
}

/**
 * Takes the change off the cash payments in their order, never more than a payment holds. With
 * 100,000 in cash for a sale of 70,000 the payment row says 100,000 and the account gets 70,000.
 */
export function receivePayments(context: ServiceContext, sale: SaleInMaking): void {
  const { payments, request, ids } = sale
  let change = sale.tender.change
  for (const payment of payments) {
    insertPayment(context, sale, payment)
    // Change beyond this payment moves on to the next cash one: 30,000 of change against cash of
    // 20,000 and 50,000 takes 20,000, then 10,000, and books 0 and 40,000.
    const returned = payment.method === 'CASH' ? Math.min(change, payment.amount) : 0
    change -= returned
    bookPayment(context, sale, payment, payment.amount - returned)
  }
  // Credit is posted as one negative entry for the whole sale, apart from the cash accounts. A
  // sale paid this way must have a customer, as the entry belongs to one.
  const credit = creditPaid(payments)
  if (credit > 0) {
    postCustomerCreditEntry(context, {
      id: ids('customer_credits'),
      customerId: request.customerId!,
      amount: -credit,
      kind: 'PAYMENT',
      note: `Pembayaran ${sale.number}`,
      refType: 'sale',
      refId: sale.id,
      at: sale.at,
    })
  }
}

function insertPayment(context: ServiceContext, sale: SaleInMaking, { method, amount }: PaymentInput): void {
  insertRow(context.db, 'payments', {
    id: sale.ids('payments'),
    sale_id: sale.id,
    at: sale.at,
    method,
    amount,
    shift_id: sale.shiftId,
    ...paymentVerificationFields(context, method, sale.at),
    created_at: sale.at,
  })
}

/** These move nothing on a cash account, and need nobody to look at a bank statement. */
const WITHOUT_ACCOUNT = ['STORE_CREDIT', 'GIFT_CARD']

function bookPayment(
  { db, user }: ServiceContext,
  sale: SaleInMaking,
  { method, accountId }: PaymentInput,
  amount: number,
): void {
  // Zero is a normal case here: a cash payment that went back entirely as change has its payment
  // row but no account entry.
  if (amount <= 0 || WITHOUT_ACCOUNT.includes(method)) return
  insertAccountTransaction(db, {
    id: sale.ids('account_transactions'),
    account_id: accountId ?? resolvePaymentCashAccountId(db, method),
    at: sale.at,
    direction: 'IN',
    amount,
    category: 'SALE',
    ref_type: 'sale',
    ref_id: sale.id,
    note: `${sale.number} (${method})`,
    user_id: user.id,
  })
}

type VerificationFields = Pick<
  Row<'payments'>,
  'verification_status' | 'verified_by' | 'verified_at' | 'verify_note'
>

/** Money that nobody can count in the drawer waits for somebody to see it arrive. */
function paymentVerificationFields(
  { db, user }: ServiceContext,
  method: string,
  at: string,
): VerificationFields {
  // The three fields stay empty for payments that need no check as well as for those still
  // waiting; the status tells them apart, null or PENDING.
  const open = { verified_by: null, verified_at: null, verify_note: null }
  if (method === 'CASH' || WITHOUT_ACCOUNT.includes(method)) return { verification_status: null, ...open }
  // With the setting off, the cashier who records the sale counts as the verifier, at the time of
  // the sale.
  if (loadPaymentSettings(db).requireVerification) return { verification_status: 'PENDING', ...open }
  return verifiedBy(user.id, at)
}

const verifiedBy = (userId: string, at: string): VerificationFields => ({
  verification_status: 'VERIFIED',
  verified_by: userId,
  verified_at: at,
  verify_note: 'Dikonfirmasi kasir saat transaksi',
})

/** In the transaction that records them: the officer has seen this money on the account. */
export function markPaymentsVerified({ db, user }: ServiceContext, saleId: string): void {
  // Limits the update to waiting payments: cash keeps its null status, and a payment verified
  // earlier keeps its first verifier and time.
  const open = "sale_id = ? AND verification_status = 'PENDING'"
  updateRows(db, 'payments', verifiedBy(user.id, nowIso()), open, [saleId])
}
