import { AppError } from '../shared/errors'
import type { Door, Entry } from './door'
import { type AppEnv, requireServiceContext } from './environment'
import type { Failure, FromWorker, Question } from './messages'

interface Reception {
  answer(question: Question): Promise<void>
  /** Tells the page when rows or the signed-in officer have changed since it was last told. */
  noticeChanges(): void
}

/** The inside of the door: finds the service that a question names and sends back what it says. */
export function openReception(
  env: AppEnv,
  doors: Record<string, Door>,
  send: (message: FromWorker) => void,
  recordFault: (error: unknown) => void,
): Reception {
  let known = stateOf(env)

  function noticeChanges(): void {
    const now = stateOf(env)
    if (now.changes === known.changes && now.session === known.session) return
    known = now
    send({ changed: true })
  }

  function run({ feature, entry: name, args }: Question): unknown {
    const entry = entryOf(doors, feature, name)
    if (entry.open) return entry.service(env as never, ...(args as never[]))
    const context = requireServiceContext(env, (done, total) => send({ progress: { done, total } }))
    return entry.service(context as never, ...(args as never[]))
  }

  return {
    noticeChanges,
    async answer(question) {
      let message: FromWorker
      try {
        message = { id: question.id, answer: await run(question) }
      } catch (error) {
        if (!(error instanceof AppError)) recordFault(error)
        message = { id: question.id, failure: failureOf(error) }
      }
      // First the notice, so that whoever awaits the answer knows what must be asked again.
      noticeChanges()
      send(message)
    },
  }
}

const stateOf = (env: AppEnv) => ({ changes: env.db.connection.totalChanges(), session: env.session })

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
