import { editionContract } from '../../core/schema/contract'
import { NOT_A_DATABASE, type SqliteConnection, SqliteError } from '../../platform/sqlite'

/** What a backup holds, for the person who must decide whether it is the right one. */
export interface BackupContent {
  businessName: string | undefined
  documentCount: number
  salesCount: number
  madeAt: string | undefined
}

/** `detail` is for the maker's support. */
export type BackupCheck = ({ ok: true } & BackupContent) | { ok: false; reason: string; detail?: string }

const NOT_OURS = `bukan backup aplikasi ${editionContract.app}`
export const DAMAGED = 'isinya rusak atau tidak lengkap'
const NO_SUCH_TABLE = 1
/** The key under which a backup tells its time, as people may give its file another name. */
export const MADE_AT = 'backupMadeAt'

/** The suite's first edition left no marker of its own. */
const FIRST_EDITION = 'laundry'
const editionNames = new Map([[FIRST_EDITION, 'Lumeka Laundry']])

/** Whether a database may take the place of the books. Every backup must pass it when it is made, too. */
export function validateBackupFile(file: SqliteConnection): BackupCheck {
  const first = (sql: string) => Object.values(file.prepare(sql).all([])[0] ?? {})[0] ?? undefined
  const marker = (key: string) => first(`SELECT value FROM mobile_meta WHERE key = '${key}'`)?.toString()
  try {
    const integrity = String(first('PRAGMA integrity_check(1)'))
    if (integrity !== 'ok') return { ok: false, reason: DAMAGED, detail: integrity }
    const reason = refusalOfMarkers(marker('contract'), marker('app'))
    if (reason) return { ok: false, reason }
    return {
      ok: true,
      businessName: first('SELECT name FROM business_profile LIMIT 1')?.toString(),
      documentCount: Number(first('SELECT count(*) FROM bill_invoices')),
      salesCount: Number(first('SELECT count(*) FROM sales')),
      // Older versions didn't note it.
      madeAt: marker(MADE_AT) ?? first('SELECT max(at) FROM audit_logs')?.toString(),
    }
  } catch (error) {
    if (error instanceof SqliteError) return { ok: false, reason: reasonOf(error), detail: error.message }
    throw error
  }
}

/** The engine's own words say nothing to the person who picked the file: it is no database, or lacks our tables. */
export const reasonOf = ({ resultCode }: SqliteError): string =>
  [NOT_A_DATABASE, NO_SUCH_TABLE].includes(resultCode) ? NOT_OURS : DAMAGED

function refusalOfMarkers(version: string | undefined, app = FIRST_EDITION): string | undefined {
  const own = editionContract
  if (version === undefined) return NOT_OURS
  if (app !== own.app) return `ini backup aplikasi ${editionNames.get(app) ?? app}, bukan ${own.app}`
  if (version > own.version) return 'backup dari versi aplikasi yang lebih baru — perbarui aplikasi dulu'
  return undefined
}
