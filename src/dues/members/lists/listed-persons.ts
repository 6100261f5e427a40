import { type AppDatabase, queryAll } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import { isSameName } from '../../../customers/auto-merge'
import { customersWithNumber } from '../../../customers/customers'
import { joinContact } from '../../../customers/families'
import { currentMemberKind } from '../../../group/group-kind'

/*
 * A list can't ask who somebody is. Whoever it brings is added under the name that stands there, and the officer sees
 * beforehand which numbers are known by another.
 */

/** What there is to say of a number in a list. */
interface ListedNumber {
  /** Another member of this group has it, which keeps a person out. Houses may share one. */
  takenBy?: string
  /** It belongs to somebody of another name. */
  knownAs?: string
}

/** Ask the answer for each line in turn: the number may stand earlier in the list, too. */
export function readListedNumbers(
  db: AppDatabase,
): (person: { name?: string | null; phone?: string | null }) => ListedNumber {
  const arePersons = currentMemberKind(db) === 'ORANG'
  const memberIds = mainContactIds(db)
  const earlier = new Map<string, string[]>()
  return ({ name, phone }) => {
    if (!phone) return {}
    const isOther = (holder: string) => !isSameName(holder, name ?? '')
    const listed = earlier.get(phone) ?? []
    const known = customersWithNumber(db, phone)
    const members = known.filter(({ id }) => memberIds.has(id)).map(holder => holder.name)
    const takenBy = arePersons ? [...members, ...listed].find(isOther) : undefined
    if (takenBy) return { takenBy }
    if (name) earlier.set(phone, [...listed, name])
    const holders = [...known.map(holder => holder.name), ...listed]
    return holders.every(isOther) ? { knownAs: holders[0] } : {}
  }
}

const mainContactIds = (db: AppDatabase): ReadonlySet<string> =>
  new Set(
    queryAll<{ id: string }>(
      db,
      `SELECT c.id FROM vivov_members m ${joinContact('m.customer_id')}
       WHERE m.location_id = ? AND m.deleted_at IS NULL AND c.id IS NOT NULL`,
      [requireStoreLocationId(db)],
    ).map(({ id }) => id),
  )
