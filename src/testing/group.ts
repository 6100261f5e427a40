import { hashSync } from 'bcryptjs'
import { expect, onTestFinished } from 'vitest'
import { loadSessionUser } from '../access/session-user'
import type { AnswerOf, ArgsOf, Door } from '../app/door'
import { type AppEnv, requireServiceContext } from '../app/environment'
import type { FromWorker, Question } from '../app/messages'
import { openReception } from '../app/reception'
import { type AppDatabase, execute, queryOne } from '../core/database'
import { newId } from '../core/ids'
import { openAppDatabase } from '../core/open-database'
import type { ServiceContext } from '../core/service-context'
import { nowIso, setAppClock } from '../core/time'
import type { Doors } from '../doors'
import { changeGroupKind } from '../setup/change-kind'
import { setupBusiness } from '../setup/setup-business'
import { AppError } from '../shared/errors'
import type { GroupKind } from '../shared/group-kinds'
import { AppIdentity, editionProfileVivov } from '../shared/identity'
import type { SystemRole } from '../shared/labels/access'
import { buildAppEnvironment, MAIN_DATABASE } from '../shell/start-up'
import { noHost } from './host'
import { memoryKeyStore } from './key-store'
import { temporaryStorage } from './storage'

AppIdentity.use(editionProfileVivov)

/** Every officer signs in with it. */
export const PIN = '1234'
const OWNER = 'sari'

/**
 * A set-up group on a phone of its own, with its owner signed in. Until the test moves the clock, it is the
 * morning of 10 January 2025.
 */
export async function aGroup({ kind = 'LINGKUNGAN' }: { kind?: GroupKind } = {}) {
  images[kind] ??= makeImage(kind)
  const phone = await aPhone(await images[kind])
  moveClock('2025-01-10')
  const { db, env } = phone
  env.session = loadSessionUser(db, userIdOf(db, OWNER)!)
  const context = requireServiceContext(env)
  return {
    ...phone,
    /** The owner's. */
    context,
    /** The context of an officer in this role. Who is named for the first time joins the group. */
    as(role: SystemRole, name: string = role): ServiceContext {
      const id = userIdOf(db, name) ?? addOfficer(db, role, name)
      return { ...context, user: loadSessionUser(db, id) }
    },
  }
}

export type TestGroup = Awaited<ReturnType<typeof aGroup>>

/** A phone on which the program was opened: with these books, or for the first time. */
export async function aPhone(books?: Uint8Array) {
  const storage = await temporaryStorage()
  onTestFinished(() => storage.close())
  if (books) storage.importBytes(MAIN_DATABASE, books)
  const env = await buildAppEnvironment({ storage, keys: memoryKeyStore() }, noHost)
  const client = { timeoutMs: 1000, send: () => Promise.reject(new Error('no network')) }
  Object.assign(env.apiAccess, { client, baseAddress: 'https://api.lumeka.example' })
  return {
    /** Without network, until the test `connect`s it to a server. */
    env,
    db: env.db,
    files: env.files,
    /** Asks at the door as the page does, for the officer in `env.session`. A refusal is thrown. */
    ask<F extends keyof Doors, E extends keyof Doors[F] & string>(
      feature: F,
      entry: E,
      ...args: ArgsOf<Doors[F][E]>
    ): Promise<AnswerOf<Doors[F][E]>> {
      return ask(env, { id: 1, feature, entry, args }) as Promise<AnswerOf<Doors[F][E]>>
    },
  }
}

/** A day, at nine in the morning, or a day and time. The clock goes on by itself, a little at each look. */
export function moveClock(to: string): void {
  let now = new Date(to.includes('T') ? to : `${to}T09:00`).getTime()
  setAppClock(() => new Date(now++))
}

/** Setting a group up takes ten times as long as copying it. */
const images: Partial<Record<GroupKind, Promise<Uint8Array>>> = {}

async function makeImage(kind: GroupKind): Promise<Uint8Array> {
  moveClock('2025-01-01')
  const storage = await temporaryStorage()
  const db = openAppDatabase(storage.open(MAIN_DATABASE))
  const group = { name: 'RT 05 Griya Melati', businessType: 'VIVOV' }
  const ownerId = setupBusiness(db, group, {
    name: 'Sari',
    username: OWNER,
    pin: PIN,
    pinHash: hashSync(PIN, 4),
  })
  const { files, deviceValues } = storage
  const user = loadSessionUser(db, ownerId)
  changeGroupKind({ db, files, deviceValues, user, progress: () => {}, barrierTo: () => undefined }, kind)
  const image = storage.exportBytes(MAIN_DATABASE)
  await storage.close()
  return image
}

const userIdOf = (db: AppDatabase, name: string): string | undefined =>
  queryOne<{ id: string }>(db, 'SELECT id FROM users WHERE username = ?', [name.toLowerCase()])?.id

function addOfficer(db: AppDatabase, role: SystemRole, name: string): string {
  const id = newId()
  const now = nowIso()
  execute(
    db,
    `INSERT INTO users (id, name, username, pin_hash, role_id, created_at, updated_at)
     SELECT ?, ?, ?, owner.pin_hash, roles.id, ?, ? FROM roles, users owner
     WHERE roles.system_role = ? AND owner.username = ?`,
    [id, name, name.toLowerCase(), now, now, role, OWNER],
  )
  return id
}

async function ask(env: AppEnv, question: Question): Promise<unknown> {
  // Loaded here, so that the test of a service doesn't load every feature.
  const { doors } = await import('../doors')
  let reply: FromWorker | undefined
  const { answer } = openReception(env, doors, message => {
    if ('id' in message) reply = message
  })
  const changes = env.db.connection.totalChanges()
  await answer(structuredClone(question))
  const { feature, entry } = question
  // What it writes would reach the screens only by chance.
  if ((doors as Record<string, Door>)[feature][entry].kind === 'read')
    expect(env.db.connection.totalChanges(), `${feature}.${entry} is a question and writes`).toBe(changes)
  if (reply && 'answer' in reply) return structuredClone(reply.answer)
  throw errorOf(reply)
}

function errorOf(reply: FromWorker | undefined): Error {
  if (!reply || !('failure' in reply)) return new Error('no answer')
  if ('fault' in reply.failure) return new Error(reply.failure.fault)
  const { code, message, detail, data } = reply.failure.rule
  return new AppError(code, message, detail, data)
}
