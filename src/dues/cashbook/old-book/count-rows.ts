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
  /** What the book itself says that it holds by now; 0 where that is below zero. */
  readonly balance?: number
  /** No row of the file, but what the book's column of balances has in it. */
  readonly isDerived?: boolean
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
  const readings = [oldestFirst, oldestFirst.filter(({ isDerived }) => !isDerived)].flatMap(rows =>
    waysOfUndated.flatMap(ofUndated =>
      waysOfDated.map(ofDated =>
        countRows(rows, ({ hasOwnDay }, role) => (hasOwnDay ? ofDated : ofUndated)(role)),
      ),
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
  const above: Above = {
    held: new Map([['', 0]]),
    begun: new Set(),
    cameIn: [],
    wentOut: [],
    hasPlainEntries: oldestFirst.some(row => row.hasOwnDay && !hasBothSides(row)),
  }
  for (const [place, row] of oldestFirst.entries()) {
    const role = roleOf(row, above, [oldestFirst[place - 1], oldestFirst[place + 1]])
    if (counts(row, role)) {
      // It may also stand further down, where another fund's pages begin.
      counted.set(row, row.moneyOut === 0 && /^saldo awal/i.test(row.name) ? 'OPENING' : role)
      addTo(above, row, role)
    } else if (role === 'BALANCE') above.cameIn = [above.held.get('')!]
  }
  return counted
}

/** What was counted above a row. */
interface Above {
  /** By fund; all of it under an empty name. */
  held: Map<string, number>
  /** The funds that have had an entry by now. */
  begun: Set<string>
  /** Below a balance that was left out it begins with that: sums often have it in them. */
  cameIn: number[]
  wentOut: number[]
  /** Of the whole book. Or else rows with money on both sides are the entries themselves. */
  hasPlainEntries: boolean
}

function addTo({ held, begun, cameIn, wentOut }: Above, row: MoneyRow, role: Role): void {
  const { fundId, moneyIn, moneyOut } = row
  if (role !== 'OPENING') begun.add(fundId)
  for (const fund of new Set(['', fundId])) held.set(fund, (held.get(fund) ?? 0) + moneyIn - moneyOut)
  if (moneyOut > 0) wentOut.push(moneyOut)
  if (moneyIn > 0) cameIn.push(moneyIn)
}

function roleOf(row: MoneyRow, above: Above, neighbours: readonly (MoneyRow | undefined)[]): Role {
  if (isOpening(row, above)) return 'OPENING'
  if (movesBalance(row, neighbours[0])) return 'ENTRY'
  if (isBalance(row, above)) return 'BALANCE'
  return isSum(row, above, neighbours) ? 'SUM' : 'ENTRY'
}

function isOpening(row: MoneyRow, above: Above): boolean {
  const { name, date, fundId, moneyIn } = row
  if (!isOnlyIn(row) || above.begun.has(fundId)) return false
  const isCarried = above.begun.size > 0 && moneyIn === heldBeside(row, above) // its fund may rest for months
  return !isCarried && (!date || balanceName.test(name) || openingName.test(name))
}

/** In the book's own column: no balance and no sum does. */
const movesBalance = ({ balance, moneyIn, moneyOut }: MoneyRow, before?: MoneyRow): boolean =>
  before?.balance !== undefined && balance === before.balance + moneyIn - moneyOut && moneyIn !== moneyOut

function isBalance(row: MoneyRow, above: Above): boolean {
  if (balanceName.test(row.name) || (above.hasPlainEntries && hasBothSides(row))) return true
  const amount = row.moneyIn || row.moneyOut
  return amount > 0 && amount === heldBeside(row, above) && canTellBalance(above)
}

function isSum(row: MoneyRow, above: Above, neighbours: readonly (MoneyRow | undefined)[]): boolean {
  const held = heldBeside(row, above)
  if (canTellBalance(above) && neighbours.some(other => other && areCashAndBank(row, other, held)))
    return true
  return isSumOfLast(isOnlyIn(row) ? above.cameIn : above.wentOut, row)
}

/** Before money goes out, a balance is no more than a sum: the third house may pay what two have paid. */
const canTellBalance = ({ wentOut }: Above): boolean => wentOut.length > 0

/** By the fund that the row names, or by all of them. */
const heldBeside = ({ namesFund, fundId }: MoneyRow, { held }: Above): number | undefined =>
  held.get(namesFund ? fundId : '')

const isOnlyIn = ({ moneyIn, moneyOut }: MoneyRow): boolean => moneyIn > 0 && moneyOut === 0

const hasBothSides = ({ moneyIn, moneyOut }: MoneyRow): boolean => moneyIn > 0 && moneyOut > 0

/** Two rows that tell where the balance lies. */
const areCashAndBank = (one: MoneyRow, other: MoneyRow, balance: number | undefined): boolean =>
  isOnlyIn(one) &&
  isOnlyIn(other) &&
  one.moneyIn !== other.moneyIn && // houses pay the same
  one.moneyIn + other.moneyIn === balance

/** Where one house pays for two or three, its amount is that of the houses before it: a sum of few must say so. */
function isSumOfLast(amounts: readonly number[], { name, moneyIn, moneyOut }: MoneyRow): boolean {
  let left = moneyIn || moneyOut
  let first = amounts.length
  while (first > 0 && left > 0) left -= amounts[--first]
  return left === 0 && (amounts.length - first > 3 || /jumlah|jml|total|masuk|[kg]eluar|sisa/i.test(name))
}
