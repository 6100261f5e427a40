/*
 * Reads the audit log for a page: entries as ready texts, plus the staff and outlets by which the
 * list can be narrowed. `loadActivityLog` gets its rows from `queryActivityLog`, which checks the
 * right to read the log and turns the filter into SQL conditions. The officer's outlet scope
 * limits both the entries and the outlets on offer. Times are compared in UTC, though the period
 * starts at local midnight.
 */
import { queryAll, sqlPlaceholders } from '../core/database'
import type { Row } from '../core/schema/rows'
import { requirePermission, type ServiceContext, userLocationScope } from '../core/service-context'
import { appClock, formatUtcTimestamp } from '../core/time'
import { formatShortDateTime } from '../shared/dates'
import { type AuditAction, activityTitle } from '../shared/labels/activity'
import { listLocations } from './locations'

const MOST_ENTRIES = 300

/**
 * The optional fields narrow the list together; an empty string counts as not given.
 */
export interface ActivityFilter {
  /** Today and the days before: 1, 7 or 30. */
  days: number
  userId?: string
  locationId?: string
  loginsOnly?: boolean
}

/**
 * Both names come from left joins and are null where the entry has no user or location, or its row
 * is gone.
 */
type AuditEntry = Row<'audit_logs'> & { user_name: string | null; location_name: string | null }

/** Who did what lately, and by whom and where the list can be narrowed. */
export function loadActivityLog(context: ServiceContext, filter: ActivityFilter) {
  const { db, user } = context
  // Undefined means every outlet, which is why the outlet filter below falls back to true.
  const scope = userLocationScope(db, user.id)
  // `entries` is evaluated first, so an officer without the right is refused before staff and
  // outlets are queried.
  return {
    entries: queryActivityLog(context, filter).map(entry => ({
      id: entry.id,
      title: activityTitle(entry.action, entry.entity),
      detail: detailOf(entry),
      sensitive: isSensitiveAuditEntry(entry.action, entry.entity),
    })),
    staff: queryAll<{ id: string; name: string }>(
      db,
      'SELECT id, name FROM users WHERE deleted_at IS NULL ORDER BY name',
    ),
    outlets: listLocations(db)
      .filter(({ id }) => scope?.includes(id) ?? true)
      .map(({ id, name }) => ({ id, name })),
  }
}

/** The newest entries first, of the officer's own outlets only. */
function queryActivityLog(context: ServiceContext, filter: ActivityFilter): AuditEntry[] {
  requirePermission(context, 'audit.view')
  const { db, user } = context
  const { from, to } = periodOf(filter.days)
  const conditions = ['a.at >= ?', 'a.at <= ?']
  const values = [from, to]
  // The placeholders are positional, so a condition and its values have to be added together and
  // in the same order.
  const restrict = (condition: string, ...restricting: string[]) => {
    conditions.push(condition)
    values.push(...restricting)
  }
  const scope = userLocationScope(db, user.id)
  // `IN` never matches null, so entries without a location disappear for an officer with a scope.
  if (scope) restrict(`a.location_id IN (${sqlPlaceholders(scope)})`, ...scope)
  if (filter.userId) restrict('a.user_id = ?', filter.userId)
  // Comes on top of the scope instead of replacing it: asking for an outlet outside the scope
  // finds nothing.
  if (filter.locationId) restrict('a.location_id = ?', filter.locationId)
  if (filter.loginsOnly) restrict("a.action IN ('LOGIN', 'LOGOUT', 'LOCK', 'UNLOCK')")
  // Left joins keep entries without a user or location. `rowid` settles entries of the same
  // moment, the later written first, and the limit cuts off the oldest; its value must stay last
  // in the list.
  return queryAll<AuditEntry>(
    db,
    `SELECT a.*, u.name AS user_name, l.name AS location_name FROM audit_logs a LEFT JOIN users u ON u.id = a.user_id LEFT JOIN locations l ON l.id = a.location_id WHERE ${conditions.join(' AND ')} ORDER BY a.at DESC, a.rowid DESC LIMIT ?`,
    [...values, MOST_ENTRIES],
  )
}

/** From midnight by the phone's clock; a minute more than now, for phones whose clocks run ahead. */
function periodOf(days: number): { from: string; to: string } {
  const now = appClock()
  // Today counts as the first day, hence the minus one. A day below 1 rolls back into earlier
  // months: on 10 January, 30 days give day -19, which is 12 December.
  const from = new Date(now.getFullYear(), now.getMonth(), now.getDate() - (days - 1))
  return { from: formatUtcTimestamp(from), to: formatUtcTimestamp(new Date(now.getTime() + 60_000)) }
}

/**
 * Parts that are null or empty fall out before joining, so no separator is left dangling.
 */
const detailOf = ({ at, user_name, location_name, device_code, note }: AuditEntry): string =>
  [formatShortDateTime(at), user_name ?? 'Sistem', location_name, device_code, note]
    .filter(Boolean)
    .join(' · ')

/**
 * `satisfies` lets the compiler reject a misspelt action, while the wider `string` type lets
 * `includes` take any word found in the database.
 */
const sensitiveActions: readonly string[] = [
  'VOID',
  'REFUND',
  'CANCEL',
  'DELETE',
  'UPDATE_RESET_PIN',
  'DEACTIVATE',
  'ARCHIVE',
  'PRICE_CHANGE',
  'APPROVE',
  'REJECT',
] satisfies AuditAction[]

/** Money taken back, things deleted or approved, and every change of who may do what. */
function isSensitiveAuditEntry(action: string, entity: string): boolean {
  // Signing in and out is also logged on `users` but changes no account, so it is left out here.
  const changesStaff = entity === 'users' && action !== 'LOGIN' && action !== 'LOGOUT'
  return changesStaff || entity === 'roles' || sensitiveActions.includes(action)
}
