/*
 * Turns sold session packages into quota entries that later uses can draw on. Both hook steps find
 * the packages through packageLines: before the sale it refuses a cart that holds one but names no
 * customer, and after the sale it books a GRANT for each such line. The second step relies on the
 * first for its customer id.
 */
import { type AppDatabase, hasContractTable, queryAll } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { formatUtcTimestamp } from '../../core/time'
import { insertQuotaEntry, NEVER_EXPIRES } from '../../customers/quotas'
import { AppError, newInvalidError } from '../../shared/errors'
import type { CartPricing, SaleCart } from '../cart'
import type { FinishedSale, SaleHook } from '../sale-hooks'

/** A package of sessions becomes a quota of the customer who buys it. */
export const sessionPackageSaleHook: SaleHook = {
  key: 'care-packages',
  checkPricedCart: requireCustomerForSessionPackage,
  afterSale: grantSessions,
}

/** Also those that are switched off: who still sells one owes its sessions. */
const listSesiPackages = (db: AppDatabase): Row<'laundry_packages'>[] =>
  queryAll(
    db,
    "SELECT * FROM laundry_packages WHERE unit = 'sesi' AND deleted_at IS NULL ORDER BY name COLLATE NOCASE",
  )

function packageLines(db: AppDatabase, { lines }: CartPricing) {
  if (!hasContractTable(db, 'laundry_packages')) return []
  const packages = listSesiPackages(db)
  return lines.flatMap(line => {
    // Several packages can share one variant. The list is sorted by name, so the last name wins.
    const sold = packages.findLast(({ sale_variant_id }) => sale_variant_id === line.variantId)
    return sold ? { line, sold } : []
  })
}

function requireCustomerForSessionPackage(
  { db }: ServiceContext,
  { cart, pricing }: { cart: SaleCart; pricing: CartPricing },
): void {
  if (cart.customerId) return
  const [first] = packageLines(db, pricing)
  if (first)
    throw new AppError(
      'CUSTOMER_REQUIRED',
      `Pilih pelanggan untuk menjual ${first.line.name} (sesi disimpan per pelanggan)`,
    )
}

function grantSessions(
  context: ServiceContext,
  { at, cart, pricing, saleId, saleNumber }: FinishedSale,
): void {
  for (const { line, sold } of packageLines(context.db, pricing)) {
    // Quantities are in thousandths: 2000 is 2 packages, while 2500 gives 2.5 and is refused. With
    // a quota_milli of 10000, 2 packages become one entry of 20000.
    const units = line.qtyMilli / 1000
    if (!Number.isInteger(units)) throw newInvalidError(`Jumlah paket ${sold.name} harus bilangan bulat`)
    // Counted from the time of the sale, in milliseconds per day. With valid_days below 1 this
    // date goes unused and NEVER_EXPIRES is stored.
    const end = new Date(Date.parse(at) + sold.valid_days * 86_400_000)
    insertQuotaEntry(context, at, {
      customer_id: cart.customerId,
      package_id: sold.id,
      kind: 'GRANT',
      qty_milli: units * sold.quota_milli,
      expires_at: sold.valid_days < 1 ? NEVER_EXPIRES : formatUtcTimestamp(end),
      ref_type: 'sale',
      ref_id: saleId,
      note: units > 1 ? `${saleNumber} ×${units}` : saleNumber,
    })
  }
}
