/** How the group's WhatsApp texts begin; "SELAMAT" follows the time of day. */
export const greetings = [
  { code: 'ASSALAMUALAIKUM', label: 'Assalamualaikum' },
  { code: 'SELAMAT', label: 'Selamat pagi / siang / sore / malam' },
  { code: 'TANPA', label: 'Tanpa salam' },
] as const

export type GreetingCode = (typeof greetings)[number]['code']

/** Places of worship with their word for gifts and the day of their weekly service (1 is Monday). */
export const worshipWords = [
  { code: 'MASJID', label: 'Masjid atau musala', gift: 'Infaq', day: 'Jumat', weekday: 5 },
  { code: 'GEREJA', label: 'Gereja', gift: 'Persembahan', day: 'Minggu', weekday: 7 },
  { code: 'PURA', label: 'Pura', gift: 'Punia', day: 'Minggu', weekday: 7 },
  { code: 'VIHARA', label: 'Vihara', gift: 'Dana', day: 'Minggu', weekday: 7 },
] as const

export type WorshipCode = (typeof worshipWords)[number]['code']

/** In the order in which officers are listed. */
export const officerPositions = [
  { code: 'KETUA', label: 'Ketua' },
  { code: 'BENDAHARA', label: 'Bendahara' },
  { code: 'SEKRETARIS', label: 'Sekretaris' },
  { code: 'PENAGIH', label: 'Penagih' },
  { code: 'PEMERIKSA', label: 'Pemeriksa' },
] as const

/** The tabs of a home that shows one task only. */
export const roleTabs = { PENAGIH: ['Tagih', 'Setor'] } as const

export const handover = {
  title: 'Laporan serah terima pengurus',
  agree: 'Saya sudah membaca laporan serah terima ini dan setuju isinya.',
} as const

export const dataNote = {
  setup: 'Data warga dipakai hanya untuk vivov dan kabar kelompok. Simpan seperlunya.',
} as const

/** Free texts must not carry a national identity number. */
export const nikWarning = {
  noteHint: 'Jangan tulis NIK atau data pribadi lain di sini.',
  caught:
    'Catatan ini berisi 16 angka seperti NIK. Vivov tidak membutuhkan NIK. Hapus angka itu sebelum menyimpan?',
} as const
