/*
 * Turns the gathered input into the snapshot of one closing report, without reading the database.
 * The entries are filtered and sorted once, and that same list feeds the money blocks, the moves,
 * the differences, the closing balances and the ids. What the report tells and what it adds up
 * therefore stay in step. Closing balances are the opening ones with these entries applied, and
 * money from earlier periods is kept but labelled as such.
 */
import { monthAbbreviations, padTwo } from '../../../shared/dates'
import { formatRupiah } from '../../../shared/money'
import { periodDateRange, periodKeyOf, periodKindOfKey, periodLabel } from '../../../shared/periods'
import { compareByCodeUnits } from '../../../shared/text'
import { type BalanceSums, type BookSums, groupClosingMoves } from '../../ledger/balance-sums'
import {
  type CashBookEntry,
  compareCashBookEntries,
  type DifferenceEntry,
  type MoneyEntry,
  type MoveEntry,
  type TransferEntry,
  toldIds,
} from '../../ledger/cash-book-entries'
import { TITIPAN } from '../../ledger/funds'
import type {
  BalanceBlock,
  ClosingSnapshot,
  DifferenceBlock,
  GroupLine,
  MoneyBlock,
  MonthLine,
  ReportBalanceLine,
} from './snapshot'

/** What one report is made from. */
export interface ClosingReportInput
  extends Pick<ClosingSnapshot, 'group' | 'period' | 'members' | 'reliefs' | 'campaigns'> {
  accounts: readonly Named[]
  funds: readonly Named[]
  /**
   * The balances before `entries`. An entry that is already in here must not be among them, or it
   * counts twice in the closing balances.
   */
  opening: BookSums
  /** Those of the period, and earlier ones that no report has told yet. */
  entries: readonly CashBookEntry[]
}

type Named = { id: string; name: string }

/** The report as nobody has checked it yet. */
export function assembleClosingSnapshot(input: ClosingReportInput): ClosingSnapshot {
  const { group, period, members, reliefs, campaigns } = input
  const kind = periodKindOfKey(period)
  const { first: from, last: to } = periodDateRange(period)
  // Late entries stay, except differences from before the period, which drop out of the closing
  // sums and the ids as well. Filtering makes a new array, so sorting leaves the caller's list
  // alone.
  const entries = input.entries
    .filter(entry => entry.kind !== 'DIFF' || entry.date >= from)
    .sort(compareCashBookEntries)
  const nameOf = namesOf(input)
  const closing = balanceBlock(input, sumsAfter(input.opening, entries))

  const money = entries.filter(entry => entry.kind === 'IN' || entry.kind === 'OUT') as MoneyEntry[]
  const moneyIn = money.filter(entry => entry.kind === 'IN')
  const moneyOut = money.filter(entry => entry.kind === 'OUT')
  // Late entries and corrections are left out here, so they have no say in whether the report
  // counts as `imported`. That also needs at least one ordinary entry, since `every` is true for
  // an empty list.
  const ordinary = money.filter(entry => !earlierPeriodLabel(entry))

  /** What belongs to a period that is closed stands under that period's name. */
  function earlierPeriodLabel({ date, reversedDate }: MoneyEntry): string | undefined {
    // In a report for March 2024, an entry of 27 February is before 2024-03-01 and goes under
    // "Susulan" with February's label. This test comes first, so a late entry that also reverses
    // something is still a "Susulan".
    if (date < from) return `Susulan ${periodLabel(periodKeyOf(date, kind))}`
    // The entry itself is of this period, but what it reverses is not: one of 5 March that undoes
    // one of 20 February stands under "Koreksi" with February's label.
    if (reversedDate && reversedDate < from) return `Koreksi ${periodLabel(periodKeyOf(reversedDate, kind))}`
    return undefined
  }
  const groupOf = (entry: MoneyEntry) => earlierPeriodLabel(entry) ?? entry.title
  const outItem = (entry: MoneyEntry) => ({
    on: entry.date,
    group: groupOf(entry),
    label: entry.subtitle,
    amount: entry.amount,
    receipt: entry.hasReceipt === true,
  })
  const transferLine = ({ date, fromId, toId, amount }: MoveEntry | TransferEntry) => ({
    on: date,
    from: nameOf(fromId),
    to: nameOf(toId),
    amount,
    late: date < from,
  })

  // `ids` names what this report has told; gather.ts collects them from earlier reports when it
  // reads the entries for the next one. The warnings turn the sign round, as the word "minus"
  // already says it.
  return {
    v: 1,
    group,
    period,
    kind,
    label: periodLabel(period),
    from,
    to,
    opening: balanceBlock(input, input.opening),
    in: moneyBlock(moneyIn, groupOf),
    out: { ...moneyBlock(moneyOut, groupOf), items: moneyOut.map(outItem) },
    moves: entries
      .filter(entry => entry.kind === 'MOVE')
      .map(move => ({ ...transferLine(move), reason: move.reason })),
    transfers: entries.filter(entry => entry.kind === 'TRANSFER').map(transferLine),
    diff: differenceBlock(
      entries.filter(entry => entry.kind === 'DIFF'),
      nameOf,
    ),
    closing,
    warnings: closing.funds
      .filter(({ amount }) => amount < 0)
      .map(({ name, amount }) => `Saldo ${name} minus ${formatRupiah(-amount)}`),
    members,
    reliefs,
    campaigns,
    review: { mode: 'NONE' },
    imported: ordinary.length > 0 && ordinary.every(entry => entry.imported),
    ids: toldIds(entries),
    ...(kind === 'TAHUN' && { months: monthLines(period, moneyIn, moneyOut) }),
  }
}

