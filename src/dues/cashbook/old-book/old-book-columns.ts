/*
 * Knows which columns an old cash book has, under which titles they may stand, and what the
 * template offers. The same list of columns makes the template's title row and decides which
 * titles a file must have, so a change to it affects both.
 */
import type { TitledField } from '../../../documents/imports/importer'
import { findTitles, indexFilledColumns } from '../../../documents/imports/titles'
import type { ImportTable } from '../../../documents/tabular-file'
import { buildSingleSheetXlsx } from '../../../documents/xlsx-writer'

/**
 * From a column's key to its place in a row's cells, counted from 0.
 */
export type ColumnIndex = ReadonlyMap<string, number>

/**
 * The order is that of the template's columns, and the cells of exampleRows must follow it.
 */
export const oldBookColumnAliases: readonly (TitledField & { optional?: true })[] = [
  { key: 'tanggal', aliases: ['tgl', 'date', 'hari_tanggal'] },
  { key: 'keterangan', aliases: ['uraian', 'ket', 'catatan', 'deskripsi', 'rincian'] },
  { key: 'masuk', aliases: ['pemasukan', 'uang_masuk', 'debet', 'debit', 'penerimaan', 'kas_masuk'] },
  { key: 'keluar', aliases: ['pengeluaran', 'uang_keluar', 'kredit', 'credit', 'kas_keluar'] },
  { key: 'pos_dana', aliases: ['pos', 'dana', 'pos_kas'], optional: true },
]

/** What books also have, and no row needs. */
const asideColumns: readonly TitledField[] = [
  { key: 'no', aliases: ['nomor', 'nomer', 'no_urut', 'nomor_urut', 'urut', 'nr', '#'] },
  { key: 'saldo', aliases: ['saldo_akhir', 'saldo_kas', 'sisa', 'sisa_saldo', 'balance'] },
]

/**
 * The aside columns are recognised too, but missingIn never asks for them.
 */
export const oldBookTitles: readonly TitledField[] = [...oldBookColumnAliases, ...asideColumns]

/** Whoever fills the template in may leave them there. */
export const exampleRows: string[][] = [
  ['', 'Saldo awal kas umum', '4930000', '', 'Kas umum'],
  ['', 'Saldo awal dana sosial', '2100000', '', 'Dana sosial & duka'],
  ['03/07/2026', 'Vivov warga Juli', '3400000', '', 'Kas umum'],
  ['05/07/2026', 'Gaji satpam Juli', '', '1800000', 'Kas umum'],
  ['20/09/2026', 'Santunan duka Pak Slamet', '', '500000', 'Dana sosial & duka'],
]

/**
 * The titles take row 1, so the examples stand in rows 2 to 6.
 */
export const buildOldBookTemplate = () =>
  buildSingleSheetXlsx('Buku kas', [oldBookColumnAliases.map(({ key }) => key), ...exampleRows])

/** Which column of a sheet holds what, and the needed ones that it lacks. */
export function findBookColumns(sheet: ImportTable) {
  // Titles satisfy this check only when no needed column is lacking.
  const table = findTitles(sheet, oldBookTitles, columns => missingIn(columns).length === 0)
  const columnIndex: ColumnIndex = indexFilledColumns(table, oldBookTitles)
  return { table, columnIndex, missing: missingIn(columnIndex) }
}

/**
 * A file with only "tgl" and "debet" lacks keterangan and keluar; pos_dana is optional and never
 * reported.
 */
const missingIn = (columnIndex: ColumnIndex): string[] =>
  oldBookColumnAliases.filter(({ key, optional }) => !optional && !columnIndex.has(key)).map(({ key }) => key)
