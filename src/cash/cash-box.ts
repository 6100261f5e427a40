import type { ServiceContext } from '../core/service-context'
import { totalOf } from '../shared/numbers'
import { accountBalance, type CashAccount, findLocationDrawer } from './accounts'
import { listPockets, type Pocket } from './pockets'

/*
 * A treasurer has one box. In it lie the cash of her shift, that of earlier days and what collectors handed over, and
 * she pays from all of it. The books know that money already: a count that finds it must not book it again.
 */

/** The location's drawer by the books. */
export interface CashBox {
  drawer: CashAccount
  /** See `listPockets`. */
  pockets: Pocket[][]
  /** What lies in it when the other officers keep the cash of their open shifts in pockets of their own. */
  own: number
  /** That, and all else that the books can name for it. */
  sums: number[]
}

export function loadCashBox({ db, user }: ServiceContext, locationId: string): CashBox | undefined {
  const drawer = findLocationDrawer(db, locationId)
  if (!drawer) return undefined
  const pockets = listPockets(db, drawer, locationId)
  const sums = sumsInBox(accountBalance(db, drawer.id), pockets, user.id)
  return { drawer, pockets, own: sums[0], sums }
}

/**
 * What may lie in the box of the `balance` that its account held when the pockets were so. What nobody has counted may
 * be in the pockets of those who took it, also with the change that they took out of the box. Or they put all of it
 * there; and should even the collectors' cash lie on the table, it is the whole balance.
 */
export function sumsInBox(
  balance: number,
  possiblePockets: readonly (readonly Pocket[])[],
  counterId: string,
): number[] {
  const sums = possiblePockets.flatMap(pockets => {
    const shared = balance - totalOf(pockets.filter(pocket => pocket.isCollectors).map(({ taken }) => taken))
    const others = pockets.filter(pocket => !pocket.isCollectors && pocket.officer !== counterId)
    const without = (amounts: number[]) => shared - totalOf(amounts.filter(amount => amount > 0))
    return [
      without(others.map(({ taken }) => taken)),
      without(others.map(({ taken, brought }) => taken + brought)),
      shared,
    ]
  })
  return [...new Set([...sums, balance])]
}
