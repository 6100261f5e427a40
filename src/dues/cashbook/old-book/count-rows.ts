import { writtenMonths } from '../../../shared/dates'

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

/** What is left of a time, not of an event: "Sisa Juli", but not "Sisa konsumsi". It may be added up wrongly. */
const balanceName = new RegExp(
  `saldo|sisa( kas| uang)?( (bulan|bln|tahun|minggu|lalu|\\d{4}|${writtenMonths.join('|')})\\b|$)`,
  'i',
)
/** What only a fund's first money is called. */
const openingName = /awal|lalu|sisa (kas|uang)/i

const all = () => true
const notRepeated = (role: Role) => role === 'OPENING' || role === 'ENTRY'
const waysOfUndated = [notRepeated, (role: Role) => role === 'OPENING']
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
  /** Below a balance that was left out it begins with that: sums often have it in them. */
  let cameIn: number[] = []
  /** Or else rows with money on both sides are the entries themselves. */
  const hasPlainEntries = oldestFirst.some(row => row.hasOwnDay && !hasBothSides(row))

  function roleOf(row: Row, neighbours: readonly (Row | undefined)[]): Role {
    const { name, date, fundId, namesFund, moneyIn, moneyOut } = row
    const isOnlyIn = moneyIn > 0 && moneyOut === 0
    const balance = held.get(namesFund ? fundId : '')
    const isCalledBalance = balanceName.test(name)
    const isCarried = begun.size > 0 && moneyIn === balance // its fund may rest for months
    const mayOpen = isOnlyIn && !begun.has(fundId) && !isCarried
    if (mayOpen && (!date || isCalledBalance || openingName.test(name))) return 'OPENING'
    if ((hasPlainEntries && hasBothSides(row)) || isCalledBalance) return 'BALANCE'
    // Before money goes out, a balance is no more than a sum: the third house may pay what two have paid.
    if (balance && wentOut.length > 0) {
      if ((moneyIn || moneyOut) === balance) return 'BALANCE'
      if (neighbours.some(other => other && areCashAndBank(row, other, balance))) return 'SUM'
    }
    return isSumOfLast(isOnlyIn ? cameIn : wentOut, row) ? 'SUM' : 'ENTRY'
  }

  for (const [place, row] of oldestFirst.entries()) {
    const { name, fundId, moneyIn, moneyOut } = row
    const role = roleOf(row, [oldestFirst[place - 1], oldestFirst[place + 1]])
    if (counts(row, role)) {
      // It may also stand further down, where another fund's pages begin.
      counted.set(row, moneyOut === 0 && /^saldo awal/i.test(name) ? 'OPENING' : role)
      if (role !== 'OPENING') begun.add(fundId)
      for (const fund of new Set(['', fundId])) held.set(fund, (held.get(fund) ?? 0) + moneyIn - moneyOut)
      if (moneyOut > 0) wentOut.push(moneyOut)
      if (moneyIn > 0) cameIn.push(moneyIn)
    } else if (role === 'BALANCE') cameIn = [held.get('')!]
  }
  return counted
}

const hasBothSides = ({ moneyIn, moneyOut }: MoneyRow): boolean => moneyIn > 0 && moneyOut > 0

/** Two rows that tell where the balance lies. */
const areCashAndBank = (one: MoneyRow, other: MoneyRow, balance: number): boolean =>
  one.moneyIn > 0 &&
  other.moneyIn > 0 &&
  one.moneyIn !== other.moneyIn && // houses pay the same
  one.moneyOut + other.moneyOut === 0 &&
  one.moneyIn + other.moneyIn === balance

/** Where one house pays for two or three, its amount is that of the houses before it: a sum of few must say so. */
function isSumOfLast(amounts: readonly number[], { name, moneyIn, moneyOut }: MoneyRow): boolean {
  let left = moneyIn || moneyOut
  let first = amounts.length
  while (first > 0 && left > 0) left -= amounts[--first]
  return left === 0 && (amounts.length - first > 3 || /jumlah|jml|total|masuk|[kg]eluar|sisa/i.test(name))
}
