import { vivovCashModeConfig } from '../../../cash/auto-shifts'
import { editionConfig } from '../../../core/config'
import { type AppDatabase, queryAll } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import { appClock } from '../../../core/time'
import { canSeeSales } from '../../../group/rights'
import { dateKeyInZone, daysBetween, parseIsoDate } from '../../../shared/dates'
import { formatRupiah } from '../../../shared/money'
import { type CollectorCash, carriesCashSince, cashInHand } from './collector-cash'

/** A collector who walks around with the group's cash. Other officers keep theirs in a box, and hand over to nobody. */
export interface CashHolder {
  userId: string
  name: string
  amountIdr: number
  /** When the cash should have been handed over by now. */
  warning?: string
}

/** By name. For whoever sees the takings. */
export function loadCollectorsCash(context: ServiceContext): CashHolder[] {
  if (!canSeeSales(context)) return []
  const { db } = context
  return queryAll<{ userId: string; name: string }>(
    db,
    `SELECT u.id AS userId, u.name FROM users u JOIN roles r ON r.id = u.role_id
     WHERE r.system_role = ? AND u.id IN (SELECT user_id FROM shifts WHERE status = 'OPEN') ORDER BY u.name, u.id`,
    [editionConfig.collector.role],
  ).flatMap(({ userId, name }) => {
    const cash = cashInHand(context, userId)
    if (!cash || cash.amountIdr <= 0) return []
    return { userId, name, amountIdr: cash.amountIdr, warning: overdueWarning(db, { userId, name }, cash) }
  })
}

function overdueWarning(
  db: AppDatabase,
  { userId, name }: Pick<CashHolder, 'userId' | 'name'>,
  { openedAt, amountIdr }: CollectorCash,
): string | undefined {
  const { remindDays, zone } = vivovCashModeConfig(db)
  const dayOf = (instant: Date) => parseIsoDate(dateKeyInZone(instant, zone))
  const daysSince = (at: string) => daysBetween(dayOf(new Date(at)), dayOf(appClock()))
  if (daysSince(openedAt) < remindDays) return undefined // the home needn't look any further
  const days = daysSince(carriesCashSince(db, userId) ?? openedAt)
  if (days < remindDays) return undefined
  return `${name} belum setor tunai ${formatRupiah(amountIdr)} selama ${days} hari.`
}
