export const arisanTexts = {
  drawNote: 'Dicatat {jam} oleh {nama}.',
  drawIsPublic: ' Terlihat di tautan anggota.',
  disclaimer:
    'Aplikasi ini hanya mencatat. Uang arisan dipegang pengurus dan menjadi tanggung jawab bersama.',
} as const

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
