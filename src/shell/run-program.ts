import type { Door } from '../app/door'
import type { AppEnv, EnvHost } from '../app/environment'
import { persistErrorLog } from '../app/error-log'
import type { FromWorker } from '../app/messages'
import { openReception, type Reception } from '../app/reception'
import { disposeStatementCache } from '../core/database'
import type { SessionUser } from '../core/service-context'
import { type Job, startJobs } from './jobs'
import { startSyncLoop } from './sync-loop'

/** One environment, with the door and the jobs that work on it. */
export interface Running {
  readonly env: AppEnv
  readonly reception: Reception
  /** The program has gone to the background, or is back. */
  setInView(isInView: boolean): void
  /** Ends the jobs and closes the books. */
  close(): void
}

interface Program {
  /** Opens the books on which the program is to work: at the start, and at each `reopen`. */
  openEnvironment(host: EnvHost): Promise<AppEnv>
  doors: Record<string, Door>
  jobs: readonly Job[]
  send(message: FromWorker): void
}

/** Runs the program on one environment at a time. Answers how to get the present one; during a change that waits. */
export function runProgram({ openEnvironment, doors, jobs, send }: Program): () => Promise<Running> {
  const host: EnvHost = { reopen, tellChanged: () => send({ changed: true }) }
  let running = open()

  async function open(session?: SessionUser): Promise<Running> {
    const env = await openEnvironment(host).catch(stopProgram)
    env.session ??= session
    const reception = openReception(env, doors, send)
    const closing = new AbortController()
    const tellJobs = startJobs(env, jobs, reception, closing.signal)
    const tellSyncLoop = startSyncLoop(env, reception.noticeChanges, closing.signal)
    return {
      env,
      reception,
      setInView(isInView) {
        tellSyncLoop(isInView)
        tellJobs(isInView)
      },
      close() {
        closing.abort()
        persistErrorLog(env.errorLog)
        disposeStatementCache(env.db)
      },
    }
  }

  async function reopen(whileClosed: () => void): Promise<void> {
    const before = await running
    let { session } = before.env
    try {
      before.close()
      whileClosed()
      session = undefined // other books have other officers
    } finally {
      running = open(session)
      await running
      host.tellChanged()
    }
  }

  function stopProgram(error: unknown): never {
    send({ stopped: error instanceof Error ? error.message : String(error) })
    throw error
  }

  return () => running
}
