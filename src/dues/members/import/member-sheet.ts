import type { TitledField } from '../../../documents/imports/importer'
import { buildSingleSheetXlsx } from '../../../documents/xlsx-writer'

export const memberImportColumns: readonly TitledField[] = [
  { key: 'blok', aliases: ['block', 'gang', 'cluster'] },
  { key: 'nomor', aliases: ['no', 'no_rumah', 'nomor_rumah'] },
  { key: 'kode', aliases: ['kode_rumah', 'rumah'] },
  { key: 'nama', aliases: ['nama_warga', 'nama_kk', 'kepala_keluarga', 'nama_anggota', 'anggota'] },
  { key: 'hp', aliases: ['no_hp', 'nomor_hp', 'telepon', 'whatsapp', 'wa', 'no_wa'] },
  { key: 'golongan', aliases: ['kelas', 'jenis_rumah', 'tarif'] },
  { key: 'status', aliases: ['status_rumah', 'hunian'] },
  { key: 'catatan', aliases: ['keterangan', 'ket'] },
  { key: 'mulai_ditagih', aliases: ['mulai', 'mulai_bayar'] },
  { key: 'lunas_sampai', aliases: ['lunas', 'bayar_sampai', 'lunas_s_d', 'sudah_bayar_sampai'] },
  { key: 'tunggakan_awal', aliases: ['tunggakan', 'tunggakan_lama', 'belum_bayar'] },
  { key: 'saldo_titipan', aliases: ['titipan', 'kelebihan_bayar', 'deposit'] },
]

// biome-ignore format: a table
const sampleRows = [
  ['C', '12', '', 'Budi Santoso', '081234567890', 'Rumah dihuni', 'Dihuni', '', '11/2026', '10/2026', '0', '0'],
  ['C', '14', '', 'Siti Aminah', '085712345678', '', 'Dihuni', '', '', '12/2026', '0', '15000'],
  ['C', '5', '', '', '', 'Rumah kosong', 'Kosong', '', '', '07/2026', '85000', '0'],
]

export const buildMemberImportTemplate = () =>
  buildSingleSheetXlsx('Data', [memberImportColumns.map(({ key }) => key), ...sampleRows])
