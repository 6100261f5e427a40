import type { AppDatabase } from '../../core/database'
import { getMeta, putMeta } from '../../core/settings'
import { type ImportMapping, validateImportMapping } from '../../shared/import-mapping'
import { asJsonObject, parseJsonObject } from '../../shared/json'
import type { ImportSession } from './session'
import { normalizeHeaderKey } from './titles'

/*
 * What this phone remembers of earlier imports: how the columns of a file were matched, and which steps of moving
 * over from another program are done.
 */

const MAPPINGS = 'import_mappings'
const MIGRATION = 'import_migration'
const MOST_MAPPINGS = 30

const readRecord = (db: AppDatabase, key: string) => asJsonObject(parseJsonObject(getMeta(db, key)))

/** "customers:nama|no_hp||alamat" */
const importMappingKey = ({ kind, table }: ImportSession): string =>
  `${kind}:${table.headers.map(normalizeHeaderKey).join('|').replace(/\|+$/, '')}`

/** How a file with these titles was matched before, if that still fits. */
export function loadSavedImportMapping(db: AppDatabase, session: ImportSession): ImportMapping | undefined {
  const { table, columns } = session
  const saved = readRecord(db, MAPPINGS)[importMappingKey(session)]
  if (!Array.isArray(saved) || saved.length !== table.headers.length) return undefined
  const mapping = saved.map(field => columns.find(({ key }) => key === field)?.key ?? null)
  return validateImportMapping(columns, mapping).length === 0 ? mapping : undefined
}

/** The oldest make room. */
export function saveImportMapping(db: AppDatabase, session: ImportSession, mapping: ImportMapping): void {
  const key = importMappingKey(session)
  const others = Object.entries(readRecord(db, MAPPINGS)).filter(([other]) => other !== key)
  const kept = [...others, [key, mapping]].slice(-MOST_MAPPINGS)
  putMeta(db, MAPPINGS, JSON.stringify(Object.fromEntries(kept)))
}

/** The steps that are done, each with how many rows its last import had. */
export function loadImportMigration(db: AppDatabase): Map<string, number> {
  const steps = Object.entries(readRecord(db, MIGRATION))
  return new Map(steps.filter((step): step is [string, number] => Number.isInteger(step[1])))
}

export function recordMigrationStep(db: AppDatabase, step: string, rows: number): void {
  putMeta(db, MIGRATION, JSON.stringify({ ...readRecord(db, MIGRATION), [step]: rows }))
}
