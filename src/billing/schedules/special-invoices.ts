import { inTransaction } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { specialPeriodCode } from '../../shared/bill-periods'
import { newInvalidError } from '../../shared/errors'
import { requireBillingAppRight } from '../bill-apps'
import { requireBillInvoice, updateIfChanged } from '../invoices'
import { singleLine } from './fee-lines'
import { type PlannedInvoice, writePlannedInvoice } from './planned-invoices'
import { plainNumber } from './schedule-planner'
import {
  loadScheduleTermsHistory,
  noLateFee,
  requireBillSchedule,
  type ScheduleTerms,
  termsInForceAt,
} from './schedule-terms'

/** Always one piece. */
export interface BillLineInput {
  kind: string
  code: string
  label: string
  amountIdr: number
}

export interface SpecialBill {
  /** What it is for instead of a month: an upper-case letter, a colon and a code. */
  period: string
  dueOn: string
  note?: string
  lines: readonly BillLineInput[]
}

/**
 * Bills a payer for something outside the monthly plan, such as a campaign. The bill is a draft: whoever wants it
 * paid issues it. Answers its id, or nothing when it was issued before and stands.
 */
export function buildScheduleInvoice(
  context: ServiceContext,
  scheduleId: string,
  bill: SpecialBill,
): string | undefined {
  const { db } = context
  const schedule = requireBillSchedule(db, scheduleId)
  const { makePlanner } = requireBillingAppRight(context, schedule.app, 'services.operate')
  if (!specialPeriodCode(bill.period)) throw newInvalidError('Kode tagihan tidak valid')
  if (bill.lines.length === 0) throw newInvalidError('Tagihan tanpa baris')
  const versions = loadScheduleTermsHistory(db, scheduleId)
  const terms = termsInForceAt(versions, bill.dueOn) ?? versions[0]?.terms
  const planned = planSpecialInvoice(bill, makePlanner(db, schedule).numberBase, terms)
  return inTransaction(db, () => {
    const id = writePlannedInvoice(db, schedule, planned)
    const note = bill.note?.trim()
    if (id && note) updateIfChanged(db, 'bill_invoices', requireBillInvoice(db, id), { note })
    return id
  })
}

const planSpecialInvoice = (
  { period, dueOn, lines }: SpecialBill,
  numberBase: string,
  terms: ScheduleTerms | undefined,
): PlannedInvoice => ({
  period,
  number: `${plainNumber(numberBase)}-${plainNumber(specialPeriodCode(period)!)}`,
  periodFrom: dueOn,
  periodTo: dueOn,
  dueOn,
  draftOn: dueOn,
  graceDays: terms?.grace_days ?? 0,
  lateRule: terms?.late ?? noLateFee,
  lines: lines.map(({ kind, code, label, amountIdr }) => singleLine(kind, code, label, amountIdr)),
})
