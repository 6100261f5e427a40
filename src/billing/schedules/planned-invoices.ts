import { type AppDatabase, insertRow, queryAll, queryOne, updateRows } from '../../core/database'
import type { NewRow, Row } from '../../core/schema/rows'
import { nowIso } from '../../core/time'
import {
  type BillInvoice,
  type BillInvoiceLine,
  GIVEN_BACK,
  invoiceLineId,
  isBeforeIssue,
  recomputeInvoiceTotals,
  scheduleInvoiceId,
  updateIfChanged,
} from '../invoices'
import type { LateRule } from './schedule-terms'

/** What a schedule asks for one period, not yet written. */
export interface PlannedInvoice {
  period: string
  number: string
  periodFrom: string
  periodTo: string
  dueOn: string
  /** From this day on the bill may be written. */
  draftOn: string
  graceDays: number
  lateRule: LateRule
  lines: PlannedBillLine[]
}

export interface PlannedBillLine {
  kind: string
  code: string
  label: string
  qtyMilli: number
  unitPriceIdr: number
  amountIdr: number
  detail?: PlannedLineDetail
}

export interface PlannedLineDetail {
  days?: number
  prorate?: boolean
  months?: number
  relief?: string
  reasonId?: string
  prepaid?: true
  /** The meter behind this line hasn't been read. */
  waiting?: true
}

/**
 * Writes the bill and its planned lines, in the caller's transaction; lines added by hand stay. Answers the
 * bill's id, or nothing when it was issued before and is left alone.
 */
export function writePlannedInvoice(
  db: AppDatabase,
  schedule: Row<'bill_schedules'>,
  planned: PlannedInvoice,
): string | undefined {
  const id = scheduleInvoiceId(schedule.id, planned.period)
  const stored = queryOne<BillInvoice & { givenBack: number }>(
    db,
    `SELECT i.*, ${GIVEN_BACK} AS givenBack FROM bill_invoices i WHERE id = ?`,
    [id],
  )
  if (stored && stored.deleted_at === null && !isBeforeIssue(stored) && !stored.givenBack) return undefined
  const header = {
    period_from: planned.periodFrom,
    period_to: planned.periodTo,
    number: planned.number,
    due_on: planned.dueOn,
    grace_days: planned.graceDays,
    late_rule_json: JSON.stringify(planned.lateRule),
    status: statusBeforeIssue(stored, planned),
  }
  if (stored) {
    const anew = stored.givenBack ? { ...neverIssued, customer_id: schedule.customer_id } : {}
    updateIfChanged(db, 'bill_invoices', stored, { ...header, ...anew, deleted_at: null })
    writePlannedLines(db, id, planned.lines, allLinesOf(db, id))
    recomputeInvoiceTotals(db, id)
    return id
  }
  const now = nowIso()
  insertRow(db, 'bill_invoices', {
    id,
    schedule_id: schedule.id,
    app: schedule.app,
    customer_id: schedule.customer_id,
    location_id: schedule.location_id,
    period: planned.period,
    ...header,
    subtotal_idr: planned.lines.reduce((sum, line) => sum + line.amountIdr, 0),
    created_at: now,
    updated_at: now,
  })
  writePlannedLines(db, id, planned.lines, [])
  return id
}

/** For a month that was given back: somebody else may live there by now. */
export const neverIssued = {
  issued_at: null,
  issued_by: null,
  issued_lines_json: null,
  sent_at: null,
  sent_by_device: null,
}

function statusBeforeIssue(stored: BillInvoice | undefined, planned: PlannedInvoice): string {
  if (planned.lines.some(line => line.detail?.waiting)) return 'WAITING_METER'
  return stored?.deleted_at === null && stored.status === 'READY' ? 'READY' : 'DRAFT'
}

/** With those taken away, which may come back. */
const allLinesOf = (db: AppDatabase, invoiceId: string): BillInvoiceLine[] =>
  queryAll(db, 'SELECT * FROM bill_invoice_lines WHERE invoice_id = ?', [invoiceId])

function writePlannedLines(
  db: AppDatabase,
  invoiceId: string,
  planned: readonly PlannedBillLine[],
  before: readonly BillInvoiceLine[],
): void {
  const stored = new Map(before.map(line => [line.id, line]))
  const linesOfCode = new Map<string, number>()
  planned.forEach((line, sort) => {
    const number = (linesOfCode.get(line.code) ?? 0) + 1
    linesOfCode.set(line.code, number)
    const id = invoiceLineId(invoiceId, line.code, number)
    writeAutoLine(db, invoiceId, id, stored.get(id), {
      kind: line.kind,
      code: line.code,
      label: line.label,
      qty_milli: line.qtyMilli,
      unit_price_idr: line.unitPriceIdr,
      amount_idr: line.amountIdr,
      detail_json: line.detail ? JSON.stringify(line.detail) : null,
      sort,
    })
    stored.delete(id)
  })
  for (const stale of stored.values()) {
    if (stale.source === 'AUTO' && stale.deleted_at === null) softDelete(db, 'bill_invoice_lines', stale.id)
  }
}

/** Writes a line that the program works out itself; one that was taken away comes back. */
export function writeAutoLine(
  db: AppDatabase,
  invoiceId: string,
  id: string,
  stored: BillInvoiceLine | undefined,
  values: Omit<NewRow<'bill_invoice_lines'>, 'id' | 'invoice_id' | 'created_at' | 'updated_at'>,
): void {
  if (stored) {
    updateIfChanged(db, 'bill_invoice_lines', stored, { ...values, deleted_at: null })
    return
  }
  const now = nowIso()
  insertRow(db, 'bill_invoice_lines', {
    id,
    invoice_id: invoiceId,
    ...values,
    created_at: now,
    updated_at: now,
  })
}

export function softDelete(db: AppDatabase, table: 'bill_invoices' | 'bill_invoice_lines', id: string): void {
  const now = nowIso()
  updateRows(db, table, { deleted_at: now, updated_at: now }, 'id = ?', [id])
}
