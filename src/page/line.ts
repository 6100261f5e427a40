import type { Failure, FromWorker, Question, ToWorker } from '../app/messages'
import { AppError } from '../shared/errors'
import type { Progress } from './long-work'

interface Waiting {
  resolve: (answer: unknown) => void
  reject: (error: Error) => void
}

interface Events {
  /** Data or the signed-in officer changed. */
  changed(): void
  progress(progress: Progress | undefined): void
  /** The worker cannot go on; the questions that wait get no answer. */
  stopped(reason: string): void
}

export type Line = ReturnType<typeof connectWorker>

let current: Line | undefined

/** The line to the running worker. */
export function line(): Line {
  if (!current) throw new Error('the worker has not been started')
  return current
}

export function openLine(worker: Worker, events: Events): Line {
  current = connectWorker(worker, events)
  return current
}

function connectWorker(worker: Worker, events: Events) {
  const waiting = new Map<number, Waiting>()
  let lastId = 0

  const send = (message: ToWorker) => worker.postMessage(message)

  worker.onmessage = ({ data }: MessageEvent<FromWorker>) => {
    if ('changed' in data) events.changed()
    else if ('progress' in data) events.progress(data.progress)
    else if ('stopped' in data) events.stopped(data.stopped)
    else if ('id' in data) settle(data)
  }
  worker.onerror = event => events.stopped(event.message)

  function settle(reply: Extract<FromWorker, { id: number }>) {
    const question = waiting.get(reply.id)
    waiting.delete(reply.id)
    if ('answer' in reply) question?.resolve(reply.answer)
    else question?.reject(errorOf(reply.failure))
  }

  return {
    ask(feature: string, entry: string, args: unknown[]): Promise<unknown> {
      const question: Question = { id: ++lastId, feature, entry, args }
      return new Promise((resolve, reject) => {
        waiting.set(question.id, { resolve, reject })
        send({ ask: question })
      })
    },
    /** The worker's timers follow whether somebody looks at the page. */
    setVisible: (visible: boolean) => send({ visible }),
  }
}

/** A fault of the worker, already in the error log: the page only shows it. */
export class WorkerFault extends Error {}

function errorOf(failure: Failure): Error {
  if ('fault' in failure) return new WorkerFault(failure.fault)
  const { code, message, detail, data } = failure.rule
  return new AppError(code, message, detail, data)
}
