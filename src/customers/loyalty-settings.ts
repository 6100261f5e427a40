import type { ServiceContext } from '../core/service-context'
import { getSetting } from '../core/settings'
import { isModuleEnabled } from '../group/modules'
import { isJsonObject } from '../shared/json'
import { isWholeBetween } from '../shared/numbers'

/** How customers earn points. The programme is off until another device of the group sends its settings. */
export interface LoyaltySettings {
  enabled: boolean
  /** The rupiah that earn one point. */
  earnPerRupiah: number
  /** A smaller sale earns nothing. */
  minSpend: number
  redeemValue: number
  minRedeem: number
  /** 0 keeps points for ever. */
  expiryMonths: number
  tiers: readonly LoyaltyTier[]
}

export interface LoyaltyTier {
  key: string
  name: string
  /** What a customer spends in a year to get here. */
  minSpendYear: number
  /** 12500 earns 1.25 times the points. */
  multiplierBps: number
  discountBps: number
  birthdayPoints: number
  birthdayVoucher?: BirthdayVoucherRule
}

export interface BirthdayVoucherRule {
  kind: 'AMOUNT' | 'PERCENT'
  /** Rupiah or basis points. */
  value: number
  maxDiscount: number | null
  minSpend: number
  validDays: number
}

const tier = (key: string, name: string, minSpendYear: number, multiplierBps: number): LoyaltyTier => ({
  key,
  name,
  minSpendYear,
  multiplierBps,
  discountBps: 0,
  birthdayPoints: 0,
})

const DEFAULTS: LoyaltySettings = {
  enabled: false,
  earnPerRupiah: 10_000,
  minSpend: 0,
  redeemValue: 100,
  minRedeem: 10,
  expiryMonths: 12,
  tiers: [
    tier('SILVER', 'Silver', 0, 10_000),
    tier('GOLD', 'Gold', 5_000_000, 12_500),
    tier('PLATINUM', 'Platinum', 15_000_000, 15_000),
  ],
}

/** One value that can't be right switches the whole programme off: points are worth money. */
export function loadLoyaltySettings({ db }: ServiceContext): LoyaltySettings {
  const stored = getSetting(db, 'loyalty')
  if (!isJsonObject(stored)) return DEFAULTS
  try {
    return readLoyaltySettings(stored)
  } catch (error) {
    if (error instanceof UnreadableValue) return DEFAULTS
    throw error
  }
}

export const isLoyaltyEnabled = (context: ServiceContext): boolean =>
  isModuleEnabled(context, 'loyalty') && loadLoyaltySettings(context).enabled

class UnreadableValue extends Error {}

type JsonRecord = Readonly<Record<string, unknown>>

const readLoyaltySettings = (stored: JsonRecord): LoyaltySettings => ({
  enabled: stored.enabled === undefined ? DEFAULTS.enabled : need(stored.enabled, isBoolean),
  tiers: stored.tiers == null ? DEFAULTS.tiers : need(stored.tiers, Array.isArray).map(readTier),
  earnPerRupiah: amount(stored, 'earnPerRupiah', 1),
  minSpend: amount(stored, 'minSpend', 0),
  redeemValue: amount(stored, 'redeemValue', 1),
  minRedeem: amount(stored, 'minRedeem', 1),
  expiryMonths: amount(stored, 'expiryMonths', 0),
})

function amount(
  stored: JsonRecord,
  key: 'earnPerRupiah' | 'minSpend' | 'redeemValue' | 'minRedeem' | 'expiryMonths',
  least: number,
): number {
  if (stored[key] === undefined) return DEFAULTS[key]
  return need(stored[key], (value): value is number => isWholeBetween(value, least))
}

function readTier(value: unknown): LoyaltyTier {
  const stored = need(value, isJsonObject)
  return {
    key: need(stored.key, isText).trim().toUpperCase().replace(/\s+/g, '_'),
    name: need(stored.name, isText).trim(),
    minSpendYear: need(stored.minSpendYear, isWhole),
    multiplierBps: need(stored.multiplierBps, isWhole),
    discountBps: need(stored.discountBps ?? 0, isWhole),
    birthdayPoints: need(stored.birthdayPoints ?? 0, isWhole),
    birthdayVoucher: readBirthdayVoucher(stored.birthdayVoucher),
  }
}

function readBirthdayVoucher(stored: unknown): BirthdayVoucherRule | undefined {
  if (!isJsonObject(stored)) return undefined
  const { kind, value } = stored
  if ((kind !== 'AMOUNT' && kind !== 'PERCENT') || !isWholeBetween(value, 1)) return undefined
  return {
    kind,
    value,
    maxDiscount: stored.maxDiscount == null ? null : need(stored.maxDiscount, isWhole),
    minSpend: need(stored.minSpend ?? 0, isWhole),
    validDays: need(stored.validDays ?? 30, isWhole),
  }
}

function need<T>(value: unknown, is: (value: unknown) => value is T): T {
  if (!is(value)) throw new UnreadableValue()
  return value
}

const isBoolean = (value: unknown): value is boolean => typeof value === 'boolean'
const isText = (value: unknown): value is string => typeof value === 'string'
const isWhole = (value: unknown): value is number => Number.isSafeInteger(value)
