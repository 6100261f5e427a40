import type { Door } from '../app/door'
import type { AppEnv, EnvHost } from '../app/environment'
import { persistErrorLog } from '../app/error-log'
import type { FromWorker } from '../app/messages'
import { openReception, type Reception } from '../app/reception'
import { disposeStatementCache } from '../core/database'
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
  let isInView = true
  let running = open().catch(stopProgram)

  /** Whoever was signed in goes on, unless other books have opened: those have other officers. */
  async function open(before?: AppEnv): Promise<Running> {
    const env = await openEnvironment(host)
    if (env.databasePath === before?.databasePath) env.session ??= before.session
    const reception = openReception(env, doors, send, () => syncLoop.noticeAction())
    const closing = new AbortController()
    const tellJobs = startJobs(env, jobs, reception, closing.signal)
    const syncLoop = startSyncLoop(env, reception.noticeChanges, closing.signal)
    function setInView(next: boolean) {
      isInView = next
      const closed = isInView && env.storage.closedByPhone()
      if (closed) return send({ stopped: closed.message })
      syncLoop.setInView(next)
      tellJobs(next)
    }
    if (!isInView) setInView(false) // put away while other books were opened
    return {
      env,
      reception,
      setInView,
      close() {
        closing.abort()
        persistErrorLog(env.errorLog)
        disposeStatementCache(env.db)
      },
    }
  }

  async function reopen(change: () => void, takeBack = () => {}, whenBack = () => {}): Promise<void> {
    const before = await running
    let failure: { error: unknown } | undefined

    function openAsBefore(error: unknown): Promise<Running> {
      failure = { error }
      return open(before.env)
    }

    async function openChanged(): Promise<Running> {
      try {
        before.close()
        change()
      } catch (error) {
        return openAsBefore(error)
      }
      try {
        return await open()
      } catch (error) {
        try {
          takeBack()
        } catch {
          return open() // on a full phone there may be no way back: then the change stands
        }
        return openAsBefore(error)
      }
    }

    running = openChanged().catch(stopProgram)
    await running
    if (failure) whenBack()
    host.tellChanged()
    if (failure) throw failure.error
  }

  function stopProgram(error: unknown): never {
    send({ stopped: error instanceof Error ? error.message : String(error) })
    throw error
  }

  return () => running
}
