/*
 * Keeps the classes by which members are charged, each row tied to a location. Default classes get
 * an id derived from location and code, so the code below finds them again even after a rename;
 * added ones get a new id. `saveMemberClass` checks rights and name first, then does its lookups,
 * its write and its audit entry in one transaction. Lists leave out deleted classes, while a
 * lookup by id still finds them.
 */
import { insertAuditLog } from '../../../core/audit-log'
import { editionConfig } from '../../../core/config'
import {
  type AppDatabase,
  insertRow,
  inTransaction,
  queryAll,
  queryOne,
  reviseRow,
} from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import { newId, stableIdFromKey } from '../../../core/ids'
import type { Row } from '../../../core/schema/rows'
import type { ServiceContext } from '../../../core/service-context'
import { nowIso } from '../../../core/time'
import { currentMemberKind } from '../../../group/group-kind'
import { nextSort } from '../../../group/next-sort'
import { requireVivovManage } from '../../../group/rights'
import { newInvalidError, newNotFoundError } from '../../../shared/errors'
import type { GroupKind, MemberKind } from '../../../shared/group-kinds'

const LONGEST_NAME = 60

/** What members pay by: every fee has one price for each class. */
export interface MemberClass {
  id: string
  name: string
  kind: MemberKind
  sort: number
  active: boolean
}

/** The same default class has the same id on every phone of the group. */
export const memberClassIdFor = (locationId: string, code: string): string =>
  stableIdFromKey(`vivov-class|${locationId}|${code}`)

/** Adds the kind's classes that the location never had; safe to run again. */
export function seedDefaultMemberClasses(db: AppDatabase, locationId: string, groupKind: GroupKind): void {
  const now = nowIso()
  for (const [sort, { code, name, kind }] of editionConfig.defaultClasses[groupKind].entries()) {
    const id = memberClassIdFor(locationId, code)
    // Looks by id alone, whatever `deleted_at` says, so a default that was renamed or deleted is
    // neither put back nor inserted twice.
    if (queryOne(db, 'SELECT id FROM vivov_member_classes WHERE id = ?', [id])) continue
    insertRow(db, 'vivov_member_classes', {
      id,
      location_id: locationId,
      name,
      kind,
      sort,
      created_at: now,
      updated_at: now,
    })
  }
}

/** A class that was deleted is found too: members and prices may still name it. */
export function getMemberClass(db: AppDatabase, id: string | null | undefined): MemberClass | undefined {
  const row = id ? queryOne<ClassRow>(db, 'SELECT * FROM vivov_member_classes WHERE id = ?', [id]) : undefined
  return row && classFromRow(row)
}

export function listMemberClasses(
  db: AppDatabase,
  { kind, activeOnly = false }: { kind?: MemberKind; activeOnly?: boolean } = {},
): MemberClass[] {
  // The kind's placeholder and its value hang on the same condition, and the location has to stay
  // first. Classes out of use are listed too unless `activeOnly` is set.
  const rows = queryAll<ClassRow>(
    db,
    `SELECT * FROM vivov_member_classes WHERE deleted_at IS NULL AND location_id = ?
     ${kind ? 'AND kind = ?' : ''} ${activeOnly ? 'AND active = 1' : ''} ORDER BY sort, name`,
    [requireStoreLocationId(db), ...(kind ? [kind] : [])],
  )
  return rows.map(classFromRow)
}

/** "Rumah kosong": for houses in which nobody lives. */
export const isEmptyHouseClass = (db: AppDatabase, id: string | null): boolean =>
  id === memberClassIdFor(requireStoreLocationId(db), 'KOSONG')

/** The class for a member to whom nobody gave one. */
export function defaultClassFor(
  db: AppDatabase,
  kind: MemberKind,
  occupancy?: string | null,
): string | undefined {
  // An empty house gets the empty-house class while that is in use. Otherwise the first active
  // class of the kind is taken, then the first active one of any kind, and undefined where none is
  // active.
  if (kind === 'RUMAH' && occupancy === 'KOSONG') {
    const empty = getMemberClass(db, memberClassIdFor(requireStoreLocationId(db), 'KOSONG'))
    if (empty?.active) return empty.id
  }
  const classes = listMemberClasses(db, { activeOnly: true })
  return (classes.find(other => other.kind === kind) ?? classes.at(0))?.id
}

/** Adds a class, or renames one and takes it into or out of use. */
export function saveMemberClass(
  context: ServiceContext,
  input: { id?: string; name: string; active?: boolean },
): string {
  requireVivovManage(context)
  const { db, user } = context
  const name = input.name.trim()
  if (name === '') throw newInvalidError('Nama golongan wajib diisi')
  if (name.length > LONGEST_NAME) throw newInvalidError('Nama golongan paling banyak 60 huruf')
  // An error in any of these steps undoes them all, so a class is never saved without its audit
  // entry.
  return inTransaction(db, () => {
    const locationId = requireStoreLocationId(db)
    // `id IS NOT ?` leaves out the class itself, so that a change of capitals alone is accepted.
    // With null, for a new class, it holds for all rows, where `<>` would match none.
    const namesake = queryOne(
      db,
      'SELECT id FROM vivov_member_classes WHERE deleted_at IS NULL AND location_id = ? AND lower(name) = lower(?) AND id IS NOT ?',
      [locationId, name, input.id ?? null],
    )
    if (namesake) throw newInvalidError(`Golongan "${name}" sudah ada`)
    if (!input.id) {
      const id = insertMemberClass(db, locationId, name)
      insertAuditLog(db, user.id, 'CREATE', 'vivov_member_classes', { entityId: id, after: { name } })
      return id
    }
    // Without `active` a save puts the class in use, so whoever renames a class that is to stay
    // out of use has to pass false.
    const { id, active = true } = input
    if (!getMemberClass(db, id)) throw newNotFoundError('Golongan')
    if (!active) requireUnusedClass(db, id)
    reviseRow(db, 'vivov_member_classes', id, { name, active })
    insertAuditLog(db, user.id, 'UPDATE', 'vivov_member_classes', { entityId: id, after: { name, active } })
    return id
  })
}

/**
 * The kind comes from the group as it is now, not from the caller, and the place in the list from
 * `nextSort`.
 */
function insertMemberClass(db: AppDatabase, locationId: string, name: string): string {
  const id = newId()
  const now = nowIso()
  insertRow(db, 'vivov_member_classes', {
    id,
    location_id: locationId,
    name,
    kind: currentMemberKind(db),
    sort: nextSort(db, 'vivov_member_classes', locationId),
    created_at: now,
    updated_at: now,
  })
  return id
}

/** Members of a class out of use would owe by prices that nobody sees any more. */
function requireUnusedClass(db: AppDatabase, id: string): void {
  // A count gives one row even for no members, hence the `!`. Members with another status than
  // AKTIF may keep a class that goes out of use.
  const { n } = queryOne<{ n: number }>(
    db,
    "SELECT COUNT(*) AS n FROM vivov_members WHERE class_id = ? AND deleted_at IS NULL AND status = 'AKTIF'",
    [id],
  )!
  if (n > 0)
    throw newInvalidError(`Golongan ini masih dipakai ${n} anggota. Pindahkan dulu ke golongan lain.`)
}

type ClassRow = Row<'vivov_member_classes'>

/**
 * `active` is stored as 0 or 1 and becomes a boolean here.
 */
const classFromRow = ({ id, name, kind, sort, active }: ClassRow): MemberClass => ({
  id,
  name,
  kind: kind as MemberKind,
  sort,
  active: active === 1,
})
