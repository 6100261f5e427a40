/*
 * Tells which way of recording cash a group uses, and changes it. The mode isn't stored under its
 * own name but derived from the automatic cash setting. A change passes its checks first, then
 * collects the open shifts that stand in its way, and either refuses with a sentence about them or
 * saves the setting with an audit row.
 */
import { insertAuditLog } from '../core/audit-log'
import { editionConfig } from '../core/config'
import { type AppDatabase, inTransaction, queryAll } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { appClock } from '../core/time'
import { saveDuesBillingSettings } from '../group/billing-settings'
import { loadDuesSettings } from '../group/settings'
import { formatYmdKey, monthAbbreviations, padTwo } from '../shared/dates'
import { AppError, newInvalidError } from '../shared/errors'
import { formatRupiah } from '../shared/money'
import { computeShiftSummary, expectedCash } from './shift-summary'
import { isAutoDailyDrawer, type Shift } from './shifts'

/** Without shifts, cash goes into the own shift of whoever takes it, which opens by itself. */
export type CashMode = 'NO_SHIFT' | 'SHIFT'

export const cashModeOf = (db: AppDatabase): CashMode =>
  loadDuesSettings(db).autoCash ? 'NO_SHIFT' : 'SHIFT'

/** Only the owner changes it, and shifts opened by hand must be counted first: nobody would be asked to later. */
export function changeCashMode(context: ServiceContext, target: CashMode): void {
  const { db, user } = context
  // Checked at run time as well: an unknown value would differ from the current mode, pass the
  // test for open shifts and be saved as SHIFT.
  if (target !== 'NO_SHIFT' && target !== 'SHIFT') throw newInvalidError('Cara mencatat uang tidak dikenal')
  if (user.systemRole !== 'OWNER')
    throw new AppError('FORBIDDEN', 'Hanya Pemilik yang bisa mengganti cara mencatat uang laci.')
  const previous = cashModeOf(db)
  if (target === previous) return
  // Only the way to NO_SHIFT can be blocked. Towards SHIFT, automatic shifts may stay open.
  const blockers = target === 'NO_SHIFT' ? listOpenStaffShifts(db) : []
  if (blockers.length > 0) throw new AppError('CASH_MODE_BLOCKED', describeBlockers(blockers))
  // The setting and its audit row are written together, so that neither stands without the other.
  inTransaction(db, () => {
    saveDuesBillingSettings(context, { autoCash: target === 'NO_SHIFT' })
    insertAuditLog(db, user.id, 'CASH_MODE_CHANGE', 'settings', {
      entityId: 'cash',
      before: { mode: previous },
      after: { mode: target, reason: 'manual' },
    })
  })
}

interface OpenShiftBlocker {
  userName: string
  openedAt: string
  expectedCash: number
}

/** The open shifts that somebody opened by hand, at any location. */
function listOpenStaffShifts(db: AppDatabase): OpenShiftBlocker[] {
  // The left join keeps a shift whose user has no row, so that it still blocks; it is then shown
  // as "-". The oldest comes first, which also sets the order of names in the message.
  const open = queryAll<Shift & { user_name: string | null }>(
    db,
    "SELECT s.*, u.name AS user_name FROM shifts s LEFT JOIN users u ON u.id = s.user_id WHERE s.status = 'OPEN' ORDER BY s.opened_at, s.id",
  )
  // A shift without a note counts as opened by hand, since only a note can mark it as automatic.
  return open
    .filter(shift => !isAutoDailyDrawer(shift) && !shift.note?.startsWith(editionConfig.cash.autoNote))
    .map(shift => ({
      userName: shift.user_name || '-',
      openedAt: shift.opened_at,
      expectedCash: expectedCash(computeShiftSummary(db, shift)),
    }))
}

function describeBlockers(blockers: OpenShiftBlocker[]): string {
  const shifts = blockers.map(
    ({ userName, openedAt, expectedCash }) =>
      `${userName} sejak ${describeShiftStart(openedAt)}, uang seharusnya ${formatRupiah(expectedCash)}`,
  )
  // Each shift is described, but its officer is asked once: two shifts of Budi give two entries
  // and one name.
  const names = joinNamesWithAnd([...new Set(blockers.map(({ userName }) => userName))])
  return `Belum bisa ganti ke Tanpa shift. Masih ada shift terbuka: ${shifts.join('; ')}. Minta ${names} menutup shift, atau tutup di sini sambil menghitung uangnya.`
}

/** "08.30", or "5 Jan 08.30" when it was not today. */
function describeShiftStart(openedAt: string): string {
  const at = new Date(openedAt)
  const time = `${padTwo(at.getHours())}.${padTwo(at.getMinutes())}`
  // With the clock on 11 January, a shift from 10 January at 08:30 gives "10 Jan 08.30", one from
  // 07:05 that morning "07.05".
  return formatYmdKey(at) === formatYmdKey(appClock())
    ? time
    : `${at.getDate()} ${monthAbbreviations[at.getMonth()]} ${time}`
}

/**
 * Needs at least one name, which holds because only a list with blockers is described. One name
 * stands alone, and three become "Budi, Hendra dan Rina".
 */
function joinNamesWithAnd(names: string[]): string {
  const last = names[names.length - 1]
  return names.length === 1 ? last : `${names.slice(0, -1).join(', ')} dan ${last}`
}
