import {
  type InvoiceWarning,
  invoiceWarnings,
  type LineFacts,
  lineDetail,
} from '../../billing/invoice-warnings'
import { BEFORE_ISSUE, type BillInvoice, isBeforeIssue, isPayable, MADE_AHEAD } from '../../billing/invoices'
import { type AppDatabase, queryAll, queryOne } from '../../core/database'
import { requirePermission, type ServiceContext } from '../../core/service-context'
import { joinContact } from '../../customers/families'
import { servedBlocks } from '../../group/collector-blocks'
import { inTheseBooks } from '../../group/group-kind'
import { canSeePayerNames, canSeePayerPhones } from '../../group/rights'
import { loadDuesSettings, presentMonth } from '../../group/settings'
import { isMonthPeriodCode } from '../../shared/bill-periods'
import { formatDayMonthShort, wallClockInZone } from '../../shared/dates'
import { newNotFoundError } from '../../shared/errors'
import type { BillStatus } from '../../shared/labels/billing'
import { compareByCodeUnits, compareNatural } from '../../shared/text'
import { formerPayerWord, OF_FORMER, OWED } from '../ledger/owed-bills'
import { describeBillPeriod } from '../ledger/period-labels'
import { knownName, shownName } from '../members/members'

/** A bill of the dues with its member, as the signed-in officer may see it. */
export interface DuesInvoiceRow {
  invoice: BillInvoice
  memberId: string
  memberCode: string
  block: string | null
  /** Of whoever owes it; empty for officers who may not see names. */
  name: string
  /** Who that is, where it isn't who lives in the house now. */
  former: string | null
  phone: string | null
  status: BillStatus
  isOwed: boolean
  periodLabel: string
  /** What an officer should look at before the bill is issued. */
  warnings: InvoiceWarning[]
  /** When and from which phone it was sent. */
  sentText: string | null
}

type JoinedRow = BillInvoice & {
  m_id: string
  m_code: string
  m_block: string | null
  c_name: string | null
  c_phone: string | null
  is_owed: number
  is_of_former: number | null
}

/** A condition for one member's bills, through the schedules' index. */
export const ofMember = "s.ref_type = 'vivov_member' AND s.ref_id = ?"

/** `condition` is a fixed text of the caller's over the columns of `i`; whatever varies is bound to its marks. */
export function queryDuesInvoiceRows(
  context: ServiceContext,
  condition: string,
  values: readonly string[] = [],
): DuesInvoiceRow[] {
  const { db } = context
  const rows = queryAll<JoinedRow>(
    db,
    `SELECT i.*, m.id AS m_id, m.code AS m_code, m.block AS m_block, c.name AS c_name, c.phone AS c_phone,
       ${OWED} AS is_owed, ${OF_FORMER} AS is_of_former
     FROM bill_invoices i JOIN bill_schedules s ON s.id = i.schedule_id JOIN vivov_members m ON m.id = s.ref_id
       ${joinContact('i.customer_id')}
     WHERE i.app = 'VIVOV' AND i.deleted_at IS NULL AND ${inTheseBooks(db, 'i.location_id')} AND ${condition}`,
    values,
  )
  const isServed = servedBlocks(context)
  const visible = rows.filter(row => isServed(row.m_block))
  const showsNames = canSeePayerNames(context)
  const showsPhones = canSeePayerPhones(context)
  const linesOf = linesByInvoice(db, visible)
  const labelOfPeriod = periodLabels(db, visible)
  const { zone } = loadDuesSettings(db)
  const unnamedFormer = formerPayerWord(db)

  return visible.map(({ m_id, m_code, m_block, c_name, c_phone, is_owed, is_of_former, ...invoice }) => {
    const isOwed = is_owed === 1
    const name = showsNames ? shownName(m_code, c_name ?? '') : ''
    const lines = linesOf.get(invoice.id) ?? []
    const warnings = isBeforeIssue(invoice) ? invoiceWarnings(invoice, lines) : []
    return {
      invoice,
      memberId: m_id,
      memberCode: m_code,
      block: m_block,
      name,
      former: is_of_former === 1 ? (knownName(m_code, name) ?? unnamedFormer) : null,
      phone: showsPhones ? c_phone : null,
      status: isPayable(invoice) && !isOwed ? 'VOID' : effectiveBillStatus(invoice, lines, warnings),
      isOwed,
      periodLabel: labelOfPeriod.get(invoice.period)!,
      warnings,
      sentText: sentInfoText(invoice, zone),
    }
  })
}

/** One bill, for those whose lists show it. */
export function requireDuesInvoiceRow(context: ServiceContext, invoiceId: string): DuesInvoiceRow {
  requirePermission(context, 'services.operate')
  const [row] = queryDuesInvoiceRows(context, 'i.id = ?', [invoiceId])
  if (!row) throw newNotFoundError('Tagihan')
  return row
}

