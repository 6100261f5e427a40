import { type AppDatabase, queryAll, queryOne } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { addDaysToKey } from '../../shared/dates'
import { add, type BalanceSums, groupClosingMoves } from './balance-sums'
import { listCashBookEntries, openingByAccount, openingByFund } from './cash-book'
import {
  type AccountMovement,
  entriesOfMovement,
  movementColumns,
  readBookFacts,
} from './cash-book-movements'
import { listActiveFunds, listBookCashAccounts, TITIPAN } from './funds'

export interface BalanceLine {
  id: string
  name: string
  balance: number
}

export interface VivovBalances {
  accounts: BalanceLine[]
  /** With the residents' deposits at the end, when there are any. */
  funds: BalanceLine[]
  /** Of all accounts. */
  total: number
}

/** Where the money lies and to whom it belongs, now or at the end of a day. */
export function computeVivovBalances(db: AppDatabase, upTo?: string): VivovBalances {
  const { accounts, funds } = upTo ? sumsUpTo(db, upTo) : presentSums(db)
  const lines = (listed: readonly { id: string; name: string }[], sums: BalanceSums): BalanceLine[] =>
    listed.map(({ id, name }) => ({ id, name, balance: sums.get(id) ?? 0 }))
  const deposits = lines([{ id: TITIPAN, name: 'Titipan warga' }], funds)
  return {
    accounts: lines(listBookCashAccounts(db), accounts),
    funds: [...lines(listActiveFunds(db), funds), ...deposits.filter(({ balance }) => balance !== 0)],
    total: sumOf(accounts),
  }
}

export const fundBalance = (db: AppDatabase, fundId: string): number =>
  computeVivovBalances(db).funds.find(({ id }) => id === fundId)?.balance ?? 0

interface Sums {
  accounts: BalanceSums
  funds: BalanceSums
}

/** Most days that anybody asks for are near: it is less work to take back what came later. */
function sumsUpTo(db: AppDatabase, day: string): Sums {
  const sums = presentSums(db)
  const later: Sums = { accounts: new Map(), funds: new Map() }
  for (const entry of listCashBookEntries(db, { first: addDaysToKey(day, 1) }))
    groupClosingMoves(later.accounts, later.funds, entry)
  for (const side of ['accounts', 'funds'] as const)
    for (const [id, amount] of later[side]) add(sums[side], id, -amount)
  return sums
}

/**
 * Without making the entries of the book, of which there are tens of thousands: the database adds up the money that
 * has shares. What has none is little, and follows the rules of the book.
 */
function presentSums(db: AppDatabase): Sums {
  const accounts = openingByAccount(db)
  const funds = openingByFund(db)
  const openingDifference = sumOf(funds) - sumOf(accounts)
  for (const { id } of listBookCashAccounts(db)) add(accounts, id, netOfAccount(db, id))
  for (const { id, amount } of sharesAndMovesByFund(db)) add(funds, id, amount)
  const book = readBookFacts(db)
  for (const movement of movementsWithoutShares(db))
    for (const entry of entriesOfMovement(book, movement)) groupClosingMoves(new Map(), funds, entry)
  // What lies on the accounts and belongs to no fund is the residents'.
  funds.delete(TITIPAN)
  funds.set(TITIPAN, sumOf(accounts) + openingDifference - sumOf(funds))
  return { accounts, funds }
}

const sumOf = (sums: BalanceSums): number => [...sums.values()].reduce((sum, amount) => sum + amount, 0)

const netOfAccount = (db: AppDatabase, id: string): number =>
  queryOne<{ net: number }>(
    db,
    "SELECT coalesce(sum(CASE direction WHEN 'IN' THEN amount ELSE -amount END), 0) AS net FROM account_transactions WHERE account_id = ?",
    [id],
  )!.net

const ownFund = '(SELECT id FROM vivov_funds WHERE location_id = ?1)'

const sharesAndMovesByFund = (db: AppDatabase): { id: string; amount: number }[] =>
  queryAll(
    db,
    `SELECT fund_id AS id, sum(amount_idr) AS amount FROM vivov_cash_links
     WHERE deleted_at IS NULL AND fund_id IN ${ownFund} AND (sale_id IS NOT NULL OR expense_id IS NOT NULL)
     GROUP BY fund_id
     UNION ALL SELECT to_fund_id, amount_idr FROM vivov_fund_moves
     WHERE deleted_at IS NULL AND (from_fund_id IN ${ownFund} OR to_fund_id IN ${ownFund})
     UNION ALL SELECT from_fund_id, -amount_idr FROM vivov_fund_moves
     WHERE deleted_at IS NULL AND (from_fund_id IN ${ownFund} OR to_fund_id IN ${ownFund})`,
    [requireStoreLocationId(db)],
  )

/** A hundred thousand shares belong to a few funds: the index is asked for the next fund, not read through. */
const foreignFunds = `(WITH RECURSIVE fund(id) AS (
    SELECT min(fund_id) FROM vivov_cash_links
    UNION ALL SELECT (SELECT min(fund_id) FROM vivov_cash_links WHERE fund_id > fund.id) FROM fund WHERE id IS NOT NULL
  ) SELECT id FROM fund WHERE id NOT IN ${ownFund})`

/** Nearly all money came by sales whose shares all count here: that much the indexes tell without the rows. */
const mayLackShares = `(t.ref_type IS NOT 'sale'
  OR t.ref_id IN (SELECT ref_id FROM account_transactions WHERE ref_type = 'sale'
    EXCEPT SELECT sale_id FROM vivov_cash_links)
  OR t.ref_id IN (SELECT sale_id FROM vivov_cash_links WHERE deleted_at IS NOT NULL)
  OR t.ref_id IN (SELECT sale_id FROM vivov_cash_links
    WHERE fund_id IN ${foreignFunds}))`

/** Both sides of a transfer are among them: on the funds they cancel out. */
const movementsWithoutShares = (db: AppDatabase): AccountMovement[] => {
  const accounts = new Set(listBookCashAccounts(db).map(({ id }) => id))
  const hasShares = (column: string, id: string) =>
    `EXISTS (SELECT 1 FROM vivov_cash_links l WHERE l.${column} = ${id} AND l.deleted_at IS NULL
       AND (l.amount_idr > 0) = (t.direction = 'IN') AND l.fund_id IN ${ownFund})`
  return queryAll<AccountMovement>(
    db,
    `SELECT ${movementColumns}
     FROM account_transactions t LEFT JOIN refunds r ON t.ref_type = 'refund' AND r.id = t.ref_id
     WHERE ${mayLackShares} AND NOT ${hasShares('sale_id', 'coalesce(r.sale_id, t.ref_id)')}
       AND NOT ${hasShares('expense_id', 't.ref_id')}`,
    [requireStoreLocationId(db)],
  ).filter(({ accountId }) => accounts.has(accountId))
}
