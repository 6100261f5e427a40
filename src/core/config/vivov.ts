import * as templates from './vivov-templates'
import * as texts from './vivov-texts'

/** What makes this edition one for community dues. Labels stand in `shared/labels`, where screens read them too. */
export const vivov = {
  ...templates,
  ...texts,

  /** The settings key of the group's own values, which win over `defaults`. */
  setting: 'vivov',
  defaults: {
    due: { day: 10, draftDaysBefore: 9 },
    prepayMonths: [1, 3, 6, 12],
    useCreditAuto: true,
    greeting: 'SELAMAT',
    reminders: { stepsDaysAfterDue: [5, 15] },
    /** An expense from here on needs a photo of its receipt, or a reason why there is none. */
    receiptPhotoAtIdr: 100_000,
    /** An expense from here on needs the chair's approval. */
    approvalAtIdr: 1_000_000,
    longUnpaidMonths: 3,
  },
  cash: {
    autoCashDefault: true,
    remindDays: 3,
    /*
     * No texts to improve: by these two, stored shifts are known that opened by themselves, and those that closed by
     * themselves, so that nobody counted them.
     */
    autoNote: 'Dibuka otomatis',
    autoCloseNote: 'Ditutup otomatis, uang tidak dihitung',
    handOverNote: 'Setor ke bendahara',
  },
  collector: {
    role: 'PETUGAS',
    /** What a collector needs beyond the role's preset. */
    permissions: ['services.operate', 'sales.checkout', 'shift.manage'],
    methods: ['CASH'],
    /** Allowed in addition when the group says so. */
    qrisMethod: 'QRIS',
  },
  madeWith: 'Dibuat dengan Lumeka Vivov',
  messages: {
    ARISAN_KIND:
      'Kelompok ini kelompok Arisan dan jenisnya tetap Arisan. Vivov rutin dicatat di kelompok utama.',
  },
  /** The group that the demo shows. */
  sampleGroup: {
    name: 'RT 05 / RW 03 Griya Melati',
    shortName: 'RT 05 / RW 03',
    treasurer: 'Sari',
    chair: 'Hendra',
    collector: 'Joko',
  },
} as const
