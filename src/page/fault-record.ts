import { faultSource } from '../shared/error-summary'
import { reportFault, WorkerFault } from './line'

/** Writes an error that a person was shown into the error log, unless it was the group's rules saying no. */
export function recordError(error: unknown, place: string): void {
  const source = faultSource(error, place)
  if (source) record(error, source)
}

/** Errors that nobody caught: of these nobody was told, whatever they say. */
export function installGlobalErrorHooks(): void {
  window.addEventListener('error', ({ error, message }) => {
    // No fault: a long list that measures its rows has made the browser put off a measurement by one frame.
    if (!message.startsWith('ResizeObserver loop')) record(error ?? message, 'page')
  })
  window.addEventListener('unhandledrejection', ({ reason }) => record(reason, 'page'))
  window.addEventListener('vite:preloadError', ({ payload }) => loadFailures.add(payload))
}

const loadFailures = new WeakSet<object>()

/** A script that didn't load. Most browsers never ask for it again, until the whole page is loaded anew. */
export const isLoadFailure = (error: unknown): boolean => loadFailures.has(error as object)

function record(error: unknown, source: string): void {
  if (error instanceof WorkerFault) return // it is there already
  const stack = error instanceof Error ? error.stack : undefined
  reportFault({ source, text: String(error), stack })
}
