import { MADE_AHEAD } from '../../billing/invoices'
import { accountBalance, canLowerOpening, findLocationDrawer } from '../../cash/accounts'
import { cashInBox, othersWithCash } from '../../cash/cash-box'
import { undoneSince } from '../../cash/differences/caused-differences'
import { type AppDatabase, queryAll, queryOne } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { startOfDay } from '../../group/days'
import { hasUnheardPhone } from '../../group/unheard-phones'
import {
  type AccountToCount,
  type BookedCash,
  type CountedBalances,
  type DifferenceCause,
  readAccount,
  readCount,
  requireDifference,
} from '../../shared/cash-count'
import { addDaysToKey, formatDayMonthShort } from '../../shared/dates'
import { totalOf } from '../../shared/numbers'
import { computeVivovBalances } from '../ledger/balances'
import type { ClosingWork, MeasuredAmount } from './closings'
import type { BalanceBlock, ClosingSnapshot } from './report/snapshot'

export interface CashCount {
  actual: CountedBalances
  /** Why it differs from the books, in words. */
  reason: string
  /** The same by account, where more than one cause is possible. */
  causes?: Readonly<Record<string, DifferenceCause | undefined>>
  /** When the count was saved that a new one replaces, by account. */
  replaced?: Readonly<Record<string, string | undefined>>
}

/** The accounts to be counted, with what the books know of each. `report` is without what was counted. */
export function accountsToCount(
  context: ServiceContext,
  report: ClosingSnapshot,
  { measured = {}, fixNote }: ClosingWork = {},
): AccountToCount[] {
  const { db } = context
  const bookedCash = readBooks(context, report)
  return computeVivovBalances(db).accounts.map(({ id, name }) => {
    const booked = bookedCash(id)
    const count = measured[id]
    const isOfToday =
      !count || (readCount(booked, count.amount).gap === 0 && !mayBeChance(db, id, count, fixNote))
    return {
      id,
      name,
      booked,
      saved: isOfToday ? undefined : savedCount(db, id, count, bookedCash(id, count)),
    }
  })
}

/**
 * Whether the books have come to the count by other money. Members owe the same, so too much looks explained as soon as the
 * next one has paid. And of a report that the chair gave back, she is asked what was spent since, if nothing was undone.
 */
const mayBeChance = (
  db: AppDatabase,
  accountId: string,
  { amount, sum, at }: MeasuredAmount,
  fixNote: ClosingWork['fixNote'],
): boolean => amount > sum || (Boolean(fixNote) && undoneSince(db, accountId, at) === 0)

/** Tells what should lie on an account now, or when it was counted. */
function readBooks(
  context: ServiceContext,
  { from, to, closing }: ClosingSnapshot,
): (accountId: string, count?: Partial<MeasuredAmount>) => BookedCash {
  const { db } = context
  const locationId = requireStoreLocationId(db)
  const drawer = findLocationDrawer(db, locationId)?.id
  const others = othersWithCash(context, locationId, startOfDay(db, from))
  const elsewhere = {
    label: `Masih dipegang ${others.join(' atau ') || 'pengurus lain'}`,
    note: 'Bila hanya sebagian yang masih dipegang, tambahkan bagian itu ke hitungan.',
  }
  const end = startOfDay(db, addDaysToKey(to, 1))
  const day = formatDayMonthShort(to, false)
  const unheardPhone = hasUnheardPhone(db)

  const cashOf = (id: string, balance: number, before?: string): BookedCash =>
    id === drawer ? cashInBox(db, locationId, balance, before) : { sum: balance }
  return (id, { at, cause } = {}) => {
    const cash = cashOf(id, accountBalance(db, id, at), at)
    const evening = cashOf(id, balanceAtEnd(closing, id), end)
    return {
      ...cash,
      unheardPhone,
      canLowerOpening: canLowerOpening(context, id),
      // Whoever holds it may look at the count too.
      elsewhere: id === drawer && (others.length > 0 || cause === 'ELSEWHERE') ? elsewhere : undefined,
      lastDay:
        cash.sum === evening.sum
          ? undefined
          : { ...evening, day, explained: gapsExplainedSince(db, id, end) },
    }
  }
}

/**
 * An amount that nobody changes is read by the books of its own time. Its answer holds as long as that leaves the same to
 * be booked, and nothing was recorded since it was given that may explain what is missing or too much.
 */
