import { type AppDatabase, queryOne } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import type { ImportTable } from '../../../documents/tabular-file'
import { localDateOf } from '../../../group/days'
import { requireVivovManage } from '../../../group/rights'
import { todayKeyInZone } from '../../../group/settings'
import { addDaysToKey } from '../../../shared/dates'
import { newInvalidError } from '../../../shared/errors'
import { formatRupiah } from '../../../shared/money'
import { totalOf } from '../../../shared/numbers'
import { compareByCodeUnits } from '../../../shared/text'
import { type DuesFund, listActiveFunds, onTheseAccounts } from '../../ledger/funds'
import { type Counted, countRows, countTo, remainderOf } from './count-rows'
import type { ReadRow } from './old-book-rows'
import { readOldBook } from './read-old-book'
import { type OldBookProblem, problemsOf } from './row-problems'

/** What the owner of an old book says of it. */
export interface OwnersWord {
  /** What the group had after the book's last row, in cash and at the bank. */
  remainder: number
  /** The numbers of the rows that are no money. Until she switches one, the program tells them apart. */
  leftOut?: readonly number[]
}

export interface OldBookRow extends ReadRow {
  /** Empty where it can't be told. */
  date: string
  isCounted: boolean
  /** What the fund held before its first entry. */
  isOpening: boolean
  /** A row that isn't counted has none. */
  problems: OldBookProblem[]
}

export interface OldBookPlan {
  /** Why it can't be saved as a whole. */
  hindrance?: string
  notes: string[]
  rows: OldBookRow[]
  /** By how much the counted rows come to more than their owner says. */
  difference: number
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

/** The remainder that stands in the file itself, for its owner to confirm. */
export function readRemainder(context: ServiceContext, file: ImportTable) {
  const { refusal, remainder } = readOldBook(listImportFunds(context), file)
  return { isReadable: !refusal, remainder }
}

/** What the history in a file would add to the cash book. Writes nothing. */
export function planOldBookImport(
  context: ServiceContext,
  file: ImportTable,
  { remainder, leftOut }: OwnersWord,
): OldBookPlan {
  const funds = listImportFunds(context)
  const { refusal, notes, rows: oldestFirst } = readOldBook(funds, file)
  const counted = leftOut
    ? countRows(oldestFirst, ({ rowNumber }) => !leftOut.includes(rowNumber))
    : countTo(
        oldestFirst.filter(({ isExample }) => !isExample),
        remainder,
      )
  const rows = checkRows(context.db, oldestFirst, counted)
  const difference = remainderOf(counted) - remainder
  const openings = openingsOf(funds, rows)
  const movements = rows
    .filter(({ isCounted, isOpening }) => isCounted && !isOpening)
    .sort((a, b) => compareByCodeUnits(a.date, b.date))
  return {
    hindrance: refusal ?? hindranceOf(rows, remainder, difference),
    notes,
    rows,
    difference,
    openings,
    movements,
    months: monthsOf(movements, openingTotal({ openings })),
  }
}

function listImportFunds(context: ServiceContext): DuesFund[] {
  requireVivovManage(context)
  const funds = listActiveFunds(context.db)
  if (funds.length === 0) throw newInvalidError('Pos dana belum ada. Atur kelompok dulu.')
  return funds
}

/** As they stand in the file. */
function checkRows(db: AppDatabase, read: readonly ReadRow[], counted: Counted<ReadRow>): OldBookRow[] {
  const facts = { today: todayKeyInZone(db), startDate: bookStartDate(db) }
  let closedDay: string | undefined // below a sum without a day it may be another
  return [...read]
    .sort((a, b) => a.rowNumber - b.rowNumber)
    .map(row => {
      const isCounted = counted.has(row)
      const isOpening = counted.get(row) === 'OPENING'
      if (row.hasOwnDay) closedDay = undefined
      else if (!isCounted) closedDay = row.date
      const dated = { ...row, date: (row.date !== closedDay && row.date) || '' }
      return {
        ...dated,
        isCounted,
        isOpening,
        problems: isCounted ? problemsOf(facts, dated, isOpening) : [],
      }
    })
}

/** The day of the first money that the program itself recorded: from then on the old book would count it twice. */
function bookStartDate(db: AppDatabase): string {
  const { at } = queryOne<{ at: string | null }>(
    db,
    `SELECT min(at) AS at FROM account_transactions
     WHERE ref_type IS NOT 'vivov_import' AND category <> 'TRANSFER' AND ${onTheseAccounts(db)}`,
  )!
  return at ? localDateOf(db, at) : addDaysToKey(todayKeyInZone(db), 1)
}

function hindranceOf(rows: readonly OldBookRow[], remainder: number, difference: number): string | undefined {
  if (!rows.some(({ isCounted }) => isCounted)) return 'File tidak berisi baris data'
  const amount = formatRupiah(Math.abs(difference))
  if (difference > 0)
    return `Isi file ${amount} lebih banyak dari sisa di buku lama. Matikan baris yang bukan uang masuk atau keluar, atau perbaiki filenya.`
  if (difference < 0 && remainder === 0)
    return `Isi file minus ${amount}. Kalau ada yang menalangi, tambahkan talangannya di file sebagai uang masuk.`
  if (difference < 0)
    return `Isi file ${amount} lebih sedikit dari sisa di buku lama. Nyalakan atau matikan baris yang salah dihitung, atau perbaiki filenya.`
  return undefined
}

const openingsOf = (funds: readonly DuesFund[], rows: readonly OldBookRow[]): OldBookPlan['openings'] =>
  funds
    .map(({ id, name }) => {
      const own = rows.filter(({ isOpening, fundId }) => isOpening && fundId === id)
      return { fundId: id, name, amount: totalOf(own.map(({ moneyIn }) => moneyIn)) }
    })
    .filter(({ amount }) => amount > 0)

export const openingTotal = ({ openings }: Pick<OldBookPlan, 'openings'>): number =>
  totalOf(openings.map(({ amount }) => amount))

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
