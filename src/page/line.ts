import type { Failure, FromWorker, PageFault, Question, ToWorker } from '../app/messages'
import { whenWorkerEnds } from '../platform/worker-life'
import { AppError } from '../shared/errors'
import { endProgress, forgetProgress, showProgress } from './progress'

interface Waiting {
  resolve: (answer: unknown) => void
  reject: (error: Error) => void
}

interface Events {
  /** Data or the signed-in officer changed. */
  changed(): void
  /** The worker cannot go on; the questions that wait get no answer. */
  stopped(reason: string): void
}

type Line = ReturnType<typeof connectWorker>

let current: Line | undefined

/** The line to the running worker. */
export function line(): Line {
  if (!current) throw new Error('the worker has not been started')
  return current
}

/** What goes wrong before there is a worker finds nobody to note it. */
export const reportFault = (fault: PageFault): void => current?.recordFault(fault)

/** `name` is the worker's: by it the page learns when the system ends the worker. */
export function openLine(worker: Worker, name: string, events: Events): void {
  forgetProgress()
  current = connectWorker(worker, name, events)
}

function connectWorker(worker: Worker, name: string, events: Events) {
  const waiting = new Map<number, Waiting>()
  let lastId = 0
  let hasAnswered = false

  const send = (message: ToWorker) => worker.postMessage(message)

  worker.onmessage = ({ data }: MessageEvent<FromWorker>) => {
    if (!hasAnswered) whenWorkerEnds(name).then(() => events.stopped('Pekerja latar dihentikan oleh sistem.'))
    hasAnswered = true
    if ('changed' in data) events.changed()
    else if ('stopped' in data) events.stopped(data.stopped)
    else if ('progress' in data) showProgress(data.id, data.progress)
    else settle(data)
  }
  // Later ones are single faults, which the worker records itself: passed on, the page would record them again.
  worker.onerror = event => {
    event.preventDefault()
    if (!hasAnswered) events.stopped(event.message)
  }

  function settle(reply: Extract<FromWorker, { answer: unknown } | { failure: Failure }>) {
    const question = waiting.get(reply.id)
    waiting.delete(reply.id)
    endProgress(reply.id)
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
    recordFault: (fault: PageFault) => send({ fault }),
    /** In the background synchronisation rests; back in view, it and some jobs run at once. */
    tellInView: (inView: boolean) => send({ inView }),
  }
}

/** A fault of the worker, already in the error log: the page only shows it. */
export class WorkerFault extends Error {}

function errorOf(failure: Failure): Error {
  if ('fault' in failure) return new WorkerFault(failure.fault)
  const { code, message, detail, data } = failure.rule
  return new AppError(code, message, detail, data)
}
