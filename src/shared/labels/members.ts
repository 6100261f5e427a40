export const memberStatuses = [
  { code: 'AKTIF', label: 'Aktif' },
  { code: 'BERHENTI', label: 'Berhenti' },
  { code: 'PINDAH', label: 'Pindah' },
] as const

export type MemberStatus = (typeof memberStatuses)[number]['code']

export const occupancy = [
  { code: 'DIHUNI', label: 'Dihuni' },
  { code: 'KOSONG', label: 'Rumah kosong' },
  { code: 'DIKONTRAKKAN', label: 'Dikontrakkan' },
  { code: 'PINDAH', label: 'Pindah' },
] as const

export type Occupancy = (typeof occupancy)[number]['code']

/** How a member stands with the bill of a month. */
export const statusStyles = [
  { code: 'LUNAS', label: 'Lunas' },
  { code: 'SEBAGIAN', label: 'Sebagian' },
  { code: 'BELUM', label: 'Belum bayar' },
  { code: 'DI_MUKA', label: 'Dibayar di muka' },
  { code: 'KOSONG', label: 'Rumah kosong' },
  { code: 'KERINGANAN', label: 'Keringanan' },
] as const
