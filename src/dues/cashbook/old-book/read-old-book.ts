import { leftOutNotes, unreadColumnNotes } from '../../../documents/imports/titles'
import type { ImportTable } from '../../../documents/tabular-file'
import { numberRanges, totalOf } from '../../../shared/numbers'
import { compareByCodeUnits } from '../../../shared/text'
import type { DuesFund } from '../../ledger/funds'
import { refusalOf } from './file-doubts'
import { findBookColumns, oldBookTitles } from './old-book-columns'
import { hasMoney, lendDates, type ReadRow, readOldBookRow } from './old-book-rows'

interface ReadBook {
  /** Why the file as a whole can't be read; then it has no rows here. */
  refusal?: string
  notes: string[]
  /** The oldest first, and only those with money. */
  rows: ReadRow[]
  /** What the book itself ends with, if it has a column for that. */
  remainder?: number
}

export function readOldBook(funds: readonly DuesFund[], file: ImportTable): ReadBook {
  const book = findBookColumns(file)
  const { table, columnIndex } = book
  const refusal = refusalOf(book)
  if (refusal) return { refusal, notes: [], rows: [] }
  const written = lendDates(table.rows.map(row => readOldBookRow(funds, { row, columnIndex })))
  const rows = withOpeningBalance(beginsWithNewest(written) ? [...written].reverse() : written)
  const opening = openingWithinBalance(rows)
  return {
    notes: [
      ...unreadColumnNotes(table, oldBookTitles, columnIndex),
      ...leftOutNotes(table),
      ...emptyRowNotes(rows),
    ],
    rows: [
      ...(opening > 0 ? [derivedOpening(opening, table.headerRowNumber, funds[0])] : []),
      ...rows.filter(hasMoney),
    ],
    remainder: lastBalance(rows),
  }
}

function beginsWithNewest(rows: readonly ReadRow[]): boolean {
  const days = rows.flatMap(({ date }) => date ?? [])
  return days.reduce((steps, day, index) => steps + compareByCodeUnits(day, days[index - 1] ?? day), 0) < 0
}

/** What a book begins with may stand in the column of the balance alone. */
function withOpeningBalance(oldestFirst: readonly ReadRow[]): ReadRow[] {
  const firstMoney = oldestFirst.findIndex(hasMoney)
  return oldestFirst.map((row, place) =>
    place < firstMoney && row.balance ? { ...row, moneyIn: row.balance } : row,
  )
}

/** Many books name it nowhere: their first balance is higher than what came in until then. */
function openingWithinBalance(oldestFirst: readonly ReadRow[]): number {
  const own = oldestFirst.filter(row => hasMoney(row) && !row.isExample)
  const upToBalance = own.slice(0, own.findIndex(({ balance }) => balance !== undefined) + 1)
  return (upToBalance.at(-1)?.balance ?? 0) - totalOf(upToBalance.map(row => row.moneyIn - row.moneyOut))
}

const derivedOpening = (amount: number, rowNumber: number, { id }: DuesFund): ReadRow => ({
  rowNumber,
  name: 'Saldo awal (dari kolom saldo)',
  writtenDate: '',
  hasOwnDay: false,
  fundId: id,
  namesFund: false,
  moneyIn: amount,
  moneyOut: 0,
  areAmountsReadable: true,
  isExample: false,
  isDerived: true,
})

/** None where it stands at nothing or below, or wasn't written any more: then only the owner knows what is left. */
const lastBalance = (oldestFirst: readonly ReadRow[]): number | undefined =>
  oldestFirst.findLast(row => row.balance !== undefined || (row.hasOwnDay && hasMoney(row)))?.balance ||
  undefined

/** An amount may be missing, or stand in words. */
function emptyRowNotes(rows: readonly ReadRow[]): string[] {
  const empty = rows.filter(row => row.hasOwnDay && row.name && !hasMoney(row))
  const numbers = empty.map(({ rowNumber }) => rowNumber).sort((a, b) => a - b)
  return numbers.length > 0 ? [`Baris ${numberRanges(numbers)} tidak berisi uang, dilewati`] : []
}
