import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { redactDiagnosticText } from './redaction'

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
  const frames = redactedLines(stackTrace)
    .filter(line => /^(#\d+\s|at\s)/.test(line))
    .slice(0, 12)
    .map(line => line.replace(/\s{2,}/g, ' '))
  return {
    hash: fingerprint(source, message, frames),
    message,
    stack: frames.join('\n').slice(0, 4000) || undefined,
  }
}

function redactedLines(text: string): string[] {
  return redactDiagnosticText(text)
    .split('\n')
    .map(line => line.trim())
}

function fingerprint(source: string, message: string, frames: string[]): string {
  const key = [source, message.replace(/\d+/g, '#'), frames.slice(0, 3).join('|')].join('|')
  return bytesToHex(sha256(utf8ToBytes(key))).slice(0, 16)
}
