import { editionConfig } from '../core/config'
import { type AppDatabase, inTransaction } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { appClock } from '../core/time'
import { loadDuesSettings } from '../group/settings'
import { dateKeyInZone } from '../shared/dates'
import type { AuditAction } from '../shared/labels/activity'
import { writeShiftClose } from './shift-close'
import { findOpenStaffShift, insertOpenShift, isOwnerMonitorDevice, type Shift } from './shifts'

/** How the group handles the cash that its officers take. */
export interface CashHandlingConfig {
  /** Whether a shift opens by itself when money comes in. */
  autoCash: boolean
  zone: string
  /** How the note of a shift begins that opened by itself. */
  autoNote: string
  autoCloseNote: string
  /** For a collector's shift whose cash went to the treasurer. */
  handOverNote: string
  auditAction: AuditAction
  /** After so many days of holding cash a collector is reminded. */
  remindDays: number
}

export function vivovCashModeConfig(db: AppDatabase): CashHandlingConfig {
  const { autoCash, zone } = loadDuesSettings(db)
  const { autoNote, autoCloseNote, handOverNote, remindDays } = editionConfig.cash
  return {
    autoCash,
    zone,
    autoNote,
    autoCloseNote,
    handOverNote,
    auditAction: 'VIVOV_CASH_HANDOVER',
    remindDays,
  }
}

/** Whether money that comes in on this phone opens a shift; otherwise somebody has to do it by hand. */
export const opensShiftsByItself = (db: AppDatabase): boolean =>
  loadDuesSettings(db).autoCash && !isOwnerMonitorDevice(db)

/**
 * Every service that takes money in calls this first, in its own transaction, so that nobody has to think of
 * shifts: afterwards the user has an open one, unless the group opens them by hand or this phone takes no money.
 */
export function openDuesAutoShift(context: ServiceContext): 'OFF' | 'REUSE' | 'OPEN' | 'CLOSE_AND_OPEN' {
  const { db } = context
  if (!opensShiftsByItself(db)) return 'OFF'
  const config = vivovCashModeConfig(db)
  const open = findOpenStaffShift(context)
  if (open && !isOutdated(context, open, config)) return 'REUSE'
  inTransaction(db, () => {
    if (open)
      writeShiftClose(context, open, { auditAction: 'SHIFT_CLOSE_AUTO', noteLines: [config.autoCloseNote] })
    insertOpenShift(context, 'SHIFT_OPEN_AUTO', 0, config.autoNote)
  })
  return open ? 'CLOSE_AND_OPEN' : 'OPEN'
}

/** The owner starts each day anew; a collector's shift lasts until the cash is counted or handed over. */
const isOutdated = (
  { user }: ServiceContext,
  shift: Shift,
  { autoNote, zone }: CashHandlingConfig,
): boolean =>
  user.systemRole === 'OWNER' &&
  (shift.note ?? '').startsWith(autoNote) &&
  dateKeyInZone(new Date(shift.opened_at), zone) < dateKeyInZone(appClock(), zone)
