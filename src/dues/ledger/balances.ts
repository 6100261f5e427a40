import type { AppDatabase } from '../../core/database'
import { addDaysToKey } from '../../shared/dates'
import { add, type BalanceSums, type BookSums, groupClosingMoves } from './balance-sums'
import { listCashBookEntries, openingByAccount, openingByFund } from './cash-book'
import type { CashBookEntry } from './cash-book-entries'
import { listActiveFunds, listBookCashAccounts, TITIPAN } from './funds'
import { movedSums } from './kept-sums'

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

const sumsUpTo = (db: AppDatabase, day: string): BookSums =>
  sumsBefore(db, listCashBookEntries(db, { first: addDaysToKey(day, 1) }))

/** Before the book's last entries. Most days that anybody asks for are near: taking back is less work than adding up. */
export function sumsBefore(db: AppDatabase, lastEntries: readonly CashBookEntry[]): BookSums {
  const sums = presentSums(db)
  const later: BookSums = { accounts: new Map(), funds: new Map() }
  for (const entry of lastEntries) groupClosingMoves(later.accounts, later.funds, entry)
  for (const side of ['accounts', 'funds'] as const)
    for (const [id, amount] of later[side]) add(sums[side], id, -amount)
  return sums
}

function presentSums(db: AppDatabase): BookSums {
  const { accounts, funds } = movedSums(db)
  const [onAccounts, inFunds] = [openingByAccount(db), openingByFund(db)]
  for (const [id, amount] of onAccounts) add(accounts, id, amount)
  for (const [id, amount] of inFunds) add(funds, id, amount)
  // What lies on the accounts and belongs to no fund is the residents'.
  const openingDifference = sumOf(inFunds) - sumOf(onAccounts)
  funds.delete(TITIPAN)
  funds.set(TITIPAN, sumOf(accounts) + openingDifference - sumOf(funds))
  return { accounts, funds }
}

const sumOf = (sums: BalanceSums): number => [...sums.values()].reduce((sum, amount) => sum + amount, 0)
