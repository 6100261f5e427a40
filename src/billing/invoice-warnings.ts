/*
 * Works out what an officer should look at before a bill is issued, from the bill's row and the
 * JSON detail of its lines. Nothing is stored: warnings are computed anew on each call, and
 * issueReadyInvoices skips a bill that has any.
 */
import { parseJsonList, parseJsonObject } from '../shared/json'
import { lineKindLabel } from '../shared/labels/billing'
import type { BillInvoice, BillInvoiceLine } from './invoices'
import type { PlannedLineDetail } from './schedules/planned-invoices'

export interface InvoiceWarning {
  code: string
  text: string
}

export type LineFacts = Pick<BillInvoiceLine, 'invoice_id' | 'kind' | 'label' | 'source' | 'detail_json'>

/**
 * `spikeX10` is a factor times ten, so that it stays whole: 25 stands for 2,5×.
 */
type LineDetail = PlannedLineDetail & { reason?: string; spikeX10?: number }

export const lineDetail = ({ detail_json }: LineFacts): LineDetail =>
  parseJsonObject<LineDetail>(detail_json) ?? {}

/** The fees fell under a discount that was given by hand. */
export const belowZeroWarning = { code: 'BELOW_ZERO', text: 'Potongan lebih besar dari tagihan' }

/** What an officer marked as checked ("READY") is no longer suspicious, but a missing meter stays missing. */
export function invoiceWarnings(
  { status, subtotal_idr, edited_devices_json }: BillInvoice,
  lines: readonly LineFacts[],
): InvoiceWarning[] {
  const details = lines.map(line => ({ line, ...lineDetail(line) }))
  // A line without a `reason` gets the code "MISSING".
  const missing = details
    .filter(({ waiting }) => waiting === true)
    .map(({ line, reason }) => ({ code: reason ?? 'MISSING', text: line.label }))
  const unsettled = subtotal_idr < 0 ? [...missing, belowZeroWarning] : missing
  // Spikes and edits on two phones stop here once checked; missing meters and a negative total
  // don't.
  if (status === 'READY') return unsettled
  const spikes = details.flatMap(({ line, spikeX10 }) =>
    Number.isInteger(spikeX10) ? [{ code: 'SPIKE', text: spikeText(line.kind, spikeX10!) }] : [],
  )
  // Phones without a code don't count: ["", "A"] gives no warning, ["A", "B"] does.
  const devices = (parseJsonList(edited_devices_json) ?? []).filter(code => code !== '')
  const twoPhones = { code: 'TWO_PHONES', text: 'Diubah di 2 HP (lihat riwayat)' }
  return [...unsettled, ...spikes, ...(devices.length >= 2 ? [twoPhones] : [])]
}

const spikeText = (kind: string, spikeX10: number): string =>
  `${lineKindLabel(kind)} naik ${String(spikeX10 / 10).replace('.', ',')}×, cek lagi?`
