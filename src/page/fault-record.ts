import { AppError } from '../shared/errors'
import { line, WorkerFault } from './line'

/** Writes an error of the page into the error log. What the worker threw is there already. */
export function recordFault(error: unknown, source: string): void {
  if (error instanceof WorkerFault) return
  const kind = error instanceof AppError ? classifyAppError(error) : source
  if (!kind) return
  const stack = error instanceof Error ? error.stack : undefined
  line().recordFault({ source: kind, text: String(error), stack })
}

/** The group's rules saying no are no fault; a printer or server that fails is one worth knowing. */
export function classifyAppError({ code }: AppError): 'printer' | 'sync' | undefined {
  if (code === 'PRINT_OFF' || code === 'SYNC_REQUIRED') return undefined
  if (/^(PRINT|PRINTER|BT)_/.test(code)) return 'printer'
  return code.startsWith('SYNC_') ? 'sync' : undefined
}

/** Errors that nobody caught. */
export function recordUncaughtFaults(): void {
  window.addEventListener('error', ({ error, message }) => recordFault(error ?? message, 'page'))
  window.addEventListener('unhandledrejection', ({ reason }) => recordFault(reason, 'page'))
}
