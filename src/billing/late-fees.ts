import { type AppDatabase, queryOne } from '../core/database'
import { loadDuesSettings } from '../group/settings'
import { addDaysToKey, dateKeyInZone, daysBetween, parseIsoDate } from '../shared/dates'
import { parseJsonObject } from '../shared/json'
import { lineKindLabel } from '../shared/labels/billing'
import { basisPointsOf } from '../shared/numbers'
import {
  type BillInvoice,
  type BillInvoiceLine,
  invoiceLineId,
  listInvoiceLines,
  listInvoicePayments,
  paymentExcess,
  standingPayments,
} from './invoices'
import { softDelete, writeAutoLine } from './schedules/planned-invoices'
import type { LateRule } from './schedules/schedule-terms'

export interface LateFee {
  days: number
  /** The first day that counts as late. */
  startsOn: string
  /** The day on which earlier payments had covered the bill, if it is over. */
  stoppedOn?: string
  fee: number
}

export interface LateFeeWaiver {
  amount: number
  reason: string
  by: string
  at: string
}

export function lateFeeWaivers({ late_fee_waived_json }: BillInvoice): LateFeeWaiver[] {
  const waivers = parseJsonObject(late_fee_waived_json)
  return Array.isArray(waivers) ? waivers : []
}

/** The late fee that a bill has earned by the day on which it is paid. */
function computeLateFee(db: AppDatabase, invoice: BillInvoice, paidOn: string): LateFee {
  const rule = parseJsonObject<LateRule>(invoice.late_rule_json) ?? {}
  const graceEnd = addDaysToKey(invoice.due_on, invoice.grace_days)
  const startsOn = addDaysToKey(graceEnd, 1)
  if (!rule.mode || rule.mode === 'OFF') return { days: 0, startsOn, fee: 0 }

  const base = listInvoiceLines(db, invoice.id).reduce(
    (sum, line) => (line.kind === 'LATE_FEE' ? sum : sum + line.amount_idr),
    0,
  )
  const stoppedOn = dayOfCover(db, invoice.id, base)
  const end = stoppedOn && stoppedOn < paidOn ? stoppedOn : paidOn
  const days = Math.max(daysBetween(parseIsoDate(graceEnd), parseIsoDate(end)), 0)
  const earned = days > 0 ? feeByRule(rule, days, base) : 0
  const capped = rule.cap_idr ? Math.min(earned, rule.cap_idr) : earned
  const waived = lateFeeWaivers(invoice).reduce((sum, waiver) => sum + (waiver.amount ?? 0), 0)
  return { days, startsOn, stoppedOn, fee: Math.max(capped - waived, 0) }
}

function feeByRule({ mode, amount_idr = 0, bps = 0 }: LateRule, days: number, base: number): number {
  if (mode === 'PER_DAY') return days * amount_idr
  if (mode === 'ONCE') return amount_idr
  return mode === 'PERCENT' ? basisPointsOf(base, bps) : 0
}

/** Lateness ends with the payment that covers the bill, even when its late fee is still open. */
function dayOfCover(db: AppDatabase, invoiceId: string, base: number): string | undefined {
  let paid = 0
  const covering = standingPayments(listInvoicePayments(db, invoiceId)).find(payment => {
    paid += payment.amount_idr - paymentExcess(payment)
    return paid >= base
  })
  return covering && dateKeyInZone(new Date(covering.at), loadDuesSettings(db).zone)
}

/** Writes the late fee as a line of the bill, or takes the line away. */
export function applyLateFeeAsOf(db: AppDatabase, invoice: BillInvoice, paidOn: string): void {
  const { days, startsOn, stoppedOn, fee } = computeLateFee(db, invoice, paidOn)
  const id = invoiceLineId(invoice.id, 'LATE_FEE', 1)
  const stored = queryOne<BillInvoiceLine>(db, 'SELECT * FROM bill_invoice_lines WHERE id = ?', [id])
  if (fee > 0)
    writeAutoLine(db, invoice.id, id, stored, {
      kind: 'LATE_FEE',
      code: 'LATE_FEE',
      label: lineKindLabel('LATE_FEE'),
      qty_milli: 1000,
      unit_price_idr: fee,
      amount_idr: fee,
      detail_json: JSON.stringify({ days, startsOn, frozenOn: stoppedOn ?? paidOn }),
      sort: 900,
    })
  else if (stored?.deleted_at === null) softDelete(db, 'bill_invoice_lines', id)
}
