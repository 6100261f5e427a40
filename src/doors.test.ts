/*
 * Asks the entries of every door as different kinds of users and compares who got an answer with
 * the rights tables. One group is filled once with known data and exported; each test then works
 * on fresh copies of it, so nothing a call writes can reach another test. Answers and error
 * messages are also searched for secrets the asker must not see, and a refused call must leave the
 * rows untouched.
 */
import { describe, expect, test } from 'vitest'
import type { AppEnv } from './app/environment'
import type { SessionUser } from './core/service-context'
import { type Doors, doors } from './doors'
import { AppError } from './shared/errors'
import { MAIN_DATABASE } from './shell/start-up'
import { aGroup, aPhone, moveClock } from './testing/group'
import { access } from './testing/rights/access'
import { announcements } from './testing/rights/announcements'
import { arisan } from './testing/rights/arisan'
import { type Asker, everybody, type Right, type Rights } from './testing/rights/askers'
import { backup } from './testing/rights/backup'
import { bills } from './testing/rights/bills'
import { boxes } from './testing/rights/boxes'
import { campaigns } from './testing/rights/campaigns'
import { cash } from './testing/rights/cash'
import { cashbook } from './testing/rights/cashbook'
import { closings } from './testing/rights/closings'
import { documents } from './testing/rights/documents'
import { group } from './testing/rights/group'
import { home } from './testing/rights/home'
import { imports } from './testing/rights/imports'
import { fillWithKnownThings, secrets } from './testing/rights/known'
import { links } from './testing/rights/links'
import { listing, regions } from './testing/rights/listing'
import { members } from './testing/rights/members'
import { officers } from './testing/rights/officers'
import { ownerAccount } from './testing/rights/owner-account'
import { printing } from './testing/rights/printing'
import { reliefs } from './testing/rights/reliefs'
import { sales } from './testing/rights/sales'
import { sample } from './testing/rights/sample'
import { setup } from './testing/rights/setup'
import { shell } from './testing/rights/shell'
import { support } from './testing/rights/support'
import { sync } from './testing/rights/sync'
import { update } from './testing/rights/update'

/** Who may ask what. The compiler demands a line for every door and for every entry. */
const rights: { [Feature in keyof Doors]: Rights<Feature> } = {
  access,
  backup,
  arisan,
  announcements,
  campaigns,
  reliefs,
  bills,
  boxes,
  cash,
  cashbook,
  closings,
  documents,
  group,
  home,
  imports,
  listing,
  members,
  officers,
  links,
  ownerAccount,
  printing,
  regions,
  sales,
  setup,
  sample,
  shell,
  support,
  sync,
  update,
}

/**
 * Treasurer, chair and owner have no line here, so their answers are not searched. The reader may
 * see names, but no phone number.
 */
const hiddenFrom: Partial<Record<Asker, string[]>> = {
  nobody: Object.values(secrets),
  stranger: Object.values(secrets),
  clerk: Object.values(secrets),
  collector: Object.values(secrets),
  reader: [secrets.phone],
}

describe.each(Object.keys(doors) as (keyof Doors)[])('%s', feature => {
  const lines = Object.entries<Right<unknown[]>>(rights[feature])
  test.each(lines)('%s answers only those who may ask', async (entry, { may, args }) => {
    const { known, sessions, aCopy } = await theGroup()
    // Without args in the rights table there is nothing sensible to ask with, so only those who
    // must be refused are tried.
    const askers = everybody.filter(asker => args || !may.includes(asker))
    // A known thing that isn't found lies outside the collector's blocks.
    const refusals = ['UNAUTHENTICATED', 'FORBIDDEN', args && 'NOT_FOUND']
    // Any other AppError, such as one about invalid input, counts as answered: the asker got past
    // the check of rights.
    const answered: Asker[] = []
    let phone = await aCopy()
    for (const asker of askers) {
      const changes = phone.db.connection.totalChanges()
      phone.env.session = sessions[asker]
      const ask = phone.ask as (feature: string, entry: string, ...args: unknown[]) => Promise<unknown>
      // The empty objects stand in for missing args. An entry that used them before checking
      // rights could fail with some other error, which rulesOnly throws on and so fails the test.
      const outcome = await ask(feature, entry, ...(args?.(known) ?? [{}, {}, {}])).catch(rulesOnly)
      if (!(outcome instanceof AppError && refusals.includes(outcome.code))) answered.push(asker)
      const shown = outcome instanceof AppError ? outcome.message : textOf(outcome)
      for (const secret of hiddenFrom[asker] ?? []) expect(shown, `${asker} learns`).not.toContain(secret)
      // A copy is used again until a call changes rows. After that the next asker gets a new one,
      // so that he meets the same data as the first.
      if (phone.db.connection.totalChanges() === changes) continue
      expect(answered, `${asker} is refused, yet rows changed`).toContain(asker)
      phone = await aCopy()
    }
    expect(answered).toEqual(askers.filter(asker => may.includes(asker)))
  })
})

test('a search finds nobody by what the list hides', async () => {
  const { sessions, aCopy } = await theGroup()
  const { env, ask } = await aCopy()
  const finds = async (asker: Asker, search: string) => {
    env.session = sessions[asker]
    return (await ask('members', 'tab', { search })).members?.length
  }
  // The counts are for a search by name and by phone. The reader finds nobody by phone, and the
  // clerk nobody by name, though the house number still leads him to one member.
  expect([await finds('treasurer', secrets.name), await finds('treasurer', secrets.phone)]).toEqual([1, 1])
  expect([await finds('reader', secrets.name), await finds('reader', secrets.phone)]).toEqual([1, 0])
  expect([await finds('clerk', secrets.name), await finds('clerk', 'B-1')]).toEqual([0, 1])
})

function rulesOnly(error: unknown): AppError {
  if (error instanceof AppError) return error
  throw error
}

/**
 * Bytes are decoded as text, since a file would otherwise show up as a list of numbers in which no
 * secret could be found.
 */
const textOf = (answer: unknown): string =>
  JSON.stringify(answer ?? null, (_, value) =>
    value instanceof Uint8Array ? new TextDecoder().decode(value) : value,
  )

/**
 * Holds the promise, not its result, so that callers who come while the group is still being made
 * wait for the same one.
 */
let made: ReturnType<typeof makeGroup> | undefined
const theGroup = () => (made ??= makeGroup())

async function makeGroup() {
  const group = await aGroup()
  const known = fillWithKnownThings(group)
  const stranger = group.as('PELAYAN').user
  // A user with exactly one permission, in place of those the role brings.
  const holding = (permission: string): SessionUser => ({ ...stranger, permissions: new Set([permission]) })
  const sessions: Record<Asker, AppEnv['session']> = {
    nobody: undefined,
    stranger,
    reader: holding('customers.view'),
    clerk: holding('services.operate'),
    collector: group.as('PETUGAS').user,
    treasurer: group.as('CASHIER').user,
    chair: group.as('SUPERVISOR').user,
    owner: group.context.user,
  }
  // Exported after the known things and all users were made, so their ids are valid in every copy.
  const books = group.env.storage.exportBytes(MAIN_DATABASE)
  const files = group.files.list().map(({ path }) => [path, group.files.get(path)!] as const)
  async function aCopy() {
    const phone = await aPhone(books)
    moveClock('2025-01-20')
    for (const [path, bytes] of files) phone.files.put(path, bytes)
    return phone
  }
  return { known, sessions, aCopy }
}
