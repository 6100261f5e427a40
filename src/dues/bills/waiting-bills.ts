import type { AppDatabase } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { currentGroupKind, groupKindWords, isArisanGroupLocation } from '../../group/group-kind'
import { canManageVivov, isCollectorUser } from '../../group/rights'
import { loadDuesSettings, presentMonth, todayKeyInZone } from '../../group/settings'
import { isTurn } from '../../shared/fee-cycles'
import { formatPeriodLabel } from '../../shared/periods'
import { joinSentences } from '../../shared/text'
import { isMonthIssued, listBilledFees } from '../members/fees/fees'
import { isBeginning, startOfGroup } from '../members/fees/group-start'
import { readUnbilledClasses, type UnbilledClasses } from '../members/fees/unbilled-classes'
import { draftDay, nextFeesNote } from './bill-words'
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
    return joinSentences(`${bills} ${label} belum terbit.`, wayToIssue(context, waiting, label))
  }
  if (isPartlyOut) return
  const cause = nobodyBilledNote(context)
  if (cause) return cause
  if (awaitsDrafts(db, month)) return `Tagihan ${label} dibuat ${draftDay(db)}.`
  return beginningNote(context, month)
}

/** In place of the day on which bills come, where every member is in a class that pays nothing. */
export function nobodyBilledNote(context: ServiceContext): string | undefined {
  const unbilled = readUnbilledClasses(context.db)
  if (!unbilled.areAll) return
  const { member, payer } = groupKindWords(context.db)
  const word = member.toLowerCase()
  // A collector's home has no tab for members.
  const mayChoose = canManageVivov(context) && !isCollectorUser(context)
  const way = `Buka ${word}nya di tab ${payer}, lalu pilih golongannya lewat tombol pensil.`
  return joinSentences(
    `Belum ada ${word} di golongan yang membayar.`,
    missingPricesNote(unbilled) ?? (mayChoose && way),
  )
}

/** "… belum punya tarif di Jenis vivov: Rumah (126)." */
export function missingPricesNote({ withoutPrice }: UnbilledClasses): string | undefined {
  if (withoutPrice.length === 0) return
  const classes = withoutPrice.map(({ name, members }) => `${name} (${members})`).join(', ')
  return `Tidak ditagih, karena golongannya belum punya tarif di Jenis vivov: ${classes}.`
}

/** For a month before the group's first. Who overlooked that one in the set-up learns it here. */
export function beginningNote(context: ServiceContext, month: string): string | undefined {
  const { db } = context
  const start = startOfGroup(db)
  const fees = listBilledFees(db)
  if (month >= start || fees.length === 0) return
  const when = draftDay(db) ? `Mulai ditagih ${formatPeriodLabel(start)}.` : nextFeesNote(db, start)
  // The yearly fee of January is no reason to begin in December.
  const couldBegin = fees.some(({ cycle }) => isTurn(cycle, month))
  const hasSetup = canManageVivov(context) && !isArisanGroupLocation(db)
  const canChange = couldBegin && hasSetup && isBeginning(db)
  return joinSentences(when, canChange && 'Bisa diubah di Pengaturan, "Atur kelompok".')
}

/** None for whoever may not issue them, nor where each must be checked first. */
function wayToIssue(context: ServiceContext, waiting: readonly DuesInvoiceRow[], month: string): string {
  if (!canManageVivov(context) || !waiting.some(({ status }) => status === 'READY')) return ''
  // As the home's tabs have it.
  const hasTab = !['ARISAN', 'IBADAH'].includes(currentGroupKind(context.db))
  const buttons = hasTab
    ? '"Terbitkan semua" di tab Tagihan'
    : `"Tagihan ${month} siap dikirim" di Beranda dan "Terbitkan semua"`
  return `Ketuk ${buttons}, lalu semua yang belum bayar ada di sini.`
}

function awaitsDrafts(db: AppDatabase, month: string): boolean {
  const { dueDay, draftDaysBefore } = loadDuesSettings(db)
  const today = Number(todayKeyInZone(db).slice(8))
  return today < dueDay - draftDaysBefore && draftDay(db) !== undefined && month >= startOfGroup(db)
}
