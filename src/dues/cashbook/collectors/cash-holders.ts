import { vivovCashModeConfig } from '../../../cash/auto-shifts'
import { computeShiftSummary, expectedCash } from '../../../cash/shift-summary'
import type { Shift } from '../../../cash/shifts'
import { queryAll } from '../../../core/database'
import { hasPermission, type ServiceContext } from '../../../core/service-context'
import { appClock } from '../../../core/time'
import { inTheseBooks } from '../../../group/group-kind'
import { isCollectorUser } from '../../../group/rights'
import { dateKeyInZone, daysBetween, parseIsoDate } from '../../../shared/dates'
import { formatRupiah } from '../../../shared/money'
import { cashInHand } from './collector-cash'

/** An officer who walks around with the group's cash. */
export interface CashHolder {
  userId: string
  name: string
  amountIdr: number
}

/** Who holds cash, and what to say about those who have held theirs for too long. For whoever sees the takings. */
export function loadCollectorsCash(context: ServiceContext): (CashHolder & { warning?: string })[] {
  if (isCollectorUser(context) || !hasPermission(context, 'sales.view')) return []
  const warnings = new Map(listOverdueHandovers(context).map(({ userId, text }) => [userId, text]))
  return listCashHolders(context).map(holder => ({ ...holder, warning: warnings.get(holder.userId) }))
}

/** Everybody but the signed-in officer, by name. */
const listCashHolders = (context: ServiceContext): CashHolder[] =>
  queryAll<{ userId: string; name: string }>(
    context.db,
    "SELECT id AS userId, name FROM users WHERE id <> ? AND id IN (SELECT user_id FROM shifts WHERE status = 'OPEN') ORDER BY name, id",
    [context.user.id],
  )
    .map(holder => ({ ...holder, amountIdr: cashInHand(context, holder.userId)?.amountIdr ?? 0 }))
    .filter(({ amountIdr }) => amountIdr > 0)

export interface OverdueHandover {
  userId: string
  shiftId: string
  amountIdr: number
  daysOpen: number
  text: string
}

/** The shifts whose cash should have been handed over by now, the oldest first. The owner hands over to nobody. */
function listOverdueHandovers({ db }: ServiceContext): OverdueHandover[] {
  const { remindDays, zone } = vivovCashModeConfig(db)
  const dayOf = (instant: Date) => parseIsoDate(dateKeyInZone(instant, zone))
  const today = dayOf(appClock())
  return queryAll<Shift & { user_name: string }>(
    db,
    `SELECT s.*, u.name AS user_name FROM shifts s JOIN users u ON u.id = s.user_id LEFT JOIN roles r ON r.id = u.role_id
     WHERE s.status = 'OPEN' AND coalesce(r.system_role, '') <> 'OWNER' AND ${inTheseBooks(db, 's.location_id')}
     ORDER BY s.opened_at, s.id`,
  )
    .map(shift => ({
      shift,
      amountIdr: expectedCash(computeShiftSummary(db, shift)),
      daysOpen: daysBetween(dayOf(new Date(shift.opened_at)), today),
    }))
    .filter(({ amountIdr, daysOpen }) => amountIdr > 0 && daysOpen >= remindDays)
    .map(({ shift, amountIdr, daysOpen }) => ({
      userId: shift.user_id,
      shiftId: shift.id,
      amountIdr,
      daysOpen,
      text: `${shift.user_name} belum setor tunai ${formatRupiah(amountIdr)} selama ${daysOpen} hari.`,
    }))
}
