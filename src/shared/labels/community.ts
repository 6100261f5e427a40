/*
 * Supplies the fixed choices and wording for announcements, special collections, relief for
 * residents and the residents' own pages. The level and status unions are derived from their `as
 * const` lists, so a code is added in the list and the type follows. Status codes become words
 * through `labelOf`, while texts with braces still need their values filled in before anyone reads
 * them.
 */
import { labelOf } from './label-of'

/**
 * `announce.endsHours` has a key for each of these codes, but no type ties the two together. A new
 * level needs its hours there as well.
 */
export const announcementLevels = [
  { code: 'INFO', label: 'Info' },
  { code: 'PENTING', label: 'Penting' },
  { code: 'DARURAT', label: 'Darurat' },
] as const

export type AnnouncementLevel = (typeof announcementLevels)[number]['code']

export interface AnnouncementTemplate {
  readonly code: string
  readonly level: AnnouncementLevel
  readonly title: string
  /** Words in braces are filled by the application or by the officer. */
  readonly body: string
}

/**
 * Typed by the interface and not `as const`: a wrong `level` doesn't compile, but `code` is any
 * text and yields no union. Both DARURAT bodies end with the sentence kept in
 * `announce.askForAnswer`, so reword all three together. When rewording a body, leave the names in
 * braces as they are, since values are matched to them.
 */
export const announcementTemplates: readonly AnnouncementTemplate[] = [
  {
    code: 'BANJIR',
    level: 'DARURAT',
    title: 'Banjir',
    body: 'Air mulai naik di {lokasi}. Amankan barang dan surat penting, matikan listrik bila air masuk rumah. Tekan Saya aman atau Saya butuh bantuan.',
  },
  {
    code: 'KEBAKARAN',
    level: 'DARURAT',
    title: 'Kebakaran',
    body: 'Ada kebakaran di {lokasi}. Jauhi lokasi, beri jalan untuk pemadam, dan hubungi 113. Tekan Saya aman atau Saya butuh bantuan.',
  },
  {
    code: 'MENCURIGAKAN',
    level: 'PENTING',
    title: 'Orang mencurigakan',
    body: 'Warga melihat orang mencurigakan di {lokasi} sekitar {jam}. Kunci pintu dan pagar, kabari petugas keamanan bila melihatnya.',
  },
  {
    code: 'DUKA',
    level: 'PENTING',
    title: 'Kabar duka',
    body: 'Telah berpulang {nama} ({rumah}) pada {tanggal}. Disemayamkan di {tempat}, dimakamkan {waktu_makam}. Semoga keluarga diberi ketabahan.',
  },
  {
    code: 'KERJA_BAKTI',
    level: 'INFO',
    title: 'Kerja bakti',
    body: 'Kerja bakti {kegiatan} hari {hari}, {tanggal} jam {jam}, kumpul di {tempat}. Mohon membawa {alat}.',
  },
  {
    code: 'RAPAT',
    level: 'INFO',
    title: 'Rapat warga',
    body: 'Rapat warga hari {hari}, {tanggal} jam {jam} di {tempat}. Acara: {acara}. Mohon satu perwakilan tiap rumah hadir.',
  },
  {
    code: 'LISTRIK_AIR',
    level: 'INFO',
    title: 'Listrik atau air mati',
    body: '{layanan} mati di {lokasi} mulai {jam}, perkiraan nyala lagi {perkiraan}.',
  },
  {
    code: 'FOGGING',
    level: 'INFO',
    title: 'Fogging',
    body: 'Fogging hari {hari}, {tanggal} jam {jam}. Tutup makanan dan minuman, simpan hewan peliharaan di dalam rumah.',
  },
]

export const emergencyDisclaimer = 'Fitur ini membantu kabar. Aplikasi tidak menggantikan petugas darurat.'

/**
 * The more urgent the level, the sooner it ends: 168 hours are seven days, 72 are three and 24 are
 * one. Under `answered`, DIBUKA and NONE are not replies: one stands for a page that was opened,
 * the other for no answer yet.
 */
export const announce = {
  /** How long an announcement shows when the officer gives no end. */
  endsHours: { INFO: 168, PENTING: 72, DARURAT: 24 },
  onlyByWhatsApp: 'Warga hanya menerima kabar ini lewat WhatsApp.',
  offlineNote: 'Tersimpan di HP ini. Warga menerima pengumuman sesudah HP ini tersambung internet.',
  /** In the templates of emergencies. The two buttons stand on the residents' pages. */
  askForAnswer: ' Tekan Saya aman atau Saya butuh bantuan.',
  waEmergencyLine: 'Tekan "Saya aman" atau "Saya butuh bantuan" di tautan vivov masing-masing.',
  answered: {
    AMAN: 'Aman',
    BUTUH_BANTUAN: 'Butuh bantuan',
    DIBUKA: 'Sudah dibuka',
    NONE: 'Belum menjawab',
  },
} as const

