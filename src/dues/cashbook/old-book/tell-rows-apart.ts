import { compareByCodeUnits } from '../../../shared/text'
import { isOpeningName, isUsualName, type RowKind, rowKindOf } from './row-names'

/*
 * Books carry their balance from month to month, and add up their columns. Whoever wrote them put all of that between
 * the entries, and counted as money it would multiply what the group has.
 */

/** Amounts that can't be read are 0. */
export interface WrittenRow {
  /** What the row says that it is. */
  readonly name: string
  readonly date?: string
  /** Empty where it can't be told. */
  readonly fundId: string
  readonly namesFund: boolean
  readonly moneyIn: number
  readonly moneyOut: number
}

/**
 * What a row is that is no entry: what its fund held before them, a balance that was reached, one to which the other
 * rows don't come, or the sum of other rows.
 */
export type RowMeaning = 'OPENING' | 'BALANCE' | 'ODD_BALANCE' | 'SUM'

interface BookRow extends WrittenRow {
  readonly kind: RowKind
  /** No entry stands above it in the file. */
  readonly isOnTop: boolean
}

/** For each row of a book what it is, and nothing for its entries. */
export function tellRowsApart(written: readonly WrittenRow[]): (RowMeaning | undefined)[] {
  const firstDated = written.findIndex(({ date }) => date)
  const rows = written.map((row, place) => ({ ...row, kind: kindOf(row), isOnTop: place < firstDated }))
  const counted = withoutSums(beginsWithNewest(rows) ? [...rows].reverse() : rows)
  const balances = findBalances(counted)
  const areCounted = new Set(counted)
  return rows.map(row => (areCounted.has(row) ? balances.get(row) : 'SUM'))
}

/** Sums often have no name. */
const kindOf = ({ name, namesFund }: WrittenRow): RowKind =>
  name === '' && !namesFund ? 'sum' : rowKindOf(name)

function beginsWithNewest(rows: readonly WrittenRow[]): boolean {
  const days = rows.flatMap(({ date }) => date ?? [])
  return days.reduce((steps, day, index) => steps + compareByCodeUnits(day, days[index - 1] ?? day), 0) < 0
}

const monthOf = ({ date = '' }: WrittenRow): string => date.slice(0, 7)

/** A sum stands below what it adds up. */
function withoutSums(oldestFirst: readonly BookRow[]): BookRow[] {
  const hasEntries = oldestFirst.some(({ kind }) => kind === 'entry') // or else a sum for each month
  const counted: BookRow[] = []
  for (const row of oldestFirst) {
    const isSum =
      row.kind === 'sum' &&
      (row.moneyIn > 0 === row.moneyOut > 0 || // an entry has money on one side
        (hasEntries && isUsualName(row.name)) ||
        isSumOfLast(counted, row))
    if (!isSum) counted.push(row)
  }
  return counted
}

/** Of the rows right above: "Total iuran" below the houses that paid. What the book held before may be in it. */
function isSumOfLast(rows: readonly BookRow[], sum: BookRow): boolean {
  const side = sum.moneyIn > 0 ? 'moneyIn' : 'moneyOut'
  let left = sum[side]
  let summands = 0
  for (let place = rows.length - 1; place >= 0 && left > 0; place--) {
    const row = rows[place]
    if (row[side] === 0 || (row.kind === 'balance' && row[side] !== left)) continue
    left -= row[side]
    summands++
    // Where each month has just one "Total iuran", two may have the same amount.
    if (left === 0) return summands > 1 || !sum.date || monthOf(sum) === monthOf(row)
  }
  return false
}

function findBalances(oldestFirst: readonly BookRow[]): Map<BookRow, RowMeaning> {
  const entries = oldestFirst.filter(({ kind }) => kind !== 'balance')
  const found = new Map<BookRow, RowMeaning>()
  /** By fund; all of it under an empty name. */
  const held = new Map<string, number>()
  /** The funds that have had an entry by now. */
  const begun = new Set<string>()

  function meaningOf(row: BookRow): RowMeaning | undefined {
    const { name, date, fundId, namesFund, moneyIn, moneyOut } = row
    if (begun.size > 0 && held.get(namesFund ? fundId : '') === (moneyIn || moneyOut)) return 'BALANCE'
    const isBeforeEntries = date
      ? !entries.some(entry => entry.fundId === fundId && entry.date && entry.date < date)
      : !begun.has(fundId)
    if (isBeforeEntries || (row.isOnTop && isOpeningName(name))) return 'OPENING'
    return isUsualName(name) ? 'ODD_BALANCE' : undefined
  }
  for (const row of oldestFirst) {
    const meaning = row.kind === 'balance' ? meaningOf(row) : undefined
    if (meaning) found.set(row, meaning)
    else begun.add(row.fundId)
    if (meaning && meaning !== 'OPENING') continue
    for (const place of ['', row.fundId]) held.set(place, (held.get(place) ?? 0) + row.moneyIn - row.moneyOut)
  }
  return found
}
