import type { CashBookEntry } from './cash-book-entries'
import { TITIPAN } from './funds'

/** Rupiah by the id of an account or a fund; nothing counts as 0. */
export type BalanceSums = Map<string, number>

export interface BookSums {
  accounts: BalanceSums
  funds: BalanceSums
}

export const noSums = (): BookSums => ({ accounts: new Map(), funds: new Map() })

/** Adds what one entry of the cash book changes. Both sides change by the same amount. */
export function groupClosingMoves(accounts: BalanceSums, funds: BalanceSums, entry: CashBookEntry): void {
  switch (entry.kind) {
    case 'IN':
    case 'OUT': {
      const sign = entry.kind === 'IN' ? 1 : -1
      add(accounts, entry.accountId, sign * entry.amount)
      let uncovered = entry.amount
      for (const { fundId, amount } of entry.shares) {
        add(funds, fundId, sign * amount)
        uncovered -= amount
      }
      if (uncovered !== 0) add(funds, TITIPAN, sign * uncovered)
      break
    }
    case 'MOVE':
    case 'TRANSFER': {
      const sums = entry.kind === 'MOVE' ? funds : accounts
      add(sums, entry.fromId, -entry.amount)
      add(sums, entry.toId, entry.amount)
      break
    }
    case 'DIFF':
      add(accounts, entry.accountId, entry.amount)
      add(funds, entry.diffFundId, entry.amount)
  }
}

/** Adds all that moved, or takes it back (-1). */
export function addMoved(sums: BookSums, moved: BookSums, sign: 1 | -1 = 1): void {
  for (const side of ['accounts', 'funds'] as const)
    for (const [id, amount] of moved[side]) add(sums[side], id, sign * amount)
}

export function add(sums: BalanceSums, id: string, amount: number): void {
  sums.set(id, (sums.get(id) ?? 0) + amount)
}