export const campaignStatuses = [
  { code: 'AKTIF', label: 'Berjalan' },
  { code: 'SELESAI', label: 'Selesai' },
  { code: 'BATAL', label: 'Batal' },
] as const

export type CampaignStatus = (typeof campaignStatuses)[number]['code']

/**
 * Takes any text, not just a `CampaignStatus`, so a stored status can be passed without a cast.
 */
export const campaignStatusLabel = (status: string): string => labelOf(campaignStatuses, status)

export const campaignKindLabel = (mandatory: boolean): string => (mandatory ? 'Wajib' : 'Sukarela')

/**
 * `mandatory` is what `campaignKindLabel` turns into a word: 'posronda' reads "Wajib", 'hutri'
 * reads "Sukarela". These codes are in lower case, so 'duka' here is not equal to the announcement
 * template 'DUKA'.
 */
export const campaignTemplates = [
  { code: 'hutri', name: 'Vivov HUT RI', purpose: 'Untuk lomba dan hiasan 17 Agustus', mandatory: false },
  { code: 'duka', name: 'Santunan duka', purpose: 'Untuk keluarga warga yang berduka', mandatory: false },
  {
    code: 'posronda',
    name: 'Perbaikan pos ronda',
    purpose: 'Untuk bahan dan tukang perbaikan pos ronda',
    mandatory: true,
  },
  { code: 'reuni', name: 'Vivov acara reuni', purpose: 'Untuk tempat dan konsumsi acara', mandatory: true },
  {
    code: 'pembangunan',
    name: 'Dana pembangunan',
    purpose: 'Untuk pembangunan dan perbaikan gedung',
    mandatory: false,
  },
] as const

/**
 * DITOLAK and BERAKHIR stay separate, so relief that has run out doesn't read as relief that was
 * refused.
 */
export const reliefStatuses = [
  { code: 'MENUNGGU', label: 'Menunggu persetujuan Ketua' },
  { code: 'DISETUJUI', label: 'Disetujui' },
  { code: 'DITOLAK', label: 'Ditolak' },
  { code: 'BERAKHIR', label: 'Berakhir' },
] as const

export type ReliefStatus = (typeof reliefStatuses)[number]['code']

export const reliefStatusLabel = (status: string): string => labelOf(reliefStatuses, status)

/**
 * The reasons have no codes: the sentence itself is the value, so a reworded one no longer equals
 * the old text. `endingReminder` needs both {nama} and {bulan} filled in.
 */
export const reliefSettings = {
  reasons: [
    'Lansia tinggal sendiri',
    'Sedang sakit',
    'Musibah',
    'Kesulitan ekonomi',
    'Keputusan rapat warga',
  ],
  defaultMonths: 6,
  endingReminder: 'Keringanan {nama} berakhir {bulan}. Perpanjang?',
} as const

/** How the public cash report names a giver who doesn't want to be named. */
export const publicReport = { anonymousDonor: 'Tanpa nama' } as const

/** The residents' own pages and what they send from there. */
export const linkTexts = {
  syncFirst: 'Nyalakan sinkron dulu supaya tautan anggota dan laporan kas aktif.',
  rotateNote: 'Tautan lama tidak bisa dibuka lagi sesudah sinkron. Kirim tautan baru ke warga ini.',
  reportRotateNote:
    'Alamat laporan kas lama tidak bisa dibuka lagi sesudah sinkron. Bagikan alamat baru ke grup WA.',
  amountHint: 'Isi jumlah yang masuk di rekening',
  rejectHint: 'Tulis alasan singkat, misalnya belum masuk di mutasi',
  proofProblems: {
    UNKNOWN: 'Tagihan belum ada di HP ini. Sinkronkan dulu, lalu cek lagi.',
    PAID: 'Tagihan ini sudah lunas. Cek dulu apakah warga bayar dua kali.',
    CLOSED: 'Vivov khusus ini sudah selesai atau batal.',
  },
  importOpening: 'Tunggakan sebelum aplikasi',
  importCredit: 'Titipan dari catatan lama',
} as const

export const moneyNote = { checkProof: 'Cek mutasi rekening dulu. Jangan percaya foto saja.' } as const
