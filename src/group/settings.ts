import { editionConfig } from '../core/config'
import type { AppDatabase } from '../core/database'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { getSetting, putSetting } from '../core/settings'
import { appClock, nowIso } from '../core/time'
import { dateKeyInZone, zoneOffsets } from '../shared/dates'
import { newInvalidError } from '../shared/errors'
import { type GroupKind, isGroupKind } from '../shared/group-kinds'
import { asJsonObject, isJsonObject } from '../shared/json'
import { type GreetingCode, greetings, type WorshipCode, worshipWords } from '../shared/labels/group'
import { wholeOr } from '../shared/numbers'

/** What the group decided for itself. Where it decided nothing, the edition's defaults stand here. */
export interface DuesSettings {
  groupKind?: GroupKind
  /** The group's arisan keeps its own books in a location of its own. */
  arisanGroup?: { id: string; setUpAt?: string }
  /** When the first set-up ran; the same for the arisan stands beside its location. */
  setUpAt?: string
  address?: string
  area?: string
  dueDay: number
  draftDaysBefore: number
  shortName?: string
  greeting: GreetingCode
  reminderSteps: readonly number[]
  useCreditAuto: boolean
  /** Cash that a collector takes goes straight into the collector's own account; else collectors open shifts. */
  autoCash: boolean
  collectorQris: boolean
  /** The group's own WhatsApp texts by the key of the text that each replaces. */
  waTexts: Readonly<Record<string, string>>
  zone: string
  worship: WorshipCode
  collectorEmergency: boolean
  reportCode?: string
  linkContactName?: string
  linkContactPhone?: string
  reportShowPhone: boolean
  reportShowPaid: boolean
  madeWith: boolean
  /** As stored; `loadPaymentSettings` reads them. */
  transferAccounts?: readonly unknown[]
  /** Those of the group's arisan. */
  arisanTransferAccounts?: readonly unknown[]
  /** The residents' pages show the group's QRIS. Its picture lies on one phone only. */
  pagesShowQris?: boolean
  /** What the residents' pages tell of the group. */
  link?: Readonly<Record<string, unknown>>
}

const duesSettingsKey = editionConfig.setting

/** Values of a wrong type count as missing: the record may come from another version, and the home must open. */
export function loadDuesSettings(db: AppDatabase): DuesSettings {
  const stored = storedRecord(db)
  const { defaults, cash } = editionConfig
  return {
    groupKind: isGroupKind(stored.groupKind) ? stored.groupKind : undefined,
    arisanGroup: arisanGroup(stored.arisanGroup),
    setUpAt: text(stored.setUpAt),
    address: text(stored.address),
    area: text(stored.area),
    dueDay: wholeOr(stored.dueDay, 1, 28, defaults.due.day),
    draftDaysBefore: wholeOr(stored.draftDaysBefore, -Infinity, Infinity, defaults.due.draftDaysBefore),
    shortName: text(stored.shortName),
    greeting: knownCode(greetings, stored.greeting) ?? defaults.greeting,
    reminderSteps: wholeNumbers(stored.reminderSteps) ?? defaults.reminders.stepsDaysAfterDue,
    useCreditAuto: flag(stored.useCreditAuto) ?? defaults.useCreditAuto,
    autoCash: flag(stored.autoCash) ?? cash.autoCashDefault,
    collectorQris: stored.collectorQris === true,
    waTexts: filledTexts(stored.waTexts),
    zone: knownZone(stored.zone) ?? 'WIB',
    worship: knownCode(worshipWords, stored.worship) ?? 'MASJID',
    collectorEmergency: stored.collectorEmergency === true,
    reportCode: text(stored.reportCode) || undefined,
    linkContactName: text(stored.linkContactName),
    linkContactPhone: text(stored.linkContactPhone),
    reportShowPhone: stored.reportShowPhone === true,
    reportShowPaid: stored.reportShowPaid === true,
    madeWith: stored.madeWith !== false,
    transferAccounts: list(stored.transferAccounts),
    arisanTransferAccounts: list(stored.arisanTransferAccounts),
    pagesShowQris: flag(stored.pagesShowQris),
    link: isJsonObject(stored.link) ? stored.link : undefined,
  }
}

/** Changes the given fields; one that holds an object is replaced whole. */
export function mergeDuesSettings(context: ServiceContext, patch: Partial<DuesSettings>): void {
  requirePermission(context, 'settings.manage')
  saveDuesSettings(context.db, patch)
}

/** Saves without asking for a right, for writers that go by a rule of their own. Whatever the patch doesn't give stays as it is. */
export function saveDuesSettings(db: AppDatabase, patch: Partial<DuesSettings>): void {
  const given = Object.entries(patch).filter(([, value]) => value !== undefined)
  putSetting(db, duesSettingsKey, { ...storedRecord(db), ...Object.fromEntries(given) }, nowIso())
}

export const businessTimeZone = (db: AppDatabase): string => loadDuesSettings(db).zone

/** Today as the group counts it, whatever zone the phone is set to. */
export const todayKeyInZone = (db: AppDatabase): string => dateKeyInZone(appClock(), businessTimeZone(db))

/** The present month, counted in the same way: "2025-01". */
export const presentMonth = (db: AppDatabase): string => todayKeyInZone(db).slice(0, 7)

const storedRecord = (db: AppDatabase): JsonRecord => asJsonObject(getSetting(db, duesSettingsKey))

type JsonRecord = Readonly<Record<string, unknown>>

const text = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)

const list = (value: unknown): unknown[] | undefined => (Array.isArray(value) ? value : undefined)

const flag = (value: unknown): boolean | undefined => (typeof value === 'boolean' ? value : undefined)

const wholeNumbers = (value: unknown): number[] | undefined =>
  Array.isArray(value) ? value.filter(Number.isFinite).map(Math.trunc) : undefined

const knownCode = <Code extends string>(table: readonly { code: Code }[], value: unknown): Code | undefined =>
  table.find(entry => entry.code === value)?.code

const knownZone = (value: unknown): string | undefined =>
  Object.keys(zoneOffsets).find(zone => zone === value)

const filledTexts = (value: unknown): Record<string, string> =>
  Object.fromEntries(
    Object.entries(asJsonObject(value)).filter(
      (entry): entry is [string, string] => typeof entry[1] === 'string' && entry[1].trim() !== '',
    ),
  )

function arisanGroup(value: unknown): DuesSettings['arisanGroup'] {
  const { id, setUpAt } = asJsonObject(value)
  return typeof id === 'string' ? { id, setUpAt: text(setUpAt) } : undefined
}

/** Which kind of place of worship the group has: gifts are called by its word. */
export function setWorshipKind(context: ServiceContext, code: string): void {
  const worship = worshipWords.find(words => words.code === code)
  if (!worship) throw newInvalidError('Jenis rumah ibadah tidak dikenal')
  mergeDuesSettings(context, { worship: worship.code })
}
