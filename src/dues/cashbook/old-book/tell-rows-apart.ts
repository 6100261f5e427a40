import { findBalances } from './carried-balances'
import { beginsWithNewest, type PlacedRow, placeRows, type RowMeaning, type WrittenRow } from './placed-rows'
import { findSums } from './repeated-sums'

/*
 * Books carry their balance from month to month, and add up their columns. Whoever wrote them put all of that between
 * the entries, and counted as money it would multiply what the group has.
 */

/** For each row of a book what it is, and nothing for its entries. */
export function tellRowsApart(written: readonly WrittenRow[]): (RowMeaning | undefined)[] {
  const isNewestFirst = beginsWithNewest(written)
  const rows = placeRows(written, isNewestFirst)
  const oldestFirst = isNewestFirst ? [...rows].reverse() : rows
  const balancesBeside = (sums: ReadonlySet<PlacedRow>) =>
    findBalances(oldestFirst.filter(row => !sums.has(row)))
  // What the book held depends on its sums, and these on what it held. So all that may be sums are left out at first.
  let sums = new Set(rows.filter(({ kind }) => kind === 'sum'))
  let balances = balancesBeside(sums)
  for (let round = 0; round < 2; round++) {
    sums = findSums(oldestFirst, balances)
    balances = balancesBeside(sums)
  }
  return rows.map(row => (sums.has(row) ? 'SUM' : balances.get(row)))
}
