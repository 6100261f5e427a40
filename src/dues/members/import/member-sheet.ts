/*
 * Holds the table that a member import reads: the key of each column, the other titles it may
 * have, and a template with sample rows. Lists of houses get all the columns, lists of persons the
 * same ones without those that tell of a house. The template takes its headings from the same
 * keys, and `isSampleRow` recognises a sample row that was left in the file.
 */
import type { TitledField } from '../../../documents/imports/importer'
import { nameTitles, phoneTitles } from '../../../documents/imports/person-titles'
import type { TabularRow } from '../../../documents/tabular-row'
import { buildSingleSheetXlsx } from '../../../documents/xlsx-writer'

export const houseNumberTitles = ['rumah', 'rmh', 'unit', 'kavling'].flatMap(thing => [
  `no_${thing}`,
  `nomor_${thing}`,
  `nomer_${thing}`,
])
export const houseCodeTitles = [
  ...['kode', 'kode_rumah', 'rumah'],
  ...['blok_no', 'blok_nomor', 'blok_no_rumah', 'blok_nomor_rumah', 'blok_dan_no', 'blok_&_no'],
  ...['no_rumah_blok', 'nomor_rumah_blok'],
]

/**
 * The order counts: `sampleRows` gives its twelve cells by position, so a column added or moved
 * here must be added or moved there, too.
 */
export const memberImportColumns: readonly TitledField[] = [
  { key: 'blok', aliases: ['block', 'gang', 'cluster', 'no_blok', 'nomor_blok', 'blok_rumah'] },
  { key: 'nomor', aliases: ['no', 'nomer', ...houseNumberTitles] },
  { key: 'kode', aliases: houseCodeTitles },
  { key: 'nama', aliases: [...nameTitles, 'nama_depan', 'first_name'] },
  {
    key: 'hp',
    aliases: [...phoneTitles, 'kontak', 'no_kontak', 'nomor_kontak', 'phone_1_value', 'mobile_phone'],
  },
  { key: 'golongan', aliases: ['kelas', 'jenis_rumah', 'tarif'] },
  { key: 'status', aliases: ['status_rumah', 'hunian'] },
  { key: 'catatan', aliases: ['keterangan', 'ket'] },
  { key: 'mulai_ditagih', aliases: ['mulai', 'mulai_bayar'] },
  { key: 'lunas_sampai', aliases: ['lunas', 'bayar_sampai', 'lunas_s_d', 'sudah_bayar_sampai'] },
  { key: 'tunggakan_awal', aliases: ['tunggakan', 'tunggakan_lama', 'belum_bayar'] },
  { key: 'saldo_titipan', aliases: ['titipan', 'kelebihan_bayar', 'deposit'] },
]

/**
 * These are keys, not titles: one that is renamed in the list above must be renamed here, or lists
 * of persons get that column as well.
 */
const ofHouses = new Set(['blok', 'nomor', 'kode', 'status'])

/** A phone's list of contacts has the name in parts. */
export const namePartColumns: readonly TitledField[] = [
  { key: 'nama_tengah', aliases: ['middle_name'] },
  { key: 'nama_belakang', aliases: ['last_name'] },
]

export const personImportColumns = memberImportColumns.filter(({ key }) => !ofHouses.has(key))

// biome-ignore format: a table
const sampleRows = [
  ['C', '12', '', 'Budi Santoso', '081234567890', 'Rumah dihuni', 'Dihuni', '', '11/2026', '10/2026', '0', '0'],
  ['C', '14', '', 'Siti Aminah', '085712345678', '', 'Dihuni', '', '', '12/2026', '0', '15000'],
  ['C', '5', '', '', '', 'Rumah kosong', 'Kosong', '', '', '07/2026', '85000', '0'],
]

/** What tells each of them from a real house that is like it. */
const madeUpCells = [['081234567890'], ['085712345678'], ['07/2026', '85000']]

/** Whether a row stands as the template has it, whatever columns were taken out of the file. */
export function isSampleRow({ cells }: TabularRow): boolean {
  const filled = cells.map(cell => cell.trim()).filter(Boolean)
  // Cells are compared wherever they stand. "C", "12", "Budi Santoso" with another phone is a real
  // house, as the sample lacks that phone; a blank row fails on the made-up cells.
  return sampleRows.some(
    (sample, place) =>
      filled.every(cell => sample.includes(cell)) && madeUpCells[place].every(cell => filled.includes(cell)),
  )
}

export const buildMemberImportTemplate = () =>
  buildSingleSheetXlsx('Data', [memberImportColumns.map(({ key }) => key), ...sampleRows])
