import { type AppDatabase, queryAll, queryOne, updateRows } from '../../core/database'
import { findDefaultLocationId } from '../../core/device-location'
import type { Row } from '../../core/schema/rows'
import { activeDeviceCode, heardUntil } from '../../core/sync-settings'
import { dropFromOutbox } from '../../sync/pages/rows'
import {
  heardOpeningOf,
  noteBeginningTakenBack,
  noteHeardOpening,
  noteOlderOpenings,
  notesOpenings,
  openingBalanceOf,
} from '../ledger/opening-changes'
import {
  type Closing,
  listUnheardReports,
  recallReports,
  withdraw,
  withdrawDifferences,
  withdrawEntries,
} from './withdrawals'

/*
 * The books begin once: with typed opening balances, with one old cash book, or with the count of a first report. Each
 * tells of the same money. So of a beginning and a report that didn't know of each other, and of two reports, the one
 * that reached the server first stands, and the phone that comes later takes its own back.
 */

type Pulled<Table extends 'cash_accounts' | 'vivov_cash_links' | 'vivov_closings'> = Partial<Row<Table>>

export function yieldToOpeningBalance(
  db: AppDatabase,
  accountId: string,
  { opening_balance: amount = 0, location_id }: Pulled<'cash_accounts'>,
  was: Pulled<'cash_accounts'> | null | undefined,
): void {
  noteHeardOpening(db, accountId, amount)
  if (amount === (was?.opening_balance ?? 0)) return
  const isSameBook = isBookOf(db, location_id)
  if (amount !== openingBalanceOf(db, accountId)) recallReports(db, isSameBook)
  // What two phones typed is merged, but an old book tells of the same money.
  const hasOldBook = listUnheardShares(db, isSameBook).some(share => share.fee_code === 'IMPOR')
  if (amount !== 0 && hasOldBook) takeBeginningBack(db, location_id)
}

/** The fund's share in typed opening balances, or an entry of an old cash book. */
export function yieldToOpeningShare(db: AppDatabase, id: string, pulled: Pulled<'vivov_cash_links'>): void {
  const { fee_code, fund_id = '', amount_idr = 0 } = pulled
  if (fee_code !== 'SALDO_AWAL' && fee_code !== 'IMPOR') return
  if (queryOne(db, 'SELECT 1 FROM vivov_cash_links WHERE id = ? AND amount_idr = ?', [id, amount_idr])) return
  const fund = queryOne<Row<'vivov_funds'>>(db, 'SELECT * FROM vivov_funds WHERE id = ?', [fund_id])
  if (!fund) return
  const isSameBook = isBookOf(db, fund.location_id)
  recallReports(db, isSameBook)
  if (fee_code === 'IMPOR') takeBeginningBack(db, fund.location_id)
}

/** One that was sent to the chair counts too: it is published as it was sent. */
export function yieldToReport(db: AppDatabase, id: string, pulled: Pulled<'vivov_closings'>): void {
  const mine = queryOne<Closing>(db, 'SELECT * FROM vivov_closings WHERE id = ?', [id])
  if (!pulled.snapshot_json || (mine?.status === 'TERBIT' && pulled.status !== 'TERBIT')) return
  const isSameBook = isBookOf(db, pulled.location_id)
  const isOwn = listUnheardReports(db, isSameBook).some(report => report.id === id)
  const isKnown = mine?.snapshot_json != null && (!isOwn || mine.text_hash === pulled.text_hash)
  if (isOwn) withdrawDifferences(db, id)
  dropFromOutbox(db, 'vivov_closings', id)
  takeBeginningBack(db, pulled.location_id, pulled.period)
  if (!isKnown) recallReports(db, report => report.id !== id && isSameBook(report))
}

type OfBook = (row: { location_id: string | null }) => boolean

/** What names no location is the main group's. Its arisan may be so new that this phone hasn't heard of it. */
function isBookOf(db: AppDatabase, location: string | null | undefined): OfBook {
  const main = findDefaultLocationId(db)
  return row => (row.location_id ?? main) === (location ?? main)
}

/** The period is that of the report for which it goes. */
function takeBeginningBack(db: AppDatabase, location: string | null | undefined, period = ''): void {
  const isSameBook = isBookOf(db, location)
  const shares = listUnheardShares(db, isSameBook)
  if (shares.length > 0) noteBeginningTakenBack(db, location ?? findDefaultLocationId(db) ?? '', period)
  for (const { id } of shares) {
    withdrawEntries(db, ['vivov_import'], id)
    withdraw(db, 'vivov_cash_links', 'id = ?', id)
  }
  for (const { id, opening_balance } of queryAll<Row<'cash_accounts'>>(
    db,
    'SELECT * FROM cash_accounts',
  ).filter(isSameBook)) {
    const heard = heardOpeningOf(db, id)
    if (heard !== opening_balance) updateRows(db, 'cash_accounts', { opening_balance: heard }, 'id = ?', [id])
  }
}

/** At the first start after an update. Nothing tells by which amounts the others go beside an old book that they know. */
export function noteOpeningsOfOlderVersion(db: AppDatabase): void {
  if (notesOpenings(db)) return
  const shares = listUnheardShares(db, () => true)
  const knownBook = "SELECT 1 FROM vivov_cash_links WHERE fee_code = 'IMPOR' AND created_at < ?"
  const accounts = queryOne(db, knownBook, [heardUntil(db)])
    ? []
    : queryAll<Row<'cash_accounts'>>(db, 'SELECT * FROM cash_accounts')
  const setSince = accounts.filter(({ location_id }) => shares.some(isBookOf(db, location_id)))
  noteOlderOpenings(
    db,
    setSince.map(({ id }) => id),
  )
}

const listUnheardShares = (db: AppDatabase, isSameBook: OfBook) =>
  queryAll<{ id: string; fee_code: string; location_id: string | null }>(
    db,
    `SELECT l.id, l.fee_code, f.location_id FROM sync_outbox o
     JOIN vivov_cash_links l ON l.id = o.row_id JOIN vivov_funds f ON f.id = l.fund_id
     WHERE o.table_name = 'vivov_cash_links' AND l.fee_code IN ('SALDO_AWAL', 'IMPOR')
       AND l.device_code = ? AND l.created_at >= ?`,
    [activeDeviceCode(db) ?? null, heardUntil(db)],
  ).filter(isSameBook)
