import { type AppDatabase, queryOne } from '../core/database'
import { getSetting } from '../core/settings'
import { syncEnabled } from '../core/sync-settings'
import { AppIdentity } from '../shared/identity'
import { isArisanGroupLocation } from './group-kind'
import { loadDuesSettings } from './settings'

/*
 * The addresses of the residents' pages. A text that gets none leaves the address out.
 */

/** The pages show what synchronisation has brought to the server: without it there are none. */
export const residentLinksActive = syncEnabled

/** This device's setting in which synchronisation keeps the base address that the server named, as `baseUrl`. */
export const PUBLIC_BASE_SETTING = 'serviceOrders.track'

/** Where the pages lie; until the server has told, on its own host. Empty when neither is known. */
export function publicLinkBase(db: AppDatabase): string {
  const told = getSetting<{ baseUrl?: unknown } | null>(db, PUBLIC_BASE_SETTING)?.baseUrl
  if (typeof told === 'string' && told !== '') return told.replace(/\/+$/, '')
  return pagesOfServer(AppIdentity.current.apiBaseAddress)
}

export function pagesOfServer(serverAddress: string): string {
  try {
    const { protocol, hostname } = new URL(serverAddress)
    if (hostname === '') return ''
    const isLocal = hostname === 'localhost' || hostname === '127.0.0.1'
    return `${protocol}//${hostname}${isLocal ? ':8090' : ''}`
  } catch {
    return ''
  }
}

/** The member's own page: bills, receipts, announcements. */
export function memberLinkById(db: AppDatabase, memberId: string): string | undefined {
  if (!residentLinksActive(db)) return undefined
  const sql = 'SELECT track_code FROM vivov_members WHERE id = ? AND deleted_at IS NULL'
  return pageAddress(db, 'c', queryOne<{ track_code: string | null }>(db, sql, [memberId])?.track_code)
}

/**
 * For texts that ask for money. The page names the main group's accounts and its QRIS, so whoever pays into the group's
 * arisan isn't sent there.
 */
export const payingLinkById = (db: AppDatabase, memberId: string): string | undefined =>
  isArisanGroupLocation(db) ? undefined : memberLinkById(db, memberId)

/** The main group's published cash report. It makes no code: `ensureReportCode` does. */
export const publicReportLink = (db: AppDatabase): string | undefined =>
  residentLinksActive(db) && !isArisanGroupLocation(db)
    ? pageAddress(db, 'kas', loadDuesSettings(db).reportCode)
    : undefined

function pageAddress(db: AppDatabase, page: string, code: string | null | undefined): string | undefined {
  const base = publicLinkBase(db)
  return code && base ? `${base}/${page}/${code}` : undefined
}
