/*
 * Imports what customers have left of their laundry packages, as one grant for each customer and
 * package. Preparing loads customers by phone number and packages by name; planning resolves a row
 * against both and looks for the grant of an earlier import. That grant decides the rest: none
 * means a new one, an unused one is corrected in place, and a used one can no longer be changed.
 * Customers and packages must exist beforehand, as nothing here creates them.
 */
import { insertAuditLog } from '../../core/audit-log'
import {
  type AppDatabase,
  hasContractTable,
  queryAll,
  queryOne,
  sqlPlaceholders,
  updateRows,
} from '../../core/database'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { ImportCellError } from '../../documents/imports/cell-error'
import {
  type ImportColumn,
  type Importer,
  type ImportRowContext,
  type ImportRowResult,
  importOpening,
} from '../../documents/imports/importer'
import { formatMilliDecimal, parseImportMilli } from '../../documents/imports/number-cells'
import {
  claimInFileKey,
  readDateCell,
  readImportCell,
  readTextCell,
  requireImportCell,
} from '../../documents/imports/row-readers'
import { parseImportPhone } from '../../documents/imports/text-cells'
import { AppError } from '../../shared/errors'
import { normalizePhoneLocal } from '../../shared/phones'
import { customerMergeIds } from '../families'
import { insertQuotaEntry, NEVER_EXPIRES } from '../quotas'
import { customersByPhone } from './customer-importer'

/** What customers have left of their packages. The same file again corrects a grant as long as nobody has used it. */
export const quotaImporter: Importer<QuotaImportRun, QuotaImportPlan> = {
  kind: 'quotas',
  permission: 'services.manage',
  entity: 'laundry_quota_txns',
  // A function, because the table is a constant defined further down and cannot be read yet when
  // this object is built.
  columns: () => columns,
  loadExisting: prepareQuotaImport,
  planRow: planQuotaImportRow,
  applyRow: applyQuotaImportRow,
}

// biome-ignore format: a table
const columns: readonly ImportColumn[] = [
  {
    key: 'telepon', required: true, keepAsText: true,
    aliases: ['phone', 'hp', 'no_hp', 'nomor_hp', 'telp', 'whatsapp', 'wa'],
    hint: '08xx atau +62xx', example: '0812-3456-7890',
    note: 'Nomor HP dipakai untuk mengenali pelanggan. Pelanggan dengan nomor ini harus sudah ada',
  },
  {
    key: 'nama', aliases: ['name', 'nama_pelanggan', 'pelanggan', 'customer'],
    hint: 'Teks, maks. 120 huruf', example: 'Siti Aminah', note: 'Hanya untuk memudahkan membaca file. Boleh kosong',
  },
  {
    key: 'paket', required: true, aliases: ['nama_paket', 'package', 'paket_langganan'],
    hint: 'Nama paket di menu Paket', example: 'Langganan 30 kg', note: 'Paket harus sudah dibuat di HP ini',
  },
  {
    key: 'sisa_kuota', required: true, aliases: ['sisa', 'kuota', 'sisa_kg', 'sisa_pcs', 'remaining'],
    hint: 'Angka (kg boleh koma: 12,5; pcs bulat)', example: '12,5', note: 'Sisa kuota yang masih bisa dipakai',
  },
  {
    key: 'berlaku_sampai', aliases: ['kedaluwarsa', 'expired', 'expiry', 'masa_berlaku', 'tanggal_berlaku'],
    hint: 'dd/mm/yyyy', example: '31/12/2026', note: 'Kosong = tanpa batas waktu',
  },
]

type Package = Row<'laundry_packages'>

interface QuotaImportRun {
  context: ServiceContext
  /**
   * The oldest customer of a number comes first, and that is the one a row means.
   */
  customers: ReadonlyMap<string, readonly { id: string }[]>
  /** By their names in lower case, with "paket " before it and without. */
  packages: ReadonlyMap<string, Package>
  /**
   * Under the customer's family and the package together, so one customer may have several rows
   * for different packages.
   */
  firstRows: Map<string, number>
}

