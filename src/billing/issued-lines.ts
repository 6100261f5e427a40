import { type AppDatabase, queryAll } from '../core/database'
import { nowIso } from '../core/time'
import { parseJsonObject } from '../shared/json'
import { type BillInvoiceLine, requireBillInvoice, updateIfChanged } from './invoices'

/*
 * A phone that is offline still takes a bill for a draft when another has issued it, and plans its lines anew at a
 * change of prices. When the two meet, the issued bill's row stands whole, but its lines are rows of their own. So the
 * row remembers what they asked.
 */

const isPlanned = ({ source, kind }: BillInvoiceLine): boolean => source === 'AUTO' && kind !== 'LATE_FEE'

/** The amounts of the planned lines by their ids, for the bill's `issued_lines_json`. */
export const issuedLinesJson = (lines: readonly BillInvoiceLine[]): string =>
  JSON.stringify(Object.fromEntries(lines.filter(isPlanned).map(({ id, amount_idr }) => [id, amount_idr])))

/** Takes back what another phone's planning did to an issued bill. What an officer added by hand stays. */
export function restoreIssuedLines(db: AppDatabase, invoiceId: string): void {
  const issued = parseJsonObject<Record<string, number>>(requireBillInvoice(db, invoiceId).issued_lines_json)
  if (!issued) return
  const lines = queryAll<BillInvoiceLine>(db, 'SELECT * FROM bill_invoice_lines WHERE invoice_id = ?', [
    invoiceId,
  ])
  for (const line of lines.filter(isPlanned))
    updateIfChanged(db, 'bill_invoice_lines', line, asIssued(line, issued[line.id]))
}

function asIssued(line: BillInvoiceLine, amount: number | undefined): Partial<BillInvoiceLine> {
  if (amount === undefined) return { deleted_at: line.deleted_at ?? nowIso() }
  if (amount === line.amount_idr) return { deleted_at: null }
  return { deleted_at: null, qty_milli: 1000, unit_price_idr: amount, amount_idr: amount }
}
