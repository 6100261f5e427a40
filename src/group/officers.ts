import { type AppDatabase, queryAll, queryOne } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import type { Row } from '../core/schema/rows'
import { newNotFoundError } from '../shared/errors'
import { parseJsonList } from '../shared/json'
import { officerPositions } from '../shared/labels/group'
import { labelOf } from '../shared/labels/label-of'

export interface OfficerBlocks {
  id: string
  name: string
  position: string
  /** The staff user who acts as this officer. */
  userId: string | null
  /** The blocks that a collector covers; empty for all of them. */
  blocks: string[]
}

/** The officers of this location, and those who serve every location: whoever was entered first comes first. */
export const listOfficersWithBlocks = (db: AppDatabase): OfficerBlocks[] =>
  currentOfficers(db, 'created_at, id').map(({ id, name, position, user_id, blocks_json }) => ({
    id,
    name,
    position,
    userId: user_id,
    blocks: parseJsonList(blocks_json) ?? [],
  }))

export const officerPositionLabel = (position: string): string =>
  labelOf(officerPositions, position, 'Pengurus')

export interface OfficerRecord {
  id: string
  name: string
  position: string
  userId: string | null
  fromOn: string | null
  /** None while the officer serves. */
  toOn: string | null
}

/** By position, in the order in which people name them. */
export const listActiveOfficers = (db: AppDatabase): OfficerRecord[] =>
  currentOfficers(db, 'from_on, created_at, id')
    .map(officerFromRow)
    .sort((a, b) => positionOrder(a) - positionOrder(b))

const positionOrder = ({ position }: OfficerRecord): number =>
  officerPositions.findIndex(({ code }) => code === position)

/** Whoever served last comes first. */
export const listEndedOfficers = (db: AppDatabase): OfficerRecord[] =>
  queryAll<OfficerRow>(
    db,
    `SELECT * FROM vivov_officers WHERE deleted_at IS NULL AND to_on IS NOT NULL AND (location_id = ? OR location_id IS NULL)
     ORDER BY to_on DESC, from_on DESC, id`,
    [requireStoreLocationId(db)],
  ).map(officerFromRow)

export function getOfficer(db: AppDatabase, id: string): OfficerRecord {
  const row = queryOne<OfficerRow>(db, 'SELECT * FROM vivov_officers WHERE id = ? AND deleted_at IS NULL', [
    id,
  ])
  if (!row) throw newNotFoundError('Pengurus')
  return officerFromRow(row)
}

/** With what the form of an officer begins; for a new one, the first important position that nobody holds. */
export function initOfficerForm(
  db: AppDatabase,
  id?: string,
): Pick<OfficerRecord, 'name' | 'position' | 'userId'> {
  if (id) return getOfficer(db, id)
  const held = listActiveOfficers(db).map(({ position }) => position)
  const position = ['KETUA', 'BENDAHARA'].find(code => !held.includes(code)) ?? 'SEKRETARIS'
  return { name: '', position, userId: null }
}

type OfficerRow = Row<'vivov_officers'>

const currentOfficers = (db: AppDatabase, order: string): OfficerRow[] =>
  queryAll(
    db,
    `SELECT * FROM vivov_officers WHERE deleted_at IS NULL AND to_on IS NULL AND (location_id = ? OR location_id IS NULL) ORDER BY ${order}`,
    [requireStoreLocationId(db)],
  )

const officerFromRow = (row: OfficerRow): OfficerRecord => ({
  id: row.id,
  name: row.name,
  position: row.position,
  userId: row.user_id,
  fromOn: row.from_on,
  toOn: row.to_on,
})
