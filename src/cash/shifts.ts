import { insertAuditLog } from '../core/audit-log'
import { type AppDatabase, insertRow, inTransaction, queryOne } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import { nextDocumentNumber } from '../core/document-numbers'
import { newId } from '../core/ids'
import type { Row } from '../core/schema/rows'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { loadSyncSettings } from '../core/sync-settings'
import { nowIso } from '../core/time'
import { inTheseBooks } from '../group/group-kind'
import { AppError, newInvalidError } from '../shared/errors'
import { trimToNull } from '../shared/text'
import type { CashDirection } from './accounts'

/** The time during which one officer keeps the cash of a location. */
export type Shift = Row<'shifts'>

/** How the note of a location's daily drawer begins, which other versions open. It is nobody's own shift. */
export const dailyDrawerMarker = 'Laci harian otomatis'

export const isAutoDailyDrawer = (shift: Shift): boolean => shift.note?.startsWith(dailyDrawerMarker) ?? false

/** The open shift of an officer. Two phones may each have opened one: the older counts. */
export const findOpenStaffShift = (context: ServiceContext, userId = context.user.id): Shift | undefined =>
  queryOne<Shift>(
    context.db,
    `SELECT * FROM shifts WHERE user_id = ? AND status = 'OPEN' AND instr(coalesce(note, ''), ?) <> 1
       AND ${inTheseBooks(context.db, 'location_id')} ORDER BY opened_at, id LIMIT 1`,
    [userId, dailyDrawerMarker],
  )

/**
 * The shift out of which cash goes that was recorded by mistake. As long as nobody has counted it, that is the one
 * that took it: otherwise whoever took it would miss it at the next count, and it would leave the books twice.
 */
export const findShiftToCorrect = (context: ServiceContext, takenBy?: string | null): Shift | undefined =>
  queryOne<Shift>(context.db, "SELECT * FROM shifts WHERE id = ? AND status = 'OPEN'", [takenBy ?? null]) ??
  findOpenStaffShift(context)

/** Cash always belongs to somebody's shift. */
export function requireOpenShift(
  context: ServiceContext,
  code = 'SHIFT_REQUIRED',
  message = 'Buka shift terlebih dahulu sebelum melakukan transaksi',
): Shift {
  const shift = findOpenStaffShift(context)
  if (!shift) throw new AppError(code, message)
  return shift
}

/** Whether the owner only looks on from this phone. */
export function isOwnerMonitorDevice(db: AppDatabase): boolean {
  const { enabled, role } = loadSyncSettings(db)
  return enabled === true && role === 'OWNER'
}

function assertNotOwnerMonitorDevice(context: ServiceContext): void {
  if (isOwnerMonitorDevice(context.db)) {
    throw new AppError(
      'OWNER_DEVICE',
      'Perangkat ini diatur sebagai perangkat owner (pemantauan). Transaksi kasir dilakukan di perangkat kasir.',
    )
  }
}

export function openShift(context: ServiceContext, openingCash: number, note = ''): Shift {
  requirePermission(context, 'shift.manage')
  if (openingCash < 0) throw newInvalidError('Modal awal tidak boleh negatif')
  return inTransaction(context.db, () => {
    assertNotOwnerMonitorDevice(context)
    if (findOpenStaffShift(context)) {
      throw new AppError(
        'SHIFT_ALREADY_OPEN',
        'Anda masih memiliki shift yang terbuka. Tutup shift tersebut terlebih dahulu.',
      )
    }
    return insertOpenShift(context, 'OPEN', openingCash, trimToNull(note))
  })
}

/** Writes the shift with its entry in the audit log; whether it may be opened is for the caller to know. */
export function insertOpenShift(
  context: ServiceContext,
  auditAction: 'OPEN' | 'SHIFT_OPEN_AUTO',
  openingCash: number,
  note: string | null,
): Shift {
  const { db, user } = context
  const id = newId()
  const number = nextDocumentNumber(db, 'SFT')
  const now = nowIso()
  insertRow(db, 'shifts', {
    id,
    number,
    user_id: user.id,
    location_id: requireStoreLocationId(db),
    opened_at: now,
    opening_cash: openingCash,
    note,
    created_at: now,
    updated_at: now,
  })
  insertAuditLog(db, user.id, auditAction, 'shifts', { entityId: id, after: { number, openingCash } })
  return requireShift(db, id)
}

export const requireShift = (db: AppDatabase, id: string): Shift =>
  queryOne<Shift>(db, 'SELECT * FROM shifts WHERE id = ?', [id])!

interface NewCashMovement {
  id?: string
  shift_id: string
  type: CashDirection
  amount: number
  reason: string
  at: string
}

/** Notes cash that a shift's drawer gains or loses beside its sales; answers the movement's id. */
export function insertCashMovement(context: ServiceContext, movement: NewCashMovement): string {
  const id = movement.id ?? newId()
  insertRow(context.db, 'cash_movements', {
    ...movement,
    id,
    user_id: context.user.id,
    created_at: movement.at,
  })
  return id
}
