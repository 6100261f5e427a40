import type { AppDatabase } from '../../core/database'
import { addDaysToKey } from '../../shared/dates'
import { totalOf } from '../../shared/numbers'
import { add, addMoved, type BalanceSums, type BookSums, groupClosingMoves, noSums } from './balance-sums'
import { listSummedEntries, openingByAccount, openingByFund } from './cash-book'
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
  const { accounts, funds } = upTo ? sumsUpTo(db, upTo) : bookSums(db)
  const lines = (listed: readonly { id: string; name: string }[], sums: BalanceSums): BalanceLine[] =>
    listed.map(({ id, name }) => ({ id, name, balance: sums.get(id) ?? 0 }))
  const deposits = lines([{ id: TITIPAN, name: 'Titipan warga' }], funds)
  return {
    accounts: lines(listBookCashAccounts(db), accounts),
    funds: [...lines(listActiveFunds(db), funds), ...deposits.filter(({ balance }) => balance !== 0)],
    total: totalOf(accounts.values()),
  }
}

export const fundBalance = (db: AppDatabase, fundId: string): number =>
  computeVivovBalances(db).funds.find(({ id }) => id === fundId)?.balance ?? 0

/** At the end of a day: as its year ended, without what moved in between. So no later year is read. */
export function sumsUpTo(db: AppDatabase, day: string): BookSums {
  const year = day.slice(0, 4)
  const sums = bookSums(db, Number(year))
  const later = noSums()
  for (const entry of listSummedEntries(db, { first: addDaysToKey(day, 1), last: `${year}-12-31` }))
    groupClosingMoves(later.accounts, later.funds, entry)
  addMoved(sums, later, -1)
  return sums
}

/** Now, or as a year ended. */
function bookSums(db: AppDatabase, year?: number): BookSums {
  const { accounts, funds } = movedSums(db, year)
  const [onAccounts, inFunds] = [openingByAccount(db), openingByFund(db)]
  for (const [id, amount] of onAccounts) add(accounts, id, amount)
  for (const [id, amount] of inFunds) add(funds, id, amount)
  // What lies on the accounts and belongs to no fund is the residents'.
  const openingDifference = totalOf(inFunds.values()) - totalOf(onAccounts.values())
  funds.delete(TITIPAN)
  funds.set(TITIPAN, totalOf(accounts.values()) + openingDifference - totalOf(funds.values()))
  return { accounts, funds }
}
