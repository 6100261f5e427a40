import type { AppDatabase } from '../core/database'
import { inBooksOf } from '../core/device-location'
import { hasPermission, type ServiceContext } from '../core/service-context'
import { AppError } from '../shared/errors'
import { listOfficersWithBlocks, type OfficerBlocks } from './officers'
import { canSeeNames, isCollectorUser } from './rights'

/**
 * The blocks to which a collector is limited; none for the whole neighbourhood. They stand in the main group's books, and
 * hold in its arisan's too: whoever has no block there is none of his.
 */
export const collectorBlocks = (db: AppDatabase, userId: string): string[] =>
  inBooksOf(db, null, () => collectorEntry(listOfficersWithBlocks(db), userId)?.blocks ?? [])

/** Where a user's blocks are written down. */
export const collectorEntry = (
  officers: readonly OfficerBlocks[],
  userId: string,
): OfficerBlocks | undefined =>
  officers.find(officer => officer.userId === userId && officer.position === 'PENAGIH')

export const blockAllowedForCollector = (blocks: readonly string[], block: string | null): boolean =>
  blocks.length === 0 || blocks.some(allowed => allowed.toUpperCase() === (block ?? '').toUpperCase())

/** For a list: tells of each block whether the signed-in officer serves it. Only a collector is limited. */
export function servedBlocks(context: ServiceContext): (block: string | null) => boolean {
  const blocks = isCollectorUser(context) ? collectorBlocks(context.db, context.user.id) : []
  return block => blockAllowedForCollector(blocks, block)
}

/** A collector has no business with the houses of other blocks. */
export function requireServedBlock(context: ServiceContext, block: string | null): void {
  if (!servedBlocks(context)(block)) throw new AppError('FORBIDDEN', 'Rumah ini di luar blok tugas Anda')
}

/** Whether the signed-in officer may serve the members of a block; with `contact`, see how to reach them. */
export function canAccessMemberBlock(
  context: ServiceContext,
  block: string | null,
  { contact = false } = {},
): boolean {
  if (isCollectorUser(context)) return servedBlocks(context)(block)
  if (contact) return hasPermission(context, 'customers.contact')
  return canSeeNames(context)
}
