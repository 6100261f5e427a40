import { type AppDatabase, insertRow, queryOne, reviseRow } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import { newId } from '../core/ids'
import type { Row } from '../core/schema/rows'
import { hasPermission, type ServiceContext } from '../core/service-context'
import { getSetting } from '../core/settings'
import { nowIso } from '../core/time'
import { inTheseBooks } from '../group/group-kind'
import { AppError, newInvalidError, newNotFoundError } from '../shared/errors'

export type CashAccount = Row<'cash_accounts'>

/** Into an account, a drawer or a shift, or out of it. */
export type CashDirection = 'IN' | 'OUT'

export type AccountCategory =
  'SALE' | 'REFUND' | 'EXPENSE' | 'TRANSFER' | 'CASH_IN' | 'CASH_OUT' | 'OTHER_IN' | 'OTHER_OUT'

type NewAccountTransaction = Omit<
  Row<'account_transactions'>,
  'id' | 'direction' | 'category' | 'transfer_group_id' | 'created_at'
> & {
  id?: string
  direction: CashDirection
  category: AccountCategory
  transfer_group_id?: string
}

/**
 * Books money on an account. The ledger only grows: a mistake is answered by a row in the other direction.
 * Nothing to book is no error, so that callers can pass a computed difference.
 */
export function insertAccountTransaction(db: AppDatabase, transaction: NewAccountTransaction): void {
  if (transaction.amount <= 0) return
  insertRow(db, 'account_transactions', {
    ...transaction,
    id: transaction.id ?? newId(),
    created_at: nowIso(),
  })
}

/** By the books, now or before an instant. */
export const accountBalance = (db: AppDatabase, id: string, before = '~'): number =>
  queryOne<{ balance: number }>(
    db,
    `SELECT opening_balance + coalesce((SELECT sum(iif(direction = 'IN', amount, -amount))
       FROM account_transactions WHERE account_id = ?1 AND at < ?2), 0) AS balance
     FROM cash_accounts WHERE id = ?1`,
    [id, before],
  )?.balance ?? 0

/**
 * Whether nobody has told yet what the group held before it used the program: by opening balances, an old cash book or a
 * first report.
 */
export const openingIsMissing = (db: AppDatabase): boolean =>
  queryOne(
    db,
    `SELECT 1 FROM cash_accounts WHERE opening_balance <> 0 AND ${inTheseBooks(db, 'location_id')}
     UNION ALL SELECT 1 FROM vivov_closings WHERE status = 'TERBIT' AND deleted_at IS NULL AND location_id = ?
     UNION ALL SELECT 1 FROM account_transactions t JOIN cash_accounts a ON a.id = t.account_id
       WHERE t.ref_type = 'vivov_import' AND ${inTheseBooks(db, 'a.location_id')} LIMIT 1`,
    [requireStoreLocationId(db)],
  ) === undefined

/** Whether the signed-in officer can correct an opening balance that somebody typed too large. */
export const canLowerOpening = (context: ServiceContext, accountId: string): boolean =>
  hasPermission(context, 'settings.manage') &&
  !hasReport(context.db) &&
  queryOne(context.db, 'SELECT 1 FROM cash_accounts WHERE id = ? AND opening_balance > 0', [accountId]) !==
    undefined

/** Whether a report is published, or waits for the chair: it tells what the group began with. */
export const hasReport = (db: AppDatabase): boolean =>
  queryOne(
    db,
    'SELECT 1 FROM vivov_closings WHERE snapshot_json IS NOT NULL AND deleted_at IS NULL AND location_id = ?',
    [requireStoreLocationId(db)],
  ) !== undefined

export function requireActiveCashAccount(db: AppDatabase, id: string): CashAccount {
  const account = queryOne<CashAccount>(
    db,
    'SELECT * FROM cash_accounts WHERE id = ? AND deleted_at IS NULL',
    [id],
  )
  if (!account) throw newNotFoundError('Akun kas/bank')
  if (account.active !== 1) throw newInvalidError(`Akun "${account.name}" nonaktif`)
  return account
}

