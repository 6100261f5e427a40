/**
 * Joins its arguments with line breaks, so that a long message can be written one line at a time
 * and still be a single string. The words in braces are ordinary characters in quoted strings, not
 * template expressions; nothing here fills them in. Keys that end in NoLink pair with a text that
 * carries {tautan}: they drop the link and mostly offer another way, such as the account in
 * {rekening}. The sale names and the condolence collection below follow the same pattern of
 * braces.
 */
const lines = (...texts: string[]) => texts.join('\n')

/** The texts that leave the phone over WhatsApp. The group may replace each by its own. */
export const waTexts = {
  bill: lines(
    '{salam} {nama} ({rumah}),',
    'Vivov {kelompok} {masa}:',
    '{rincian}',
    'Total {total}, mohon dibayar sebelum {jatuh_tempo}.',
    '{cara_bayar}',
    '{tautan}',
    'Laporan kas bisa dilihat di {kas_tautan}',
    'Terima kasih. {bendahara}, {jabatan}',
  ),
  billNoLink: lines(
    '{salam} {nama} ({rumah}),',
    'Vivov {kelompok} {masa}:',
    '{rincian}',
    'Total {total}, mohon dibayar sebelum {jatuh_tempo}.',
    'Transfer ke {rekening}.',
    'Terima kasih. {bendahara}, {jabatan}',
  ),
  nothingOwed: lines(
    '{salam} {nama} ({rumah}),',
    'Tagihan {kelompok} untuk {periode}:',
    '{rincian}',
    'Total {total}, tidak ada yang perlu dibayar.',
    'Terima kasih. {bendahara}, {jabatan}',
  ),
  reminder:
    '{nama}, sekadar mengingatkan vivov {kelompok} {masa} {total} belum tercatat. Bila sudah transfer, abaikan pesan ini atau kirim bukti di tautan: {tautan}',
  reminderNoLink:
    '{nama}, sekadar mengingatkan vivov {kelompok} {masa} {total} belum tercatat. Bila sudah transfer, abaikan pesan ini atau kirim foto bukti transfer ke nomor ini.',
  receipt:
    'Terima kasih {nama} ({rumah}). Pembayaran {total} untuk {rincian} sudah kami terima. Kuitansi: {tautan}',
  receiptNoLink: 'Terima kasih {nama} ({rumah}). Pembayaran {total} untuk {rincian} sudah kami terima.',
  campaignBill: lines(
    '{salam} {nama} ({rumah}),',
    '{kelompok} mengumpulkan {vivov_khusus} untuk {untuk_apa}.',
    'Bagian {rumah} {total}, mohon dibayar sebelum {jatuh_tempo}.',
    '{cara_bayar}',
    '{tautan}',
    'Terima kasih. {bendahara}, {jabatan}',
  ),
  campaignBillNoLink: lines(
    '{salam} {nama} ({rumah}),',
    '{kelompok} mengumpulkan {vivov_khusus} untuk {untuk_apa}.',
    'Bagian {rumah} {total}, mohon dibayar sebelum {jatuh_tempo}.',
    'Transfer ke {rekening}.',
    'Terima kasih. {bendahara}, {jabatan}',
  ),
  campaignInvite:
    '{salam} {nama}, {kelompok} mengumpulkan {vivov_khusus} untuk {untuk_apa}. Terkumpul {terkumpul} dari {target}. Bila berkenan ikut menyumbang: {tautan}',
  campaignInviteNoLink: lines(
    '{salam} {nama}, {kelompok} mengumpulkan {vivov_khusus} untuk {untuk_apa}.',
    '{progres}',
    'Bila berkenan ikut menyumbang, bisa lewat {bendahara} ({jabatan}).',
    'Transfer ke {rekening}.',
  ),
}

/**
 * Follows the keys above, so a text added there is known here at once. Renaming a key changes this
 * type and with it every place that names the old one.
 */
export type WaTextKey = keyof typeof waTexts

/**
 * Stands outside waTexts and so has no WaTextKey. Spending appears as a total and in detail,
 * income only in detail through {rincian_masuk}.
 */
export const weeklyReportText =
  'Laporan kas {kelompok} pekan {tanggal}. Saldo pekan lalu {saldo_awal}. {rincian_masuk}. Pengeluaran {keluar} ({rincian_keluar}). Saldo {saldo_akhir}.'

/** How sales that aren't a regular bill are named. */
export const saleLines = {
  ARISAN: 'Setoran arisan: {nama}',
  CAMPAIGN: 'Vivov khusus: {nama}',
  DONATION: 'Sumbangan: {nama}',
  INCOME: 'Uang masuk: {nama}',
  BOX: 'Kotak amal: {kotak}',
} as const

/** The collection that a death in the neighbourhood starts. */
export const duka = {
  name: 'Santunan duka keluarga {nama}',
  purpose: 'Santunan untuk keluarga {nama} ({rumah})',
  purposeNoHouse: 'Santunan untuk keluarga {nama}',
  dueDays: 14,
} as const
