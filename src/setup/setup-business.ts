/*
 * Fills empty books with what a group needs: profile, location, roles, owner, units, categories,
 * cash accounts and the modules for its type of business. Input is checked and the PIN hashed
 * first; then all rows are written in one transaction, so a failure leaves nothing behind. Order
 * counts inside it: roles come before the owner who refers to one, and the preset comes last,
 * since it is planned against what the books already hold.
 */
import { checkPinFormat, hashPin } from '../access/pins'
import { insertSystemRole } from '../access/roles'
import { validatePhoneInput, validateUsername } from '../access/staff-fields'
import { insertAuditLog } from '../core/audit-log'
import { productConfig } from '../core/config'
import { type AppDatabase, insertRow, inTransaction } from '../core/database'
import { newId } from '../core/ids'
import { putSetting } from '../core/settings'
import { isJoining } from '../core/sync-settings'
import { nowIso } from '../core/time'
import { hasBusinessProfile } from '../group/business-profile'
import { AppError } from '../shared/errors'
import type { SystemRole } from '../shared/labels/access'
import { allPermissions } from '../shared/labels/access'
import { applyBusinessPreset, businessTypePreset, planPresetForStore } from './presets'

export interface BusinessSetupInput {
  name: string
  address?: string | null
  phone?: string | null
  /** One that has no preset gets what every business starts with. */
  businessType: string
}

/** Whoever sets the group up owns it. */
export interface OwnerInput {
  name: string
  username: string
  /**
   * Its format is checked even when pinHash is given. It isn't carried over into Owner, so the
   * plain PIN doesn't reach the users row.
   */
  pin: string
  /** The hash of the PIN, when the caller made it in the background. */
  pinHash?: string
  phone?: string | null
}

/**
 * Named like the columns of users, because insertStaff spreads this object straight into the row.
 * A field added here is written as a column too.
 */
interface Owner {
  name: string
  username: string
  pin_hash: string
  phone: string | null
}

type Stamps = { created_at: string; updated_at: string }

const { setup, roles } = productConfig

/** Turns empty books into a working group, whole or not at all; answers the owner's id. */
export function setupBusiness(db: AppDatabase, input: BusinessSetupInput, ownerInput: OwnerInput): string {
  const name = input.name.trim()
  if (name === '') throw new AppError('VALIDATION', 'Nama usaha wajib diisi')
  // Done before the transaction opens, so a wrong field causes no write and the hashing doesn't
  // keep the database busy.
  const owner = checkOwner(ownerInput)
  return inTransaction(db, () => {
    // Checked inside the transaction, so that nothing can come between the check and the first
    // write. Books that are joining a group are refused as well, even when they have no profile
    // yet.
    if (hasBusinessProfile(db) || isJoining(db))
      throw new AppError('ALREADY_SETUP', 'Aplikasi sudah dikonfigurasi')
    const now = nowIso()
    const stamps = { created_at: now, updated_at: now }
    insertProfile(db, { ...input, name }, stamps)
    // Must come before the audit entry, which names the owner as the one who acted.
    const ownerId = insertStaff(db, owner, stamps)
    insertDefaults(db, stamps)
    putSetting(db, 'permissions.known', allPermissions, now)
    insertAuditLog(db, ownerId, 'SETUP_INITIALIZE', 'business_profile', { after: auditedInput(input) })
    applyBusinessType(db, input.businessType, now)
    return ownerId
  })
}

/**
 * Checks name, username, PIN and phone in that order and stops at the first fault, so the user
 * hears of one at a time. The answer holds the normalized values, which are the ones to store.
 */
function checkOwner({ name, username, pin, pinHash, phone }: OwnerInput): Owner {
  const trimmed = name.trim()
  if (trimmed === '') throw new AppError('VALIDATION', 'Nama pemilik wajib diisi')
  const normalized = validateUsername(username)
  checkPinFormat(pin)
  const checkedPhone = validatePhoneInput(phone)
  // Hashes here only when the caller brought no hash.
  return { name: trimmed, username: normalized, pin_hash: pinHash ?? hashPin(pin), phone: checkedPhone }
}

/** The tax and the footer are what every group starts with: other versions let them be typed. */
const auditedInput = ({ name, address, phone, businessType }: BusinessSetupInput) => ({
  name,
  address: address ?? null,
  phone: phone ?? null,
  businessType,
  taxRateBps: 0,
  taxInclusive: true,
  receiptFooter: null,
})

function insertProfile(db: AppDatabase, input: BusinessSetupInput, stamps: Stamps): void {
  const { name, address, phone, businessType } = input
  insertRow(db, 'business_profile', {
    id: newId(),
    name,
    address,
    phone,
    business_type: businessType,
    receipt_footer: setup.receiptFooter,
    ...stamps,
  })
  insertRow(db, 'locations', { id: newId(), name: setup.locationName, is_default: true, ...stamps })
}

/** Every role, and the owner in theirs. */
function insertStaff(db: AppDatabase, owner: Owner, stamps: Stamps): string {
  // Object.keys answers plain strings, hence the cast. The configured roles must include OWNER,
  // because the lookup below takes its id for granted.
  const codes = Object.keys(roles) as SystemRole[]
  const roleIds = new Map(codes.map(code => [code, insertSystemRole(db, code, stamps.created_at)]))
  const id = newId()
  insertRow(db, 'users', { id, ...owner, role_id: roleIds.get('OWNER')!, ...stamps })
  return id
}

/**
 * Runs before the preset is planned, so these units and categories already count as present and
 * aren't added twice.
 */
function insertDefaults(db: AppDatabase, stamps: Stamps): void {
  for (const unit of setup.units) insertRow(db, 'units', { id: newId(), ...unit, ...stamps })
  for (const name of setup.categories) insertRow(db, 'categories', { id: newId(), name, ...stamps })
  for (const { name, type } of setup.cashAccounts)
    insertRow(db, 'cash_accounts', { id: newId(), name, type, is_default: true, ...stamps })
}

/**
 * A preset brings its own choice of modules, so the default ones are switched on only where there
 * is none. 'KOPERASI', for example, has no preset and gets inventory this way: a row with the
 * module's key is enough to enable it.
 */
function applyBusinessType(db: AppDatabase, businessType: string, now: string): void {
  if (businessTypePreset(businessType)) applyBusinessPreset(db, planPresetForStore(db, businessType))
  else for (const key of setup.defaultModules) insertRow(db, 'module_flags', { key, updated_at: now })
}
