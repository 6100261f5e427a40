/*
 * Turns a priced cart and its payments into one stored sale inside a single database transaction.
 * A request whose key is already stored gets the earlier sale's id back. Otherwise one step
 * gathers and checks what the sale needs, and a second step writes it, so a refused cart stops
 * before the sale row exists. Both steps share one in-memory sale object, which carries the
 * pricing, the tender, the document number and the ids. The variant for agreed amounts takes the
 * same path with stock hooks switched off and line promotions and rounding disabled.
 */
import { findOpenStaffShift, requireOpenShift } from '../cash/shifts'
import { insertAuditLog } from '../core/audit-log'
import { type AppDatabase, execute, inTransaction, queryOne } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import { nextDocumentNumber } from '../core/document-numbers'
import { actIds } from '../core/ids'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { appClock, formatUtcTimestamp } from '../core/time'
import { requireBusinessProfile } from '../group/business-profile'
import { newNotFoundError } from '../shared/errors'
import type { CartLineInput, PricedLine } from './cart'
import { checkDiscountRights } from './pricing/manual-discount'
import { priceCart, toSaleCart } from './pricing/pricing'
import { listSaleHooks } from './sale-hooks'
import { insertSale, insertSaleItem, receivePayments, type SaleInMaking } from './sale-rows'
import { type CostComponent, loadComponentCosts, refreshVariantCostFromComponents } from './stock/bundles'
import { withoutStockHooks } from './stock/stock-switch'
import { isHeldAlready, type PaymentInput, requireFullTender } from './tender'

export interface CheckoutRequest {
  /** The same key never makes a second sale: it answers the first. */
  idempotencyKey: string
  /**
   * The line keys matter beyond display: when amounts are agreed, they tell pricing which lines to
   * leave out of promotions.
   */
  lines: readonly CartLineInput[]
  /**
   * Entries below 1 are dropped before any check, so an empty payment field neither counts as
   * tender nor influences whether a shift is needed.
   */
  payments: readonly PaymentInput[]
  note?: string
  customerId?: string
}

export interface CheckoutResult {
  saleId: string
}

/**
 * Records dues, gifts and other income as a sale. Their amounts are agreed already: nothing is rounded, no
 * promotion makes a bill cheaper, and no stock moves.
 */
export function checkoutSaleWithoutStock(context: ServiceContext, request: CheckoutRequest): CheckoutResult {
  requirePermission(context, 'sales.checkout')
  // The whole checkout runs inside the callback, so the switch covers the sale hooks that are
  // called in it.
  return withoutStockHooks(() => checkoutSale(context, request, { amountsAgreed: true }))
}

/** Turns a cart and its payments into one paid sale, or writes nothing. */
export function checkoutSale(
  context: ServiceContext,
  request: CheckoutRequest,
  { amountsAgreed = false } = {},
): CheckoutResult {
  // Pricing, numbering and writing share this transaction, so a refusal late in the process also
  // undoes what earlier steps stored.
  return inTransaction(context.db, () => checkoutTransaction(context, request, amountsAgreed))
}

function checkoutTransaction(
  context: ServiceContext,
  request: CheckoutRequest,
  amountsAgreed: boolean,
): CheckoutResult {
  // Looked up before any check, so a repeated request still gets its answer after the shift was
  // closed or the customer deleted. The key alone decides: the new cart isn't compared with the
  // stored one.
  const stored = queryOne<{ id: string }>(context.db, 'SELECT id FROM sales WHERE idempotency_key = ?', [
    request.idempotencyKey,
  ])
  if (stored) return { saleId: stored.id }
  const sale = prepareSale(context, request, amountsAgreed)
  writeSale(context, sale)
  return { saleId: sale.id }
}