export function listDuesInvoicesOfPeriod(context: ServiceContext, period: string): DuesInvoiceRow[] {
  requirePermission(context, 'services.operate')
  return queryDuesInvoiceRows(context, 'i.period = ?', [period]).sort(compareDuesInvoiceRows)
}

/** The month's bills that aren't out. */
export const listWaitingBills = (context: ServiceContext, month: string): DuesInvoiceRow[] =>
  queryDuesInvoiceRows(context, `i.period = ? AND i.status IN ${BEFORE_ISSUE}`, [month])

export function listOpenDuesInvoices(context: ServiceContext): DuesInvoiceRow[] {
  requirePermission(context, 'services.operate')
  return queryDuesInvoiceRows(context, OWED).sort(oldestDebtFirst)
}

/** In this order one payment covers several bills. */
export const oldestDebtFirst = (a: DuesInvoiceRow, b: DuesInvoiceRow): number =>
  compareByCodeUnits(a.invoice.due_on, b.invoice.due_on) || compareDuesInvoiceRows(a, b)

/** The months that have bills, the newest first; the present month is always among them. */
export function listDuesBillPeriods({ db }: ServiceContext): string[] {
  const billed = queryAll<{ period: string }>(
    db,
    // The index is asked for the next period, not read through: each has a thousand bills.
    `WITH RECURSIVE billed(period) AS (
       SELECT '' UNION ALL
       SELECT (SELECT i.period FROM bill_invoices i WHERE i.period > billed.period AND i.app = 'VIVOV'
         AND i.deleted_at IS NULL AND ${inTheseBooks(db, 'i.location_id')}
         ORDER BY i.period LIMIT 1) FROM billed WHERE period IS NOT NULL
     ) SELECT period FROM billed WHERE period > ''`,
  ).map(({ period }) => period)
  const months = new Set([presentMonth(db), ...billed.filter(isMonthPeriodCode)])
  return [...months].sort().reverse()
}

/** Not only for those who paid it ahead. */
export const isMonthBilled = ({ db }: ServiceContext, month: string): boolean =>
  queryOne(
    db,
    `SELECT 1 FROM bill_invoices i WHERE i.app = 'VIVOV' AND i.period = ? AND i.deleted_at IS NULL
       AND ${inTheseBooks(db, 'i.location_id')} AND NOT ${MADE_AHEAD} LIMIT 1`,
    [month],
  ) !== undefined

const compareDuesInvoiceRows = (a: DuesInvoiceRow, b: DuesInvoiceRow): number =>
  compareNatural(a.memberCode, b.memberCode) || compareByCodeUnits(a.invoice.number, b.invoice.number)

/** The lines on which the shown status depends: those of drafts and of paid bills. */
function linesByInvoice(db: AppDatabase, invoices: readonly BillInvoice[]): Map<string, LineFacts[]> {
  const ids = invoices
    .filter(invoice => isBeforeIssue(invoice) || invoice.status === 'PAID')
    .map(({ id }) => id)
  if (ids.length === 0) return new Map()
  const lines = queryAll<LineFacts>(
    db,
    'SELECT invoice_id, kind, label, source, detail_json FROM bill_invoice_lines WHERE invoice_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL ORDER BY sort, rowid',
    [JSON.stringify(ids)],
  )
  const byInvoice = new Map<string, LineFacts[]>(ids.map(id => [id, []]))
  for (const line of lines) byInvoice.get(line.invoice_id)!.push(line)
  return byInvoice
}

const periodLabels = (db: AppDatabase, invoices: readonly BillInvoice[]): Map<string, string> =>
  new Map(
    [...new Set(invoices.map(({ period }) => period))].map(period => [
      period,
      describeBillPeriod(db, period),
    ]),
  )

function effectiveBillStatus(
  invoice: BillInvoice,
  lines: readonly LineFacts[],
  warnings: readonly InvoiceWarning[],
): BillStatus {
  if (isBeforeIssue(invoice)) return warnings.length === 0 ? 'READY' : 'CHECK'
  if (invoice.status === 'ISSUED') return invoice.sent_at ? 'SENT' : 'ISSUED'
  if (invoice.status === 'PAID') return isPrepaidInvoice(lines) ? 'PREPAID' : 'PAID'
  return invoice.status as BillStatus
}

function isPrepaidInvoice(lines: readonly LineFacts[]): boolean {
  const planned = lines.filter(line => line.source === 'AUTO')
  return planned.length > 0 && planned.every(line => lineDetail(line).prepaid === true)
}

function sentInfoText({ sent_at, sent_by_device }: BillInvoice, zone: string): string | null {
  if (!sent_at) return null
  const local = wallClockInZone(new Date(sent_at), zone).toISOString()
  const device = sent_by_device ? ` dari HP ${sent_by_device}` : ''
  return `Sudah dikirim${device} ${formatDayMonthShort(local)} ${local.slice(11, 16).replace(':', '.')}`
}
