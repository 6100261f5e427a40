/*
 * Pairs the codes used for members, their houses, their monthly bills and the problems of pasted
 * lines with the Indonesian text shown for each. Because the tables are `as const`, the union
 * types derived from them follow when an entry is added or removed. The two label helpers take a
 * plain string and look it up through `labelOf`, so they also accept codes outside those unions;
 * they differ in what they give for such a code.
 */
import { labelOf } from './label-of'

export const memberStatuses = [
  { code: 'AKTIF', label: 'Aktif' },
  { code: 'BERHENTI', label: 'Berhenti' },
  { code: 'PINDAH', label: 'Pindah' },
] as const

export type MemberStatus = (typeof memberStatuses)[number]['code']

export const memberStatusLabel = (status: string): string => labelOf(memberStatuses, status)

/**
 * PINDAH is also a member status and KOSONG also a bill status, so a code has to be looked up in
 * its own table.
 */
export const occupancy = [
  { code: 'DIHUNI', label: 'Dihuni' },
  { code: 'KOSONG', label: 'Rumah kosong' },
  { code: 'DIKONTRAKKAN', label: 'Dikontrakkan' },
  { code: 'PINDAH', label: 'Pindah' },
] as const

export type Occupancy = (typeof occupancy)[number]['code']

/**
 * Both null and a code that the table lacks read "Dihuni", whereas `memberStatusLabel` shows an
 * unknown code as it is.
 */
export const occupancyLabel = (code: string | null): string => labelOf(occupancy, code ?? '', 'Dihuni')

/** How a member stands with the bill of a month. */
export const statusStyles = [
  { code: 'LUNAS', label: 'Lunas' },
  { code: 'SEBAGIAN', label: 'Sebagian' },
  { code: 'BELUM', label: 'Belum bayar' },
  { code: 'DI_MUKA', label: 'Dibayar di muka' },
  { code: 'KOSONG', label: 'Rumah kosong' },
  { code: 'KERINGANAN', label: 'Keringanan' },
  { code: 'NONE', label: 'Belum ditagih' },
] as const

export type BoardStatus = (typeof statusStyles)[number]['code']

/** Why a line of a list can't be saved as it stands. */
export const pasteProblemMessages = [
  { code: 'PHONE_INVALID', label: 'Nomor HP tidak sah' },
  { code: 'PHONE_TAKEN', label: 'Nomor HP sudah dipakai anggota lain' },
  { code: 'NAME_EMPTY', label: 'Nama kosong' },
  { code: 'NAME_DIGITS', label: 'Nama berisi angka' },
  { code: 'NAME_LONG', label: 'Nama terlalu panjang' },
  {
    code: 'PAYMENT_NOTE',
    label: 'Catatan bayar tidak dibaca di sini: tulis nama saja, atau pakai "Impor dari Excel"',
  },
  { code: 'CODE_MISSING', label: 'Nomor rumah tidak terbaca' },
  { code: 'CODE_TWICE', label: 'Rumah ini muncul dua kali' },
  { code: 'SEVERAL_HOUSES', label: 'Beberapa rumah? Tulis satu baris per rumah.' },
  { code: 'NO_MEMBER', label: 'Ini jumlah, judul, atau tanda tangan. Hapus barisnya.' },
  {
    code: 'BELOW_SIGNATURE',
    label: 'Ada di bawah tanda tangan. Pindahkan ke atasnya bila anggota, hapus bila bukan.',
  },
  {
    code: 'UNNUMBERED',
    label: 'Tidak bernomor seperti yang lain. Beri nomor bila anggota, hapus bila bukan.',
  },
  {
    code: 'BLOCK_TITLE',
    label: 'Ini judul blok? Tulis blok dan nomor rumah di setiap baris, lalu hapus baris ini.',
  },
  { code: 'BLOCK_MISSING', label: 'Tulis bloknya di baris ini, mis. C-12' },
] as const

/** Beside somebody in a list. Both keep the number. */
export const numberKnownText = (name: string): string => `Nomor ini dikenal atas nama ${name}`

/**
 * Taken from the messages, so a new problem needs its text there before it can be used as this
 * type.
 */
export type PasteProblem = (typeof pasteProblemMessages)[number]['code']