/** Prices the cart and checks everything that can be refused. */
function prepareSale(
  context: ServiceContext,
  request: CheckoutRequest,
  amountsAgreed: boolean,
): SaleInMaking {
  const { db } = context
  const { idempotencyKey, lines, customerId } = request
  const payments = request.payments.filter(payment => payment.amount >= 1)
  // Money that is held already can be recorded without an open shift, and the sale's shift id may
  // then be undefined. Other payments stop here when no shift is open.
  const shift = isHeldAlready(payments) ? findOpenStaffShift(context) : requireOpenShift(context)
  const profile = requireBusinessProfile(db)
  const locationId = requireStoreLocationId(db)
  // One clock reading serves pricing, the document number and the sale's timestamp, so they can't
  // fall on different sides of a date change.
  const now = appClock()
  if (customerId) requireLiveCustomer(db, customerId)
  const cart = toSaleCart(lines, customerId)
  // With agreed amounts every line key is excluded and rounding is off; otherwise the excluded set
  // is empty and the total is rounded.
  const pricing = priceCart(context, lines, {
    customerId,
    now,
    excludedKeys: new Set(amountsAgreed ? lines.map(line => line.key) : []),
    rounded: !amountsAgreed,
  })
  // Hooks see the finished pricing and may refuse by throwing. They run before the discount,
  // tender and numbering steps, and before the sale is written.
  for (const hook of listSaleHooks()) hook.checkPricedCart?.(context, { cart, pricing, locationId })
  checkDiscountRights(context, pricing, profile.max_cashier_discount_bps)
  // Uses the filtered payments, the same ones that are stored with the sale. The result also
  // supplies the applied, change and due amounts for the audit log.
  const tender = requireFullTender(context, pricing.grandTotal, payments, customerId)
  // Ids for the sale's rows come from a function made from the request's key, which travels with
  // the sale to the code that inserts the rows.
  const ids = actIds(idempotencyKey)
  return {
    id: ids('sales'),
    number: nextDocumentNumber(db, profile.invoice_prefix, now, 'INV'),
    at: formatUtcTimestamp(now),
    locationId,
    shiftId: shift?.id,
    request,
    cart,
    pricing,
    payments,
    tender,
    components: refreshBundleCosts(db, pricing.lines),
    ids,
  }
}

/**
 * Writes the prepared sale. The sale row goes in first, as items and payments belong to it, and
 * the hooks run once those are in place, so they can read the complete sale. A throw at any step
 * undoes the whole sale through the surrounding transaction.
 */
function writeSale(context: ServiceContext, sale: SaleInMaking): void {
  const { db, user } = context
  const { id, number, at, cart, pricing, tender } = sale
  insertSale(context, sale)
  for (const line of pricing.lines) insertSaleItem(context, sale, line)
  receivePayments(context, sale)
  // Adds to the stored count in SQL instead of writing back a number read during pricing.
  for (const promotionId of pricing.appliedPromotionIds)
    execute(db, 'UPDATE promotions SET usage_count = usage_count + 1 WHERE id = ?', [promotionId])
  for (const hook of listSaleHooks())
    hook.afterSale?.(context, { at, cart, pricing, saleId: id, saleNumber: number })
  insertAuditLog(db, user.id, 'CREATE', 'sales', {
    entityId: id,
    after: {
      number,
      grandTotal: pricing.grandTotal,
      paid: tender.applied,
      change: tender.change,
      due: tender.due,
      discountTotal: pricing.discountTotal,
    },
  })
}

function requireLiveCustomer(db: AppDatabase, id: string): void {
  // A deleted customer is refused in the same way as an unknown one.
  if (!queryOne(db, 'SELECT id FROM customers WHERE id = ? AND deleted_at IS NULL', [id]))
    throw newNotFoundError('Pelanggan')
}

/** The components of each bundle in the cart, whose own cost price is brought up to date. */
function refreshBundleCosts(
  db: AppDatabase,
  lines: readonly PricedLine[],
): ReadonlyMap<string, readonly CostComponent[]> {
  const bundles = lines.filter(line => line.itemType === 'COMPOSITE').map(line => line.variantId)
  // A bundle that stands on two lines is loaded and refreshed once.
  const ids = [...new Set(bundles)]
  const components = loadComponentCosts(db, ids)
  // Runs after pricing, so the new cost price doesn't alter the pricing result already made for
  // this cart.
  for (const id of ids) refreshVariantCostFromComponents(db, id)
  return components
}