const sumOf = (lines: readonly { amount: number }[]): number =>
  lines.reduce((sum, { amount }) => sum + amount, 0)

/** What is out of use has no name any more, and shows by its id. */
function namesOf({ accounts, funds }: ClosingReportInput): (id: string) => string {
  // Set last, so the deposits keep this name even if a listed account or fund had the same id.
  const names = new Map([...accounts, ...funds].map(({ id, name }) => [id, name])).set(
    TITIPAN,
    'Titipan warga',
  )
  return id => names.get(id) ?? id
}

function sumsAfter(opening: BookSums, entries: readonly CashBookEntry[]): BookSums {
  // groupClosingMoves changes the maps it is given. Without the copy the opening block, which is
  // built later from the same `opening`, would show the closing sums.
  const sums = structuredClone(opening)
  for (const entry of entries) groupClosingMoves(sums.accounts, sums.funds, entry)
  return sums
}

/**
 * The total is summed over the accounts alone. The funds are listed beside it and don't add to it.
 */
function balanceBlock(input: ClosingReportInput, sums: BookSums): BalanceBlock {
  const nameOf = namesOf(input)
  const accounts = balanceLines(input.accounts, sums.accounts, nameOf)
  return { total: sumOf(accounts), accounts, funds: balanceLines(input.funds, sums.funds, nameOf) }
}

/** Those in use; then whatever else holds money, the residents' deposits last. */
function balanceLines(
  listed: readonly Named[],
  sums: BalanceSums,
  nameOf: (id: string) => string,
): ReportBalanceLine[] {
  // Listed ones show even at 0, the others only with a sum that isn't 0, negative ones included.
  // With A and B listed and sums of A 500, C 200, D 0 and TITIPAN 50, the lines are A 500, B 0, C
  // 200 and TITIPAN 50.
  const others = [...sums.keys()]
    .filter(id => id !== TITIPAN)
    .concat(TITIPAN)
    .filter(id => sums.get(id))
  // The Set keeps the first place of an id, so one that is listed and also holds money appears
  // once, where it was listed.
  return [...new Set([...listed.map(({ id }) => id), ...others])].map(id => ({
    id,
    name: nameOf(id),
    amount: sums.get(id) ?? 0,
  }))
}

/** Purposes stand in the order of their first days; those of one day by name, as the ids of its entries are chance. */
function moneyBlock(entries: readonly MoneyEntry[], groupOf: (entry: MoneyEntry) => string): MoneyBlock {
  const groups = new Map<string, GroupLine & { since: string }>()
  for (const entry of entries) {
    const label = groupOf(entry)
    // `since` is the date of the first entry met for a label, so the entries must come in date
    // order for it to be the first day.
    const line = groups.get(label) ?? { since: entry.date, label, amount: 0, count: 0 }
    line.amount += entry.amount
    // One entry can stand for several payments: a `count` of 12 and an entry without one make 13.
    line.count += entry.count ?? 1
    groups.set(label, line)
  }
  const inOrder = [...groups.values()].sort(
    (a, b) => compareByCodeUnits(a.since, b.since) || compareByCodeUnits(a.label, b.label),
  )
  // `since` served only the sorting and is left out of the stored lines.
  return { total: sumOf(entries), groups: inOrder.map(({ since: _, ...line }) => line) }
}

function differenceBlock(
  entries: readonly DifferenceEntry[],
  nameOf: (id: string) => string,
): DifferenceBlock | null {
  // Null means that no difference was noted. It also guarantees the first entry that `reason` is
  // read from below.
  if (entries.length === 0) return null
  const accounts = entries.map(({ id, accountId, amount }) => ({ id, name: nameOf(accountId), amount }))
  // Amounts keep their signs, so -5000 on one account and 2000 on another give -3000.
  return { amount: sumOf(entries), accounts, reason: entries[0].reason }
}

const monthLines = (
  year: string,
  moneyIn: readonly MoneyEntry[],
  moneyOut: readonly MoneyEntry[],
): MonthLine[] =>
  monthAbbreviations.map((label, index) => {
    // Padded to match the start of a date: index 2 of 2024 gives "2024-03", which fits
    // "2024-03-15". A late entry from December 2023 fits no month, so the months can add up to
    // less than the report's totals.
    const period = `${year}-${padTwo(index + 1)}`
    const ofMonth = (entries: readonly MoneyEntry[]) =>
      sumOf(entries.filter(({ date }) => date.startsWith(period)))
    return { period, label, in: ofMonth(moneyIn), out: ofMonth(moneyOut) }
  })