interface QuotaImportPlan {
  customerId: string
  packageId: string
  /**
   * In thousandths of the package's unit: 12,5 kg is 12500.
   */
  qtyMilli: number
  /**
   * Always filled: without a last day it holds `NEVER_EXPIRES`.
   */
  expiresAt: string
  /** The grant of an earlier import. */
  grantId?: string
}

function prepareQuotaImport(context: ServiceContext): QuotaImportRun {
  const { db } = context
  // Checked before the query below, which would fail on a database without these tables.
  if (!hasContractTable(db, 'laundry_quota_txns') || !hasContractTable(db, 'laundry_packages'))
    throw new AppError('NOT_AVAILABLE', 'Impor kuota paket belum tersedia di aplikasi ini')
  const packages = new Map<string, Package>()
  for (const sold of queryAll<Package>(db, 'SELECT * FROM laundry_packages WHERE deleted_at IS NULL')) {
    const name = sold.name.trim().toLowerCase()
    // "Langganan 30 kg" is found as "langganan 30 kg" and as "paket langganan 30 kg". If two
    // packages lead to the same key, the first one loaded keeps it.
    for (const key of [name, `paket ${name}`]) if (!packages.has(key)) packages.set(key, sold)
  }
  return { context, customers: customersByPhone(db), packages, firstRows: new Map() }
}

function planQuotaImportRow(run: QuotaImportRun, row: ImportRowContext): QuotaImportPlan | undefined {
  const { db } = run.context
  const { customer, sold, qtyMilli, lastDay } = readQuotaCells(run, row)
  if (!customer || !sold || !qtyMilli || row.result.errors.length > 0) return undefined
  // Entries may still stand under ids that were merged into this customer, so the search for a
  // grant covers them all. The first id stands for the family, both in the key for duplicates and
  // as owner of a new grant; two numbers of one family thus collide as they should.
  const family = customerMergeIds(db, customer.id)
  if (!claimInFileKey(row, run.firstRows, `${family[0]}|${sold.id}`, 'pelanggan & paket yang'))
    return undefined
  // The end of that day in Jakarta.
  const expiresAt = lastDay ? `${lastDay}T16:59:59.999Z` : NEVER_EXPIRES
  const current = findImportedGrant(db, sold.id, family)
  const plan = { customerId: family[0], packageId: sold.id, qtyMilli, expiresAt, grantId: current?.id }
  // Comes after the search, as it needs the old grant to tell a new row from a corrected or an
  // unchanged one.
  tellWhatChanges(row.result, plan, sold, current)
  return plan
}

/**
 * The order of the calls is the order of the messages: an empty row complains of the package, then
 * the phone, then the quota. The name serves the label alone and is not compared with the
 * customer's.
 */
function readQuotaCells({ customers, packages }: QuotaImportRun, row: ImportRowContext) {
  const { errors } = row.result
  const phone = readImportCell(row, 'telepon', parseImportPhone)
  const name = readTextCell(row, 'nama', 120)
  const packageName = readTextCell(row, 'paket', 80)
  requireImportCell(row, 'paket')
  const lastDay = readDateCell(row, 'berlaku_sampai')
  row.result.label = [name, phone, packageName].filter(Boolean).join(' · ')
  requireImportCell(row, 'telepon')
  // Goes through the same normalising as the keys of the map, so 0812 and +62812 find the same
  // customer.
  const customer = customers.get(normalizePhoneLocal(phone))?.[0]
  if (phone && !customer) errors.push(`pelanggan dengan nomor ${phone} belum ada. Impor pelanggan dulu`)
  const sold = packageName ? packages.get(packageName.toLowerCase()) : undefined
  if (packageName && !sold) errors.push(`paket "${packageName}" belum ada — buat dulu di menu Paket`)
  requireImportCell(row, 'sisa_kuota')
  // Must follow the search for the package, whose unit decides whether fractions are allowed. With
  // an unknown package the quota is read as if by weight, so that its own errors still show.
  const qtyMilli = readImportCell(row, 'sisa_kuota', (text, _, numeric) =>
    parseImportQuota(text, numeric, sold?.unit),
  )
  // Both sides are text with the year first, so this compares dates. A last day equal to the
  // current date passes.
  if (lastDay && lastDay < nowIso().slice(0, 10)) errors.push(`masa berlaku sudah lewat (${lastDay})`)
  return { customer, sold, qtyMilli, lastDay }
}

