import type { InvoiceWarning } from '../../billing/invoice-warnings'
import { unpaidRest } from '../../billing/invoices'
import { requirePermission, type ServiceContext } from '../../core/service-context'
import { currentMemberKind } from '../../group/group-kind'
import { isMonthPeriodCode } from '../../shared/bill-periods'
import type { BillStatus } from '../../shared/labels/billing'
import {
  type DuesInvoiceRow,
  listDuesInvoicesOfPeriod,
  queryDuesInvoiceRows,
  requireDuesInvoiceRow,
} from './dues-invoices'

/** A bill as screens show it. */
export interface KitInvoice {
  id: string
  number: string
  payer: string
  payerId: string
  /** Who owes it, where that isn't who lives in the house now. */
  former: string | null
  /** Empty for a payer without a block, none in groups that know no blocks. */
  block: string | null
  phone: string | null
  period: string
  /** None for a month, which screens name themselves. */
  periodLabel: string | null
  dueOn: string
  status: BillStatus
  warnings: InvoiceWarning[]
  subtotal: number
  paid: number
  rest: number
  /** Whether the rest is asked for: not of a month that was paid ahead and given back. */
  isOwed: boolean
  /** How often the bill was changed after it had been issued. */
  revision: number
  sentText: string | null
}

function toKitInvoice(row: DuesInvoiceRow, showBlock: boolean): KitInvoice {
  const { invoice, block, status, periodLabel, warnings, phone, sentText } = row
  return {
    id: invoice.id,
    number: invoice.number,
    payer: owerLabel(row),
    payerId: row.memberId,
    former: row.former,
    block: showBlock ? (block ?? '') : null,
    phone,
    period: invoice.period,
    periodLabel: isMonthPeriodCode(invoice.period) ? null : periodLabel,
    dueOn: invoice.due_on,
    status,
    warnings,
    subtotal: invoice.subtotal_idr,
    paid: invoice.paid_idr,
    rest: unpaidRest(invoice),
    isOwed: row.isOwed,
    revision: invoice.rev,
    sentText,
  }
}

export const payerLabel = (memberCode: string, name: string): string =>
  name ? `${memberCode} · ${name}` : memberCode

/** Of a bill: whoever lives in the house now may not be who owes it. */
export const owerLabel = ({ memberCode, name, former }: DuesInvoiceRow): string =>
  payerLabel(memberCode, former ?? name)

export const listPeriodBills = (context: ServiceContext, period: string): KitInvoice[] =>
  toKitInvoices(context, listDuesInvoicesOfPeriod(context, period))

export const loadBill = (context: ServiceContext, invoiceId: string): KitInvoice =>
  toKitInvoices(context, [requireDuesInvoiceRow(context, invoiceId)])[0]

/** In the given order; a bill that is gone since is left out. */
export function listBillsById(context: ServiceContext, ids: readonly string[]): KitInvoice[] {
  requirePermission(context, 'services.operate')
  const rows = queryDuesInvoiceRows(context, 'i.id IN (SELECT value FROM json_each(?))', [
    JSON.stringify(ids),
  ])
  const bills = new Map(toKitInvoices(context, rows).map(bill => [bill.id, bill]))
  return ids.flatMap(id => bills.get(id) ?? [])
}

/** Only houses stand in blocks. */
export function toKitInvoices({ db }: ServiceContext, rows: readonly DuesInvoiceRow[]): KitInvoice[] {
  const showBlock = currentMemberKind(db) === 'RUMAH'
  return rows.map(row => toKitInvoice(row, showBlock))
}
