import { vivovCashModeConfig } from '../../../cash/auto-shifts'
import { type AppDatabase, queryAll } from '../../../core/database'
import { hasPermission, type ServiceContext } from '../../../core/service-context'
import { appClock } from '../../../core/time'
import { isCollectorUser } from '../../../group/rights'
import { dateKeyInZone, daysBetween, parseIsoDate } from '../../../shared/dates'
import { formatRupiah } from '../../../shared/money'
import { type CollectorCash, cashInHand } from './collector-cash'

/** An officer who walks around with the group's cash. */
export interface CashHolder {
  userId: string
  name: string
  amountIdr: number
  /** When the cash should have been handed over by now. The owner hands over to nobody. */
  warning?: string
}

/** Everybody but the signed-in officer, by name. For whoever sees the takings. */
export function loadCollectorsCash(context: ServiceContext): CashHolder[] {
  if (isCollectorUser(context) || !hasPermission(context, 'sales.view')) return []
  const { db, user } = context
  return queryAll<{ userId: string; name: string; role: string | null }>(
    db,
    `SELECT u.id AS userId, u.name, r.system_role AS role FROM users u LEFT JOIN roles r ON r.id = u.role_id
     WHERE u.id <> ? AND u.id IN (SELECT user_id FROM shifts WHERE status = 'OPEN') ORDER BY u.name, u.id`,
    [user.id],
  ).flatMap(({ userId, name, role }) => {
    const cash = cashInHand(context, userId)
    if (!cash || cash.amountIdr <= 0) return []
    const warning = role === 'OWNER' ? undefined : overdueWarning(db, name, cash)
    return { userId, name, amountIdr: cash.amountIdr, warning }
  })
}

function overdueWarning(
  db: AppDatabase,
  name: string,
  { openedAt, amountIdr }: CollectorCash,
): string | undefined {
  const { remindDays, zone } = vivovCashModeConfig(db)
  const dayOf = (instant: Date) => parseIsoDate(dateKeyInZone(instant, zone))
  const daysOpen = daysBetween(dayOf(new Date(openedAt)), dayOf(appClock()))
  if (daysOpen < remindDays) return undefined
  return `${name} belum setor tunai ${formatRupiah(amountIdr)} selama ${daysOpen} hari.`
}
