/*
 * Lists what set-up can offer a new group: fees, member classes and funds, in three tables keyed
 * by the kind of group. Codes tie them together within one kind: a fee's prices are keyed by class
 * codes, and its fund is the code of a fund. Each table must have an entry for every kind, so a
 * new GroupKind won't compile until all three know it. The codes themselves are plain strings, and
 * the test beside this module checks that they agree.
 */
import type { GroupKind, MemberKind } from '../../shared/group-kinds'
import type { FundKind } from '../../shared/labels/cashbook'

/** A fee that set-up offers; prices by the code of the member class. */
export interface FeeTemplate {
  readonly code: string
  readonly label: string
  readonly purpose: string
  /**
   * False only for the donors' fee of IBADAH, which also costs 0 for the class JAMAAH.
   */
  readonly mandatory: boolean
  /**
   * Whole rupiah for each cycle. A class that pays nothing is written as 0 and not left out,
   * because the test wants every class named, in the order of defaultClasses.
   */
  readonly prices: Readonly<Record<string, number>>
  /** Stored with the fee as it stands, hence the names of the stored form. */
  readonly cycle: { readonly every_months: number; readonly months?: readonly number[] }
  /** The code of one of the kind's fund templates. */
  readonly fund: string
}

const monthly = { every_months: 1 }
/**
 * Twelve months between bills, with month 1 as the one that counts; the monthly cycle needs no
 * list of months.
 */
const everyJanuary = { every_months: 12, months: [1] }

/**
 * For example, keamanan asks 50_000 of class DIHUNI and 25_000 of KAVLING each month and puts it
 * in fund KEAMANAN. ARISAN has no fees here, so code that reads this table must accept an empty
 * list.
 */
export const feeTemplates: Readonly<Record<GroupKind, readonly FeeTemplate[]>> = {
  LINGKUNGAN: [
    {
      code: 'keamanan',
      label: 'Vivov keamanan',
      purpose: 'Untuk gaji satpam dan ronda malam',
      mandatory: true,
      prices: { DIHUNI: 50_000, KOSONG: 50_000, RUKO: 75_000, KAVLING: 25_000 },
      cycle: monthly,
      fund: 'KEAMANAN',
    },
    {
      code: 'sampah',
      label: 'Vivov sampah',
      purpose: 'Untuk petugas angkut sampah',
      mandatory: true,
      prices: { DIHUNI: 25_000, KOSONG: 0, RUKO: 35_000, KAVLING: 0 },
      cycle: monthly,
      fund: 'UMUM',
    },
    {
      code: 'kebersihan',
      label: 'Vivov kebersihan',
      purpose: 'Untuk kebersihan jalan dan saluran air',
      mandatory: true,
      prices: { DIHUNI: 15_000, KOSONG: 0, RUKO: 15_000, KAVLING: 0 },
      cycle: monthly,
      fund: 'UMUM',
    },
    {
      code: 'kas',
      label: 'Kas RT',
      purpose: 'Untuk lampu jalan, pos ronda, dan keperluan warga',
      mandatory: true,
      prices: { DIHUNI: 10_000, KOSONG: 0, RUKO: 10_000, KAVLING: 0 },
      cycle: monthly,
      fund: 'UMUM',
    },
    {
      code: 'sosial',
      label: 'Dana sosial & duka',
      purpose: 'Untuk santunan warga yang sakit atau berduka',
      mandatory: true,
      prices: { DIHUNI: 5_000, KOSONG: 0, RUKO: 5_000, KAVLING: 0 },
      cycle: monthly,
      fund: 'SOSIAL',
    },
    {
      code: 'ipl',
      label: 'IPL',
      purpose: 'Vivov pengelolaan lingkungan perumahan',
      mandatory: true,
      prices: { DIHUNI: 150_000, KOSONG: 75_000, RUKO: 200_000, KAVLING: 50_000 },
      cycle: monthly,
      fund: 'UMUM',
    },
  ],
  KOMUNITAS: [
    {
      code: 'bulanan',
      label: 'Vivov bulanan',
      purpose: 'Untuk kas dan kegiatan komunitas',
      mandatory: true,
      prices: { BIASA: 20_000, PENGURUS: 20_000, PELAJAR: 10_000 },
      cycle: monthly,
      fund: 'UMUM',
    },
    {
      code: 'tahunan',
      label: 'Vivov tahunan',
      purpose: 'Untuk kegiatan tahunan komunitas',
      mandatory: true,
      prices: { BIASA: 100_000, PENGURUS: 100_000, PELAJAR: 50_000 },
      cycle: everyJanuary,
      fund: 'UMUM',
    },
  ],
  ARISAN: [],
  IBADAH: [
    {
      code: 'donatur',
      label: 'Donatur tetap',
      purpose: 'Untuk kas operasional rumah ibadah',
      mandatory: false,
      prices: { JAMAAH: 0, DONATUR: 50_000 },
      cycle: monthly,
      fund: 'OPERASIONAL',
    },
  ],
}

