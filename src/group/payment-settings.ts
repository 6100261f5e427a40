import { insertAuditLog } from '../core/audit-log'
import { type AppDatabase, inTransaction } from '../core/database'
import { inBooksOf } from '../core/device-location'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { getSetting, putSetting } from '../core/settings'
import { appClock, nowIso } from '../core/time'
import { AppError } from '../shared/errors'
import { asJsonObject, isJsonObject } from '../shared/json'
import { type PaymentMethod, paymentMethods } from '../shared/labels/payments'
import { isArisanGroupLocation } from './group-kind'
import { loadDuesSettings, saveDuesSettings } from './settings'

const KEY = 'payments'
const MOST_ACCOUNTS = 10
const DEFAULT_METHODS = ['CASH', 'TRANSFER', 'QRIS_STATIC']
/** Ways to pay that come with a feature of their own, and that nobody switches here. */
const NEVER_LISTED: readonly string[] = ['STORE_CREDIT', 'QRIS_DYNAMIC', 'GIFT_CARD']
const PICTURES = 'qris_'

/** Where payers send a transfer. */
export interface TransferAccount {
  bank: string
  number: string
  holder: string
}

/** How this phone lets people pay. */
export interface PaymentSettings {
  enabledMethods: PaymentMethod[]
  transferAccounts: TransferAccount[]
  /** The path of the picture that payers scan. */
  qrisImagePath: string | null
  /** Money that nobody has seen arrive is checked later. */
  requireVerification: boolean
}

/** What is left out stays as it is. */
export interface PaymentSettingsChanges {
  enabledMethods?: readonly string[]
  transferAccounts?: readonly TransferAccount[]
  qrisImagePath?: string
  clearQrisImage?: boolean
  requireVerification?: boolean
}

export function loadPaymentSettings(db: AppDatabase): PaymentSettings {
  const { enabledMethods, qrisImagePath, requireVerification } = storedSettings(db)
  const transferAccounts = storedAccounts(db)
  return {
    enabledMethods: normalizePaymentMethods(Array.isArray(enabledMethods) ? enabledMethods : DEFAULT_METHODS),
    transferAccounts: Array.isArray(transferAccounts)
      ? transferAccounts.filter(isJsonObject).map(accountOf)
      : [],
    qrisImagePath: typeof qrisImagePath === 'string' ? qrisImagePath : null,
    requireVerification: requireVerification !== false,
  }
}

/** The group's arisan has accounts of its own or none: its payers must not send their money to the group. */
function storedAccounts(db: AppDatabase): unknown {
  const { transferAccounts, arisanTransferAccounts } = loadDuesSettings(db)
  if (isArisanGroupLocation(db)) return arisanTransferAccounts
  return transferAccounts ?? storedSettings(db).transferAccounts
}

/** In the fixed order; cash is always among them. */
function normalizePaymentMethods(codes: readonly unknown[]): PaymentMethod[] {
  return paymentMethods
    .map(({ code }) => code)
    .filter(code => code === 'CASH' || (codes.includes(code) && !NEVER_LISTED.includes(code)))
}

export function savePaymentSettings(
  context: ServiceContext,
  changes: PaymentSettingsChanges,
): PaymentSettings {
  requirePermission(context, 'settings.manage')
  const { enabledMethods, transferAccounts, qrisImagePath, clearQrisImage, requireVerification } = changes
  const given = {
    ...(enabledMethods && { enabledMethods: normalizePaymentMethods(enabledMethods) }),
    ...(transferAccounts && { transferAccounts: checkAccounts(transferAccounts) }),
    ...(qrisImagePath !== undefined && { qrisImagePath }),
    ...(clearQrisImage && { qrisImagePath: null }),
    ...(requireVerification !== undefined && { requireVerification }),
  }
  const { db, user } = context
  return inTransaction(db, () => {
    const stored = storedSettings(db)
    const before = { ...stored, transferAccounts: storedAccounts(db) }
    const after = { ...before, ...given }
    const isArisan = isArisanGroupLocation(db)
    putSetting(db, KEY, isArisan ? { ...after, transferAccounts: stored.transferAccounts } : after, nowIso())
    const accounts = isArisan ? 'arisanTransferAccounts' : 'transferAccounts'
    if (given.transferAccounts) saveDuesSettings(db, { [accounts]: given.transferAccounts })
    insertAuditLog(db, user.id, 'UPDATE', 'settings', { entityId: KEY, before, after })
    return loadPaymentSettings(db)
  })
}

/** The rest of these settings is each phone's own; the accounts travel in the group's, as every bill names them. */
export function shareTransferAccounts(db: AppDatabase): void {
  if (loadDuesSettings(db).transferAccounts) return
  const { transferAccounts } = inBooksOf(db, null, () => loadPaymentSettings(db))
  saveDuesSettings(db, { transferAccounts })
}

export function setPaymentMethodEnabled(context: ServiceContext, code: PaymentMethod, enabled: boolean) {
  const others = loadPaymentSettings(context.db).enabledMethods.filter(method => method !== code)
  return savePaymentSettings(context, { enabledMethods: enabled ? [...others, code] : others })
}

export function addTransferAccount(context: ServiceContext, account: TransferAccount) {
  const { transferAccounts } = loadPaymentSettings(context.db)
  return savePaymentSettings(context, { transferAccounts: [...transferAccounts, account] })
}

export function removeTransferAccount(context: ServiceContext, account: TransferAccount) {
  const { transferAccounts } = loadPaymentSettings(context.db)
  const removed = transferAccounts.findIndex(other => isSameAccount(other, account))
  return savePaymentSettings(context, {
    transferAccounts: transferAccounts.filter((_, index) => index !== removed),
  })
}

/** Every picture gets a path of its own: what a path holds never changes. */
export function saveQrisImage(context: ServiceContext, jpeg: Uint8Array): PaymentSettings {
  requirePermission(context, 'settings.manage')
  const path = `${PICTURES}${appClock().getTime()}.jpg`
  context.files.put(path, jpeg)
  const settings = savePaymentSettings(context, { qrisImagePath: path })
  context.files.deleteAllBut(PICTURES, [path])
  return settings
}

/** Books that came from another phone name a picture that stayed there. */
export function hasQrisImage({ db, files }: ServiceContext): boolean {
  const { qrisImagePath } = loadPaymentSettings(db)
  return qrisImagePath !== null && files.exists(qrisImagePath)
}

function checkAccounts(accounts: readonly TransferAccount[]): TransferAccount[] {
  if (accounts.length > MOST_ACCOUNTS) throw new AppError('VALIDATION', 'Paling banyak 10 rekening')
  return accounts.map(account => {
    const bank = account.bank.trim()
    const number = account.number.trim()
    if (bank === '') throw newAccountFault('bank', 'Nama bank wajib diisi')
    if (number === '') throw newAccountFault('number', 'Nomor rekening wajib diisi')
    return { bank, number, holder: account.holder.trim() }
  })
}

/** Names the field, so that the form can point at it. */
const newAccountFault = (field: keyof TransferAccount, message: string) =>
  new AppError('VALIDATION', message, undefined, { [field]: message })

const isSameAccount = (a: TransferAccount, b: TransferAccount) =>
  a.bank === b.bank && a.number === b.number && a.holder === b.holder

type JsonRecord = Readonly<Record<string, unknown>>

const storedSettings = (db: AppDatabase): JsonRecord => asJsonObject(getSetting(db, KEY))

const accountOf = ({ bank, number, holder }: JsonRecord): TransferAccount => ({
  bank: String(bank ?? ''),
  number: String(number ?? ''),
  holder: String(holder ?? ''),
})
