import { insertAuditLog } from '../core/audit-log'
import { type AppDatabase, reviseRow } from '../core/database'
import { stableIdFromKey } from '../core/ids'
import type { Row } from '../core/schema/rows'
import { nowIso } from '../core/time'
import { compareByCodeUnits } from '../shared/text'
import { repointCustomerReferences, repointMergedChildren } from './merge-references'

type Customer = Row<'customers'>

/** How the audit log names the columns that a merge can change. */
const labels = {
  name: 'name',
  phone: 'phone',
  email: 'email',
  address: 'address',
  birth_date: 'birthDate',
  notes: 'notes',
  marketing_consent: 'marketingConsent',
  customer_group: 'customerGroup',
  tier: 'tier',
  credit_limit: 'creditLimit',
  member_no: 'memberNo',
  member_since: 'memberSince',
} as const

type Column = keyof typeof labels

/**
 * Joins records of one person, the oldest first: that one survives. Every device that does this chooses the
 * same survivor and writes the same entries. Answers how many were merged into it.
 */
export function mergeCustomerGroup(db: AppDatabase, [survivor, ...others]: readonly Customer[]): number {
  const now = nowIso()
  const memberDonor = survivor.member_no?.trim() ? undefined : others.find(other => isFilled(other.member_no))
  const changes = inheritedValues(survivor, others, memberDonor)
  const updated = (Object.keys(changes) as Column[]).map(column => labels[column]).sort(compareByCodeUnits)
  const mainName = changes.name ?? survivor.name
  for (const other of others) {
    const moved = repointCustomerReferences(db, other.id, { id: survivor.id, name: mainName }, now)
    reviseRow(db, 'customers', other.id, {
      merged_into: survivor.id,
      member_no: other === memberDonor ? null : undefined,
      updated_at: now,
    })
    const mergedBefore = repointMergedChildren(db, other.id, survivor.id, now)
    insertAuditLog(db, undefined, 'MERGE_CUSTOMER_AUTO', 'customers', {
      id: stableIdFromKey(`customer-auto-merge|${survivor.id}|${other.id}`),
      at: now,
      entityId: other.id,
      before: { id: other.id, name: other.name, phone: other.phone, memberNo: other.member_no },
      after: {
        mergedInto: survivor.id,
        mainName,
        updated,
        moved: mergedBefore > 0 ? { mergedBefore, ...moved } : moved,
      },
      note: `Digabung otomatis ke ${mainName} (no. HP sama)`,
    })
  }
  if (updated.length > 0) {
    reviseRow(db, 'customers', survivor.id, { ...changes, updated_at: now })
  }
  return others.length
}

/** What the survivor takes over: the newest way to reach the person, and whatever it lacks itself. */
function inheritedValues(
  survivor: Customer,
  others: readonly Customer[],
  memberDonor: Customer | undefined,
): Partial<Pick<Customer, Column>> {
  const recent = [survivor, ...others].sort(
    (a, b) => compareByCodeUnits(b.updated_at, a.updated_at) || compareByCodeUnits(b.id, a.id),
  )
  const changes: Partial<Record<Column, string | number | null>> = {}
  for (const column of ['name', 'phone', 'email', 'address', 'birth_date', 'notes'] as const) {
    const newest = recent.find(customer => isFilled(customer[column]))?.[column]
    if (newest !== undefined && newest !== survivor[column]) changes[column] = newest
  }
  if (recent[0].marketing_consent !== survivor.marketing_consent)
    changes.marketing_consent = recent[0].marketing_consent
  for (const column of ['customer_group', 'tier'] as const) {
    const donor = isFilled(survivor[column]) ? undefined : others.find(other => isFilled(other[column]))
    if (donor) changes[column] = donor[column]
  }
  const limit = survivor.credit_limit === 0 && others.find(other => other.credit_limit >= 1)?.credit_limit
  if (limit) changes.credit_limit = limit
  if (memberDonor) {
    changes.member_no = memberDonor.member_no
    changes.member_since = survivor.member_since ?? memberDonor.member_since
  }
  return changes as Partial<Pick<Customer, Column>>
}

const isFilled = (value: string | null): boolean => value !== null && value.trim() !== ''
