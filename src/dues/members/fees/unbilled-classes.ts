import { type AppDatabase, queryAll } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import { currentMemberKind } from '../../../group/group-kind'
import { defaultClassFor, listMemberClasses } from './classes'
import { type FeeCatalogEntry, listBilledFees } from './fees'

/*
 * Nobody is billed whose class has a price in no fee. That is meant where a fee was saved with Rp0 for the class, as the
 * set-up does with the classes that a kind of group leaves free. A class that came after the fees has no price yet.
 */

const isBilled = (fees: readonly FeeCatalogEntry[], classId: string): boolean =>
  fees.some(({ prices }) => prices[classId] > 0)

interface ClassInUse {
  id: string
  name: string
  members: number
}

export interface UnbilledClasses {
  /** No member can be billed. */
  areAll: boolean
  /** Those for which nobody has decided a price. */
  withoutPrice: ClassInUse[]
}

/** Of the active members; none where the group bills no fee. */
export function readUnbilledClasses(db: AppDatabase): UnbilledClasses {
  const billedFees = listBilledFees(db)
  if (billedFees.length === 0) return { areAll: false, withoutPrice: [] }
  // One that asks nobody for anything has decided nothing.
  const fees = billedFees.filter(({ prices }) => Object.values(prices).some(price => price > 0))
  const inUse = queryAll<ClassInUse>(
    db,
    `SELECT c.id, c.name, m.members FROM vivov_member_classes c JOIN (
       SELECT class_id, count(*) AS members FROM vivov_members
       WHERE deleted_at IS NULL AND status = 'AKTIF' AND location_id = ? GROUP BY class_id
     ) m ON m.class_id = c.id ORDER BY c.sort, c.name`,
    [requireStoreLocationId(db)],
  )
  return {
    areAll: inUse.length > 0 && !inUse.some(({ id }) => isBilled(fees, id)),
    withoutPrice: inUse.filter(({ id }) => !fees.some(({ prices }) => id in prices)),
  }
}

/** Into which class the people of a list come to whom it gives none, where that one pays nothing and another does. */
export function freeClassNote(
  db: AppDatabase,
  lines: readonly { hasNoClass?: boolean }[],
): string | undefined {
  if (!lines.some(({ hasNoClass }) => hasNoClass)) return undefined
  const fees = listBilledFees(db)
  const kind = currentMemberKind(db)
  const classes = listMemberClasses(db, { kind, activeOnly: true })
  const paying = classes.filter(({ id }) => isBilled(fees, id))
  const usualId = defaultClassFor(db, kind)
  const usual = classes.find(({ id }) => id === usualId)
  if (!usual || paying.length === 0 || paying.includes(usual)) return undefined
  const others = paying.map(({ name }) => name).join(', ')
  return `Masuk golongan ${usual.name}, yang tidak membayar. Yang membayar: ${others}. Golongan bisa diganti lewat tombol pensil.`
}
