import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { AppError } from './errors'
import { redactDiagnosticText } from './redaction'

/**
 * Under which name the error log keeps what was caught at this place; none for the group's rules saying no. Of
 * those only a printer or a server that fails is worth knowing.
 */
export const faultSource = (error: unknown, place: string): string | undefined =>
  error instanceof AppError ? classifyAppError(error) : place

function classifyAppError({ code }: AppError): 'printer' | 'sync' | undefined {
  if (code === 'PRINT_OFF' || code === 'SYNC_REQUIRED') return undefined
  if (/^(PRINT|PRINTER|BT)_/.test(code)) return 'printer'
  return code.startsWith('SYNC_') ? 'sync' : undefined
}

export type ErrorSummary = {
  /** Equal for repeats of one error, even when their numbers differ. */
  hash: string
  message: string
  stack?: string
}

/** What the error log keeps of an error: one redacted line and its nearest frames; none for an error without text. */
export function summarizeError(source: string, text: string, stackTrace = ''): ErrorSummary | undefined {
  const message = redactedLines(text).find(Boolean)?.slice(0, 500)
  if (!message) return undefined
  const frames = redactedLines(withAtFrames(stackTrace))
    .filter(line => /^(#\d+\s|at\s)/.test(line))
    .slice(0, 12)
    .map(line => line.replace(/\s{2,}/g, ' '))
  return {
    hash: fingerprint(source, message, frames),
    message,
    stack: frames.join('\n').slice(0, 4000) || undefined,
  }
}

/** Safari and Firefox write "pay@https://…/index.js:1:2" where Chrome writes "at pay (https://…/index.js:1:2)". */
const withAtFrames = (stackTrace: string): string =>
  stackTrace.replace(/^([^@\n]*)@(\w+:\S+:\d+:\d+)$/gm, 'at $1 ($2)')

function redactedLines(text: string): string[] {
  return redactDiagnosticText(text)
    .split('\n')
    .map(line => line.trim())
}

function fingerprint(source: string, message: string, frames: string[]): string {
  const key = [source, message.replace(/\d+/g, '#'), frames.slice(0, 3).join('|')].join('|')
  return bytesToHex(sha256(utf8ToBytes(key))).slice(0, 16)
}
