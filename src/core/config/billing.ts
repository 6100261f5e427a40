/** What bills of every kind have in common. */
export const billing = {
  /** The settings key under which a group keeps its own values over `defaultSettings`. */
  setting: 'billing',
  /**
   * Other editions of the suite read them all, the dues only `stampDutyThresholdIdr`: their reminders stand in
   * `vivov.defaults`, the footer in the business profile.
   */
  defaultSettings: {
    reminderSteps: [-3, 0, 1, 7],
    leaseEndReminderDays: 30,
    receiptFooter: '',
    stampDutyThresholdIdr: 5_000_000,
  },
  receipt: {
    prefix: 'KWT',
    stampDutyThresholdIdr: 5_000_000, // for other editions too
    stampDutyNote: 'Untuk nilai di atas Rp5 juta, tempelkan meterai Rp10.000 pada kuitansi cetak.',
  },
} as const