/** The account into which money paid by this method goes. */
export function resolvePaymentCashAccountId(db: AppDatabase, method: string): string {
  if (method === 'STORE_CREDIT') throw newInvalidError('Saldo pelanggan tidak masuk ke akun kas/bank')
  if (method === 'GIFT_CARD') throw newInvalidError('Gift card tidak masuk ke akun kas/bank')
  const chosen = chosenAccountId(db, method)
  if (method === 'CASH') {
    // A drawer may have been chosen on another location's phone: cash lies in the drawer at hand.
    return chosen && isOutsideDrawers(db, chosen)
      ? chosen
      : ensureLocationDrawerAccount(db, requireStoreLocationId(db))
  }
  const account = chosen ?? firstBankAccountId(db)
  if (!account) throw new AppError('SETUP_REQUIRED', `Akun kas untuk metode ${method} belum diatur`)
  return account
}

/** For questions, which make and adopt nothing. */
export const findLocationDrawer = (db: AppDatabase, locationId: string): CashAccount | undefined =>
  firstDrawer(db, 'location_id = ?', [locationId]) ??
  firstDrawer(db, 'location_id IS NULL AND ? IN (SELECT id FROM locations WHERE is_default = 1)', [
    locationId,
  ])

/** The account of a location's cash drawer, made when it is first needed. */
export function ensureLocationDrawerAccount(db: AppDatabase, locationId: string): string {
  return (
    firstDrawer(db, 'location_id = ?', [locationId])?.id ??
    adoptUnassignedDrawer(db, locationId) ??
    createDrawerAccount(db, locationId)
  )
}

/** The drawer from the first set-up belongs to no location yet: the default location takes it over. */
function adoptUnassignedDrawer(db: AppDatabase, locationId: string): string | undefined {
  if (!queryOne(db, 'SELECT 1 FROM locations WHERE id = ? AND is_default = 1', [locationId])) return undefined
  const drawer = firstDrawer(db, 'location_id IS NULL')
  if (!drawer) return undefined
  reviseRow(db, 'cash_accounts', drawer.id, { location_id: locationId })
  return drawer.id
}

/** The id follows from the location, so that the drawers that two phones make are one. */
function createDrawerAccount(db: AppDatabase, locationId: string): string {
  const id = `drawer-${locationId}`
  if (queryOne(db, 'SELECT 1 FROM cash_accounts WHERE id = ?', [id])) return id
  const location = queryOne<{ name: string }>(db, 'SELECT name FROM locations WHERE id = ?', [locationId])
  const now = nowIso()
  insertRow(db, 'cash_accounts', {
    id,
    name: `Kas outlet ${location?.name ?? ''}`.trim(),
    type: 'CASH_DRAWER',
    location_id: locationId,
    created_at: now,
    updated_at: now,
  })
  return id
}

const firstDrawer = (db: AppDatabase, condition: string, values: string[] = []) =>
  queryOne<CashAccount>(
    db,
    `SELECT * FROM cash_accounts WHERE type = 'CASH_DRAWER' AND deleted_at IS NULL AND ${condition} ORDER BY is_default DESC, created_at, id LIMIT 1`,
    values,
  )

function chosenAccountId(db: AppDatabase, method: string): string | undefined {
  const chosen = getSetting<Record<string, unknown> | null>(db, 'finance.paymentAccounts')?.[method]
  if (typeof chosen !== 'string' || chosen === '') return undefined
  const ofOtherGroup = `SELECT 1 FROM cash_accounts WHERE id = ? AND NOT ${inTheseBooks(db, 'location_id')}`
  return queryOne(db, ofOtherGroup, [chosen]) ? undefined : chosen
}

const isOutsideDrawers = (db: AppDatabase, accountId: string): boolean =>
  queryOne(db, "SELECT 1 FROM cash_accounts WHERE id = ? AND type <> 'CASH_DRAWER'", [accountId]) !==
  undefined

/** One that is out of use only when there is no other: money that came in must be recorded. */
const firstBankAccountId = (db: AppDatabase): string | undefined =>
  queryOne<{ id: string }>(
    db,
    `SELECT id FROM cash_accounts WHERE type = 'BANK' AND ${inTheseBooks(db, 'location_id')}
     ORDER BY active = 1 AND deleted_at IS NULL DESC, is_default = 1 DESC, rowid LIMIT 1`,
  )?.id
