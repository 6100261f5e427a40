import { type AppDatabase, insertRow, queryAll, queryOne, sqlPlaceholders } from '../core/database'
import { actIds, newId } from '../core/ids'
import type { ServiceContext } from '../core/service-context'
import { getMeta, putMeta } from '../core/settings'
import { nowIso } from '../core/time'
import { arisanGroupLocationId, inTheseBooks } from '../group/group-kind'
import { loadDuesSettings } from '../group/settings'
import { AppError, newInvalidError } from '../shared/errors'
import { parseJsonList } from '../shared/json'
import { formatGroupedInt } from '../shared/money'
import { customerMergeIds, resolveMergedCustomerId, sumByCustomerIds } from './families'

/*
 * Money that the group holds for a customer: overpaid bills, refunds, opening balances. The balance is
 * always the sum of the entries, which nobody ever changes.
 */

export interface CustomerCreditEntry {
  customerId: string
  /** Above zero gives credit, below zero uses it. */
  amount: number
  kind: 'PAYMENT' | 'REFUND' | 'TOPUP' | 'ADJUST'
  note: string
  refType?: string
  refId?: string
  at?: string
  /** Given by acts that two phones may do at the same time. */
  id?: string
  /** For taking back what was never the customer's, though it has been used. */
  mayOverdraw?: boolean
}

/**
 * The only writer of credit; answers the new balance. Nobody can use more than there is, but everybody can give some:
 * a balance that several phones overdrew together must not keep money from being recorded.
 */
export function postCustomerCreditEntry(context: ServiceContext, entry: CustomerCreditEntry): number {
  const { db, user } = context
  if (entry.amount === 0) throw newInvalidError('Nominal saldo tidak valid')
  const customerId = resolveMergedCustomerId(db, entry.customerId)
  const balance = customerCreditBalance(context, customerId)
  if (entry.amount < 0 && balance + entry.amount < 0 && !entry.mayOverdraw)
    throw newInsufficientCreditError(balance)
  const now = nowIso()
  insertRow(db, 'customer_credits', {
    id: entry.id ?? newId(),
    customer_id: customerId,
    at: entry.at ?? now,
    amount: entry.amount,
    kind: entry.kind,
    ref_type: entry.refType ?? null,
    ref_id: entry.refId ?? null,
    note: entry.note,
    user_id: user.id,
    created_at: now,
  })
  return balance + entry.amount
}

export const newInsufficientCreditError = (balance: number) =>
  new AppError('INSUFFICIENT_CREDIT', `Saldo pelanggan tidak cukup (sisa Rp ${formatGroupedInt(balance)})`)

/** In these books. Can be below zero when several phones used the same credit before they met. */
export const customerCreditBalance = ({ db }: ServiceContext, customerId: string): number =>
  familyCredit(db, customerMergeIds(db, customerId))

/** What of it can still be used: nothing of a bill that was perhaps paid only once. */
export function freeCreditBalance({ db }: ServiceContext, customerId: string): number {
  const family = customerMergeIds(db, customerId)
  return Math.max(familyCredit(db, family) - creditInDoubt(db, family), 0)
}

const DOUBTFUL = 'doubtful_bills'

/** Bills for which the same money was perhaps noted twice. Until an officer has said so, their surplus is nobody's. */
export const listDoubtfulBills = (db: AppDatabase): string[] => parseJsonList(getMeta(db, DOUBTFUL)) ?? []

export function noteDoubtfulBill(db: AppDatabase, invoiceId: string, isDoubtful: boolean): void {
  const known = listDoubtfulBills(db)
  if (known.includes(invoiceId) === isDoubtful) return
  const others = known.filter(id => id !== invoiceId)
  putMeta(db, DOUBTFUL, JSON.stringify(isDoubtful ? [...others, invoiceId] : others))
}

/** What a payer left over is credit as soon as it is noted, and so on each of the two phones. */
function creditInDoubt(db: AppDatabase, family: readonly string[]): number {
  const bills = listDoubtfulBills(db)
  if (bills.length === 0) return 0
  const ofThese = queryOne<{ amount: number }>(
    db,
    `SELECT coalesce(sum(amount), 0) AS amount FROM customer_credits
     WHERE customer_id IN (SELECT value FROM json_each(?)) AND ref_type = 'bill_invoice'
       AND ref_id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(family), JSON.stringify(bills)],
  )!
  return Math.max(ofThese.amount, 0)
}

/**
 * What a family has in the books that are open: only they hold its money. Credit of the main group once paid in the
 * arisan group too, and the other way round. So that it doesn't pay twice, nobody has more in one than in both together.
 */
export function familyCredit(db: AppDatabase, family: readonly string[]): number {
  const inBothGroups = sumByCustomerIds(db, 'customer_credits', 'amount', family)
  if (arisanGroupLocationId(db) === undefined) return inBothGroups
  const here = queryOne<{ v: number }>(
    db,
    `SELECT coalesce(sum(amount), 0) AS v FROM customer_credits k
     WHERE customer_id IN (SELECT value FROM json_each(?1)) AND ${inTheseBooks(db, LOCATION_OF_ENTRY)}`,
    [JSON.stringify(family), JSON.stringify(locationsOfOldDeposits(db, family))],
  )!
  return Math.min(here.v, inBothGroups)
}

/** An entry names a sale, a return, a bill or, when a file of customers brought it in, the location itself. */
const LOCATION_OF_ENTRY = `coalesce(
  (SELECT location_id FROM sales WHERE id IN (k.ref_id, (SELECT sale_id FROM refunds WHERE id = k.ref_id))),
  (SELECT location_id FROM bill_invoices WHERE id = k.ref_id), ?2 ->> k.id, k.ref_id)`

/** What a member had left over in the old list names nothing, but its ids follow from the member. */
export const oldDepositIds = (memberId: string) => actIds(`vivov-import-deposit|${memberId}`)

function locationsOfOldDeposits(db: AppDatabase, family: readonly string[]): Record<string, string | null> {
  const members = queryAll<{ id: string; location_id: string | null }>(
    db,
    `SELECT id, location_id FROM vivov_members WHERE id IN
       (SELECT member_id FROM vivov_member_contacts WHERE customer_id IN (${sqlPlaceholders(family)}))`,
    family,
  )
  return Object.fromEntries(
    members.map(({ id, location_id }) => [oldDepositIds(id)('customer_credits'), location_id]),
  )
}

/** The part of the credit that came from the given kinds of documents, never below zero. */
export function sumCustomerCreditByRefTypes(
  { db }: ServiceContext,
  customerId: string,
  refTypes: readonly string[],
): number {
  if (refTypes.length === 0) return 0
  const ids = customerMergeIds(db, customerId)
  const row = queryOne<{ v: number }>(
    db,
    `SELECT coalesce(sum(amount), 0) AS v FROM customer_credits WHERE customer_id IN (${sqlPlaceholders(ids)}) AND ref_type IN (${sqlPlaceholders(refTypes)})`,
    [...ids, ...refTypes],
  )
  return Math.max(0, row!.v)
}

/** Whether a member's credit pays new bills by itself. */
export const isAutoCreditUseEnabled = (db: AppDatabase): boolean => loadDuesSettings(db).useCreditAuto
