import { type AppDatabase, queryAll } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import { isSameName, nameKey } from '../../../customers/auto-merge'
import { customersWithNumber } from '../../../customers/customers'
import { joinContact } from '../../../customers/families'
import { currentMemberKind } from '../../../group/group-kind'
import { groupedBy } from '../../../shared/grouped'
import { personNameKey } from '../../../shared/text'
import { isSameNumber } from '../contacts'
import type { VivovMember } from '../members'

/*
 * A list can't ask who somebody is. Whoever it brings is added under the name that stands there, and the officer sees
 * beforehand which numbers are known by another.
 */

interface ListedPerson {
  name?: string | null
  phone?: string | null
}

/**
 * Which member a line is about: none yet, the only one of this name, or one of several namesakes, be they members or in the
 * list. A number that one of two lacks makes no other person.
 */
export function findListedPersons(
  members: readonly VivovMember[],
  lines: readonly ListedPerson[],
): (line: ListedPerson) => VivovMember | 'NAMESAKES' | undefined {
  const known = groupedBy(members, ({ contactName }) => nameKey(contactName))
  const listed = groupedBy(lines, ({ name }) => nameKey(name ?? ''))
  return line => {
    const key = nameKey(line.name ?? '')
    const namesakes = known.get(key) ?? []
    if (!namesakes.some(member => mayBe(member, line))) return undefined
    const [member, ...others] = namesakes
    const isClear = others.length === 0 && listed.get(key)?.filter(other => mayBe(member, other)).length === 1
    return isClear ? member : 'NAMESAKES'
  }
}

const mayBe = ({ contactPhone }: VivovMember, { phone }: ListedPerson): boolean =>
  !contactPhone || !phone || isSameNumber(contactPhone, phone)

/**
 * Who of the members may be the person of a line all the same, though the list makes somebody new of it: "Bu Ani" beside
 * "Ani", or a number that was changed since; and "Budi" beside "Budi Santoso", unless the list has both. Whoever stands
 * there twice is billed twice.
 */
export function findAlikePersons(
  members: readonly VivovMember[],
  lines: readonly ListedPerson[],
): (line: ListedPerson) => string | undefined {
  // With a blank around each word, one key is a part of another by whole words only.
  const keyOf = (name: string) =>
    ` ${(personNameKey(name) || nameKey(name)).replace(/[^\p{L}\p{M}\d]+/gu, ' ').trim()} `
  const listed = new Set(lines.map(({ name }) => keyOf(name ?? '')))
  const names = new Map(members.map(({ contactName }) => [keyOf(contactName), contactName]))
  const unlisted = [...names].filter(([known]) => !listed.has(known))
  return ({ name }) => {
    const key = keyOf(name ?? '')
    return names.get(key) ?? unlisted.find(([known]) => known.includes(key) || key.includes(known))?.[1]
  }
}

/** What there is to say of a number in a list. */
interface ListedNumber {
  /** Another member of this group has it, which keeps a person out. Houses may share one. */
  takenBy?: string
  /** It belongs to somebody of another name. */
  knownAs?: string
}

/** Ask the answer for each line in turn: the number may stand earlier in the list, too. */
export function readListedNumbers(db: AppDatabase): (person: ListedPerson) => ListedNumber {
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
