import { managedOutletId } from '../core/device-location'
import { appClock } from '../core/time'
import { AppError } from '../shared/errors'
import type { Door, Entry, LongWork } from './door'
import { type AppEnv, requireServiceContext } from './environment'
import { recordAppError } from './error-log'
import type { Failure, FromWorker, PageFault, Progress, Question } from './messages'

const PROGRESS_PAUSE_MS = 100

export interface Reception {
  answer(question: Question): Promise<void>
  /** Tells the page when rows, who is signed in or the day have changed since it was last told. */
  noticeChanges(): void
  /** Whether an action runs, or one has ended since that many milliseconds ago. */
  hasActedWithin(ms: number): boolean
  recordFault(error: unknown, source?: string): void
  recordPageFault(fault: PageFault): void
}

/**
 * The inside of the door: finds the service that a question names and sends back what it says. `afterAction` is called
 * when an action was answered.
 */
export function openReception(
  env: AppEnv,
  doors: Record<string, Door>,
  send: (message: FromWorker) => void,
  afterAction: () => void = () => {},
): Reception {
  let known = stateOf(env)
  const actions = new Set<number>()
  let lastActedAt = Number.NEGATIVE_INFINITY

  function noticeChanges(): void {
    const now = stateOf(env)
    if (now.every((part, i) => part === known[i])) return
    known = now
    send({ changed: true })
  }

  function recordPageFault({ source, text, stack }: PageFault): void {
    noticeChanges()
    recordAppError(env.errorLog, text, stack, source)
    // The log's own rows are no news: told of them, the page would ask the question that fails for ever.
    known = stateOf(env)
  }

  function recordFault(error: unknown, source = 'worker'): void {
    console.error(error)
    recordPageFault({ source, text: String(error), stack: (error as Error | undefined)?.stack })
  }

  function progressOf(id: number) {
    let toldAt = 0
    return (done: number, total: number) => {
      if (Date.now() - toldAt < PROGRESS_PAUSE_MS) return
      toldAt = Date.now()
      send({ id, progress: { done, total } satisfies Progress })
    }
  }

  function run({ id, feature, entry: name, args }: Question): unknown {
    const entry = entryOf(doors, feature, name)
    const context = contextOf(entry, env, progressOf(id))
    if (entry.kind === 'write') {
      actions.add(id)
      return entry.service(context as never, ...(args as never[]))
    }
    noticeChanges()
    try {
      return entry.service(context as never, ...(args as never[]))
    } finally {
      // Told of what a question itself wrote, the page would ask it again, for ever.
      known = stateOf(env)
    }
  }

  return {
    noticeChanges,
    recordFault,
    recordPageFault,
    hasActedWithin: ms => actions.size > 0 || performance.now() - lastActedAt < ms,
    async answer(question) {
      const { id } = question
      // The notice comes first, so that whoever awaits the answer knows what must be asked again.
      try {
        const answer = await run(question)
        noticeChanges()
        send({ id, answer }) // fails for what can't cross
      } catch (thrown) {
        const error = await env.explainFailure(thrown)
        if (error instanceof AppError && error.code === 'STORAGE_CLOSED')
          return send({ stopped: error.message })
        if (!(error instanceof AppError) || error.code === 'STORAGE_FAILED') recordFault(error)
        noticeChanges()
        send({ id, failure: failureOf(error) })
      }
      if (!actions.delete(id)) return
      lastActedAt = performance.now()
      afterAction()
    },
  }
}

const stateOf = ({ db, session, ownerSession }: AppEnv) => [
  db.connection.totalChanges(),
  session,
  ownerSession,
  managedOutletId(db),
  appClock().toDateString(), // what is due today was not due yesterday
]

function contextOf({ open, long }: Door[string], env: AppEnv, progress: LongWork['progress']) {
  if (long) return { env, progress }
  return open ? env : requireServiceContext(env, progress)
}

function entryOf(
  doors: Record<string, Door>,
  feature: string,
  name: string,
): Entry<'read' | 'write', never[], unknown> {
  const door = Object.hasOwn(doors, feature) ? doors[feature] : undefined
  if (!door || !Object.hasOwn(door, name)) throw new Error(`pintu tidak ada: ${feature}.${name}`)
  return door[name]
}

function failureOf(error: unknown): Failure {
  if (!(error instanceof AppError)) return { fault: String(error) }
  const { code, message, detail, data } = error
  return { rule: { code, message, detail, data } }
}
