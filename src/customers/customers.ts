/*
 * Creates, changes and reads customers, and finds out who already holds a phone number. A write
 * checks the right and the name first; the phone check, the row, the audit entry and any merge
 * then share one transaction, so a failure in one undoes them all. Phones are stored as typed and
 * compared through recognisableNumber, so equal text is not what makes two numbers the same.
 * Records handed out pass through customerRecordFromRow, which hides the contact from officers
 * without the right and adds the balances of the family.
 */
import { insertAuditLog, maskText } from '../core/audit-log'
import { productConfig } from '../core/config'
import {
  type AppDatabase,
  insertRow,
  inTransaction,
  queryAll,
  queryOne,
  reviseRow,
  sqlPlaceholders,
} from '../core/database'
import { newId } from '../core/ids'
import type { Row } from '../core/schema/rows'
import { hasPermission, requirePermission, type ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { AppError, newInvalidError, newNotFoundError } from '../shared/errors'
import { trimToNull } from '../shared/text'
import { mergeAfterWrite, recognisableNumber } from './auto-merge'
import { customerCreditBalance } from './credit'
import { loyaltyPointsBalance } from './loyalty-points'

/** A customer as an officer may see it. */
export interface CustomerRecord {
  id: string
  name: string
  /**
   * Partly replaced by dots when contactMasked is set, so it must not be used for dialling or
   * searching then. Null still means that no number is stored.
   */
  phone: string | null
  address: string | null
  notes: string | null
  /** Of the whole family, as are the points. */
  credit: number
  points: number
  memberNo: string | null
  tier: string | null
  birthDate: string | null
  memberSince: string | null
  email: string | null
  /**
   * When set, this record stands for another customer: it can be read, but updateCustomer refuses
   * it.
   */
  mergedInto: string | null
  /** The officer may not see how to reach the customer. */
  contactMasked: boolean
}

export interface CustomerInput {
  name: string
  phone?: string | null
}

/**
 * These are the complete new values, not a patch. A field left out goes through trimToNull just
 * like a blank one, so a caller sends along whatever should be kept.
 */
export interface CustomerChanges extends CustomerInput {
  address?: string | null
  notes?: string | null
}

const isWalkInCustomer = (id: string): boolean => id === productConfig.walkInCustomer.id

/** Answers the new customer's id. Whoever may share the number of somebody else stays another person. */
export function createCustomer(
  context: ServiceContext,
  input: CustomerInput,
  id = newId(),
  { mayShareNumber = false } = {},
): string {
  requirePermission(context, 'customers.manage')
  const name = checkCustomerName(input.name)
  const { db, user } = context
  return inTransaction(db, () => {
    // Checked inside the transaction, together with the insert that relies on it. A missing or
    // unrecognisable number holds nobody up.
    if (!mayShareNumber) ensureCustomerPhoneFree(context, input.phone)
    const now = nowIso()
    const values = { name, phone: trimToNull(input.phone), address: null, notes: null }
    insertRow(db, 'customers', { id, ...values, created_at: now, updated_at: now })
    insertAuditLog(db, user.id, 'CREATE', 'customers', { entityId: id, after: values })
    // Skipped along with the check above: a merge could otherwise join the new person to the one
    // whose phone they share.
    if (!mayShareNumber) mergeAfterWrite(db, id, values.phone)
    return id
  })
}

export function updateCustomer(
  context: ServiceContext,
  id: string,
  changes: CustomerChanges,
  { mayShareNumber = false } = {},
): void {
  requirePermission(context, 'customers.manage')
  const name = checkCustomerName(changes.name)
  const { db, user } = context
  inTransaction(db, () => {
    // Read before the write because it serves twice: as the old state in the audit log, and as the
    // source of phone and address for an officer who sees only dots.
    const before = requireEditableCustomer(db, id)
    // Whoever sees only dots must not write them over the number.
    const contact = hasPermission(context, 'customers.contact') ? changes : before
    // Takes contact.phone and not changes.phone. For an officer without the contact right that is
    // the customer's stored number, so dots are never compared and a mere change of name goes
    // through.
    if (!mayShareNumber) ensureCustomerPhoneFree(context, contact.phone, id)
    const after = {
      name,
      phone: trimToNull(contact.phone),
      address: trimToNull(contact.address),
      notes: trimToNull(changes.notes),
    }
    reviseRow(db, 'customers', id, after)
    insertAuditLog(db, user.id, 'UPDATE', 'customers', { entityId: id, before, after })
    mergeAfterWrite(db, id, after.phone)
  })
}

export function getCustomer(context: ServiceContext, id: string): CustomerRecord {
  requirePermission(context, 'customers.view')
  // Deleted customers count as not found, whereas merged ones are still returned.
  const row = queryOne<Row<'customers'>>(
    context.db,
    'SELECT * FROM customers WHERE id = ? AND deleted_at IS NULL',
    [id],
  )
  if (!row) throw newNotFoundError('Pelanggan')
  return customerRecordFromRow(context, row)
}

/**
 * The oldest customer with this number, however either is written. Left out is who has the number already: nobody else
 * is meant then, though a second person may have come with it from another phone.
 */
export function findCustomerByPhone(
  context: ServiceContext,
  phone: string | null | undefined,
  exceptId?: string,
): CustomerRecord | undefined {
  const holders = customersWithNumber(context.db, phone)
  // If a and b both have the number and b is the exception, the answer is undefined although a is
  // older. Otherwise b could no longer be saved with the number it already has.
  if (holders.length === 0 || holders.some(({ id }) => id === exceptId)) return undefined
  const row = queryOne<Row<'customers'>>(context.db, 'SELECT * FROM customers WHERE id = ?', [holders[0].id])!
  return customerRecordFromRow(context, row)
}

/** Everybody with this number, however either is written, the oldest first: a family may share a phone. */
export function customersWithNumber(
  db: AppDatabase,
  phone: string | null | undefined,
): { id: string; name: string }[] {
  const number = recognisableNumber(phone)
  if (!number) return []
  // The query only narrows the choice and may return too many; this comparison decides.
  return customersWhoMayHave(db, number).filter(({ phone }) => recognisableNumber(phone) === number)
}

/** By the indexes, and oldest first: an import asks this for each row. */
function customersWhoMayHave(db: AppDatabase, number: string): { id: string; name: string; phone: string }[] {
  // For 081234567890 the national part is 81234567890. The plain forms are then that number, the
  // part without its 0, and the part behind 62, each with and without a plus: six values that can
  // be looked up exactly.
  const national = number.replace(/^0/, '')
  const plainForms = [number, national, `62${national}`].flatMap(digits => [digits, `+${digits}`])
  // The first inner query finds phones written in a plain form. The second takes those with other
  // characters in them, such as 0812-3456-7890, and its LIKE wants the national digits in order
  // with anything between, so longer numbers can slip in. The unary plus keeps SQLite from using
  // an index on deleted_at or merged_into, leaving the rowid list to drive the search. Callers
  // rely on the order, as the first row is taken for the oldest.
  return queryAll(
    db,
    `SELECT id, name, phone FROM customers WHERE +deleted_at IS NULL AND +merged_into IS NULL AND rowid IN (
       SELECT rowid FROM customers WHERE phone IN (${sqlPlaceholders(plainForms)})
       UNION ALL SELECT rowid FROM customers WHERE (phone GLOB '[^+0-9]*' OR phone GLOB '?*[^0-9]*') AND phone LIKE ?
     ) ORDER BY created_at, id`,
    [...plainForms, `%${[...national].join('%')}%`],
  )
}

function ensureCustomerPhoneFree(
  context: ServiceContext,
  phone: string | null | undefined,
  exceptId?: string,
): void {
  const holder = findCustomerByPhone(context, phone, exceptId)
  if (holder) throw newInvalidError(`Nomor telepon sudah dipakai pelanggan "${holder.name}"`)
}

function customerRecordFromRow(context: ServiceContext, row: Row<'customers'>): CustomerRecord {
  // Without the right, email and birth date become null, the same as when none is stored;
  // contactMasked is what tells the two apart. Notes are shown to everybody who may view.
  const contact = hasPermission(context, 'customers.contact')
  return {
    id: row.id,
    name: row.name,
    phone: contact || !row.phone ? row.phone : maskText(row.phone),
    address: contact || !row.address ? row.address : '•••',
    notes: row.notes,
    credit: customerCreditBalance(context, row.id),
    points: loyaltyPointsBalance(context, row.id),
    memberNo: row.member_no,
    tier: row.tier,
    birthDate: contact ? row.birth_date : null,
    memberSince: row.member_since,
    email: contact ? row.email : null,
    mergedInto: row.merged_into,
    contactMasked: !contact,
  }
}

function checkCustomerName(typed: string): string {
  // Trimmed before measuring, so outer spaces do not count towards the 120. Callers must store the
  // returned name, not the typed one.
  const name = typed.trim()
  if (name === '') throw new AppError('VALIDATION', 'Nama pelanggan wajib diisi')
  if (name.length > 120) throw new AppError('VALIDATION', 'Nama pelanggan maksimal 120 karakter')
  return name
}

function requireEditableCustomer(db: AppDatabase, id: string): Row<'customers'> {
  const customer = queryOne<Row<'customers'>>(
    db,
    'SELECT * FROM customers WHERE id = ? AND deleted_at IS NULL',
    [id],
  )
  if (!customer) throw newNotFoundError('Pelanggan')
  // Tested on the row just read, so a change always lands on the survivor, whose values stand for
  // the family.
  if (customer.merged_into) {
    throw newInvalidError('Pelanggan ini sudah digabung ke pelanggan lain — ubah data pelanggan utamanya')
  }
  if (isWalkInCustomer(id)) {
    throw newInvalidError(
      `${productConfig.walkInCustomer.name} dipakai bersama untuk order tanpa nama dan tidak dapat diubah, dihapus, atau digabung`,
    )
  }
  return customer
}
