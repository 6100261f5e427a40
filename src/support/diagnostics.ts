/*
 * Gathers what a problem report may say about the phone and writes it out as text. Small checkers
 * for text, numbers and flags are combined into one nested list of permitted fields; each answers
 * the value to keep, or undefined to drop it. Collecting lays the device report, the place and the
 * errors side by side and passes everything through that list, so a new field stays out until it
 * is named there.
 */
import type { AppEnv } from '../app/environment'
import { copyErrorEntries } from '../app/error-log'
import { isWholeBetween } from '../shared/numbers'
import { buildDeviceReport } from './device-report'

/* What a problem report tells of the phone. Only the fields named here leave it, each of its type and length. */

export type Diagnostics = Record<string, unknown>

/** Answers the value as it may leave the phone, or nothing. */
type DiagnosticField = (value: unknown) => unknown

/**
 * Trims, cuts and only then tests, so the pattern judges what would really leave. Spreading counts
 * whole code points, so an emoji isn't cut in half. A mismatch drops the whole value: with `word`,
 * "a b" gives nothing, not "a". The patterns are shared between calls and must not have the g
 * flag, which would make test() remember its position.
 */
const text =
  (most: number, pattern = /./): DiagnosticField =>
  value => {
    const kept = typeof value === 'string' ? [...value.trim()].slice(0, most).join('') : ''
    return pattern.test(kept) ? kept : undefined
  }

const int: DiagnosticField = value => (isWholeBetween(value, 0) ? value : undefined)

const bool: DiagnosticField = value => (typeof value === 'boolean' ? value : undefined)

/**
 * Walks through the permitted fields, not the value, so unknown keys are never looked at. Null has
 * no fields, and an object with nothing left disappears altogether.
 */
const object =
  (fields: Record<string, DiagnosticField>) =>
  (value: unknown): Diagnostics | undefined => {
    const kept = Object.entries(fields)
      .map(([key, field]) => [key, field((value as Diagnostics | null | undefined)?.[key])])
      .filter(([, valid]) => valid !== undefined)
    return kept.length > 0 ? Object.fromEntries(kept) : undefined
  }

const word = /^[A-Za-z0-9_-]+$/

const syncDiagnosticsFields = object({
  enabled: bool,
  lastSyncAt: text(40),
  outboxCount: int,
  lastError: text(300),
})

const errorDiagnosticsFields = object({
  hash: text(64, word),
  source: text(20, word),
  message: text(500),
  count: int,
  at: text(40),
})

const errorList: DiagnosticField = value => {
  // Entries without a valid hash go before the cut to ten, so they take no places from good ones.
  const kept = Array.isArray(value) ? value.map(errorDiagnosticsFields).filter(error => error?.hash) : []
  return kept.length > 0 ? kept.slice(0, 10) : undefined
}

const diagnosticsWhitelist = object({
  app: text(60, /^[A-Za-z0-9._-]+$/),
  appVersion: text(40, /^[A-Za-z0-9.+_-]+$/),
  platform: text(20, /^[a-z0-9]+$/),
  osRelease: text(80),
  model: text(80),
  locale: text(20, /^[A-Za-z_-]+$/),
  dbSizeBytes: int,
  lastBackupAt: text(40),
  lastScreen: text(60, /^[A-Za-z0-9_./-]+$/),
  sync: syncDiagnosticsFields,
  errors: errorList,
})

export const sanitizeDiagnostics = (raw: unknown): Diagnostics => diagnosticsWhitelist(raw) ?? {}

/** Where the report is written: the screen from which its form was opened, and the browser's language. */
export interface ReportPlace {
  lastScreen: string
  locale: string
}

export async function collectDiagnostics(
  env: AppEnv,
  { lastScreen, locale }: ReportPlace,
): Promise<Diagnostics> {
  // Built without errors; its empty list is replaced below by the copied entries.
  const { health, ...device } = await buildDeviceReport(env)
  const { syncEnabled: enabled, lastSyncError: lastError } = health
  // Gives two health fields the names that the list of permitted fields knows; under their old
  // names they would be dropped.
  const sync = { ...health, enabled, lastError }
  return sanitizeDiagnostics({
    ...device,
    ...health,
    locale,
    lastScreen,
    sync,
    errors: copyErrorEntries(env.errorLog),
  })
}

/**
 * Plain values take one line, such as "platform: android"; nested ones follow as indented JSON.
 */
export const diagnosticsText = (diagnostics: Diagnostics): string =>
  Object.entries(diagnostics)
    .map(([key, value]) => `${key}: ${typeof value === 'object' ? JSON.stringify(value, null, 2) : value}`)
    .join('\n')
