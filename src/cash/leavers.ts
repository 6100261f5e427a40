import { userCanAccessLocation } from '../access/outlet-scope'
import { inTransaction, queryAll } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { vivovCashModeConfig } from './auto-shifts'
import { writeShiftClose } from './shift-close'
import { isAutoDailyDrawer, type Shift } from './shifts'

/**
 * Whoever was switched off, or works at another outlet now, can't sign in to hand over what he carries: it counts as
 * handed over in full. While his shift stays open, the next true count books that cash again, and the group can't
 * change how it records cash.
 */
export function closeShiftsOfLeavers(context: ServiceContext): void {
  const { db } = context
  const { auditAction, handOverNote } = vivovCashModeConfig(db)
  const open = queryAll<Shift & { is_off: number }>(
    db,
    `SELECT s.*, u.active = 0 OR u.deleted_at IS NOT NULL AS is_off FROM shifts s JOIN users u ON u.id = s.user_id
     WHERE s.status = 'OPEN' ORDER BY s.opened_at, s.id`,
  )
  inTransaction(db, () => {
    for (const { is_off, ...shift } of open) {
      const hasLeft = is_off || !userCanAccessLocation(db, shift.user_id, shift.location_id)
      if (hasLeft && !isAutoDailyDrawer(shift))
        writeShiftClose(context, shift, { auditAction, noteLines: [handOverNote, 'Sudah tidak bertugas'] })
    }
  })
}
