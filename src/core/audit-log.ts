/*
 * Builds one audit row from the caller's details and inserts it through the database handle it is
 * given. Snapshots of customers and users pass through the masking helper before they become JSON;
 * those of other entities are stored as they are. Location and device come from the database's own
 * settings, not from the caller.
 */
import { isJsonObject } from '../shared/json'
import type { AuditAction, AuditEntity } from '../shared/labels/activity'
import { type AppDatabase, execute, sqlPlaceholders } from './database'
import { currentStoreLocationId } from './device-location'
import { newId } from './ids'
import type { Row } from './schema/rows'
import { activeDeviceCode } from './sync-settings'
import { nowIso } from './time'

export interface AuditDetails {
  entityId?: string | null
  before?: unknown
  after?: unknown
  note?: string | null
  /** A fixed id logs an action at most once. */
  id?: string
  at?: string
}

/** Notes who did what to which record; part of the caller's transaction. */
export function insertAuditLog(
  db: AppDatabase,
  userId: string | undefined,
  action: AuditAction,
  entity: AuditEntity,
  { entityId, before, after, note, id, at }: AuditDetails = {},
): void {
  const masked = entity === 'customers' || entity === 'users'
  const encode = (value: unknown) =>
    value == null ? null : JSON.stringify(masked ? maskPersonalValue(value) : value)
  const row: Row<'audit_logs'> = {
    id: id ?? newId(),
    at: at ?? nowIso(),
    user_id: userId ?? null,
    action,
    entity,
    entity_id: entityId ?? null,
    before_json: encode(before),
    after_json: encode(after),
    note: note ?? null,
    location_id: currentStoreLocationId(db) ?? null,
    device_code: activeDeviceCode(db) ?? null,
  }
  // Names and values are read from the same object, so their order matches the placeholders.
  const columns = Object.keys(row)
  execute(
    db,
    `INSERT OR IGNORE INTO audit_logs (${columns.join(', ')}) VALUES (${sqlPlaceholders(columns)})`,
    Object.values(row),
  )
}

/** The log travels to every device and is read by many: contact data stays out of it. */
function maskPersonalValue(value: unknown): unknown {
  if (!isJsonObject(value)) return value
  const { phone, email } = value
  const masked = { ...value }
  if (typeof phone === 'string') masked.phone = maskText(phone)
  if (typeof email === 'string' && email !== '') masked.email = '•••'
  return masked
}

export function maskText(text: string): string {
  const trimmed = text.trim()
  // Under eight characters, the four leading and three trailing ones would show the whole text, so
  // all of it is hidden. Twelve characters, as in 081234567890, give 0812•••••890.
  if (trimmed.length < 8) return '•'.repeat(trimmed.length)
  return trimmed.slice(0, 4) + '•'.repeat(trimmed.length - 7) + trimmed.slice(-3)
}
