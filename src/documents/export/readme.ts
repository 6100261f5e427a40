/*
 * Makes the two texts that present an export to its owner: the archive's file name and the readme
 * inside it. Both use the same moment in local time, through the same helper, so they agree to the
 * minute. The readme's list comes from the sheets as written, row counts included.
 */
import { formatYmdKey, padTwo } from '../../shared/dates'
import { AppIdentity } from '../../shared/identity'

export interface WrittenSheet {
  /**
   * The file's name in the archive, as largeZipEntry returns it.
   */
  name: string
  sheetName: string
  rows: number
}

/** "lumeka-data-rt-05-20260305-0907.zip", by the phone's clock. */
export function exportPackageFileName(businessName: string | undefined, at: Date): string {
  // "RT 05 Griya Melati" becomes "rt-05-griya-melati". A missing name, or one without Latin
  // letters or digits, leaves an empty slug, which "usaha" replaces below.
  const slug = (businessName ?? '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 40)
  return `lumeka-data-${slug || 'usaha'}-${formatYmdKey(at).replaceAll('-', '')}-${timeOf(at).join('')}.zip`
}

/**
 * Gives ["09", "07"] for 9:07: joined bare in the file name, with a dot in the readme.
 */
const timeOf = (at: Date): string[] => [at.getHours(), at.getMinutes()].map(padTwo)

export function exportReadmeText(
  at: Date,
  businessName: string | undefined,
  sheets: readonly WrittenSheet[],
  tables: number,
): string {
  const { displayName, version } = AppIdentity.current
  return [
    `EKSPOR SEMUA DATA — ${displayName.toUpperCase()}`,
    '',
    `Usaha        : ${businessName ?? '-'}`,
    `Dibuat       : ${formatYmdKey(at).split('-').reverse().join('/')} ${timeOf(at).join('.')}`,
    `Versi aplikasi: ${version}`,
    '',
    'Data ini milik Anda. File utama berformat Excel (.xlsx); folder lengkap/ berformat CSV (pemisah koma, UTF-8).',
    'Semuanya bisa dibuka dengan Excel, Google Sheets, atau LibreOffice. Uang dalam rupiah (15000 = Rp15.000).',
    'Di file CSV, jumlah barang memakai titik desimal (1.5 = 1,5 kg).',
    'Waktu memakai format ISO (2026-10-21T09:30:00.000Z = jam UTC; tambahkan 7 jam untuk WIB).',
    '',
    'FILE UTAMA (Excel, mudah dibaca)',
    ...sheets.map(({ name, sheetName, rows }) => `- ${name.padEnd(24)} ${sheetName} (${rows} baris)`),
    '',
    `FOLDER lengkap/ (${tables} tabel)`,
    'Salinan setiap tabel database apa adanya, dengan nama kolom asli. Pakai folder ini bila Anda pindah aplikasi',
    'atau butuh data yang tidak ada di file utama.',
    '',
    'TIDAK DIIKUTKAN demi keamanan: PIN pengguna, kunci perangkat, kata sandi dan kunci integrasi,',
    'serta foto (nota pengeluaran, gambar produk).',
    '',
    'Untuk memindahkan data ke HP lain, pakai Pengaturan → Cadangan (file .sqlite), bukan file ini.',
    '',
  ].join('\r\n')
}
