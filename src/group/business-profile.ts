import { insertAuditLog } from '../core/audit-log'
import { type AppDatabase, inTransaction, queryOne, reviseRow, updateRows } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import type { Row } from '../core/schema/rows'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { isJoining } from '../core/sync-settings'
import { nowIso } from '../core/time'
import { AppError, newInvalidError } from '../shared/errors'
import { isWholeBetween } from '../shared/numbers'
import { trimToNull } from '../shared/text'
import { isArisanGroupLocation } from './group-kind'

/** What a group says of itself, with its rules for receipts, taxes and discounts. */
export type BusinessProfile = Row<'business_profile'>

/** Whether these books belong to a group already. */
export const hasBusinessProfile = (db: AppDatabase): boolean =>
  queryOne(db, 'SELECT id FROM business_profile LIMIT 1') !== undefined

/** Whether officers can work in these books. While they still arrive from another phone they may lack them. */
export const holdsGroup = (db: AppDatabase): boolean => hasBusinessProfile(db) && !isJoining(db)

export function requireBusinessProfile(db: AppDatabase): BusinessProfile {
  const profile = queryOne<BusinessProfile>(db, 'SELECT * FROM business_profile ORDER BY created_at LIMIT 1')
  if (!profile) throw new AppError('SETUP_REQUIRED', 'Profil usaha belum diatur')
  return profile
}

export const businessName = (db: AppDatabase): string =>
  queryOne<{ name: string }>(db, 'SELECT name FROM business_profile ORDER BY created_at LIMIT 1')?.name ?? ''

/** What an officer may change of the profile; a column left out stays as it is. */
export interface StoreProfileChanges {
  name?: string
  address?: string | null
  phone?: string | null
  taxRateBps?: number
  taxInclusive?: boolean
  roundingUnit?: number
  receiptHeader?: string | null
  receiptFooter?: string | null
  receiptWidth?: number
  taxLabel?: string
  maxCashierDiscountBps?: number
  allowNegativeStock?: boolean
}

export function validateStoreProfile(context: ServiceContext, changes: StoreProfileChanges): void {
  requirePermission(context, 'settings.manage')
  const { name, taxRateBps, roundingUnit, receiptWidth, maxCashierDiscountBps } = changes
  if (name?.trim() === '') throw newInvalidError('Nama usaha wajib diisi')
  if (!isWithin(taxRateBps, 10_000)) throw newInvalidError('Tarif pajak tidak valid')
  if (!isWithin(roundingUnit, 1000)) throw newInvalidError('Pembulatan tidak valid')
  if (![undefined, 58, 80].includes(receiptWidth)) throw newInvalidError('Lebar struk 58 atau 80 mm')
  if (!isWithin(maxCashierDiscountBps, 10_000)) throw newInvalidError('Batas diskon kasir tidak valid')
  inTransaction(context.db, () => saveStoreProfile(context, changes))
}

/** Discounts above it need a supervisor's PIN. */
export function saveCashierDiscountCap(context: ServiceContext, hundredths: number | null): void {
  if (!isWholeBetween(hundredths, 0, 10_000)) throw new AppError('VALIDATION', 'Isi persen 0–100, mis. 10')
  validateStoreProfile(context, { maxCashierDiscountBps: hundredths })
}

function saveStoreProfile(context: ServiceContext, changes: StoreProfileChanges): void {
  const { db, user } = context
  const before = requireBusinessProfile(db)
  const name = changes.name?.trim()
  const isArisan = isArisanGroupLocation(db)
  if (isArisan && name) renameLocation(context, name)
  const after = {
    name: isArisan ? undefined : name,
    address: filled(changes.address),
    phone: filled(changes.phone),
    tax_rate_bps: changes.taxRateBps,
    tax_inclusive: flag(changes.taxInclusive),
    rounding_unit: changes.roundingUnit,
    receipt_header: changes.receiptHeader,
    receipt_footer: changes.receiptFooter,
    receipt_width: changes.receiptWidth,
    tax_label: changes.taxLabel?.trim() || undefined,
    allow_negative_stock: flag(changes.allowNegativeStock),
    max_cashier_discount_bps: changes.maxCashierDiscountBps,
  }
  updateRows(db, 'business_profile', { ...after, updated_at: nowIso() }, 'id = ?', [before.id])
  insertAuditLog(db, user.id, 'UPDATE', 'business_profile', { entityId: before.id, before, after })
}

/** The group's arisan has a name of its own; the rest of the profile is the same for both. */
function renameLocation({ db, user }: ServiceContext, name: string): void {
  const id = requireStoreLocationId(db)
  const before = queryOne<{ name: string }>(db, 'SELECT name FROM locations WHERE id = ?', [id])!
  if (name === before.name) return
  reviseRow(db, 'locations', id, { name })
  insertAuditLog(db, user.id, 'UPDATE', 'locations', { entityId: id, before, after: { name } })
}

const isWithin = (value: number | undefined, most: number) =>
  value === undefined || isWholeBetween(value, 0, most)

/** A text that was cleared is taken away; one that is not given stays. */
const filled = (text: string | null | undefined) => (text === undefined ? undefined : trimToNull(text))

const flag = (value: boolean | undefined) => (value === undefined ? undefined : Number(value))
