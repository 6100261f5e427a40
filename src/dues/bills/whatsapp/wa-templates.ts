import { editionConfig } from '../../../core/config'
import type { WaTextKey } from '../../../core/config/vivov-texts'
import type { AppDatabase } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import { appClock } from '../../../core/time'
import { communityShortName } from '../../../group/group-name'
import { listOfficersWithBlocks, officerPositionLabel } from '../../../group/officers'
import { loadPaymentSettings } from '../../../group/payment-settings'
import { loadDuesSettings } from '../../../group/settings'
import { wallClockInZone } from '../../../shared/dates'
import type { GreetingCode } from '../../../shared/labels/group'

/** What fills the words in braces; one without a value leaves its place empty. */
export type WaValues = Readonly<Record<string, string | undefined>>

/** Each of these texts also exists without the lines about the payer's own page, for groups that have none. */
type LinkedTextKey = 'bill' | 'reminder' | 'receipt' | 'campaignBill'

export function renderWaText(db: AppDatabase, key: LinkedTextKey, values: WaValues): string {
  return renderWaTemplate(waTemplate(db, values.tautan === undefined ? `${key}NoLink` : key), values)
}

/** The group's own text, or the edition's. */
export const waTemplate = (db: AppDatabase, key: WaTextKey): string =>
  loadDuesSettings(db).waTexts[key] ?? editionConfig.waTexts[key]

/** A line that would hold nothing but empty values is left out. */
export function renderWaTemplate(template: string, values: WaValues): string {
  const filled = (placeholder: string) => values[placeholder.slice(1, -1)] ?? ''
  return template
    .split('\n')
    .filter(line => {
      const placeholders = line.match(PLACEHOLDERS)
      return !placeholders || placeholders.some(placeholder => filled(placeholder) !== '')
    })
    .flatMap(line => line.replace(PLACEHOLDERS, filled).split('\n'))
    .map(line => line.replace(/ {2,}/g, ' ').trim())
    .join('\n')
}

const PLACEHOLDERS = /\{[a-z_]+\}/g

/** What all texts of one officer have in common. */
export function groupWaValues(context: ServiceContext): WaValues {
  const { db } = context
  const { greeting, zone } = loadDuesSettings(db)
  return {
    salam: greetingForHour(greeting, wallClockInZone(appClock(), zone).getUTCHours()),
    kelompok: communityShortName(db),
    ...waysToPay(db),
    ...waSignature(context),
  }
}

export function greetingForHour(greeting: GreetingCode, hour: number): string {
  if (greeting === 'ASSALAMUALAIKUM') return 'Assalamualaikum'
  if (greeting === 'TANPA') return ''
  if (hour >= 4 && hour <= 10) return 'Selamat pagi'
  if (hour >= 11 && hour <= 14) return 'Selamat siang'
  return hour >= 15 && hour <= 17 ? 'Selamat sore' : 'Selamat malam'
}

/** Who writes: an officer by position, other staff by their role. */
function waSignature({ db, user }: ServiceContext): { bendahara: string; jabatan: string } {
  const officer = listOfficersWithBlocks(db).find(({ userId }) => userId === user.id)
  const title = officer ? officerPositionLabel(officer.position) : titleOfRole(user.systemRole)
  return { bendahara: officer?.name ?? user.name, jabatan: `${title} ${communityShortName(db)}`.trim() }
}

function titleOfRole(systemRole: string | null): string {
  if (systemRole === 'SUPERVISOR') return 'Ketua'
  return systemRole === 'PETUGAS' ? 'Penagih' : 'Bendahara'
}

/** `cara_bayar` stands above the address of the payer's own page. */
function waysToPay(db: AppDatabase): { rekening: string; cara_bayar: string } {
  const rekening = transferAccountsText(db)
  const transfer = rekening && `Transfer ke ${rekening}`
  if (loadDuesSettings(db).pagesShowQris)
    return { rekening, cara_bayar: `${transfer ? `${transfer} atau` : 'Bayar dengan'} QRIS di tautan ini:` }
  return { rekening, cara_bayar: `${transfer && `${transfer}. `}Tagihan bisa dilihat di tautan ini:` }
}

const transferAccountsText = (db: AppDatabase): string =>
  loadPaymentSettings(db)
    .transferAccounts.map(({ bank, number, holder }) =>
      joinFilled([bank, number, holder && `a.n. ${holder}`], ' '),
    )
    .filter(account => account !== '')
    .join(' atau ')

const joinFilled = (parts: readonly string[], separator: string): string =>
  parts.filter(part => part.trim() !== '').join(separator)
