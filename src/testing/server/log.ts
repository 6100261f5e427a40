import { isDeepStrictEqual } from 'node:util'
import { isWholeBetween } from '../../shared/numbers'
import { entryOf, type Json, type Phone, Refusal, type Routes, type World } from './routes'

const PAGE = 500
const TURN_MS = 60_000

/** One version of a row; without `row` it was deleted. */
interface Version {
  table: string
  id: string
  row: Json | null
}

/** A group's books as the server keeps them. A version's number is its place in `versions`, from 1. */
interface Log {
  readonly versions: Version[]
  /** The numbers of each row's versions. */
  readonly numbers: Map<string, number[]>
  /** The answers to the stored batches, by their marks. */
  readonly answers: Map<string, number>
  turn: { phone: Phone; until: number } | undefined
  readonly nextInTurn: Set<Phone>
  /** The server's own rows, which wait while a phone has the turn. */
  readonly heldBack: Version[]
}

const keyOf = ({ table, id }: Pick<Version, 'table' | 'id'>) => `${table}|${id}`

function rowAt(log: Log, key: string, cursor: number): Json | null {
  const number = log.numbers.get(key)?.findLast(candidate => candidate <= cursor)
  return number ? log.versions[number - 1].row : null
}

function store(log: Log, changes: readonly Version[]): void {
  for (const { table, id, row } of changes) {
    const key = keyOf({ table, id })
    if (isDeepStrictEqual(row, rowAt(log, key, Infinity))) continue
    entryOf(log.numbers, key, () => []).push(log.versions.push({ table, id, row }))
  }
}

function page(log: Log, from: number, tables: string[] | undefined) {
  const versions = log.versions.slice(from, from + PAGE)
  const wanted = versions.filter(({ table }) => tables?.includes(table) ?? true)
  const newest = new Map(wanted.map(version => [keyOf(version), version]))
  const changes = [...newest].map(([key, version]) => ({ ...version, was: rowAt(log, key, from) }))
  return { cursor: from + versions.length, last: log.versions.length, changes }
}

/** Push and pull: one numbered log of row versions for each group. */
export function log({ phones, now }: World) {
  const logs = new Map<string, Log>()

  function logOf(group: string): Log {
    const log = entryOf(logs, group, () => ({
      versions: [],
      numbers: new Map(),
      answers: new Map(),
      turn: undefined,
      nextInTurn: new Set<Phone>(),
      heldBack: [],
    }))
    if (log.turn && log.turn.until <= now()) endTurn(log)
    return log
  }

  function endTurn(log: Log): void {
    store(log, log.heldBack.splice(0))
    const [phone] = log.nextInTurn
    log.nextInTurn.delete(phone)
    log.turn = phone && { phone, until: now() + TURN_MS }
  }

  function requireKnownCursor(log: Log, cursor: number): void {
    if (!isWholeBetween(cursor, 0, log.versions.length))
      throw new Refusal(400, 'CURSOR_INVALID', 'Data di server tidak cocok dengan HP ini.')
  }

  const routes: Routes = {
    'POST /api/v1/sync/push': call => {
      const phone = call.device()
      const log = logOf(phone.group)
      const { mark, cursor, changes } = call.body as { mark: string; cursor: number; changes: Version[] }
      if (log.answers.has(mark)) return { cursor: log.answers.get(mark) }
      requireKnownCursor(log, cursor)
      if (log.turn && log.turn.phone !== phone) {
        log.nextInTurn.add(phone)
        throw new Refusal(409, 'PUSH_LATER', 'HP lain sedang mengirim data.')
      }
      if (cursor < log.versions.length) {
        log.turn ??= { phone, until: now() + TURN_MS }
        throw new Refusal(409, 'PULL_FIRST', 'Ambil dulu data terbaru.')
      }
      store(log, changes)
      log.answers.set(mark, log.versions.length)
      endTurn(log)
      return { cursor: log.answers.get(mark) }
    },

    'GET /api/v1/sync/pull': call => {
      const phone = call.device()
      const log = logOf(phone.group)
      const cursor = Number(call.query.get('cursor'))
      requireKnownCursor(log, cursor)
      const reply = page(log, cursor, call.query.get('tables')?.split(','))
      if (log.turn?.phone === phone && reply.changes.length > 0) log.turn.until = now() + TURN_MS
      return reply
    },
  }

  const firstGroup = () => phones[0].group

  return {
    routes,
    /** Every version that a group's log holds; tests mostly have one group. */
    versions: (group = firstGroup()): readonly Version[] => logOf(group).versions,
    /** Writes a row as the residents' pages do. */
    write(table: string, row: Json, group = firstGroup()): void {
      const log = logOf(group)
      log.heldBack.push({ table, id: String(row.id ?? row.key), row })
      if (!log.turn) endTurn(log)
    },
  }
}
