import { formatRupiah } from './money'

/** What was counted, in rupiah by the id of the account. An account that is missing wasn't counted. */
export type CountedBalances = Readonly<Record<string, number>>

/** The accounts on which more was counted than the books say, or less (below 0). */
export const countedDifferences = (
  accounts: readonly { id: string; name: string; amount: number }[],
  counted: CountedBalances,
) =>
  accounts
    .map(({ id, name, amount }) => ({ id, name, diff: (counted[id] ?? amount) - amount }))
    .filter(({ diff }) => diff !== 0)

/** "kurang Rp5.000" */
export const differenceWords = (diff: number): string =>
  `${diff < 0 ? 'kurang' : 'lebih'} ${formatRupiah(Math.abs(diff))}`
