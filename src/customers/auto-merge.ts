import { productConfig } from '../core/config'
import { type AppDatabase, inTransaction, queryAll, queryOne, sqlPlaceholders } from '../core/database'
import { purgeStaleMaintenanceRows } from '../core/maintenance'
import type { Row } from '../core/schema/rows'
import { getMeta, putMeta } from '../core/settings'
import { parseJsonObject } from '../shared/json'
import { normalizePhoneLocal } from '../shared/phones'
import { compareByCodeUnits, plainName } from '../shared/text'
import { joinContact } from './families'
import { mergeCustomerGroup } from './merge-group'
import { repairCustomerMergeChains } from './merge-references'

/*
 * Two phones write down the same person, or one number is typed in two ways: customers with one phone number
 * are one customer. Only members' contacts under different names stay apart: a family may share a phone.
 */

/** How far this device has looked for changed customers. */
const CURSOR = 'customer_auto_merge_cursor'

type Customer = Row<'customers'>

interface Cursor {
  at: string
  rowid: number
}

const MERGEABLE = `deleted_at IS NULL AND merged_into IS NULL AND phone IS NOT NULL AND id <> '${productConfig.walkInCustomer.id}'`

export interface AutoMergeResult {
  merged: number
  chainFixes: number
}

/** Looks at customers that changed since the last time, at the given ones, or with `fullScan` at all. */
export function autoMergeCustomersByPhone(
  db: AppDatabase,
  { customerIds = [], fullScan = false }: { customerIds?: readonly string[]; fullScan?: boolean } = {},
): AutoMergeResult {
  return inTransaction(db, () => {
    const before = parseJsonObject<Cursor>(getMeta(db, CURSOR))
    const numbers = fullScan || !before ? undefined : changedNumbers(db, before, customerIds)
    if (fullScan) purgeStaleMaintenanceRows(db)
    const groups = numbers?.size === 0 ? [] : customersOfOneNumber(db, numbers)
    const people = groups.flatMap(ids => peopleAmong(db, customersById(db, ids)))
    const merged = people.reduce((sum, records) => sum + mergeCustomerGroup(db, records), 0)
    const chainFixes = repairCustomerMergeChains(db)
    const after = newestCustomer(db)
    if (before?.at !== after.at || before.rowid !== after.rowid) putMeta(db, CURSOR, JSON.stringify(after))
    return { merged, chainFixes }
  })
}

/** After one customer was written. Without a number it is nobody's double. */
export function mergeAfterWrite(db: AppDatabase, id: string, phone: string | null): void {
  if (recognisableNumber(phone)) autoMergeCustomerByPhoneQuietly(db, [id])
}

/** After customers were written: a failing merge must not undo that. */
export function autoMergeCustomerByPhoneQuietly(db: AppDatabase, customerIds: readonly string[]): void {
  try {
    autoMergeCustomersByPhone(db, { customerIds })
  } catch {
    // The next run finds them again.
  }
}

/** After a synchronisation that changed these tables. */
export function customerMergeSyncListener(db: AppDatabase, changedTables: ReadonlySet<string>): void {
  autoMergeCustomersByPhone(db, { fullScan: changedTables.has('customers') })
}

function changedNumbers(db: AppDatabase, { at, rowid }: Cursor, customerIds: readonly string[]): Set<string> {
  const given = customerIds.length > 0 ? ` OR id IN (${sqlPlaceholders(customerIds)})` : ''
  const rows = queryAll<{ phone: string }>(
    db,
    `SELECT phone FROM customers WHERE ${MERGEABLE} AND (updated_at > ? OR rowid > ?${given})`,
    [at, rowid, ...customerIds],
  )
  return new Set(rows.flatMap(row => recognisableNumber(row.phone) ?? []))
}

/** The ids of customers who share a number, by the number. */
function customersOfOneNumber(db: AppDatabase, numbers: ReadonlySet<string> | undefined): string[][] {
  const groups = new Map<string, string[]>()
  const customers = queryAll<{ id: string; phone: string }>(
    db,
    `SELECT id, phone FROM customers WHERE ${MERGEABLE}`,
  )
  for (const { id, phone } of customers) {
    const number = recognisableNumber(phone)
    if (!number || numbers?.has(number) === false) continue
    const group = groups.get(number)
    if (group) group.push(id)
    else groups.set(number, [id])
  }
  return [...groups]
    .filter(([, ids]) => ids.length >= 2)
    .sort(([a], [b]) => compareByCodeUnits(a, b))
    .map(([, ids]) => ids)
}

/**
 * Who the customers with one number are: one person, unless members have or had contacts of different names among them.
 * Beside a person of a club or an arisan, whoever has another name is somebody else.
 */
export function peopleAmong<Someone extends Pick<Customer, 'id' | 'name'>>(
  db: AppDatabase,
  customers: Someone[],
): Someone[][] {
  const contacts = queryAll<{ name: string; kind: string }>(
    db,
    `SELECT c.name, m.kind FROM vivov_member_contacts k JOIN vivov_members m ON m.id = k.member_id
     ${joinContact('k.customer_id')} WHERE c.id IN (${sqlPlaceholders(customers)})`,
    customers.map(({ id }) => id),
  )
  const told = contacts.some(({ kind }) => kind === 'ORANG') ? customers : contacts
  if (told.every(({ name }) => isSameName(name, told[0].name))) return [customers]
  const people: Someone[][] = []
  for (const customer of customers) {
    const known = people.find(([{ name }]) => isSameName(name, customer.name))
    if (known) known.push(customer)
    else people.push([customer])
  }
  return people
}

/** Of two people with one number: the same person, as far as anybody can tell. */
export const isSameName = (a: string, b: string): boolean => nameKey(a) === nameKey(b)

/** What two ways of typing one name have in common. */
export const nameKey = (name: string): string => plainName(name).toLowerCase()

/** A number by which a customer is known, however it is written; a few digits are none. */
export function recognisableNumber(phone: string | null | undefined): string | undefined {
  const number = normalizePhoneLocal(phone)
  return number.length >= 6 ? number : undefined
}

const customersById = (db: AppDatabase, ids: readonly string[]): Customer[] =>
  queryAll(db, `SELECT * FROM customers WHERE id IN (${sqlPlaceholders(ids)}) ORDER BY created_at, id`, ids)

function newestCustomer(db: AppDatabase): Cursor {
  const newest = queryOne<{ at: string | null; rowid: number | null }>(
    db,
    'SELECT max(updated_at) AS at, max(rowid) AS rowid FROM customers',
  )!
  return { at: newest.at ?? '', rowid: newest.rowid ?? 0 }
}
