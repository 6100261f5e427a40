import { type AppDatabase, queryAll } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import type { Row } from '../../core/schema/rows'
import { startOfDay } from '../../group/days'
import { addDaysToKey } from '../../shared/dates'
import { periodDateRange } from '../../shared/periods'
import type { BalanceSums } from './balance-sums'
import {
  type CashBookEntry,
  compareCashBookEntries,
  type MoveEntry,
  sourceOfEntry,
} from './cash-book-entries'
import {
  type AccountMovement,
  type BookFacts,
  type DatedPortion,
  entriesOfMovement,
  likePaymentsAsOne,
  moneyEntry,
  movementColumns,
  readBookFacts,
  readPortions,
} from './cash-book-movements'
import { listBookCashAccounts, TITIPAN } from './funds'
import { findUndoneDifferences, findUndoneMoney, leaveOut, type Span } from './undone-money'

/*
 * The cash book is the one ledger of the group's money. It isn't stored: it follows from what moved on the cash
 * accounts, from the shares that say which funds the money belongs to, and from the moves between funds.
 */

/** Every entry of the given days, or of all: tens of thousands after some years. By day, then by id. */
export function listCashBookEntries(db: AppDatabase, days: Days = {}): CashBookEntry[] {
  const span = spanOf(db, days)
  return leaveOut(findUndoneDifferences(db, span), readEntries(db, span)).sort(compareCashBookEntries)
}

/** What a report tells of these days. The money that earlier ones `told` may be split into other entries by now. */
export function listReportEntries(
  db: AppDatabase,
  days: Days,
  told: readonly string[] = [],
): CashBookEntry[] {
  const isMovement = (id: string) => id.startsWith('tx:')
  const others = new Set(told.filter(id => !isMovement(id)))
  const toldMovements = told.filter(isMovement).map(sourceOfEntry)
  const entries = readEntries(db, spanOf(db, days), { except: toldMovements })
  const untold = entries.filter(({ id }) => !others.has(id))
  return withoutUndone(db, days, untold, told).sort(compareCashBookEntries)
}

/** Of the entries of these days those that a report tells: not what was undone within them. */
export const withoutUndone = (
  db: AppDatabase,
  days: Days,
  entries: CashBookEntry[],
  told?: readonly string[],
): CashBookEntry[] => leaveOut(findUndoneMoney(db, spanOf(db, days), told), entries)

/**
 * What a report tells, for whoever only adds it up, five times as fast: payments of a month that differ in nothing but
 * payer and time are one entry, with their sum and the day of the first.
 */
export function listSummedEntries(db: AppDatabase, days: Required<Days>): CashBookEntry[] {
  const undone = findUndoneMoney(db, spanOf(db, days))
  const how = { query: likePaymentsAsOne(movementsQuery), except: [...undone.ids] }
  const entries = splitByMonth(days).flatMap(month => readEntries(db, spanOf(db, month), how))
  return leaveOut(undone, entries)
}

interface Days {
  first?: string
  last?: string
}

const spanOf = (db: AppDatabase, { first, last }: Days): Span => [
  first ? startOfDay(db, first) : '',
  last ? startOfDay(db, addDaysToKey(last, 1)) : '~',
]

function splitByMonth({ first, last }: Required<Days>): Required<Days>[] {
  if (first > last) return []
  const month = periodDateRange(first.slice(0, 7))
  if (last <= month.last) return [{ first, last }]
  return [{ first, last: month.last }, ...splitByMonth({ first: addDaysToKey(month.last, 1), last })]
}

function readEntries(
  db: AppDatabase,
  span: Span,
  { query = movementsQuery, except = [] }: { query?: string; except?: readonly string[] } = {},
): CashBookEntry[] {
  const book = readBookFacts(db)
  const accounts = listBookCashAccounts(db).map(({ id }) => id)
  const entries: CashBookEntry[] = []
  const transfers = new Map<string, AccountMovement[]>()
  const values = [JSON.stringify(accounts), ...span, JSON.stringify(except)]
  for (const movement of queryAll<BookMovement>(db, query, values)) {
    const { transferId } = movement
    if (!transferId) entries.push(...entriesOfMovement(book, movement))
    else transfers.set(transferId, [...(transfers.get(transferId) ?? []), movement])
  }
  for (const [id, sides] of transfers) entries.push(...transferEntries(book, id, sides))
  entries.push(...depositUseEntries(book, span), ...fundMoveEntries(book, span))
  return entries
}

type BookMovement = AccountMovement & { transferId: string | null }

