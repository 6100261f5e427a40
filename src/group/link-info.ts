import { type AppDatabase, inTransaction, queryAll, reviseRow } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import { nowIso } from '../core/time'
import { businessName } from './business-profile'
import { isArisanGroupLocation } from './group-kind'
import { listOfficersWithBlocks } from './officers'
import { loadPaymentSettings, type TransferAccount } from './payment-settings'
import { loadDuesSettings, saveDuesSettings } from './settings'

/*
 * Residents reach the group through pages at the maker's web service: each member's own page and the public cash
 * report. Whoever knows the code of a page can open it.
 */

/** What the pages tell of the group. The server reads it as it stands. */
export interface ResidentLinkInfo {
  groupName: string
  locationId: string
  payAccounts: TransferAccount[]
  /** Payers are warned of a recent change. */
  payInfoChangedAt: string | null
  officers: { name: string; position: string; phone?: string }[]
  contactName: string | null
  contactPhone: string | null
  showOfficerPhone: boolean
  showPaidHouses: boolean
  madeWith: boolean
}

/** 16 characters that nobody can guess. */
export function newLinkCode(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(12))
  return btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
}

/** Gives the member's page a new address. The old one opens until the server has heard of it. */
export function renewTrackCode(db: AppDatabase, memberId: string): string {
  const code = newLinkCode()
  reviseRow(db, 'vivov_members', memberId, { track_code: code, link_rotated_at: nowIso() })
  return code
}

export function ensureReportCode(db: AppDatabase): string {
  const stored = loadDuesSettings(db).reportCode
  if (stored) return stored
  const reportCode = newLinkCode()
  saveDuesSettings(db, { reportCode })
  return reportCode
}

/** Gives a code to the members who have none; answers how many. */
export function ensureMemberTrackCodes(db: AppDatabase): number {
  const members = queryAll<{ id: string }>(
    db,
    "SELECT id FROM vivov_members WHERE deleted_at IS NULL AND coalesce(track_code, '') = ''",
  )
  if (members.length === 0) return 0
  inTransaction(db, () => {
    for (const { id } of members) reviseRow(db, 'vivov_members', id, { track_code: newLinkCode() })
  })
  return members.length
}

/** Brings what the pages tell up to date; answers whether anything changed. */
export function refreshMemberLinkInfo(db: AppDatabase): boolean {
  // The pages are the main group's: seen from the arisan group they would lose their officers.
  if (isArisanGroupLocation(db)) return false
  const stored = loadDuesSettings(db).link as Partial<ResidentLinkInfo> | undefined
  const link = currentLinkInfo(db, stored)
  // Writing what is the same would send the settings back and forth between the group's phones.
  if (JSON.stringify(link) === JSON.stringify(stored)) return false
  saveDuesSettings(db, { link: { ...link } })
  return true
}

function currentLinkInfo(db: AppDatabase, stored: Partial<ResidentLinkInfo> = {}): ResidentLinkInfo {
  const settings = loadDuesSettings(db)
  const payAccounts = loadPaymentSettings(db)
    .transferAccounts.map(({ bank, number, holder }) => ({
      bank: bank.trim(),
      number: number.trim(),
      holder: holder.trim(),
    }))
    .filter(({ number }) => number !== '')
  const payInfoChanged =
    stored.payAccounts && JSON.stringify(stored.payAccounts) !== JSON.stringify(payAccounts)
  const { linkContactPhone: contactPhone, reportShowPhone: showOfficerPhone } = settings
  return {
    groupName: businessName(db),
    locationId: requireStoreLocationId(db),
    payAccounts,
    payInfoChangedAt: payInfoChanged ? nowIso() : (stored.payInfoChangedAt ?? null),
    officers: publicOfficers(db, showOfficerPhone ? contactPhone : undefined),
    contactName: settings.linkContactName ?? null,
    contactPhone: contactPhone ?? null,
    showOfficerPhone,
    showPaidHouses: settings.reportShowPaid,
    madeWith: settings.madeWith,
  }
}

/** The chair and the treasurer; residents call the treasurer. */
function publicOfficers(db: AppDatabase, phone: string | undefined): ResidentLinkInfo['officers'] {
  const officers = listOfficersWithBlocks(db)
  return ['KETUA', 'BENDAHARA'].flatMap(position => {
    const officer = officers.find(candidate => candidate.position === position)
    if (!officer) return []
    return { name: officer.name, position, ...(position === 'BENDAHARA' && phone && { phone }) }
  })
}
