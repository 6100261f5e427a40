import { type AppDatabase, queryOne } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { currentGroupKind, currentMemberKind, inTheseBooks } from '../../group/group-kind'
import { loadDuesSettings } from '../../group/settings'
import { isMonthly, nextTurn } from '../../shared/fee-cycles'
import { groupKindEntry } from '../../shared/group-kinds'
import { formatPeriodLabel } from '../../shared/periods'
import { listBilledFees } from '../members/fees/fees'

export interface BillingWords {
  payer: string
  /** None where members aren't houses: their bills aren't grouped. */
  block: string | null
}

/** The words of the bill screens that vary by kind of group. */
export function billingWords({ db }: ServiceContext): BillingWords {
  const { words, memberKind } = groupKindEntry(currentGroupKind(db))
  return { payer: words.payer, block: memberKind === 'RUMAH' ? words.block : null }
}

/** Shown for a month that has no bills yet; none where none will come. */
export function draftNote(db: AppDatabase): string | undefined {
  const day = draftDay(db)
  const members = currentMemberKind(db) === 'RUMAH' ? 'rumah' : 'anggota'
  return day && `Draf dibuat otomatis ${day} untuk semua ${members} aktif.`
}

/** When a month's bills are made: "tanggal 1". Most arisans and mosques have no fee that is billed each month. */
export function draftDay(db: AppDatabase): string | undefined {
  if (!listBilledFees(db).some(({ cycle }) => isMonthly(cycle))) return
  const { dueDay, draftDaysBefore } = loadDuesSettings(db)
  return dueDay > draftDaysBefore
    ? `tanggal ${dueDay - draftDaysBefore}`
    : `${draftDaysBefore} hari sebelum jatuh tempo`
}

/** "tanggal 1 dan jatuh tempo tanggal 10" */
export function billDays(db: AppDatabase): string | undefined {
  const day = draftDay(db)
  if (!day) return
  const { dueDay, draftDaysBefore } = loadDuesSettings(db)
  const and = dueDay > draftDaysBefore ? ' dan jatuh tempo' : ''
  return `${day}${and} tanggal ${dueDay}`
}

/** For a month without bills where no fee is billed each month: "Vivov tahunan ditagih Januari 2028." */
export const nextFeesNote = (db: AppDatabase, month: string): string =>
  listBilledFees(db)
    .flatMap(({ label, cycle, startPeriod: from }) =>
      from ? `${label} ditagih ${formatPeriodLabel(nextTurn({ ...cycle, from }, month))}.` : [],
    )
    .join(' ')

/** Stands where no bill is open. */
export const noOpenBillText = (db: AppDatabase): string =>
  hasPaidBill(db) ? 'Semua tagihan yang terbit sudah lunas.' : 'Belum ada tagihan yang terbit.'

export const hasPaidBill = (db: AppDatabase): boolean =>
  queryOne(
    db,
    `SELECT 1 FROM bill_invoices WHERE app = 'VIVOV' AND status = 'PAID' AND deleted_at IS NULL
       AND ${inTheseBooks(db, 'location_id')} LIMIT 1`,
  ) !== undefined
