import {
  type SavedTermsVersion,
  type TermsFee,
  termsInForceAt,
} from '../../../billing/schedules/schedule-terms'
import { type FeeCycle, isMonthly, isTurn, nextTurn } from '../../../shared/fee-cycles'
import { addMonthsToKey } from '../../../shared/periods'
import { type CatalogFee, cycleOf, isInCycle, standingForm, startOf } from './newest-terms'

/*
 * A fee that gets another cycle begins with it once the months are over for which the old one has asked: a bill for three
 * months covers them all. Until then the old one goes on, so that no month is skipped.
 */

type Versions = readonly SavedTermsVersion[]

/** When each month's bill was issued, of those that are out. */
export type IssuedMonths = ReadonlyMap<string, string>

/** The first month, from one on, with which a fee can begin in its newest cycle for whoever is billed by these terms. */
export const startOfCycle = (fee: CatalogFee, fromMonth: string, versions: Versions): string =>
  firstOpenMonth({ ...fee, start_period: fromMonth }, 1, listAsked(fee, fromMonth, versions), versions)

/** The first turn of that cycle for one member, whose terms change from a month on and who may have paid ahead. */
export function firstOpenTurn(
  fee: CatalogFee,
  fromMonth: string,
  versions: Versions,
  loadIssued: () => IssuedMonths,
): string {
  const start = startOf(fee)
  if (start === '' || isInCycle(fee, formIn(fee, start, versions))) return start
  const { months, every_months = 1 } = cycleOf(fee)
  const issued = loadIssued()
  const asked = listAsked(fee, [start, fromMonth].sort()[1], versions, issued)
  return firstOpenMonth(fee, months?.length ? 1 : every_months, asked, versions, issued)
}

function firstOpenMonth(
  fee: CatalogFee,
  step: number,
  asked: AskedTurn[],
  versions: Versions,
  issued: IssuedMonths = new Map(),
): string {
  const newest = cycleOf(fee)
  for (let month = startOf(fee); ; month = addMonthsToKey(month, step)) {
    const stands = formIn(fee, month, versions)
    const isPaidFor = asked.some(turn => covers(turn, month, newest))
    if (isInCycle(fee, stands) || !(isPaidFor || losesTurn(newest, month, stands, issued))) return month
    if (step === 1) asked.push(...turnIn(month, stands))
  }
}

const formIn = (fee: CatalogFee, month: string, versions: Versions): TermsFee | undefined =>
  standingForm(fee, termsInForceAt(versions, `${month}-31`))

interface AskedTurn {
  month: string
  cycle: FeeCycle
}

const turnIn = (month: string, form: TermsFee | undefined): AskedTurn[] =>
  form && isTurn(form.cycle, month) ? [{ month, cycle: form.cycle ?? {} }] : []

/** What bills have asked for, or will before the new cycle can begin. */
function listAsked(
  fee: CatalogFee,
  fromMonth: string,
  versions: Versions,
  issued: IssuedMonths = new Map(),
): AskedTurn[] {
  const yearBefore = Array.from({ length: 12 }, (_, index) => addMonthsToKey(fromMonth, -1 - index))
  return [...new Set([...yearBefore, ...issued.keys()])].flatMap(month => {
    const issuedAt = issued.get(month)
    // Later decisions have changed the terms of a month that was paid ahead, but not its bill.
    const known = issuedAt ? versions.filter(({ at }) => at <= issuedAt) : versions
    return turnIn(month, formIn(fee, month, known))
  })
}

/** Nobody pays a yearly fee twice in one year. What else falls due in a fixed month covers no others. */
function covers(turn: AskedTurn, month: string, newest: FeeCycle): boolean {
  if (isYearly(newest) && isYearly(turn.cycle) && yearOf(turn.month) >= yearOf(nextTurn(newest, month)))
    return true
  const { months, every_months = 1 } = turn.cycle
  return !newest.months?.length && !months?.length && addMonthsToKey(turn.month, every_months) > month
}

/** Where the bill of its turn is out, or its month is over for this year, the old cycle asks once more. */
function losesTurn(
  newest: FeeCycle,
  month: string,
  stands: TermsFee | undefined,
  issued: IssuedMonths,
): boolean {
  if (!stands) return false
  if (!newest.months?.length) return !isMonthly(newest) && issued.has(month)
  const turn = nextTurn(newest, month)
  return isYearly(newest) && isYearly(stands.cycle) && (issued.has(turn) || yearOf(turn) > yearOf(month))
}

const yearOf = (month: string) => month.slice(0, 4)

const isYearly = ({ months, every_months = 1 }: FeeCycle = {}): boolean =>
  months?.length ? months.length === 1 : every_months === 12
