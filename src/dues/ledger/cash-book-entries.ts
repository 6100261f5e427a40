import { compareByCodeUnits } from '../../shared/text'

/** The part of an amount that belongs to one fund. */
export interface FundShare {
  amount: number
  fundId: string
}

interface Entry {
  /** Made from the ids of what the entry tells of. Published reports name entries by it: its form is fixed. */
  id: string
  /** The day for the group. */
  date: string
  /** The instant. The book goes by days and ids alone, the same on every phone. */
  at: string
  amount: number
}

/** Money that came in or went out. What the shares don't cover belongs to residents, as their deposit. */
export interface MoneyEntry extends Entry {
  kind: 'IN' | 'OUT'
  accountId: string
  title: string
  subtitle: string
  shares: FundShare[]
  /** Of an entry that undoes an earlier one: the day of that. */
  reversedDate?: string
  /** A photo of the receipt exists. */
  hasReceipt?: boolean
  /** From the group's old cash book. */
  imported?: boolean
  /** Of several payments that were summed: how many. */
  count?: number
  /** The entries that corrected it, and aren't told themselves. */
  corrections?: string[]
  /** "sale:" or "expense:" with the id of the record behind the entry. */
  sourceRef?: string
}

/** A share that passed from one fund to another, or from and to the residents' deposits. */
export interface MoveEntry extends Entry {
  kind: 'MOVE'
  fromId: string
  toId: string
  reason: string
}

/** Money that changed its account. */
export interface TransferEntry extends Entry {
  kind: 'TRANSFER'
  fromId: string
  toId: string
}

/** What counting an account found too much, or too little when it is negative. */
export interface DifferenceEntry extends Entry {
  kind: 'DIFF'
  accountId: string
  /** The fund that takes the difference. */
  diffFundId: string
  reason: string
}

/** The id of what an entry tells of, from the entry's own; of a closing's difference with its account. */
export function sourceOfEntry(id: string): string {
  const [kind, source, account] = id.split(':', 3)
  return kind === 'diff' ? `${source}:${account}` : source
}

/** The ids by which a report names what it has told. */
export const toldIds = (entries: readonly CashBookEntry[]): string[] =>
  entries
    .flatMap(entry => ('corrections' in entry ? [entry.id, ...(entry.corrections ?? [])] : entry.id))
    .sort()

/** The same before the closing books it and afterwards. */
export const differenceEntryId = (closingId: string | null, accountId: string): string =>
  `diff:${closingId}:${accountId}`

export type CashBookEntry = MoneyEntry | MoveEntry | TransferEntry | DifferenceEntry

export const compareCashBookEntries = (a: CashBookEntry, b: CashBookEntry): number =>
  compareByCodeUnits(a.date, b.date) || compareByCodeUnits(a.id, b.id)
