import { formatRupiah } from './money'

/** What was counted, in rupiah by the id of the account. An account that is missing wasn't counted. */
export type CountedBalances = Readonly<Record<string, number>>

/** What should be there by the books: one sum, or any from the one to the other. */
export type BookSum = number | { least: number; most: number }

/**
 * What a count leaves to be booked. The books can name more than one sum for a box or a pocket: that of the month's end
 * and that of today, with an officer's own small change and without. Whoever counts honestly meets one of them, so only
 * the difference from the nearest is real. Services and screens both ask here.
 */
export function differenceOfCount(counted: number, sums: readonly BookSum[]): number {
  const differences = sums.map(sum => {
    const { least, most } = typeof sum === 'number' ? { least: sum, most: sum } : sum
    return counted - Math.min(Math.max(counted, least), most)
  })
  return differences.reduce((nearest, diff) => (Math.abs(diff) < Math.abs(nearest) ? diff : nearest))
}

export interface AccountToCount {
  id: string
  name: string
  sums: readonly number[]
  /** An amount that was counted earlier goes by the sums of its own time. */
  saved?: { amount: number; sums: readonly number[] }
}

/** Each account that was counted, with the sum that the books name for it, and what the count leaves to be booked. */
export const measuredAccounts = (accounts: readonly AccountToCount[], counted: CountedBalances) =>
  accounts
    .filter(({ id }) => counted[id] !== undefined)
    .map(({ id, name, sums, saved }) => {
      const amount = counted[id]
      const diff = differenceOfCount(amount, amount === saved?.amount ? saved.sums : sums)
      return { id, name, diff, sum: amount - diff }
    })

/** The accounts on which more was counted than the books can explain, or less (below 0). */
export const countedDifferences = (accounts: readonly AccountToCount[], counted: CountedBalances) =>
  measuredAccounts(accounts, counted).filter(({ diff }) => diff !== 0)

/**
 * Where a count went by another sum than the one that stands beside it, so that nobody wonders at the difference. A count
 * of a part of the box is right too, but the books know no such sum: they name all that should lie there.
 */
export function otherSumNote(
  counted: number,
  sums: readonly BookSum[],
  shownSum: number,
): string | undefined {
  const sum = counted - differenceOfCount(counted, sums)
  if (sum === shownSum) return undefined
  const part = sums.find(one => typeof one !== 'number' && one.least < sum && sum < one.most)
  return !part || typeof part === 'number' || sums.includes(sum)
    ? `Menurut buku kas, ${formatRupiah(sum)} juga benar.`
    : `Menurut buku kas, semuanya ${formatRupiah(part.most)}.`
}

/** "kurang Rp5.000" */
export const differenceWords = (diff: number): string =>
  `${diff < 0 ? 'kurang' : 'lebih'} ${formatRupiah(Math.abs(diff))}`
