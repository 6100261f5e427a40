/*
 * Between their entries, books carry balances from month to month and add up their columns. Counted as money, all of it
 * would multiply what the group has. Names don't tell it apart, and an amount may fit by chance. So a book is read in a
 * few ways, and the sum that its owner names tells which of them is right.
 */

/** A row of a book with money in it. What can't be read is 0. */
export interface MoneyRow {
  readonly name: string
  /** Its own, or that of a row above. */
  readonly date?: string
  readonly hasOwnDay: boolean
  readonly fundId: string
  readonly namesFund: boolean
  readonly moneyIn: number
  readonly moneyOut: number
}

/** What a row looks like beside those that were counted before it. */
type Role = 'OPENING' | 'ENTRY' | 'BALANCE' | 'SUM'

/** The rows that are money. */
export type Counted<Row> = ReadonlyMap<Row, Role>

const all = () => true
const notRepeated = (role: Role) => role === 'OPENING' || role === 'ENTRY'
const waysOfUndated = [notRepeated, (role: Role) => role === 'OPENING', all]
const waysOfDated = [(role: Role) => role !== 'BALANCE', all, notRepeated]

/** The first way that comes to the remainder. A book that was just added up wrongly is read in the nearest. */
export function countTo<Row extends MoneyRow>(oldestFirst: readonly Row[], remainder: number): Counted<Row> {
  const readings = waysOfUndated.flatMap(ofUndated =>
    waysOfDated.map(ofDated =>
      countRows(oldestFirst, ({ hasOwnDay }, role) => (hasOwnDay ? ofDated : ofUndated)(role)),
    ),
  )
  const distance = (counted: Counted<Row>) => Math.abs(remainderOf(counted) - remainder)
  const nearest = readings.reduce((best, next) => (distance(next) < distance(best) ? next : best))
  return distance(nearest) * 20 <= remainder ? nearest : readings[0]
}

export const remainderOf = (counted: Counted<MoneyRow>): number =>
  [...counted.keys()].reduce((sum, { moneyIn, moneyOut }) => sum + moneyIn - moneyOut, 0)

export function countRows<Row extends MoneyRow>(
  oldestFirst: readonly Row[],
  counts: (row: Row, role: Role) => boolean,
): Counted<Row> {
  const counted = new Map<Row, Role>()
  /** By fund; all of it under an empty name. */
  const held = new Map([['', 0]])
  /** The funds that have had an entry by now. */
  const begun = new Set<string>()
  const wentOut: number[] = []
  const cameIn: number[] = []
  /** Sums of what came in often have the balance before it in them. */
  let sinceBalance: number[] = []

  function roleOf(row: Row, neighbours: readonly (Row | undefined)[]): Role {
    const { name, date, fundId, namesFund, moneyIn, moneyOut } = row
    const isOnlyIn = moneyIn > 0 && moneyOut === 0
    const mayOpen = isOnlyIn && !begun.has(fundId)
    if (mayOpen && (!date || /saldo|awal|lalu|sisa (kas|uang)/i.test(name))) return 'OPENING'
    const balance = held.get(namesFund ? fundId : '')
    const isBalance = counted.size > 1 && (moneyIn || moneyOut) === balance
    if (isBalance || (moneyIn > 0 && moneyOut > 0) || /saldo/i.test(name)) return 'BALANCE'
    const isSum =
      neighbours.some(other => other && areCashAndBank(row, other, balance)) ||
      (isOnlyIn ? [cameIn, sinceBalance] : [wentOut]).some(amounts => isSumOfLast(amounts, row))
    return isSum ? 'SUM' : 'ENTRY'
  }

  for (const [place, row] of oldestFirst.entries()) {
    const { fundId, moneyIn, moneyOut } = row
    const role = roleOf(row, [oldestFirst[place - 1], oldestFirst[place + 1]])
    if (counts(row, role)) {
      counted.set(row, role)
      if (role !== 'OPENING') begun.add(fundId)
      for (const fund of new Set(['', fundId])) held.set(fund, (held.get(fund) ?? 0) + moneyIn - moneyOut)
      if (moneyOut > 0) wentOut.push(moneyOut)
      if (moneyIn > 0) for (const amounts of [cameIn, sinceBalance]) amounts.push(moneyIn)
    } else if (role === 'BALANCE') sinceBalance = [held.get('')!]
  }
  return counted
}

/** Two rows that tell where the balance lies. */
const areCashAndBank = (one: MoneyRow, other: MoneyRow, balance: number | undefined): boolean =>
  one.moneyIn > 0 &&
  other.moneyIn > 0 &&
  one.moneyIn !== other.moneyIn && // houses pay the same
  one.moneyOut + other.moneyOut === 0 &&
  one.moneyIn + other.moneyIn === balance

/** Of two equal amounts the second is a sum only if it says so. */
function isSumOfLast(amounts: readonly number[], { name, moneyIn, moneyOut }: MoneyRow): boolean {
  const sum = moneyIn || moneyOut
  let left = sum
  for (let place = amounts.length - 1; place >= 0 && left > 0; place--) left -= amounts[place]
  return left === 0 && (sum !== amounts.at(-1) || /jumlah|jml|total|pemasukan|pengeluaran/i.test(name))
}
