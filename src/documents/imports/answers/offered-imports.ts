/*
 * Decides which imports a person is offered and what each one is made of: importer, label,
 * columns, template and place in the move from another program. Everything starts from the
 * purpose, which looks up its importer in one record; the columns then depend on the context or
 * the database. The import page, the templates and the migration steps draw on the same labels and
 * columns, so they can't contradict each other.
 */
import { productImporter } from '../../../catalog/import/product-importer'
import { type AppDatabase, hasContractTable } from '../../../core/database'
import { hasPermission, type ServiceContext } from '../../../core/service-context'
import { receivableImportColumns } from '../../../customers/import/columns'
import { payerImporter } from '../../../dues/members/import/payer-importer'
import { type NamedFile, namedFile, xlsxFile } from '../../named-file'
import { type Importer, importColumnsFor } from '../importer'
import { loadImportMigration } from '../memory'
import { buildImportTemplateWorkbook, importTemplateCsvText } from '../workbooks'

/**
 * The kinds with a description and a template of their own; receivables have neither.
 */
export type ImportKind = 'customers' | 'products'

/** What a file is picked for. Receivables are customers, of whom the file says no more than what they owe. */
export type ImportPurpose = ImportKind | 'receivables'

/**
 * Customers and receivables share payerImporter, and so its permission too; what sets them apart
 * is the columns. The slug goes into file names, as in templat-impor-produk.
 */
export const importPurposes: Record<ImportPurpose, { importer: Importer; label: string; slug: string }> = {
  customers: { importer: payerImporter, label: 'Pelanggan', slug: 'pelanggan' },
  products: { importer: productImporter, label: 'Produk', slug: 'produk' },
  receivables: { importer: payerImporter, label: 'Saldo piutang', slug: 'saldo-piutang' },
}

/**
 * Receivables answer "Pelanggan" here, because their rows are customers; their own label remains
 * "Saldo piutang".
 */
export const importKindLabel = (purpose: ImportPurpose): string =>
  importPurposes[purpose === 'receivables' ? 'customers' : purpose].label

/**
 * May be empty for receivables, and loadMigrationSteps then leaves that step out.
 */
export const columnsOfPurpose = (context: ServiceContext, purpose: ImportPurpose) =>
  purpose === 'receivables'
    ? receivableImportColumns(context.db)
    : importColumnsFor(context, importPurposes[purpose].importer)

const mayImport = (context: ServiceContext, purpose: ImportPurpose): boolean =>
  hasPermission(context, importPurposes[purpose].importer.permission)

/**
 * Also the order in which the page shows them.
 */
const offeredImportKinds: readonly ImportKind[] = ['customers', 'products']

/** For the page of imports and its guide. */
export const loadOfferedImports = (context: ServiceContext) =>
  offeredImportKinds.map(kind => ({ kind, ...subjectOf(context, kind), allowed: mayImport(context, kind) }))

const subjectOf = (context: ServiceContext, kind: ImportKind) => ({
  label: importKindLabel(kind),
  description: importKindDescription(context.db, kind),
  columns: columnsOfPurpose(context, kind),
})

function importKindDescription(db: AppDatabase, kind: ImportKind): string {
  if (kind === 'products') return 'Barang dengan kategori, satuan, harga jual, SKU / barcode, dan stok awal.'
  // Names only the balances whose tables this database has, in the order written here. With
  // loyalty_ledger and receivables but no customer_credits, the list ends in "limit kredit, poin
  // member, piutang".
  const balances = Object.entries({
    loyalty_ledger: ', poin member',
    customer_credits: ', saldo deposit',
    receivables: ', piutang',
  }).flatMap(([table, words]) => (hasContractTable(db, table) ? words : []))
  return `Nama, nomor HP, e-mail, alamat, catatan, tanggal lahir, grup harga, limit kredit${balances.join('')}. Nomor HP wajib diisi dan dipakai untuk mengenali pelanggan: nomor yang sama = data diperbarui, tidak dobel.`
}

export function buildImportTemplate(
  context: ServiceContext,
  kind: ImportKind,
  format: 'xlsx' | 'csv',
): NamedFile {
  // Both formats are built from the same subject, so their columns agree with those the page
  // lists. No permission is checked here.
  const subject = subjectOf(context, kind)
  const baseName = `templat-impor-${importPurposes[kind].slug}`
  return format === 'xlsx'
    ? xlsxFile(baseName, buildImportTemplateWorkbook(subject))
    : namedFile(`${baseName}.csv`, importTemplateCsvText(subject), 'text/csv')
}

interface MigrationStep {
  key: ImportPurpose
  title: string
  description: string
}

/**
 * The numbers are part of the titles, so a change of order must change them as well. Only the last
 * step can be missing without leaving a gap.
 */
const migrationSteps: readonly MigrationStep[] = [
  { key: 'products', title: '1. Produk', description: 'Nama, harga jual, stok, SKU atau barcode.' },
  {
    key: 'customers',
    title: '2. Pelanggan',
    description: 'Nama dan nomor HP, juga alamat, tanggal lahir, poin, dan saldo bila ada.',
  },
  {
    key: 'receivables',
    title: '3. Saldo piutang (tidak wajib)',
    description: 'Nama, nomor HP, dan sisa piutang tiap pelanggan. Impor ulang tidak membuat piutang kedua.',
  },
]

/** Moving over from another program, and how far this phone has come. */
export function loadMigrationSteps(context: ServiceContext) {
  // Keyed by purpose. A step that was never recorded has no entry, so its importedRows is
  // undefined rather than 0.
  const done = loadImportMigration(context.db)
  return migrationSteps
    .filter(({ key }) => columnsOfPurpose(context, key).length > 0)
    .map(step => ({
      ...step,
      noun: importPurposes[step.key].label.toLowerCase(),
      importedRows: done.get(step.key),
      allowed: mayImport(context, step.key),
    }))
}
