/*
 * Turns each row of a customer file into a plan and later writes that plan, creating a customer or
 * updating the one meant. One run object is prepared first and shared by the rows: customers by
 * phone number, the numbers already claimed in the file, and the ids that applying has touched.
 * Planning only reads and puts labels, warnings and errors into the row's result; a row with
 * errors yields no plan. Opening balances are planned and written along with the customer's own
 * fields. At the end the touched ids go to the quiet merge by phone.
 */
import { insertAuditLog } from '../../core/audit-log'
import { productConfig } from '../../core/config'
import { type AppDatabase, insertRow, queryAll, reviseRow } from '../../core/database'
import { newId } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import { hasPermission, type ServiceContext } from '../../core/service-context'
import { appClock, nowIso } from '../../core/time'
import { ImportCellError } from '../../documents/imports/cell-error'
import { type Importer, type ImportRowContext, importOpening } from '../../documents/imports/importer'
import {
  claimInFileKey,
  readImportCell,
  readMoneyCell,
  readTextCell,
  requireImportCell,
} from '../../documents/imports/row-readers'
import { checkImportText, parseImportDate, parseImportPhone } from '../../documents/imports/text-cells'
import { formatYmdKey } from '../../shared/dates'
import { AppError } from '../../shared/errors'
import { numberKnownText } from '../../shared/labels/members'
import { normalizePhoneLocal } from '../../shared/phones'
import { autoMergeCustomerByPhoneQuietly, isSameName, peopleAmong, recognisableNumber } from '../auto-merge'
import { customerMergeIds } from '../families'
import { customerImportColumns } from './columns'
import {
  describeOpeningChanges,
  type OpeningChanges,
  planOpeningChanges,
  readOpeningCells,
  writeOpeningChanges,
} from './opening-balances'

/**
 * A customer is known by the phone number: the same file again updates, and makes nobody twice. The name only tells apart
 * those who share a number, and renames nobody.
 */
export const customerImporter: Importer<CustomerImportRun, CustomerImportPlan> = {
  kind: 'customers',
  permission: 'customers.manage',
  entity: 'customers',
  columns: customerImportColumns,
  loadExisting: prepareCustomerImport,
  planRow: planCustomerImportRow,
  applyRow: applyCustomerImportRow,
  finishApply: ({ context, touchedIds }) => autoMergeCustomerByPhoneQuietly(context.db, touchedIds),
}

/** The columns that a file may set, as the preview calls them. */
const customerImportFieldLabels = {
  name: 'nama',
  phone: 'telepon',
  email: 'email',
  address: 'alamat',
  notes: 'catatan',
  birth_date: 'tanggal lahir',
  customer_group: 'grup',
  credit_limit: 'limit kredit',
} as const

type ImportedField = keyof typeof customerImportFieldLabels
type Customer = Pick<Row<'customers'>, 'id' | ImportedField>
/**
 * A missing or undefined value means that the file says nothing about the column, so the stored
 * value stays.
 */
type CustomerValues = Partial<Pick<Customer, ImportedField>>

interface CustomerImportRun {
  context: ServiceContext
  customers: ReadonlyMap<string, readonly Customer[]>
  /**
   * Filled while planning, under the normalised number, so that a second row with the same number
   * is noticed however it is written.
   */
  firstRowByPhone: Map<string, number>
  /**
   * Filled while applying and read once by `finishApply`.
   */
  touchedIds: string[]
}

interface CustomerImportPlan {
  /** The phone number by which the customer is known. */
  number: string
  /**
   * Undefined makes applying create a customer; otherwise its id and old values are used for the
   * update and the audit log.
   */
  existing: Customer | undefined
  /** Of an existing customer only those that change. */
  values: CustomerValues
  openings: OpeningChanges
}

/** Under `normalizePhoneLocal` of their numbers, the oldest first. */
export function customersByPhone(db: AppDatabase): Map<string, Customer[]> {
  // The keys of the label table go into the SELECT as they are, so each must be a column of
  // `customers`. Deleted, merged and walk-in customers stay out and can never be matched by a row.
  // The id settles the order of customers created at the same moment.
  const oldestFirst = queryAll<Customer>(
    db,
    `SELECT id, ${Object.keys(customerImportFieldLabels).join(', ')} FROM customers
     WHERE deleted_at IS NULL AND merged_into IS NULL AND id <> ? ORDER BY created_at, id`,
    [productConfig.walkInCustomer.id],
  )
  const customers = new Map<string, Customer[]>()
  for (const customer of oldestFirst) {
    // Customers without a recognisable number are left out, since no row could name them.
    const number = recognisableNumber(customer.phone)
    if (number) customers.set(number, [...(customers.get(number) ?? []), customer])
  }
  return customers
}

function prepareCustomerImport(context: ServiceContext): CustomerImportRun {
  // Asked on top of the importer's own permission, and before the customers are loaded.
  if (!hasPermission(context, 'customers.contact'))
    throw new AppError('FORBIDDEN', 'Impor pelanggan butuh akses "Lihat kontak pelanggan"')
  return { context, customers: customersByPhone(context.db), firstRowByPhone: new Map(), touchedIds: [] }
}

