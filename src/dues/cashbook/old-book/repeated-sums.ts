import { compareByCodeUnits } from '../../../shared/text'
import { hasNoAmount, type Meanings, type PlacedRow } from './placed-rows'
import { saysOnlyBalance, saysOnlySum } from './row-names'

type Side = 'moneyIn' | 'moneyOut'

/** Of each month, in their order. */
type MonthSums = ReadonlyMap<string, Record<Side, number>>

function sumByMonth(rows: readonly PlacedRow[]): MonthSums {
  const months = [...new Set(rows.map(({ month }) => month))].sort(compareByCodeUnits)
  const sums = new Map(months.map(month => [month, { moneyIn: 0, moneyOut: 0 }]))
  for (const row of rows) count(sums, row)
  return sums
}

function count(sums: MonthSums, { month, moneyIn, moneyOut }: PlacedRow, sign = 1): void {
  const sum = sums.get(month)!
  sum.moneyIn += sign * moneyIn
  sum.moneyOut += sign * moneyOut
}

/** "Total iuran" may be an entry too, and then other sums count it. */
export function findSums(oldestFirst: readonly PlacedRow[], balances: Meanings): Set<PlacedRow> {
  const isOpening = (row: PlacedRow) => balances.get(row) === 'OPENING' && saysOnlyBalance(row.name)
  const opening = oldestFirst.reduce((sum, row) => (isOpening(row) ? sum + row.moneyIn : sum), 0)
  const named = oldestFirst.filter(({ kind }) => kind === 'sum')
  const sums = new Set(named.filter(row => hasNoAmount(row) || saysOnlySum(row.name)))
  const rows = oldestFirst.filter(
    row => !sums.has(row) && !isOpening(row) && (!balances.has(row) || balances.get(row) === 'OPENING'),
  )
  const ofAll = sumByMonth(rows)
  const ofOthers = sumByMonth(rows.filter(({ kind }) => kind !== 'sum'))
  let known: number
  do {
    known = sums.size
    // Sums stand after what they add up, and of two equal rows only one may go.
    for (let place = rows.length - 1; place >= 0; place--) {
      const row = rows[place]
      if (row.kind !== 'sum' || sums.has(row)) continue
      count(ofAll, row, -1)
      const isSum =
        isSumOfMonth(row, ofOthers, opening) ||
        isSumOfMonth(row, ofAll, opening) ||
        isSumOfNeighbours(rows, place, -1) ||
        isSumOfNeighbours(rows, place, 1)
      if (isSum) sums.add(row)
      else count(ofAll, row)
    }
  } while (sums.size > known)
  return sums
}

const sideOf = ({ moneyIn }: PlacedRow): Side => (moneyIn > 0 ? 'moneyIn' : 'moneyOut')

/** Or of the book up to that month; with what was held before or without. */
function isSumOfMonth(row: PlacedRow, sums: MonthSums, opening: number): boolean {
  const side = sideOf(row)
  let held = opening
  let soFar = 0
  for (const [month, sum] of sums) {
    soFar += sum[side]
    const isMeant = sum[side] > 0 && (!row.date || row.month === month)
    const before = side === 'moneyIn' ? [held + sum[side], opening + soFar] : []
    if (isMeant && [sum[side], soFar, ...before].includes(row[side])) return true
    held += sum.moneyIn - sum.moneyOut
  }
  return false
}

/** "Total iuran" below the houses that paid, with other income in the same month. */
function isSumOfNeighbours(rows: readonly PlacedRow[], place: number, step: 1 | -1): boolean {
  const side = sideOf(rows[place])
  let sum = 0
  let summands = 0
  for (let at = place + step; rows[at] && rows[at].kind !== 'sum'; at += step) {
    if (rows[at].month !== rows[place + step].month) return false
    if (rows[at][side] === 0) continue
    sum += rows[at][side]
    summands++
    if (summands > 1 && sum === rows[place][side]) return true
  }
  return false
}
