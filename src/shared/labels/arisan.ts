import type { GroupKind } from '../group-kinds'

export const arisanTexts = {
  drawNote: 'Dicatat {jam} oleh {nama}.',
  drawIsPublic: ' Terlihat di tautan anggota.',
  disclaimer:
    'Aplikasi ini hanya mencatat. Uang arisan dipegang pengurus dan menjadi tanggung jawab bersama.',
  potIsGone:
    'Uang putaran ini sudah keluar dari kas. Sudah dicatat di "Uang keluar"? Batalkan catatan itu dulu.',
  cannotChange: 'Sesudah disimpan, setoran, jadwal dan peserta tidak bisa diubah. Periksa dulu.',
} as const

/** Only a group that is an arisan has a tab for its rounds. */
const roundsPlace = (kind: GroupKind): string => (kind === 'ARISAN' ? 'tab Putaran' : 'Beranda, "Arisan"')

/** For whoever looks for a way to note a deposit elsewhere: it would be asked for again. */
export const depositsPlace = (kind: GroupKind): string =>
  `Setoran arisan diterima di ${roundsPlace(kind)}: buka putarannya, lalu "Tagih setoran".`

/** For whoever notes a pot as any other expense: its round would hand it over again. */
export const potsPlace = (kind: GroupKind): string =>
  `Dana putaran diserahkan di ${roundsPlace(kind)}: buka putarannya, lalu "Serahkan dana". Jangan dicatat dua kali.`

export const arisanSchedules = [
  { code: 'MONTH', label: 'Tiap bulan' },
  { code: 'WEEK', label: 'Tiap minggu' },
] as const

/** How the turns are given out. */
export const arisanOrders = [
  { code: 'KOCOK', label: 'Dikocok aplikasi', detail: 'Pemenang diacak di HP ini pada tiap putaran' },
  { code: 'KOCOK_TERBUKA', label: 'Dikocok di pertemuan', detail: 'Pengurus mencatat nomor yang keluar' },
  { code: 'URUT', label: 'Urutan tetap', detail: 'Nomor 1 mendapat putaran 1, dan seterusnya' },
] as const

/** What happens when the winner still owes deposits. */
export const arisanLateRules = [
  { code: 'POTONG', label: 'Dipotong', detail: 'Setoran yang belum dibayar diambil dari dana yang diterima' },
  { code: 'TUNDA', label: 'Ditunda', detail: 'Dana diserahkan setelah setorannya lunas' },
] as const

export type ArisanSchedule = (typeof arisanSchedules)[number]['code']
export type ArisanOrder = (typeof arisanOrders)[number]['code']
export type ArisanLateRule = (typeof arisanLateRules)[number]['code']

/** "Nomor 03". */
export const slotLabel = (no: number): string => `Nomor ${String(no).padStart(2, '0')}`
