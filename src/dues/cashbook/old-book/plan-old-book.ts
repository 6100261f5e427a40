import { type AppDatabase, queryOne } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import { leftOutNotes, unreadColumnNotes } from '../../../documents/imports/titles'
import type { ImportTable } from '../../../documents/tabular-file'
import { localDateOf } from '../../../group/days'
import { requireVivovManage } from '../../../group/rights'
import { todayKeyInZone } from '../../../group/settings'
import { addDaysToKey } from '../../../shared/dates'
import { newInvalidError } from '../../../shared/errors'
import { compareByCodeUnits } from '../../../shared/text'
import { type DuesFund, listActiveFunds, onTheseAccounts } from '../../ledger/funds'
import { refusalOf } from './file-doubts'
import { findBookColumns, oldBookTitles } from './old-book-columns'
import {
  checkOldBookRow,
  hasLentDate,
  isHeading,
  isPrepared,
  lendDates,
  type OldBookRow,
  type ReadRow,
  readOldBookRow,
} from './old-book-rows'
import { tellRowsApart } from './tell-rows-apart'

export interface OldBookPlan {
  /** Why the file as a whole can't be read; then it has no rows here. */
  refusal?: string
  notes: string[]
  rows: OldBookRow[]
  /** These three come from the rows without problems. */
  openings: { fundId: string; name: string; amount: number }[]
  /** By day, then as they stand in the file. */
  movements: OldBookRow[]
  months: OldBookMonth[]
}

export interface OldBookMonth {
  month: string
  moneyIn: number
  moneyOut: number
  /** Of all funds at the month's end: the officer compares it with the paper. */
  balance: number
}

/** What the history in a file would add to the cash book. Writes nothing. */
export function planOldBookImport(context: ServiceContext, file: ImportTable): OldBookPlan {
  requireVivovManage(context)
  const { db } = context
  const funds = listActiveFunds(db)
  if (funds.length === 0) throw newInvalidError('Pos dana belum ada. Atur kelompok dulu.')
  const book = findBookColumns(file)
  const { table, columnIndex } = book
  const refusal = refusalOf(book)
  const read = refusal ? [] : lendDates(table.rows.map(row => readOldBookRow(funds, { row, columnIndex })))
  const written = read.filter(row => !isPrepared(row) && !isHeading(row))
  const meanings = tellRowsApart(written)
  const facts = { today: todayKeyInZone(db), startDate: bookStartDate(db) }
  const rows = written.map((row, index) => checkOldBookRow(facts, row, meanings[index]))
  const sound = rows.filter(({ problems }) => problems.length === 0)
  const openings = openingsOf(funds, sound)
  const movements = sound.filter(row => !row.isOpening).sort((a, b) => compareByCodeUnits(a.date, b.date))
  const months = monthsOf(movements, openingTotal({ openings }))
  const unread = refusal
    ? []
    : [...unreadColumnNotes(table, oldBookTitles, columnIndex), ...leftOutNotes(table)]
  return { refusal, notes: [...unread, ...rowNotes(read)], rows, openings, movements, months }
}

export const openingTotal = ({ openings }: Pick<OldBookPlan, 'openings'>): number =>
  openings.reduce((sum, { amount }) => sum + amount, 0)

/** The day of the first money that the program itself recorded: from then on the old book would count it twice. */
function bookStartDate(db: AppDatabase): string {
  const { at } = queryOne<{ at: string | null }>(
    db,
    `SELECT min(at) AS at FROM account_transactions
     WHERE ref_type IS NOT 'vivov_import' AND category <> 'TRANSFER' AND ${onTheseAccounts(db)}`,
  )!
  return at ? localDateOf(db, at) : addDaysToKey(todayKeyInZone(db), 1)
}

function rowNotes(rows: readonly ReadRow[]): string[] {
  const notes: string[] = []
  const headings = rows.filter(row => !isPrepared(row) && isHeading(row)).map(({ rowNumber }) => rowNumber)
  if (headings.length > 0) notes.push(`Baris ${headings.join(', ')} tidak berisi tanggal dan uang, dilewati`)
  const undated = rows.filter(hasLentDate).length
  if (undated > 0) notes.push(`${undated} baris tanpa tanggal memakai tanggal baris di atasnya`)
  return notes
}

const openingsOf = (funds: readonly DuesFund[], rows: readonly OldBookRow[]): OldBookPlan['openings'] =>
  funds
    .map(({ id, name }) => ({
      fundId: id,
      name,
      amount: rows.reduce((sum, row) => (row.isOpening && row.fundId === id ? sum + row.moneyIn : sum), 0),
    }))
    .filter(({ amount }) => amount > 0)

function monthsOf(movements: readonly OldBookRow[], opening: number): OldBookMonth[] {
  const months: OldBookMonth[] = []
  for (const { date, moneyIn, moneyOut } of movements) {
    const month = date.slice(0, 7)
    const last = months.at(-1)
    if (last?.month !== month)
      months.push({ month, moneyIn: 0, moneyOut: 0, balance: last?.balance ?? opening })
    const sums = months.at(-1)!
    sums.moneyIn += moneyIn
    sums.moneyOut += moneyOut
    sums.balance += moneyIn - moneyOut
  }
  return months
}
