import { compareByCodeUnits } from '../../../shared/text'
import { isOpeningName, type RowKind, rowKindOf } from './row-names'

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

export interface PlacedRow extends WrittenRow {
  readonly kind: RowKind
  /** Without a date of its own the next entry's. */
  readonly day: string
  readonly month: string
  /** "Saldo awal" above the newest entry: what the book began with, or what it has come to. */
  readonly mayOpenFile: boolean
}

export type Meanings = ReadonlyMap<PlacedRow, RowMeaning>

/** Entries have money on one side: sums often on both, and balances on none where they have their own column. */
export const hasNoAmount = ({ moneyIn, moneyOut }: PlacedRow): boolean => moneyIn > 0 === moneyOut > 0

/** Told within the funds where it can be: a book may have one after the other. */
export function beginsWithNewest(written: readonly WrittenRow[]): boolean {
  const steps = (bookOf: (row: WrittenRow) => string) => {
    const dayBefore = new Map<string, string>()
    let sum = 0
    for (const row of written) {
      if (!row.date) continue
      sum += compareByCodeUnits(row.date, dayBefore.get(bookOf(row)) ?? row.date)
      dayBefore.set(bookOf(row), row.date)
    }
    return sum
  }
  return (steps(({ fundId }) => fundId) || steps(() => '')) < 0
}

export function placeRows(written: readonly WrittenRow[], isNewestFirst: boolean): PlacedRow[] {
  const days = written.flatMap(({ date }) => date ?? []).sort(compareByCodeUnits)
  const firstDated = written.findIndex(({ date }) => date)
  const places = [...written.keys()]
  const rows: PlacedRow[] = []
  let next = days.at(-1) ?? ''
  for (const place of isNewestFirst ? places : places.reverse()) {
    const row = written[place]
    const isAbove = place < firstDated
    next = row.date ?? next
    const day = isAbove && !isNewestFirst ? days[0] : next
    const mayOpenFile = isAbove && isNewestFirst && isOpeningName(row.name)
    const kind = row.name === '' && !row.namesFund ? 'sum' : rowKindOf(row.name) // sums often have no name
    rows[place] = { ...row, kind, day, month: day.slice(0, 7), mayOpenFile }
  }
  return rows
}
