/*
 * Gathers the figures of a handover report from the ledger, the bills, the campaigns, the arisans
 * and the published closings. It only reads; `startHandover` stores the result as JSON along with
 * its hash. Balances are computed once and serve the accounts, the funds and the arisans, so these
 * parts agree with each other.
 */
import { cashWithCollectors } from '../../../cash/cash-box'
import type { AppDatabase } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import type { ServiceContext } from '../../../core/service-context'
import { groupName } from '../../../group/group-name'
import type { OfficerRecord } from '../../../group/officers'
import { todayKeyInZone } from '../../../group/settings'
import { periodLabel } from '../../../shared/periods'
import { compareNatural } from '../../../shared/text'
import { listArisanRounds, listArisans } from '../../arisan/arisans'
import { listOpenDuesInvoices } from '../../bills/dues-invoices'
import { listVivovCampaigns } from '../../community/campaigns/campaigns'
import { campaignProgress } from '../../community/campaigns/progress'
import { type BalanceLine, computeVivovBalances } from '../../ledger/balances'
import { formerPayerWord } from '../../ledger/owed-bills'
import { listVivovClosings } from '../closings'

/**
 * The type follows from what the builder returns, so a new field must also get an empty value in
 * `emptySnapshot`. Values must survive being written as JSON and read back, or the hash would no
 * longer match.
 */
export type HandoverSnapshot = ReturnType<typeof buildHandoverSnapshot>

/** The group's books as they stand today, which one officer gives and the next takes. */
export function buildHandoverSnapshot(
  context: ServiceContext,
  outgoing: OfficerRecord,
  incomingName: string,
) {
  const { db } = context
  const { accounts, funds, total } = computeVivovBalances(db)
  // Ids are dropped: the report keeps names as they were, so renaming an account later leaves it
  // untouched.
  const amounts = (lines: readonly BalanceLine[]) =>
    lines.map(({ name, balance }) => ({ name, amount: balance }))
  // Kept in a variable so that the total is the sum of these very lines: 100,000 and 80,000 give
  // 180,000.
  const arrears = arrearsByHouse(context)
  return {
    kind: 'SERAH_TERIMA',
    group: groupName(db),
    on: todayKeyInZone(db),
    position: outgoing.position,
    from: outgoing.name,
    to: incomingName,
    accounts: amounts(accounts),
    funds: amounts(funds),
    total,
    withCollectors: cashWithCollectors(db, requireStoreLocationId(db)),
    arrears,
    arrearsTotal: arrears.reduce((sum, { amount }) => sum + amount, 0),
    campaigns: listVivovCampaigns(db, { activeOnly: true }).map(campaign => ({
      name: campaign.name,
      collected: campaignProgress(context, campaign).collected,
      target: campaign.targetIdr,
    })),
    arisans: runningArisans(db, funds),
    reports: listVivovClosings(db, { publishedOnly: true }).map(({ period }) => periodLabel(period)),
  }
}

/** By the house's code alone: the paper goes through many hands. Who lived there before has a line of his own. */
function arrearsByHouse(context: ServiceContext) {
  const formerPayer = formerPayerWord(context.db)
  const arrears = new Map<string, { code: string; bills: number; amount: number }>()
  for (const { invoice, memberCode, former } of listOpenDuesInvoices(context)) {
    // The word becomes part of the key, which keeps a former payer's debt apart from that of
    // whoever lives there now.
    const code = former ? `${memberCode}, ${formerPayer}` : memberCode
    const owed = invoice.subtotal_idr - invoice.paid_idr
    // A bill that is paid in full is not counted, and an overpaid one doesn't lower what the house
    // owes on others.
    if (owed <= 0) continue
    // The first bill of a house starts from zero. With two bills of 50,000 and 20,000 paid on one,
    // the house ends at 2 bills and 80,000.
    const { bills = 0, amount = 0 } = arrears.get(code) ?? {}
    arrears.set(code, { code, bills: bills + 1, amount: amount + owed })
  }
  // Natural order puts A-9 before A-10, which plain text order would not.
  return [...arrears.values()].sort((a, b) => compareNatural(a.code, b.code))
}

const runningArisans = (db: AppDatabase, funds: readonly BalanceLine[]) =>
  listArisans(db, true).map(({ id, name, fund_id }) => {
    // All rounds count towards the total, and only those with status DISERAHKAN as done. A fund
    // that is not among the balances shows as 0.
    const rounds = listArisanRounds(db, id)
    return {
      name,
      rounds: rounds.length,
      done: rounds.filter(({ status }) => status === 'DISERAHKAN').length,
      fund: funds.find(fund => fund.id === fund_id)?.balance ?? 0,
    }
  })
