import { type AppEnv, requireServiceContext } from '../app/environment'
import type { ApiAccess } from '../core/api-client'
import { needsJoinCode } from '../core/barriers'
import { type AppDatabase, execute, inTransaction } from '../core/database'
import { requireOwnBranchId } from '../core/device-location'
import type { ContractTable } from '../core/schema/contract'
import type { TableName } from '../core/schema/rows'
import { requirePermission } from '../core/service-context'
import {
  loadSyncSettings,
  pendingOutboxCount,
  saveSyncSettings,
  setSyncFlag,
  syncEnabled,
} from '../core/sync-settings'
import { shareTransferAccounts } from '../group/payment-settings'
import { AppError, newInvalidError } from '../shared/errors'
import { checkJoinCode, fetchCredential, newSyncReplyError } from './credential'
import { syncedTables, travellingRows } from './pages/rows'
import { forgetSentQris } from './qris-image'
import { callAsDevice, registerDevice } from './server-calls'

const requireSyncManage = (env: AppEnv) => requirePermission(requireServiceContext(env), 'sync.manage')

/** Queues every row: what was written while it was off has left no trace. */
export async function switchSyncOn(env: AppEnv): Promise<void> {
  requireSyncManage(env)
  const { db, apiAccess } = env
  if (syncEnabled(db)) return
  const locationId = requireOwnBranchId(db)
  await registerDevice(apiAccess, locationId)
  inTransaction(db, () => {
    shareTransferAccounts(db)
    setSyncFlag(db, 'enabled', '1')
    saveSyncSettings(db, { enabled: true, locationId, branchChosen: true, lastError: null })
    queueEveryRow(db)
  })
}

export function switchSyncOff(env: AppEnv): void {
  requireSyncManage(env)
  turnOff(env.db)
}

const turnOff = (db: AppDatabase): void =>
  inTransaction(db, () => {
    setSyncFlag(db, 'enabled', '0')
    saveSyncSettings(db, { enabled: false })
  })

/** In the order and with the times in which they were written, so that the rows of one act leave together. */
function queueEveryRow(db: AppDatabase): void {
  const rows = [...syncedTables.values()].map(
    table =>
      `SELECT '${table.name}', "${table.syncKey}", 'UPSERT', ${timeOfWriting(table)} AS at FROM ${travellingRows(table)}`,
  )
  execute(db, `INSERT INTO sync_outbox (table_name, row_id, op, at) ${rows.join(' UNION ALL ')} ORDER BY at`)
}

/** What is only a part leaves with its whole, which may have changed long after it: alone it would be in the way. */
const wholeOf: Partial<Record<TableName, { table: TableName; column: string }>> = {
  bill_invoice_lines: { table: 'bill_invoices', column: 'invoice_id' },
  sale_items: { table: 'sales', column: 'sale_id' },
  refund_items: { table: 'refunds', column: 'refund_id' },
}

function timeOfWriting({ name, columns }: ContractTable): string {
  const whole = wholeOf[name]
  if (whole)
    return `coalesce((SELECT ${timeOfWriting(syncedTables.get(whole.table)!)} FROM ${whole.table} WHERE id = ${name}.${whole.column}), '')`
  return ['updated_at', 'created_at', 'at'].find(time => columns.some(column => column.name === time)) ?? "''"
}

/** The code with which one more phone joins. Only once nothing waits, or that phone would get half of the books. */
export async function createJoinCode(env: AppEnv): Promise<string> {
  requireSyncManage(env)
  if (!syncEnabled(env.db) || pendingOutboxCount(env.db) > 0)
    throw newInvalidError('Tunggu sampai semua data terkirim, lalu coba lagi.')
  const { code } = await callAsDevice(env.apiAccess, 'POST', '/api/v1/sync/join-code')
  if (typeof code !== 'string') throw newSyncReplyError()
  return code
}

/** Shared books that came as a backup go on with their group, by a code from one of its phones. */
export async function rejoinGroup(env: AppEnv, code: string): Promise<void> {
  const { db, apiAccess } = await requireBackupOfSharedBooks(env)
  const credential = await fetchCredential(apiAccess, { code: checkJoinCode(code) })
  if (credential.group !== loadSyncSettings(db).group)
    throw new AppError(
      'OTHER_GROUP',
      'Kode ini dari kelompok lain. Minta kode dari HP pengurus kelompok ini.',
    )
  forgetSentQris(db)
  // Off until the server has registered this phone, and perhaps given it another code.
  turnOff(db)
  await apiAccess.credential.save(credential)
  await switchSyncOn(env)
}

/** Or they leave it, and become a new group at the server. */
export async function startNewGroup(env: AppEnv): Promise<void> {
  const { db, apiAccess } = await requireBackupOfSharedBooks(env)
  const credential = await fetchCredential(apiAccess)
  await apiAccess.credential.save(credential)
  inTransaction(db, () => {
    forgetSentQris(db)
    turnOff(db)
    execute(db, 'DELETE FROM sync_outbox')
    saveSyncSettings(db, { group: credential.group, cursor: 0, ownMark: null })
  })
  await switchSyncOn(env)
}

async function requireBackupOfSharedBooks(env: AppEnv): Promise<{ db: AppDatabase; apiAccess: ApiAccess }> {
  requireSyncManage(env)
  await env.syncService.running
  if (!needsJoinCode(env.apiAccess)) throw newInvalidError('HP ini sudah tersambung ke kelompoknya.')
  return env
}
