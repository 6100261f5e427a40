import { editionContract } from '../../core/schema/contract'
import { type SqliteConnection, SqliteError } from '../../platform/sqlite'

/** What a backup holds, for the person who must decide whether it is the right one. */
export interface BackupContent {
  businessName: string | undefined
  documentCount: number
  salesCount: number
}

export type BackupCheck = ({ ok: true } & BackupContent) | { ok: false; reason: string }

/** The suite's first edition left no marker of its own. */
const FIRST_EDITION = 'laundry'
const editionNames = new Map([[FIRST_EDITION, 'Lumeka Laundry']])

/** Whether a database may take the place of the books. Every backup must pass it when it is made, too. */
export function validateBackupFile(file: SqliteConnection): BackupCheck {
  const first = (sql: string) => Object.values(file.prepare(sql).all([])[0] ?? {})[0] ?? undefined
  const marker = (key: string) => first(`SELECT value FROM mobile_meta WHERE key = '${key}'`)?.toString()
  try {
    const integrity = String(first('PRAGMA integrity_check(1)'))
    const reason = integrity === 'ok' ? refusalOfMarkers(marker('contract'), marker('app')) : integrity
    if (reason) return { ok: false, reason }
    return {
      ok: true,
      businessName: first('SELECT name FROM business_profile LIMIT 1')?.toString(),
      documentCount: Number(first('SELECT count(*) FROM bill_invoices')),
      salesCount: Number(first('SELECT count(*) FROM sales')),
    }
  } catch (error) {
    if (error instanceof SqliteError) return { ok: false, reason: error.message }
    throw error
  }
}

function refusalOfMarkers(version: string | undefined, app = FIRST_EDITION): string | undefined {
  const own = editionContract
  if (version === undefined) return `bukan backup aplikasi ${own.app}`
  if (app !== own.app) return `ini backup aplikasi ${editionNames.get(app) ?? app}, bukan ${own.app}`
  if (version > own.version) return 'backup dari versi aplikasi yang lebih baru — perbarui aplikasi dulu'
  return undefined
}
