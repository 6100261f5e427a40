import type { BillingApp } from '../../billing/bill-apps'
import type { BillInvoice } from '../../billing/invoices'
import type { BillSchedulePlanner } from '../../billing/schedules/schedule-planner'
import type { BillSchedule } from '../../billing/schedules/schedule-terms'
import { editionConfig } from '../../core/config'
import { type AppDatabase, queryOne } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { currentGroupKind } from '../../group/group-kind'
import { loadDuesSettings } from '../../group/settings'
import { parseBillPeriod } from '../../shared/bill-periods'
import { groupKindEntry } from '../../shared/group-kinds'
import { moveSurplusToDeposits, reverseCashLinksOnVoid } from '../ledger/fund-reversals'
import { arisanName, describeBillPeriod, stripVivovPrefix } from '../ledger/period-labels'

/** How the dues take part in the billing that all kinds of bills have in common. */
export const duesBillingApp: BillingApp = {
  code: 'VIVOV',
  makePlanner: schedulePlannerFromRow,
  saleLineName: saleLineLabel,
  kindLabel: kind => (kind === 'FEE' ? 'Vivov rutin' : kind === 'DONATION' ? 'Sumbangan' : undefined),
  onPaymentVoid: reverseCashLinksOnVoid,
  onSurplus: moveSurplusToDeposits,
}

function schedulePlannerFromRow(db: AppDatabase, schedule: BillSchedule): BillSchedulePlanner {
  const member = queryOne<{ code: string }>(db, 'SELECT code FROM vivov_members WHERE id = ?', [
    schedule.ref_id,
  ])
  return {
    numberBase: member?.code ?? schedule.number_base ?? '',
    startOn: schedule.start_on,
    endOn: schedule.end_on,
  }
}

/** Sales for campaigns and arisan rounds carry their names; a month's dues go by the kind of line. */
function saleLineLabel(db: AppDatabase, invoice: BillInvoice): string | undefined {
  const { ARISAN, CAMPAIGN } = editionConfig.saleLines
  const period = parseBillPeriod(invoice.period)
  if (period.kind === 'arisan') return ARISAN.replace('{nama}', () => arisanName(db, period.code))
  if (period.kind !== 'campaign') return undefined
  return CAMPAIGN.replace('{nama}', () => stripVivovPrefix(describeBillPeriod(db, invoice.period)))
}

export interface BillingWords {
  payer: string
  /** None where members aren't houses: their bills aren't grouped. */
  block: string | null
  /** Shown for a month that has no bills yet. */
  draftNote: string
}

/** The words of the bill screens that vary by kind of group. */
export function billingWords({ db }: ServiceContext): BillingWords {
  const { words, memberKind } = groupKindEntry(currentGroupKind(db))
  const houses = memberKind === 'RUMAH'
  return {
    payer: words.payer,
    block: houses ? words.block : null,
    draftNote: `Draf dibuat otomatis ${draftDay(db)} untuk semua ${houses ? 'rumah' : 'anggota'} aktif.`,
  }
}

function draftDay(db: AppDatabase): string {
  const { dueDay, draftDaysBefore } = loadDuesSettings(db)
  return dueDay > draftDaysBefore
    ? `tanggal ${dueDay - draftDaysBefore}`
    : `${draftDaysBefore} hari sebelum jatuh tempo`
}
