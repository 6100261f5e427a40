/*
 * Works out what each cart line costs before discounts. loadCartCatalog reads everything the cart
 * refers to in a few queries, and priceLine then prices one line from that snapshot without
 * touching the database. What the queries leave out, such as deleted rows, is missing from the
 * maps, and priceLine refuses a line that asks for it. Quantities are in thousandths, and tiers
 * compare base units, so a selling unit is converted before its tier is looked up.
 */
import { type AppDatabase, hasContractTable, queryAll, queryOne, sqlPlaceholders } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import type { Row } from '../../core/schema/rows'
import { newInvalidError } from '../../shared/errors'
import type { CartLineInput, ModifierOption, SaleCart } from '../cart'
import { amountForQty } from './line-totals'

/** What the catalog says of the things in one cart, read at once however many lines there are. */
export interface CartCatalog {
  variants: ReadonlyMap<string, CatalogVariant>
  /** The prices of this phone's location. */
  locationPrices: ReadonlyMap<string, number>
  /**
   * The tiers of all variants in the cart, mixed; bestTierPrice picks out those of one variant.
   */
  tiers: readonly Row<'price_tiers'>[]
  /**
   * Also null when no variant in the cart has tiers, since the group is then not read.
   */
  customerGroup: string | null
  /**
   * By the id of the variant's own unit row, which is what a line's variantUnitId holds, not by
   * the id of the general unit.
   */
  units: ReadonlyMap<string, SellingUnit>
  modifiers: ReadonlyMap<string, ModifierOption>
}

type CatalogVariant = Row<'item_variants'> &
  Pick<Row<'items'>, 'item_type' | 'taxable' | 'category_id'> & { item_name: string }

/**
 * The factor_milli says how many thousandths of the base unit one of these holds: 12000 for a box
 * of 12.
 */
type SellingUnit = Row<'variant_units'> & { code: string }

/** One line with its price, before discounts. */
export interface CatalogPrice {
  /**
   * The line as it came in; its qtyMilli still counts selling units.
   */
  line: CartLineInput
  itemType: string
  name: string
  sku: string | null
  categoryId: string | null
  taxable: boolean
  /**
   * The variant's own cost, not multiplied by the unit's factor.
   */
  costPrice: number
  unit?: SellingUnit
  /** In base units. */
  qtyMilli: number
  /** The catalog's price per selling unit, and the one that holds for this customer and quantity. */
  basePrice: number
  /**
   * Includes the options, which basePrice does not.
   */
  unitPrice: number
  modifiers: readonly ModifierOption[]
}

export function loadCartCatalog(db: AppDatabase, { lines, customerId }: SaleCart): CartCatalog {
  const ids = [...new Set(lines.map(line => line.variantId))]
  // Runs a query over a list of ids, or none for an empty list. The ids are bound first and the
  // rest after them, so any further placeholder must come after the list in the SQL.
  const many = <R>(sql: (marks: string) => string, values: readonly string[], rest: string[] = []) =>
    values.length === 0 ? [] : queryAll<R>(db, sql(sqlPlaceholders(values)), [...values, ...rest])
  const variants = many<CatalogVariant>(
    marks =>
      `SELECT v.*, i.name AS item_name, i.item_type, i.taxable, i.category_id FROM item_variants v JOIN items i ON i.id = v.item_id WHERE v.id IN (${marks}) AND v.deleted_at IS NULL`,
    ids,
  )
  const tiers = many<Row<'price_tiers'>>(
    marks => `SELECT * FROM price_tiers WHERE variant_id IN (${marks}) AND deleted_at IS NULL`,
    ids,
  )
  const locationPrices = many<{ variant_id: string; price: number }>(
    marks =>
      `SELECT variant_id, price FROM location_prices WHERE variant_id IN (${marks}) AND location_id = ? AND deleted_at IS NULL`,
    ids,
    [requireStoreLocationId(db)],
  )
  const units = many<SellingUnit>(
    marks =>
      `SELECT vu.*, u.code FROM variant_units vu JOIN units u ON u.id = vu.unit_id WHERE vu.id IN (${marks}) AND vu.deleted_at IS NULL`,
    lines.flatMap(line => line.variantUnitId ?? []),
  )
  return {
    variants: new Map(variants.map(variant => [variant.id, variant])),
    locationPrices: new Map(locationPrices.map(row => [row.variant_id, row.price])),
    tiers,
    customerGroup: tiers.length > 0 && customerId ? customerGroupOf(db, customerId) : null,
    units: new Map(units.map(unit => [unit.id, unit])),
    modifiers: loadModifierOptions(
      db,
      lines.flatMap(line => line.modifierOptionIds ?? []),
    ),
  }
}