function planCustomerImportRow(
  { context: { db }, customers, firstRowByPhone }: CustomerImportRun,
  row: ImportRowContext,
): CustomerImportPlan | undefined {
  const { result } = row
  // Both readers run before the first return, so that one preview shows the errors of the customer
  // cells and the balance cells together.
  const cells = readCustomerCells(row)
  const openingCells = readOpeningCells(row)
  const { name, phone } = cells
  // Set before any return, so that a row with errors can still be told apart by whatever name or
  // number it has.
  result.label = [name, phone].filter(Boolean).join(' · ')
  if (!name || !phone) return
  const number = normalizePhoneLocal(phone)
  claimInFileKey(row, firstRowByPhone, number, `nomor HP ${phone}`)
  if (result.errors.length > 0) return

  // Say the number belongs to Budi. A row for Budi updates him. A row for a name that cannot be
  // the same person leaves `existing` undefined and creates a customer, while `known` still falls
  // back to Budi, the oldest holder, for the warning.
  const holders = customers.get(number) ?? []
  const existing = holderMeant(db, holders, name)
  const known = existing ?? holders[0]
  if (known && !isSameName(known.name, name)) result.warnings.push(numberKnownText(known.name))
  // A new customer has no family, so the amounts in the file count in full. This step can add
  // errors of its own, hence the second check after it.
  const openings = planOpeningChanges(
    db,
    existing ? customerMergeIds(db, existing.id) : [],
    openingCells,
    result,
  )
  if (result.errors.length > 0) return
  // An empty cell clears nothing, and another name may be another person's.
  const changed = fieldsOf(cells).filter(
    field =>
      cells[field] !== undefined && cells[field] !== existing?.[field] && !(existing && field === 'name'),
  )
  const balances = describeOpeningChanges(openings)
  // Counts balances too: a row whose fields all match but whose deposit differs is still an
  // update. For a new customer the action is left as it was.
  if (existing) result.action = changed.length + balances.length > 0 ? 'update' : 'unchanged'
  if (existing && changed.length > 0)
    result.warnings.push(`diubah: ${changed.map(field => customerImportFieldLabels[field]).join(', ')}`)
  if (balances.length > 0) result.warnings.push(`${importOpening.note}: ${balances.join(', ')}`)
  return { number, existing, values: only(changed, cells), openings }
}

/** Who of those with one number the file tells of: by another name only who would be merged with a newcomer. */
function holderMeant(db: AppDatabase, holders: readonly Customer[], name: string): Customer | undefined {
  // Pairs the holder with an imaginary newcomer of the file's name and asks how many people the
  // merge rules see. One means that both would be merged anyway, so the row updates the holder
  // instead of making a second customer.
  const isOnePerson = ({ id, name: known }: Customer) =>
    peopleAmong(db, [
      { id, name: known },
      { id: '', name },
    ]).length === 1
  // The same name wins over a merely compatible one, even if the compatible holder is older.
  // Within each search the oldest comes first.
  return holders.find(holder => isSameName(holder.name, name)) ?? holders.find(isOnePerson)
}

/**
 * Also lists keys whose value is undefined, which is why planning has to filter those out.
 */
const fieldsOf = (values: CustomerValues) => Object.keys(values) as ImportedField[]

const only = (fields: readonly ImportedField[], values: CustomerValues): CustomerValues =>
  Object.fromEntries(fields.map(field => [field, values[field]]))

/**
 * Columns of the file on the one side, fields of the table on the other. A cell that cannot be
 * read becomes an error of the row and does not stop the other cells from being read.
 */
function readCustomerCells(row: ImportRowContext): CustomerValues {
  requireImportCell(row, 'nama')
  const name = readTextCell(row, 'nama', 120)
  requireImportCell(row, 'telepon')
  return {
    name,
    phone: readImportCell(row, 'telepon', parseImportPhone),
    email: readImportCell(row, 'email', parseImportEmail),
    address: readTextCell(row, 'alamat', 500, false),
    notes: readTextCell(row, 'catatan', 2000, false),
    birth_date: readImportCell(row, 'tanggal_lahir', parseImportBirthDate),
    customer_group: readTextCell(row, 'grup', 40),
    credit_limit: readMoneyCell(row, 'limit_kredit'),
  }
}

function parseImportEmail(text: string, label: string): string {
  const address = checkImportText(text, label) ?? ''
  if (!/^[^@\s]+@[^@\s]+\.[^@\s]+$/.test(address))
    throw new ImportCellError(`format email tidak valid: ${address}`)
  return address
}

function parseImportBirthDate(text: string, label: string, numeric: boolean): string {
  const day = parseImportDate(text, label, numeric, 1900)
  // Both days are text with the year first, so comparing text compares dates. Today itself is
  // allowed.
  if (day > formatYmdKey(appClock()))
    throw new ImportCellError(`${label} tidak boleh di masa depan: "${text}"`)
  return day
}

function applyCustomerImportRow(
  { context, touchedIds }: CustomerImportRun,
  { number, existing, values, openings }: CustomerImportPlan,
): number {
  const { db, user } = context
  const id = existing?.id ?? newId()
  const fields = fieldsOf(values)
  if (!existing) {
    const now = nowIso()
    // Planning refuses a row without a name, and for a new customer keeps every filled cell, so
    // the name is there.
    insertRow(db, 'customers', { id, ...values, name: values.name!, created_at: now, updated_at: now })
    insertAuditLog(db, user.id, 'CREATE', 'customers', { entityId: id, after: values })
  } else if (fields.length > 0) {
    reviseRow(db, 'customers', id, values)
    // Only the changed fields, so that before and after in the audit log cover the same columns.
    const before = only(fields, existing)
    insertAuditLog(db, user.id, 'UPDATE', 'customers', { entityId: id, before, after: values })
  }
  // A row that changes nothing but balances is not offered to the merge, as neither name nor
  // number has changed.
  if (fields.length > 0) touchedIds.push(id)
  // Comes after the insert, because the entries refer to the customer's id.
  writeOpeningChanges(context, { customerId: id, number }, openings)
  // Counts the balance entries alone; the customer record is not among them.
  return describeOpeningChanges(openings).length
}
