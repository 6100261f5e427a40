import { editionConfig } from '../../core/config'
import { type AppDatabase, insertRow, queryAll, queryOne } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { stableIdFromKey } from '../../core/ids'
import { nowIso } from '../../core/time'
import { inTheseBooks } from '../../group/group-kind'
import { nextSort } from '../../group/next-sort'
import { todayKeyInZone } from '../../group/settings'
import type { GroupKind } from '../../shared/group-kinds'
import type { FundKind } from '../../shared/labels/cashbook'

/*
 * The group's money lies in cash accounts and is shared out over funds. A fund is no place where money lies,
 * but a share of the whole with a purpose.
 */

/** Stands where a fund's id would, for money that belongs to residents rather than to a fund. */
export const TITIPAN = 'TITIPAN'

export interface DuesFund {
  id: string
  kind: FundKind
  name: string
  /** Whole rupiah to be saved up; 0 without a target. */
  target: number
}

/** A cash account that takes part in the group's cash book. */
export interface BookAccount {
  id: string
  name: string
  type: string
}

/** The same fund has the same id on every phone of the group. */
export const fundIdFor = (locationId: string, code: string): string =>
  stableIdFromKey(`vivov-fund|${locationId}|${code}`)

/**
 * Adds the kind's funds that the location never had; safe to run again. They stand behind those that are there: the
 * general fund stays the same, and with it the money that has no purpose of its own.
 */
export function seedDefaultFunds(db: AppDatabase, locationId: string, groupKind: GroupKind): void {
  const now = nowIso()
  for (const { code, name, kind } of editionConfig.fundTemplates[groupKind]) {
    const id = fundIdFor(locationId, code)
    if (queryOne(db, 'SELECT id FROM vivov_funds WHERE id = ?', [id])) continue
    insertRow(db, 'vivov_funds', {
      id,
      location_id: locationId,
      name,
      kind,
      sort: nextSort(db, 'vivov_funds', locationId),
      created_at: now,
      updated_at: now,
    })
  }
}

/**
 * The fund of a collection or an arisan: "Dana HUT RI", and "Dana HUT RI 2026" beside last year's. Two of one name
 * couldn't be told apart where money is taken from a fund.
 */
export function newFundName(db: AppDatabase, locationId: string, purpose: string): string {
  const name = `Dana ${nameBehindDana(purpose.replace(/^vivov\s+/i, ''))}`
  const year = todayKeyInZone(db).slice(0, 4)
  const ofYear = name.endsWith(year) ? name : `${name} ${year}`
  let free = name
  for (let number = 1; isFundNameTaken(db, locationId, free); number++)
    free = number === 1 ? ofYear : `${ofYear} (${number})`
  return free
}

/** Nothing is called "dana Dana pembangunan". */
export const nameBehindDana = (purpose: string): string => purpose.replace(/^dana\s+/i, '')

export const isFundNameTaken = (
  db: AppDatabase,
  locationId: string,
  name: string,
  byOtherThan = '',
): boolean =>
  queryOne(
    db,
    'SELECT 1 FROM vivov_funds WHERE location_id = ? AND deleted_at IS NULL AND lower(name) = lower(?) AND id <> ?',
    [locationId, name, byOtherThan],
  ) !== undefined

export const listActiveFunds = (db: AppDatabase): DuesFund[] =>
  queryAll(
    db,
    'SELECT id, name, kind, target_idr AS target FROM vivov_funds WHERE deleted_at IS NULL AND active = 1 AND location_id = ? ORDER BY sort, name',
    [requireStoreLocationId(db)],
  )

/** Where money goes that has no purpose of its own. */
export const generalFund = (db: AppDatabase): { id: string; name: string } | undefined =>
  queryOne(
    db,
    "SELECT id, name FROM vivov_funds WHERE deleted_at IS NULL AND active = 1 AND location_id = ? ORDER BY CASE kind WHEN 'UMUM' THEN 0 ELSE 1 END, sort, name LIMIT 1",
    [requireStoreLocationId(db)],
  )

export const generalFundId = (db: AppDatabase): string | undefined => generalFund(db)?.id

export const fallbackFundId = (db: AppDatabase): string => generalFundId(db) ?? TITIPAN

/** An SQL condition on `account_transactions`: the group's arisan has accounts of its own. */
export const onTheseAccounts = (db: AppDatabase): string =>
  `account_id IN (SELECT id FROM cash_accounts WHERE ${inTheseBooks(db, 'location_id')})`

/** One out of use stays while it holds history; couriers carry no money of the group. */
export const listBookCashAccounts = (db: AppDatabase): BookAccount[] =>
  queryAll(
    db,
    `SELECT id, name, type FROM cash_accounts
     WHERE deleted_at IS NULL AND type <> 'COURIER' AND ${inTheseBooks(db, 'location_id')}
       AND (active = 1 OR id IN (SELECT account_id FROM account_transactions))
     ORDER BY CASE type WHEN 'CASH_DRAWER' THEN 0 WHEN 'CASH' THEN 1 WHEN 'BANK' THEN 2 WHEN 'EWALLET' THEN 3 ELSE 4 END,
       created_at, name`,
  )