export interface ClassTemplate {
  readonly code: string
  readonly name: string
  /**
   * Has to equal the memberKind of the group kind under which the class stands: RUMAH for
   * LINGKUNGAN, ORANG for the others.
   */
  readonly kind: MemberKind
}

/** The member classes that set-up creates; new members begin in the first. */
export const defaultClasses: Readonly<Record<GroupKind, readonly ClassTemplate[]>> = {
  LINGKUNGAN: [
    { code: 'DIHUNI', name: 'Rumah dihuni', kind: 'RUMAH' },
    { code: 'KOSONG', name: 'Rumah kosong', kind: 'RUMAH' },
    { code: 'RUKO', name: 'Ruko', kind: 'RUMAH' },
    { code: 'KAVLING', name: 'Kavling', kind: 'RUMAH' },
  ],
  KOMUNITAS: [
    { code: 'BIASA', name: 'Anggota biasa', kind: 'ORANG' },
    { code: 'PENGURUS', name: 'Pengurus', kind: 'ORANG' },
    { code: 'PELAJAR', name: 'Pelajar', kind: 'ORANG' },
  ],
  ARISAN: [{ code: 'BIASA', name: 'Anggota biasa', kind: 'ORANG' }],
  IBADAH: [
    { code: 'JAMAAH', name: 'Jamaah', kind: 'ORANG' },
    { code: 'DONATUR', name: 'Donatur tetap', kind: 'ORANG' },
  ],
}

export interface FundTemplate {
  readonly code: string
  readonly name: string
  readonly kind: FundKind
}

/**
 * A code is unique only within its kind of group; UMUM occurs under two of them. Code and kind are
 * separate: OPERASIONAL is the code of a fund whose kind is UMUM. Removing a fund breaks any fee
 * that names it.
 */
export const fundTemplates: Readonly<Record<GroupKind, readonly FundTemplate[]>> = {
  LINGKUNGAN: [
    { code: 'UMUM', name: 'Kas umum', kind: 'UMUM' },
    { code: 'SOSIAL', name: 'Dana sosial & duka', kind: 'TERIKAT' },
    { code: 'KEAMANAN', name: 'Dana keamanan', kind: 'TERIKAT' },
  ],
  KOMUNITAS: [
    { code: 'UMUM', name: 'Kas umum', kind: 'UMUM' },
    { code: 'ACARA', name: 'Dana acara', kind: 'TERIKAT' },
  ],
  ARISAN: [{ code: 'ARISAN', name: 'Dana arisan', kind: 'ARISAN' }],
  IBADAH: [
    { code: 'OPERASIONAL', name: 'Kas operasional', kind: 'UMUM' },
    { code: 'PEMBANGUNAN', name: 'Dana pembangunan', kind: 'TERIKAT' },
    { code: 'SANTUNAN', name: 'Dana santunan', kind: 'TERIKAT' },
  ],
}
