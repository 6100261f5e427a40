import type { AppDatabase } from '../../core/database'
import { type BalanceSums, groupClosingMoves } from '../closings/balance-sums'
import { buildVivovCashBook, type CashBook } from './cash-book'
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
export const computeVivovBalances = (db: AppDatabase, upTo?: string): VivovBalances =>
  balancesOfBook(db, buildVivovCashBook(db), upTo)

/** The same for a caller who needs the book as well: making it is the larger part of the work. */
export function balancesOfBook(db: AppDatabase, book: CashBook, upTo?: string): VivovBalances {
  const byAccount: BalanceSums = new Map(book.openingByAccount)
  const byFund: BalanceSums = new Map(book.openingByFund)
  for (const entry of book.entries) {
    if (upTo && entry.date > upTo) break
    groupClosingMoves(byAccount, byFund, entry)
  }
  const lines = (listed: readonly { id: string; name: string }[], sums: BalanceSums): BalanceLine[] =>
    listed.map(({ id, name }) => ({ id, name, balance: sums.get(id) ?? 0 }))
  const deposits = lines([{ id: TITIPAN, name: 'Titipan warga' }], byFund)
  return {
    accounts: lines(listBookCashAccounts(db), byAccount),
    funds: [...lines(listActiveFunds(db), byFund), ...deposits.filter(({ balance }) => balance !== 0)],
    total: [...byAccount.values()].reduce((sum, balance) => sum + balance, 0),
  }
}

export const fundBalance = (db: AppDatabase, fundId: string): number =>
  computeVivovBalances(db).funds.find(({ id }) => id === fundId)?.balance ?? 0
