import { type AppDatabase, inTransaction } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { getSetting, putSetting } from '../core/settings'
import { appClock, formatUtcTimestamp } from '../core/time'
import { isModuleEnabled } from '../group/modules'
import { formatYmdKey } from '../shared/dates'
import { grantBirthdayRewards } from './birthday-rewards'
import { expireOldPoints } from './loyalty-expiry'
import { isLoyaltyEnabled, loadLoyaltySettings } from './loyalty-settings'
import { recomputeAllTiers } from './loyalty-tiers'

/** A marker of this device: every phone makes its own pass, and the entries of all of them meet as one. */
const LAST_RUN = 'crm.daily'

const BIRTHDAY_PASS_MS = 10 * 60 * 1000
const lastBirthdayPassAt = new WeakMap<AppDatabase, number>()

/** While somebody is signed in: everything once a day, and in between the birthdays, which may just have arrived. */
export function runDailyLoyaltyJobIfDue(context: ServiceContext): void {
  const now = appClock()
  if (runDailyLoyaltyMaintenance(context, now)) return
  if (now.getTime() - (lastBirthdayPassAt.get(context.db) ?? 0) < BIRTHDAY_PASS_MS) return
  lastBirthdayPassAt.set(context.db, now.getTime())
  if (isLoyaltyEnabled(context)) grantBirthdayRewards(context, now)
}

/** Answers whether today's pass was still to be made. */
function runDailyLoyaltyMaintenance(context: ServiceContext, now: Date): boolean {
  const { db } = context
  const today = formatYmdKey(now)
  if (getSetting<{ lastRun?: unknown } | null>(db, LAST_RUN)?.lastRun === today) return false
  if (!isModuleEnabled(context, 'loyalty')) return false
  inTransaction(db, () => {
    if (loadLoyaltySettings(context).enabled) {
      expireOldPoints(context, now)
      recomputeAllTiers(context, now)
      grantBirthdayRewards(context, now)
    }
    putSetting(db, LAST_RUN, { lastRun: today }, formatUtcTimestamp(now))
  })
  return true
}
