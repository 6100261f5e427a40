import { type AppDatabase, queryAll } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { add, type BalanceSums, groupClosingMoves } from '../closings/balance-sums'
import { buildVivovCashBook, openingByAccount, openingByFund } from './cash-book'
import { type AccountMovement, entriesOfMovement, readBookFacts } from './cash-book-movements'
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

const sumOf = (sums: BalanceSums): number => [...sums.values()].reduce((sum, amount) => sum + amount, 0)

function sumsUpTo(db: AppDatabase, day: string): Sums {
  const book = buildVivovCashBook(db)
  const sums = { accounts: book.openingByAccount, funds: book.openingByFund }
  for (const entry of book.entries) if (entry.date <= day) groupClosingMoves(sums.accounts, sums.funds, entry)
  return sums
}

/**
 * The same over the whole book without making its entries, of which there are tens of thousands. The database adds
 * up the money that has shares; the rest is little, and follows the rules of the book.
 */
function presentSums(db: AppDatabase): Sums {
  const accounts = openingByAccount(db)
  const funds = openingByFund(db)
  const openingDifference = sumOf(funds) - sumOf(accounts)
  for (const { id } of listBookCashAccounts(db)) add(accounts, id, netOfAccount(db, id))
  for (const { id, amount } of sharesByFund(db)) add(funds, id, amount)
  for (const { from, to, amount } of movesByFund(db)) {
    add(funds, from, -amount)
    add(funds, to, amount)
  }
  const book = readBookFacts(db)
  for (const movement of movementsWithoutShares(db))
    for (const entry of entriesOfMovement(book, movement)) groupClosingMoves(new Map(), funds, entry)
  // Whatever lies on the accounts and belongs to no fund is the residents'.
  funds.delete(TITIPAN)
  funds.set(TITIPAN, sumOf(accounts) + openingDifference - sumOf(funds))
  return { accounts, funds }
}
