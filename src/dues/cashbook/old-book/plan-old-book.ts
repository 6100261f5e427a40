import type { ServiceContext } from '../../../core/service-context'
import type { ImportTable } from '../../../documents/tabular-file'
import { requireVivovManage } from '../../../group/rights'
import { todayKeyInZone } from '../../../group/settings'
import { addDaysToKey, formatDayMonthShort } from '../../../shared/dates'
import { newInvalidError } from '../../../shared/errors'
import { formatRupiah } from '../../../shared/money'
import { numberRanges, totalOf } from '../../../shared/numbers'
import { compareByCodeUnits } from '../../../shared/text'
import { firstMoneyDay } from '../../ledger/first-money'
import { type DuesFund, listActiveFunds } from '../../ledger/funds'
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
  /** Since the program's own first money: it counts for what is left, but isn't saved. */
  isRecordedHere: boolean
  /** A row that isn't counted has none. */
  problems: OldBookProblem[]
}

export interface OldBookPlan {
  /** Why it can't be saved as a whole. */
  hindrance?: string
  /** In the program itself, which the file may hold too. */
  hasRecordedMoney: boolean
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
  const today = todayKeyInZone(context.db)
  const firstDay = firstMoneyDay(context.db)
  const hasRecordedMoney = firstDay !== undefined
  const startDate = firstDay ?? addDaysToKey(today, 1)
  const rows = checkRows(oldestFirst, counted, { today, startDate })
  const difference = remainderOf(counted) - remainder
  const openings = openingsOf(funds, rows)
  const movements = rows
    .filter(({ isCounted, isOpening, isRecordedHere }) => isCounted && !isOpening && !isRecordedHere)
    .sort((a, b) => compareByCodeUnits(a.date, b.date))
  return {
    hindrance: refusal ?? hindranceOf(rows, remainder, difference, hasRecordedMoney),
    hasRecordedMoney,
    notes: [...notes, ...recordedHereNotes(rows, startDate)],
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
function checkRows(
  read: readonly ReadRow[],
  counted: Counted<ReadRow>,
  { today, startDate }: { today: string; startDate: string },
): OldBookRow[] {
  let closedDay: string | undefined // below a sum without a day it may be another
  return [...read]
    .sort((a, b) => a.rowNumber - b.rowNumber)
    .map(row => {
      const isCounted = counted.has(row)
      const isOpening = counted.get(row) === 'OPENING'
      if (row.hasOwnDay) closedDay = undefined
      else if (!isCounted) closedDay = row.date
      const dated = { ...row, date: (row.date !== closedDay && row.date) || '' }
      const isSinceStart = dated.date >= startDate && dated.date <= today
      const isRecordedHere = isCounted && !isOpening && isSinceStart && row.areAmountsReadable
      return {
        ...dated,
        isCounted,
        isOpening,
        isRecordedHere,
        problems: isCounted && !isRecordedHere ? problemsOf(today, dated, isOpening) : [],
      }
    })
}

function recordedHereNotes(rows: readonly OldBookRow[], startDate: string): string[] {
  const numbers = rows.filter(({ isRecordedHere }) => isRecordedHere).map(({ rowNumber }) => rowNumber)
  if (numbers.length === 0) return []
  return [
    `Baris ${numberRanges(numbers)} (sejak ${formatDayMonthShort(startDate)}) tidak ikut disimpan, karena kas sudah dicatat di aplikasi. Catat di aplikasi bila ada yang belum.`,
  ]
}

function hindranceOf(
  rows: readonly OldBookRow[],
  remainder: number,
  difference: number,
  hasRecordedMoney: boolean,
): string | undefined {
  const counted = rows.filter(({ isCounted }) => isCounted)
  if (counted.length === 0) return 'File tidak berisi baris data'
  const amount = formatRupiah(Math.abs(difference))
  if (difference > 0)
    return `Isi file ${amount} lebih banyak dari sisa di buku lama. Matikan baris yang bukan uang masuk atau keluar, atau perbaiki filenya.`
  if (difference < 0 && remainder === 0)
    return `Isi file minus ${amount}. Kalau ada yang menalangi, tambahkan talangannya di file sebagai uang masuk.`
  if (difference < 0) {
    const mayBeMiscounted = rows.some(
      ({ isCounted, isOpening, moneyIn, moneyOut }) =>
        isOpening || (!isCounted && moneyIn - moneyOut === -difference),
    )
    const advice = mayBeMiscounted
      ? 'Nyalakan atau matikan baris yang salah dihitung, atau perbaiki filenya.'
      : 'Kalau itu uang sebelum baris pertama, tambahkan baris "Saldo awal" di file.'
    const whenDeleted = hasRecordedMoney
      ? ' Sudah dihapus karena dicatat di aplikasi? Kurangi juga "Sisa uang menurut buku lama".'
      : ''
    return `Isi file ${amount} lebih sedikit dari sisa di buku lama. ${advice}${whenDeleted}`
  }
  if (counted.every(({ isRecordedHere }) => isRecordedHere))
    return 'Semua baris sesudah mulai memakai aplikasi. Catat lewat aplikasi saja.'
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
