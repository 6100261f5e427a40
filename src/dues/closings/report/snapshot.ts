import type { PeriodKind } from '../../../shared/periods'

/**
 * The cash report of one period: figures, never people. It is stored and fingerprinted as it stands, and the server
 * shows it to the residents, so its keys are fixed.
 */
export interface ClosingSnapshot {
  v: 1
  group: string
  period: string
  kind: PeriodKind
  label: string
  from: string
  to: string
  opening: BalanceBlock
  in: MoneyBlock
  out: MoneyBlock & { items: OutItem[] }
  moves: (TransferLine & { reason: string })[]
  transfers: TransferLine[]
  diff: DifferenceBlock | null
  closing: BalanceBlock
  warnings: string[]
  /** Only of a month that has bills. */
  members: MembersBlock | null
  reliefs: number
  campaigns: CampaignLine[]
  review: ClosingReview
  /** All of the period's money comes from the group's old cash book. */
  imported: boolean
  /** The entries of the cash book that it accounts for: no later report tells them again. */
  ids: string[]
  /** Only of a year. */
  months?: MonthLine[]
}

/** The funds are shares of the same money that lies on the accounts. */
export interface BalanceBlock {
  total: number
  accounts: ReportBalanceLine[]
  funds: ReportBalanceLine[]
}

export interface ReportBalanceLine {
  id: string
  name: string
  amount: number
}

export interface MoneyBlock {
  total: number
  groups: GroupLine[]
}

/** All money of one purpose. */
export interface GroupLine {
  label: string
  amount: number
  count: number
}

export interface OutItem {
  on: string
  group: string
  label: string
  amount: number
  receipt: boolean
}

/** From one account or fund to another, by their names. */
export interface TransferLine {
  on: string
  from: string
  to: string
  amount: number
  /** Dated before the period. */
  late: boolean
}

/** What counting the cash found, below 0 where it was short. */
export interface DifferenceBlock {
  amount: number
  /** `id` is that of the cash book's entry: it tells the closing that counted, and the account. */
  accounts: { id: string; name: string; amount: number }[]
  reason: string
}

/** How many of the month's bills are paid. */
export interface MembersBlock {
  /** The label of the dues among the money that came in. */
  group: string
  paid: number
  part: number
  unpaid: number
  of: number
  /** What the group calls a member. */
  word: string
}

export interface CampaignLine {
  name: string
  collected: number
  /** 0 without one. */
  target: number
}

export type ClosingReview =
  | { mode: 'NONE' }
  | { mode: 'SKIPPED'; reason: string }
  | { mode: 'CHECKED'; name: string; position: string; on: string }

export interface MonthLine {
  period: string
  label: string
  in: number
  out: number
}