function savedCount(
  db: AppDatabase,
  accountId: string,
  { amount, sum, at, answeredAt = at, cause }: MeasuredAmount,
  booked: BookedCash,
): AccountToCount['saved'] {
  const difference = amount - sum
  const unexplained = difference || readCount(booked, amount).gap
  const recordedSince = isRecordedSince(db, accountId, at, unexplained)
  const isOvertaken = difference !== 0 && isRecordedSince(db, accountId, answeredAt, difference)
  const answers = readCount({ ...booked, recordedSince }, amount).options.filter(
    answer => answer.difference === difference && !(isOvertaken && answer.cause !== 'WITH_COLLECTORS'),
  )
  return {
    amount,
    at,
    booked: { ...booked, recordedSince },
    cause: (answers.find(answer => answer.cause === cause) ?? answers[0])?.cause,
  }
}

/** Whether something was recorded that may explain at least a part of what a count found. */
const isRecordedSince = (db: AppDatabase, accountId: string, at: string, gap: number): boolean =>
  movedSince(db, accountId, at).some(amount => amount * gap > 0 && Math.abs(amount) <= Math.abs(gap))

/** By one record, by all that undid older ones, or by all that was paid out: who forgot an expense may have forgotten two. */
export function gapsExplainedSince(
  db: AppDatabase,
  accountId: string,
  at: string,
  before?: string,
): number[] {
  const moved = movedSince(db, accountId, at, before)
  return [...moved, undoneSince(db, accountId, at), totalOf(moved.filter(amount => amount < 0))]
}

/**
 * By what each record has changed the account; what was taken back explains nothing, nor does the payment of a bill that
 * nobody could pay by then. One payment for several bills is recorded under one key, bill by bill.
 */
function movedSince(db: AppDatabase, accountId: string, at: string, before = '~'): number[] {
  const moved = queryAll<{ amount: number }>(
    db,
    `SELECT sum(iif(t.direction = 'IN', t.amount, -t.amount)) AS amount
     FROM account_transactions t LEFT JOIN refunds r ON t.ref_type = 'refund' AND r.id = t.ref_id
       LEFT JOIN bill_payments p ON p.id = t.ref_id OR p.sale_id IN (r.sale_id, t.ref_id)
       LEFT JOIN sales s ON s.id = p.sale_id
       LEFT JOIN bill_invoices i ON i.id = p.invoice_id
     WHERE t.account_id = ?1 AND t.at >= ?2 AND t.at < ?3
     GROUP BY coalesce(replace(s.idempotency_key, p.invoice_id, ''), r.sale_id, t.ref_id, t.id)
     HAVING min(coalesce(min(i.issued_at, i.period_from), '') < ?2 OR ${MADE_AHEAD})`,
    [accountId, at, before],
  )
  return moved.map(({ amount }) => amount)
}

const balanceAtEnd = ({ accounts }: BalanceBlock, accountId: string): number =>
  accounts.find(({ id }) => id === accountId)?.amount ?? 0

/** Whether a report opens with what the other ended with. */
export const goesOnFrom = ({ opening }: ClosingSnapshot, before: ClosingSnapshot): boolean =>
  opening.accounts.every(({ id, amount }) => amount === balanceAtEnd(before.closing, id))

/** What the closing notes of a count. */
export function measureCount(
  context: ServiceContext,
  report: ClosingSnapshot,
  work: ClosingWork | undefined,
  { actual, causes = {}, replaced = {} }: CashCount,
): Record<string, MeasuredAmount> {
  const now = nowIso()
  const counted = accountsToCount(context, report, work).filter(({ id }) => actual[id] !== undefined)
  return Object.fromEntries(
    counted.map(account => {
      const { id, name } = account
      const amount = actual[id]
      const reading = readAccount(account, amount, causes[id], replaced[id])
      const sum = amount - requireDifference(reading, name)
      const { at = now, cause } = reading
      return [id, { amount, sum, at, answeredAt: now, beginning: beginningOf(context.db, id), cause }]
    }),
  )
}

/** What the account held before the group used the program. Phones with the version before go by it. */
const beginningOf = (db: AppDatabase, accountId: string): number =>
  queryOne<{ amount: number }>(
    db,
    `SELECT opening_balance + (SELECT coalesce(sum(iif(direction = 'IN', amount, -amount)), 0)
       FROM account_transactions WHERE ref_type = 'vivov_import' AND account_id = ?1) AS amount
     FROM cash_accounts WHERE id = ?1`,
    [accountId],
  )?.amount ?? 0
