/*
 * Holds the table of group kinds: how each is named, whether it counts houses or persons, and when
 * its books close. `GroupKind` is the key to it. `isGroupKind` narrows an unknown value to such a
 * key, and `groupKindEntry` fetches the entry behind one.
 */
import type { PeriodKind } from './periods'

export type GroupKind = 'LINGKUNGAN' | 'KOMUNITAS' | 'ARISAN' | 'IBADAH'

/** Whether a group counts houses or persons. */
export type MemberKind = 'RUMAH' | 'ORANG'

export interface GroupKindWords {
  readonly member: string
  readonly members: string
  readonly payer: string
  readonly block: string
  readonly group: string
}

export interface GroupKindEntry {
  readonly code: GroupKind
  readonly label: string
  readonly subtitle: string
  readonly memberKind: MemberKind
  readonly words: GroupKindWords
  /** The period after which the books are closed and published. */
  readonly closing: PeriodKind
}

/** Everything that varies by kind of group, in the order in which the kinds are offered. */
export const builtInGroupKinds: readonly GroupKindEntry[] = [
  {
    code: 'LINGKUNGAN',
    label: 'Lingkungan',
    subtitle: 'RT, RW, perumahan atau cluster, kompleks, gang',
    memberKind: 'RUMAH',
    words: { member: 'Rumah', members: 'Warga', payer: 'Warga', block: 'Blok', group: 'Kelompok' },
    closing: 'BULAN',
  },
  {
    code: 'KOMUNITAS',
    label: 'Komunitas',
    subtitle: 'Klub, alumni, PKK, karang taruna, paguyuban, kas kelas',
    memberKind: 'ORANG',
    words: {
      member: 'Anggota',
      members: 'Anggota',
      payer: 'Anggota',
      block: 'Kelompok kecil',
      group: 'Komunitas',
    },
    closing: 'BULAN',
  },
  {
    code: 'ARISAN',
    label: 'Arisan',
    subtitle: 'Arisan PKK, keluarga, kantor',
    memberKind: 'ORANG',
    words: {
      member: 'Anggota',
      members: 'Anggota',
      payer: 'Anggota',
      block: 'Kelompok kecil',
      group: 'Arisan',
    },
    closing: 'BULAN',
  },
  {
    code: 'IBADAH',
    label: 'Rumah ibadah',
    subtitle: 'Masjid, musala, gereja, pura, vihara',
    memberKind: 'ORANG',
    words: {
      member: 'Jamaah',
      members: 'Jamaah',
      payer: 'Donatur',
      block: 'Kelompok kecil',
      group: 'Rumah ibadah',
    },
    closing: 'PEKAN',
  },
]

/**
 * Compares strictly with the codes in the table, so null, a number or 'arisan' in lower case gives
 * false. A value that passes has an entry for `groupKindEntry` to find.
 */
export const isGroupKind = (code: unknown): code is GroupKind =>
  builtInGroupKinds.some(kind => kind.code === code)

/**
 * The `!` holds because each code of `GroupKind` has an entry above. The array's type doesn't
 * demand that: a code added to the union alone would still compile, and this would return
 * undefined.
 */
export function groupKindEntry(code: GroupKind): GroupKindEntry {
  return builtInGroupKinds.find(kind => kind.code === code)!
}
