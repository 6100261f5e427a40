/** What a bill is for. Its `period` column holds this as text: "2025-03", "X:hutri", "A:K1-3", "O:2025-03". */
export type BillPeriod =
  | { kind: 'month'; month: string }
  | { kind: 'campaign'; code: string }
  | { kind: 'arisan'; code: string; round: number }
  /** What was owed before the program came. */
  | { kind: 'opening'; code: string }
  | { kind: 'other'; text: string }

/** An SQL condition on the bills `i`: for a month. Whatever isn't begins with a letter, and so stands behind them all. */
export const OF_MONTH = "i.period < 'A'"

const monthCode = /^\d{4}-(0[1-9]|1[0-2])$/

// The round stands behind the last hyphen: the arisan's own code may have some.
const arisanRound = /^A:(.+)-(\d+)$/

export const isMonthPeriodCode = (period: string): boolean => monthCode.test(period)

const specialPeriod = /^[A-Z]:([A-Za-z0-9_-]{1,40})$/

/** Of what isn't for a month: its code behind the letter. None where the text is no such period. */
export const specialPeriodCode = (period: string): string | undefined => specialPeriod.exec(period)?.[1]

export function parseBillPeriod(period: string): BillPeriod {
  if (isMonthPeriodCode(period)) return { kind: 'month', month: period }
  if (period.startsWith('X:')) return { kind: 'campaign', code: period.slice(2) }
  if (period.startsWith('O:')) return { kind: 'opening', code: period.slice(2) }
  const [, code, round] = arisanRound.exec(period) ?? []
  return code ? { kind: 'arisan', code, round: Number(round) } : { kind: 'other', text: period }
}

export function formatBillPeriod(period: BillPeriod): string {
  switch (period.kind) {
    case 'month':
      return period.month
    case 'campaign':
      return `X:${period.code}`
    case 'arisan':
      return `A:${period.code}-${period.round}`
    case 'opening':
      return `O:${period.code}`
    case 'other':
      return period.text
  }
}
