/*
 * Decides which catalog product an import row means, working on the maps of the catalog copy and
 * not on the database. A lookup answers with a product, with a refusal to show the user, or with
 * neither, which means a new product. The codes must be checked for conflicts before the lookup,
 * because the lookup prefers the SKU and doesn't notice a barcode that belongs to another product.
 */
import {
  type CatalogCopy,
  type CatalogProduct,
  type CodeHolder,
  isSystemProduct,
  nameKey,
} from './catalog-copy'

/** What a row knows a product by. */
export interface ProductKeys {
  name: string
  sku?: string
  barcode?: string
}

/** Neither for a new product. */
interface Found {
  product?: CatalogProduct
  refusal?: string
}

const holdersOf = ({ variantsBySku, variantsByBarcode }: CatalogCopy, { sku, barcode }: ProductKeys) => ({
  ofSku: sku ? variantsBySku.get(sku) : undefined,
  ofBarcode: barcode ? variantsByBarcode.get(barcode) : undefined,
})

/** Why a row's codes can't lead to one product. */
export function codeConflicts(catalog: CatalogCopy, keys: ProductKeys): string[] {
  const { sku, barcode } = keys
  const { ofSku, ofBarcode } = holdersOf(catalog, keys)
  const conflicts: string[] = []
  // A unit's barcode, such as that of a crate, can't be a product's own barcode, so it conflicts
  // even in a row for the very product that has the unit.
  const use = barcode && catalog.unitBarcodes.get(barcode)
  if (use)
    conflicts.push(`barcode "${barcode}" sudah dipakai satuan ${use.unit_code} produk "${use.item_name}"`)
  // Products are compared as objects, which works because both maps are built from the same list.
  // An SKU and a barcode on two variants of one product are therefore no conflict here.
  if (ofSku && ofBarcode && ofSku.product !== ofBarcode.product) {
    conflicts.push(
      `SKU "${sku}" milik "${ofSku.product.item.name}" tetapi barcode "${barcode}" milik "${ofBarcode.product.item.name}"`,
    )
  }
  return conflicts
}

/** By SKU, else by barcode, else by name. A file changes only plain goods with one variant. */
export function findProductOfRow(catalog: CatalogCopy, keys: ProductKeys): Found {
  const { ofSku, ofBarcode } = holdersOf(catalog, keys)
  const holder = ofSku ?? ofBarcode
  if (!holder) return matchProductByName(catalog, keys)
  const problem = whyNotByCode(holder, keys)
  const code = ofSku ? `SKU "${keys.sku}"` : `barcode "${keys.barcode}"`
  return problem ? { refusal: `${code} ${problem}` } : { product: holder.product }
}

/**
 * Answers undefined when the row may change the holder. System items are tested first, whatever
 * their type, and the variants only once the product is known to be a plain good.
 */
function whyNotByCode({ product, variant }: CodeHolder, { sku }: ProductKeys): string | undefined {
  const { name, item_type } = product.item
  if (isSystemProduct(product)) return 'sudah dipakai item sistem'
  if (item_type === 'COMPOSITE') return `milik paket barang "${name}" — paket barang diubah lewat menu Produk`
  if (item_type !== 'STOCKED_GOOD') return `sudah dipakai jasa / menu "${name}"`
  if (variant.is_default !== 1 || hasSeveralVariants(product))
    return `milik produk bervarian "${name}" — ubah lewat menu Produk`
  // This can be true only for a holder found by barcode, since one found by SKU has that very SKU.
  // A row with SKU G1 and the barcode of a product with SKU K1 is refused, while a product without
  // an SKU would take G1.
  if (sku && variant.sku && variant.sku !== sku)
    return `sudah dipakai produk "${name}" (SKU ${variant.sku}) — samakan SKU atau ganti barcode`
  return undefined
}

/**
 * Reached when neither code has a holder. Two goods with one name can't be told apart, so the row
 * must give an SKU.
 */
function matchProductByName({ goodsByName }: CatalogCopy, keys: ProductKeys): Found {
  const goods = goodsByName.get(nameKey(keys.name)) ?? []
  if (goods.length === 0) return {}
  if (goods.length > 1)
    return { refusal: `ada ${goods.length} barang bernama "${keys.name}" — isi SKU agar tidak tertukar` }
  const refusal = whyNotByName(goods[0], keys)
  return refusal ? { refusal } : { product: goods[0] }
}

function whyNotByName(product: CatalogProduct, { name, sku }: ProductKeys): string | undefined {
  const { item, variant } = product
  if (item.item_type === 'COMPOSITE')
    return `"${name}" adalah paket barang — paket barang diubah lewat menu Produk`
  if (hasSeveralVariants(product)) return `"${name}" punya beberapa varian — ubah lewat menu Produk`
  // An SKU that comes this far belongs to no variant in the copy, so it differs from any that the
  // product has: "teh" with T2 doesn't overwrite "Teh" with T1. A new barcode is no obstacle and
  // counts as a change.
  if (sku && variant.sku && variant.sku !== sku)
    return `nama sama dengan produk "${item.name}" yang SKU-nya ${variant.sku} — samakan SKU atau ganti nama`
  return undefined
}

/**
 * Archived variants don't count: one active and one archived variant still make a product that a
 * file may change.
 */
const hasSeveralVariants = ({ variants }: CatalogProduct): boolean =>
  variants.filter(({ archived }) => archived !== 1).length > 1