function parseImportQuota(text: string, numeric: boolean, unit: string | undefined): number {
  const milli = parseImportMilli(text, 'sisa kuota', numeric, { whole: unit === 'pcs', maximum: 10_000_000 })
  // Zero is tested first to get its own message; the next check would otherwise call it too small.
  if (milli === 0) throw new ImportCellError('sisa kuota 0 tidak perlu diimpor')
  // The limit is in thousandths: 0,05 becomes 50 and is refused, 0,1 becomes 100 and passes.
  if (milli < 100) throw new ImportCellError('sisa kuota minimal 0,1')
  return milli
}

/**
 * `used` counts the entries that point to the grant, whatever their kind or quantity.
 */
type ImportedGrant = Row<'laundry_quota_txns'> & { used: number }

/**
 * Looks only at grants with the reference type of imports, so a package sold in the shop is never
 * overwritten. Of several, the newest counts.
 */
const findImportedGrant = (
  db: AppDatabase,
  packageId: string,
  family: readonly string[],
): ImportedGrant | undefined =>
  queryOne(
    db,
    `SELECT g.*, (SELECT count(*) FROM laundry_quota_txns u WHERE u.grant_id = g.id) AS used FROM laundry_quota_txns g
     WHERE g.kind = 'GRANT' AND g.ref_type = ? AND g.package_id = ? AND g.customer_id IN (${sqlPlaceholders(family)})
     ORDER BY g.at DESC LIMIT 1`,
    [importOpening.refType, packageId, ...family],
  )

/**
 * The order of the cases matters. Equality is tested before use, so the same file passes as
 * unchanged even after the customer has used some of the quota; only a row that would alter a used
 * grant is an error.
 */
function tellWhatChanges(
  result: ImportRowResult,
  { qtyMilli, expiresAt }: QuotaImportPlan,
  sold: Package,
  current: ImportedGrant | undefined,
): void {
  // Any unit but pieces is shown as kg, also a package that has none set.
  const quantity = `${formatMilliDecimal(qtyMilli)} ${sold.unit === 'pcs' ? 'pcs' : 'kg'}`
  if (!current) result.warnings.push(`${importOpening.note}: ${quantity} ${sold.name}`)
  else if (current.qty_milli === qtyMilli && current.expires_at === expiresAt) result.action = 'unchanged'
  else if (current.used > 0)
    result.errors.push(
      'kuota impor sebelumnya sudah terpakai — koreksi lewat rincian pelanggan (Koreksi kuota)',
    )
  else {
    result.action = 'update'
    result.warnings.push(
      `${importOpening.note} diubah: ${formatMilliDecimal(current.qty_milli)} → ${quantity}`,
    )
  }
}

/**
 * Writes what the plan says without looking up the grant again.
 */
function applyQuotaImportRow({ context }: QuotaImportRun, plan: QuotaImportPlan): number {
  const { db, user } = context
  const { grantId, qtyMilli, expiresAt } = plan
  const { note, refType } = importOpening
  const now = nowIso()
  const grant = { qty_milli: qtyMilli, expires_at: expiresAt }
  // Customer and package are left as they are; only quantity, expiry and the time of the change
  // are written.
  if (grantId) updateRows(db, 'laundry_quota_txns', { ...grant, updated_at: now }, 'id = ?', [grantId])
  const whose = { customer_id: plan.customerId, package_id: plan.packageId }
  // The insert runs only when there is no earlier grant, and its answer is the id for the audit
  // log.
  const entityId =
    grantId ?? insertQuotaEntry(context, now, { ...whose, ...grant, kind: 'GRANT', ref_type: refType, note })
  insertAuditLog(db, user.id, grantId ? 'ADJUST' : 'CREATE', 'laundry_quota_txns', {
    entityId,
    after: { qtyMilli, expiresAt },
    note,
  })
  // One grant written or corrected for each row applied.
  return 1
}