/** The price of one line. A hook's price stands for everything that the catalog and the options say. */
export function priceLine(
  catalog: CartCatalog,
  line: CartLineInput,
  priceFromHook: number | undefined,
): CatalogPrice {
  const variant = catalog.variants.get(line.variantId)
  if (!variant) throw newInvalidError('Produk tidak ditemukan di katalog')
  const modifiers = modifiersOf(catalog, line)
  const unit = sellingUnitOf(catalog, line)
  // Two boxes of 12 come to 2000 × 12000 / 1000 = 24000, so they earn a tier that starts at 24
  // pieces.
  const qtyMilli = unit ? amountForQty(line.qtyMilli, unit.factor_milli) : line.qtyMilli
  const piecePrice = catalog.locationPrices.get(variant.id) ?? variant.sell_price
  const tierPrice = bestTierPrice(catalog, variant.id, qtyMilli, piecePrice)
  // A unit with its own price keeps it; otherwise the piece price is multiplied up. At 1,000 a
  // piece, a box of 12 without a price costs 12,000. If a tier brings the piece to 900, the box
  // drops to 10,800, but a box with its own price of 10,500 stays there.
  const basePrice = unit?.sell_price ?? perUnit(piecePrice, unit)
  // Only a price that was earned undercuts the unit's own.
  const price = tierPrice < piecePrice ? Math.min(basePrice, perUnit(tierPrice, unit)) : basePrice
  // A given modifierTotal replaces the sum of the options, and modifiersOf then lists none, so
  // nothing is counted twice.
  const extras = line.modifierTotal ?? modifiers.reduce((sum, option) => sum + option.priceDelta, 0)
  // An override replaces the catalog's price but the options still come on top, while a hook's
  // price takes neither. Both are tested for being absent, not for zero, so a reward's price of 0
  // holds.
  return {
    line,
    itemType: variant.item_type,
    name:
      variant.name && variant.is_default !== 1 ? `${variant.item_name} - ${variant.name}` : variant.item_name,
    sku: variant.sku,
    categoryId: variant.category_id,
    taxable: variant.taxable === 1,
    costPrice: variant.cost_price,
    unit,
    qtyMilli,
    basePrice,
    unitPrice: priceFromHook ?? (line.unitPriceOverride ?? price) + extras,
    modifiers,
  }
}

const perUnit = (piecePrice: number, unit: SellingUnit | undefined): number =>
  unit ? amountForQty(piecePrice, unit.factor_milli) : piecePrice

/**
 * An id that occurs twice in the line is charged twice. A deleted option is not in the map and
 * stops the sale rather than dropping out of the price.
 */
function modifiersOf(catalog: CartCatalog, line: CartLineInput): ModifierOption[] {
  if (line.modifierTotal !== undefined) return []
  return (line.modifierOptionIds ?? []).map(id => {
    const option = catalog.modifiers.get(id)
    if (!option) throw newInvalidError('Pilihan tambahan (modifier) tidak ditemukan')
    return option
  })
}

function sellingUnitOf(catalog: CartCatalog, line: CartLineInput): SellingUnit | undefined {
  if (!line.variantUnitId) return undefined
  const unit = catalog.units.get(line.variantUnitId)
  // The first test also catches a unit that was not found, as its variant_id is then undefined. It
  // keeps a line from borrowing the unit, and so the price, of another product.
  if (unit?.variant_id !== line.variantId || unit.for_sale !== 1)
    throw newInvalidError('Satuan jual tidak ditemukan untuk produk ini')
  // Selling units go by whole pieces: 2000 passes, 1500 does not.
  if (line.qtyMilli % 1000 !== 0) throw newInvalidError(`Jumlah ${unit.code} harus bilangan bulat`)
  return unit
}

/** The lowest price that the quantity or the customer's group earns. */
function bestTierPrice(
  { tiers, customerGroup }: CartCatalog,
  variantId: string,
  qtyMilli: number,
  price: number,
): number {
  // A tier without a group is open to everyone, and a quantity equal to the minimum is enough.
  const earned = tiers.filter(
    tier =>
      tier.variant_id === variantId &&
      (!tier.customer_group || tier.customer_group === customerGroup) &&
      qtyMilli >= tier.min_qty_milli,
  )
  // The normal price takes part, so a tier can lower the price but not raise it, and with no
  // earned tier the price stands.
  return Math.min(price, ...earned.map(tier => tier.price))
}

const customerGroupOf = (db: AppDatabase, customerId: string): string | null =>
  queryOne<{ customer_group: string | null }>(db, 'SELECT customer_group FROM customers WHERE id = ?', [
    customerId,
  ])?.customer_group ?? null

/** Options such as "extra shot"; groups that sell no food have no table of them. */
function loadModifierOptions(db: AppDatabase, ids: readonly string[]): Map<string, ModifierOption> {
  if (ids.length === 0 || !hasContractTable(db, 'modifier_options')) return new Map()
  // The column aliases have to match the fields of ModifierOption, as the rows are used as they
  // come.
  const options = queryAll<ModifierOption>(
    db,
    `SELECT o.id AS optionId, g.name AS groupName, o.name, o.price_delta AS priceDelta, o.component_variant_id AS componentVariantId, o.component_qty_milli AS componentQtyMilli FROM modifier_options o JOIN modifier_groups g ON g.id = o.group_id WHERE o.id IN (${sqlPlaceholders(ids)}) AND o.deleted_at IS NULL`,
    ids,
  )
  return new Map(options.map(option => [option.optionId, option]))
}