const movementsQuery = `
  SELECT ${movementColumns}, CASE t.category WHEN 'TRANSFER' THEN t.transfer_group_id END AS transferId
  FROM account_transactions t WHERE t.account_id IN (SELECT value FROM json_each(?)) AND t.at >= ? AND t.at < ?
    AND t.id NOT IN (SELECT value FROM json_each(?))`

/** One entry for both sides. Where the book has only one, the money came from outside or left it. */
function transferEntries(book: BookFacts, id: string, sides: readonly AccountMovement[]): CashBookEntry[] {
  const from = sides.find(({ direction }) => direction === 'OUT')
  const to = sides.find(({ direction }) => direction === 'IN')
  if (!from || !to) return sides.map(side => moneyEntry(book, side))
  return [
    {
      kind: 'TRANSFER',
      id: `tr:${id}`,
      date: book.dayOf(from.at),
      at: from.at,
      amount: from.amount,
      fromId: from.accountId,
      toId: to.accountId,
    },
  ]
}

/** A sale that brought no money to an account was paid from a resident's deposit: that becomes the funds'. */
function depositUseEntries(book: BookFacts, [from, before]: Span): MoveEntry[] {
  const sales = queryAll<{ id: string }>(
    book.db,
    `SELECT id FROM (SELECT DISTINCT sale_id AS id FROM vivov_cash_links WHERE at >= ? AND at < ? AND +sale_id IS NOT NULL) sale
     WHERE NOT EXISTS (SELECT 1 FROM account_transactions WHERE ref_type = 'sale' AND ref_id = sale.id)`,
    [from, before],
  )
  return sales.flatMap(({ id }) => {
    const portions = readPortions(book, 'sale_id', id)
    const uses = portions.filter(({ amount }) => amount > 0)
    const returns = portions.filter(({ amount }) => amount < 0)
    return [
      ...uses.map((portion, index) => ({ portion, id: `saldo:${id}:${index}` })),
      ...returns.map((portion, index) => ({ portion, id: `saldo:${id}:b${index}` })),
    ]
      .filter(({ portion: { at } }) => at >= from && at < before)
      .map(({ portion, id }) => depositUseEntry(book, portion, id))
  })
}

function depositUseEntry({ dayOf, titleOf }: BookFacts, portion: DatedPortion, id: string): MoveEntry {
  const { amount, at, fundId, feeCode } = portion
  const entry = { kind: 'MOVE', id, date: dayOf(at), at, amount: Math.abs(amount) } as const
  return amount > 0
    ? {
        ...entry,
        fromId: TITIPAN,
        toId: fundId,
        reason: `Saldo titipan dipakai untuk ${titleOf(feeCode).toLowerCase()}`,
      }
    : { ...entry, fromId: fundId, toId: TITIPAN, reason: 'Batal pakai saldo titipan' }
}

const fundMoveEntries = ({ db, dayOf, funds }: BookFacts, span: Span): MoveEntry[] =>
  queryAll<Row<'vivov_fund_moves'>>(
    db,
    'SELECT * FROM vivov_fund_moves WHERE deleted_at IS NULL AND at >= ? AND at < ?',
    span,
  )
    .filter(move => funds.has(move.from_fund_id) || funds.has(move.to_fund_id))
    .map(move => ({
      kind: 'MOVE',
      id: `move:${move.id}`,
      date: dayOf(move.at),
      at: move.at,
      amount: move.amount_idr,
      fromId: move.from_fund_id,
      toId: move.to_fund_id,
      reason: move.reason,
    }))

export const openingByAccount = (db: AppDatabase): BalanceSums => {
  const accounts = new Set(listBookCashAccounts(db).map(({ id }) => id))
  const sums = queryAll<{ id: string; amount: number }>(
    db,
    'SELECT id, opening_balance AS amount FROM cash_accounts WHERE opening_balance <> 0',
  )
  return new Map(sums.filter(({ id }) => accounts.has(id)).map(({ id, amount }) => [id, amount]))
}

export const openingByFund = (db: AppDatabase): BalanceSums =>
  new Map(
    queryAll<{ id: string; amount: number }>(
      db,
      `SELECT l.fund_id AS id, sum(l.amount_idr) AS amount FROM vivov_cash_links l JOIN vivov_funds f ON f.id = l.fund_id
       WHERE l.fee_code = 'SALDO_AWAL' AND l.sale_id IS NULL AND l.expense_id IS NULL AND l.deleted_at IS NULL
         AND f.location_id = ? GROUP BY l.fund_id`,
      [requireStoreLocationId(db)],
    ).map(({ id, amount }) => [id, amount]),
  )
