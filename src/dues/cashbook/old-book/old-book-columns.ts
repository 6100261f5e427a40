import type { TitledField } from '../../../documents/imports/importer'
import { importCellText } from '../../../documents/imports/row-readers'
import {
  columnHasValues,
  fieldOfTitle,
  findTitles,
  indexFilledColumns,
  leftOutNotes,
  normalizeHeaderKey,
  sheetNames,
  titleRowName,
  unreadColumnNotes,
} from '../../../documents/imports/titles'
import type { ImportTable } from '../../../documents/tabular-file'
import type { TabularRow } from '../../../documents/tabular-row'
import { buildSingleSheetXlsx, columnLetters } from '../../../documents/xlsx-writer'
import { parseDuesImportMoney } from '../../ledger/import-cells'

type ColumnIndex = ReadonlyMap<string, number>

const oldBookColumnAliases: readonly (TitledField & { optional?: true })[] = [
  { key: 'tanggal', aliases: ['tgl', 'date', 'hari_tanggal'] },
  { key: 'keterangan', aliases: ['uraian', 'ket', 'catatan', 'deskripsi', 'rincian'] },
  { key: 'masuk', aliases: ['pemasukan', 'uang_masuk', 'debet', 'debit', 'penerimaan', 'kas_masuk'] },
  { key: 'keluar', aliases: ['pengeluaran', 'uang_keluar', 'kredit', 'credit', 'kas_keluar'] },
  { key: 'pos_dana', aliases: ['pos', 'dana', 'pos_kas'], optional: true },
]

/** What books also have and the import has no use for. */
const asideColumns: readonly TitledField[] = [
  { key: 'no', aliases: ['nomor', 'nomer', 'no_urut', 'nomor_urut', 'urut', 'nr', '#'] },
  { key: 'saldo', aliases: ['saldo_akhir', 'saldo_kas', 'sisa', 'sisa_saldo', 'balance'] },
]

const oldBookTitles: readonly TitledField[] = [...oldBookColumnAliases, ...asideColumns]

export const buildOldBookTemplate = () =>
  buildSingleSheetXlsx('Buku kas', [
    oldBookColumnAliases.map(({ key }) => key),
    ['', 'Saldo awal kas umum', '4930000', '', 'Kas umum'],
    ['', 'Saldo awal dana sosial', '2100000', '', 'Dana sosial & duka'],
    ['03/07/2026', 'Vivov warga Juli', '3400000', '', 'Kas umum'],
    ['05/07/2026', 'Gaji satpam Juli', '', '1800000', 'Kas umum'],
    ['20/09/2026', 'Santunan duka Pak Slamet', '', '500000', 'Dana sosial & duka'],
  ])

/** Which column of a file holds what, what there is to say of the others, and whether they leave a doubt. */
export function matchOldBookColumns(file: ImportTable) {
  const table = findBookTitles(file)
  const columnIndex = indexFilledColumns(table, oldBookTitles)
  const refusal = refusalFor(table, columnIndex)
  const notes = refusal
    ? []
    : [...unreadColumnNotes(table, oldBookTitles, columnIndex), ...leftOutNotes(table)]
  return { table, columnIndex, refusal, notes }
}

const findBookTitles = (sheet: ImportTable): ImportTable =>
  findTitles(sheet, oldBookTitles, columns => missingIn(columns).length === 0)

const missingIn = (columnIndex: ColumnIndex): string[] =>
  oldBookColumnAliases.filter(({ key, optional }) => !optional && !columnIndex.has(key)).map(({ key }) => key)

/** Nothing while the file can mean only one thing. */
const refusalFor = (table: ImportTable, columnIndex: ColumnIndex): string | undefined =>
  missingColumns(table, columnIndex) ??
  severalBooks(table) ??
  severalColumns(table, columnIndex) ??
  swappedColumns(table, columnIndex)

const otherBooks = ({ otherSheets }: ImportTable): ImportTable[] =>
  otherSheets.filter(
    sheet => missingIn(indexFilledColumns(findBookTitles(sheet), oldBookTitles)).length === 0,
  )

function missingColumns(table: ImportTable, columnIndex: ColumnIndex): string | undefined {
  const missing = missingIn(columnIndex)
  if (missing.length === 0) return undefined
  const others = otherBooks(table)
  const advice = others.length > 0 ? ` Pindahkan lembar ${sheetNames(others)} ke paling depan.` : ''
  return `Kolom ${missing.join(', ')} wajib ada di ${titleRowName(table)}.${advice}`
}

function severalBooks(table: ImportTable): string | undefined {
  const others = otherBooks(table)
  if (others.length === 0) return undefined
  return `Buku kas ada di lebih dari satu lembar: ${sheetNames([table, ...others])}. Satukan semua barisnya di satu lembar, atau sembunyikan lembar yang tidak perlu.`
}

/** Cash and bank beside each other, or what came in beside what went out. */
function severalColumns(table: ImportTable, columnIndex: ColumnIndex): string | undefined {
  const read = new Set(columnIndex.values())
  const others = (isMeant: (title: string) => boolean) =>
    table.headers
      .map((title = '', column) => ({ title, column }))
      .filter(({ title, column }) => !read.has(column) && isMeant(title) && columnHasValues(table, column))
      .map(({ title, column }) => `${columnLetters(column + 1)} "${title}"`)
      .join(', ')
  const dates = others(title => fieldOfTitle(title, oldBookTitles)?.key === 'tanggal')
  if (dates)
    return `Kolom ${dates} juga berisi tanggal. Tulis setiap uang masuk dan uang keluar di barisnya sendiri, dengan satu kolom tanggal.`
  const amounts = others(namesMoney)
  if (amounts)
    return `Kolom ${amounts} juga berisi uang. Satukan semua uang di satu kolom masuk dan satu kolom keluar, tanpa baris pindahan antara kas dan bank.`
  return undefined
}

const moneyTitles = oldBookColumnAliases
  .filter(({ key }) => key === 'masuk' || key === 'keluar')
  .flatMap(({ key, aliases }) => [key, ...aliases])

/** "Bank masuk", but not "No bukti masuk". */
function namesMoney(title: string): boolean {
  const words = normalizeHeaderKey(title).split('_')
  const isOther = words.some(word => /^(no|nomor|bukti|nota|kode|jenis|tanggal|tgl)$/.test(word))
  return !isOther && words.some(word => moneyTitles.includes(word))
}

/** A bank calls "debet" what left the account, a cash book what came in. The balance tells which is meant. */
function swappedColumns({ headers, rows }: ImportTable, columnIndex: ColumnIndex): string | undefined {
  const read = (row: TabularRow, key: string) =>
    parseDuesImportMoney(importCellText({ row, columnIndex }, key)) ?? Number.NaN
  const entries = rows.map(row => ({
    change: read(row, 'masuk') - read(row, 'keluar'),
    balance: read(row, 'saldo'),
  }))
  // From one row to the next, or back where the newest stand first.
  const fitting = (sign: number) =>
    entries.filter(({ change, balance }, index) => {
      const before = entries[index - 1]
      const step = balance - before?.balance
      return step === sign * change || -step === sign * before?.change
    }).length
  if (fitting(-1) <= fitting(1)) return undefined
  const [first, second] = ['masuk', 'keluar'].map(key => headers[columnIndex.get(key)!])
  return `Di buku ini saldo turun saat uang masuk, seperti di rekening koran. Tukar judul kolom "${first}" dan "${second}".`
}
