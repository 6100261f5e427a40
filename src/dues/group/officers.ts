import { type AppDatabase, queryAll } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import type { Row } from '../../core/schema/rows'
import { parseJsonList } from '../../shared/json'
import { officerPositions } from '../../shared/labels/group'
import { labelOf } from '../../shared/labels/label-of'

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
  queryAll<Row<'vivov_officers'>>(
    db,
    'SELECT * FROM vivov_officers WHERE deleted_at IS NULL AND to_on IS NULL AND (location_id = ? OR location_id IS NULL) ORDER BY created_at, id',
    [requireStoreLocationId(db)],
  ).map(({ id, name, position, user_id, blocks_json }) => ({
    id,
    name,
    position,
    userId: user_id,
    blocks: parseJsonList(blocks_json) ?? [],
  }))

export const officerPositionLabel = (position: string): string =>
  labelOf(officerPositions, position, 'Pengurus')
