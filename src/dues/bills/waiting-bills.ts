import type { AppDatabase } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { currentGroupKind } from '../../group/group-kind'
import { canManageVivov } from '../../group/rights'
import { loadDuesSettings, presentMonth, todayKeyInZone } from '../../group/settings'
import { formatPeriodLabel } from '../../shared/periods'
import { isMonthIssued } from '../members/fees/fees'
import { startOfGroup } from '../members/fees/group-start'
import { draftDay } from './bill-words'
import { type DuesInvoiceRow, listWaitingBills } from './dues-invoices'

/** For whoever looks for somebody who comes to pay this month's bill: until it is out, nobody owes it. */
export function waitingBillsNote(context: ServiceContext): string | undefined {
  const { db } = context
  const month = presentMonth(db)
  const label = formatPeriodLabel(month)
  const waiting = listWaitingBills(context, month)
  const isPartlyOut = isMonthIssued(db, month)
  if (waiting.length > 0) {
    const bills = isPartlyOut ? `${waiting.length} tagihan` : 'Tagihan'
    return `${bills} ${label} belum terbit.${wayToIssue(context, waiting, label)}`
  }
  return !isPartlyOut && awaitsDrafts(db, month) ? `Tagihan ${label} dibuat ${draftDay(db)}.` : undefined
}

/** None for whoever may not issue them, nor where each must be checked first. */
function wayToIssue(context: ServiceContext, waiting: readonly DuesInvoiceRow[], month: string): string {
  if (!canManageVivov(context) || !waiting.some(({ status }) => status === 'READY')) return ''
  const hasTab = !['ARISAN', 'IBADAH'].includes(currentGroupKind(context.db))
  const buttons = hasTab
    ? '"Terbitkan semua" di tab Tagihan'
    : `"Tagihan ${month} siap dikirim" di Beranda dan "Terbitkan semua"`
  return ` Ketuk ${buttons}, lalu semua yang belum bayar ada di sini.`
}

function awaitsDrafts(db: AppDatabase, month: string): boolean {
  const { dueDay, draftDaysBefore } = loadDuesSettings(db)
  const today = Number(todayKeyInZone(db).slice(8))
  return today < dueDay - draftDaysBefore && draftDay(db) !== undefined && month >= startOfGroup(db)
}
