/*
 * Turns a pet business's stored settings into an object with all its fields filled in, taking
 * defaults where a value is unusable. Most values are judged singly, but size limits stand or fall
 * together, and a peak range with bad dates is dropped whole. The small helpers below each handle
 * one part of the settings and share no state.
 */
import { asJsonObject } from '../../shared/json'
import { isWholeBetween, wholeOr } from '../../shared/numbers'
import { compareByCodeUnits } from '../../shared/text'
import { hhmmPattern } from '../opening-hours'
import { isBoolean, listOf, normalizeCategories, oneOf, selectedCodes, shortTexts } from './tolerant'

/** What a pet business can offer, and the directory's types for it. */
export const petServiceTypeCatalog = {
  GROOMING: ['hewan.pet-grooming'],
  BOARDING: ['hewan.penitipan-hewan'],
  DAYCARE: ['hewan.penitipan-hewan'],
  SHOP: ['belanja.pet-shop'],
  TRANSPORT: [],
  HOME_GROOMING: ['hewan.pet-grooming'],
}

const MAX_WEIGHT_G = 200_000

export function normalizePetSettings(value: unknown) {
  const stored = asJsonObject(value)
  const [sizes, vaccines] = [asJsonObject(stored.sizes), asJsonObject(stored.vaccines)]
  // Only a value that is not a list brings back the default vaccines. An empty list stays empty,
  // and groups left without a usable text are removed.
  const required = asJsonObject(vaccines.required)
  // Switches compared with `=== true` are off unless stored as true; those compared with `!==
  // false` are on unless stored as false.
  return {
    serviceTypes: selectedCodes(stored.serviceTypes, petServiceTypeCatalog),
    categories: normalizeCategories(stored.categories, petServiceTypeCatalog, {
      petRequired: isBoolean,
      petSizePrice: isBoolean,
      vaccineRequired: isBoolean,
    }),
    sizes: {
      CAT: normalizeSizeLimits(sizes.CAT, { S: 4000, M: 6000 }),
      DOG: normalizeSizeLimits(sizes.DOG, { S: 5000, M: 10_000, L: 25_000 }),
    },
    vaccines: {
      required: {
        CAT: normalizeRequiredVaccines(required.CAT, [['F3', 'F4'], ['RABIES']]),
        DOG: normalizeRequiredVaccines(required.DOG, [['DHPP'], ['RABIES']]),
      },
      minDaysBefore: wholeOr(vaccines.minDaysBefore, 0, 365, 14),
      forGrooming: vaccines.forGrooming === true,
    },
    boarding: normalizeBoarding(asJsonObject(stored.boarding)),
    peak: normalizePeak(asJsonObject(stored.peak)),
    staffSendUpdates: stored.staffSendUpdates !== false,
    home: oneOf(stored.home, ['AUTO', 'TODAY', 'APPOINTMENTS', 'CASHIER']),
  }
}

/** Grams by size. They must rise, so one bad limit brings back all defaults. */
function normalizeSizeLimits(value: unknown, defaults: Record<string, number>): Record<string, number> {
  const limits: Record<string, number> = {}
  let previous = 0
  // The defaults decide which sizes are read and in which order, so a stored XS is ignored.
  for (const size of Object.keys(defaults)) {
    const limit = asJsonObject(value)[size]
    // Each limit must be at least one gram above the last. For cats, S 5000 passes, then M 4000 is
    // below 5001, so both defaults return and the 5000 is lost too.
    if (!isWholeBetween(limit, previous + 1, MAX_WEIGHT_G)) return defaults
    limits[size] = limit
    previous = limit
  }
  return limits
}

/** Of each group one vaccine is enough. */
const normalizeRequiredVaccines = (value: unknown, defaults: string[][]): string[][] =>
  Array.isArray(value)
    ? value.map(group => [...new Set(shortTexts(group, 40))]).filter(group => group.length > 0)
    : defaults

/**
 * Undefined lets the caller choose: the times fall back with `??`, and a range is dropped.
 */
const textLike = (value: unknown, pattern: RegExp): string | undefined =>
  typeof value === 'string' && pattern.test(value) ? value : undefined

/**
 * The lower bounds differ on purpose of meaning: `cancelDays` keeps a stored 0, while
 * `unclaimedDays` starts at 1 and turns 0 into 7.
 */
const normalizeBoarding = (stored: Record<string, unknown>) => ({
  countMode: oneOf(stored.countMode, ['NIGHT', 'DAY']),
  checkInTime: textLike(stored.checkInTime, hhmmPattern) ?? '12:00',
  checkOutTime: textLike(stored.checkOutTime, hhmmPattern) ?? '12:00',
  graceMin: wholeOr(stored.graceMin, 0, 720, 60),
  lateHalfMaxHours: wholeOr(stored.lateHalfMaxHours, 0, 24, 6),
  earlyCheckIn: oneOf(stored.earlyCheckIn, ['FREE', 'HALF']),
  earlyLeaveCharged: stored.earlyLeaveCharged === true,
  cancelDays: wholeOr(stored.cancelDays, 0, 60, 3),
  depositBps: wholeOr(stored.depositBps, 0, 10_000, 0),
  shareKennel: stored.shareKennel !== false,
  unclaimedDays: wholeOr(stored.unclaimedDays, 1, 60, 7),
})

/**
 * The rate may reach 20_000 basis points, which is 200 %, but the deposit stops at 100 %. Dates
 * have a fixed width, so comparing `from + to` sorts by start and then by end.
 */
const normalizePeak = (stored: Record<string, unknown>) => ({
  rateBps: wholeOr(stored.rateBps, 0, 20_000, 2500),
  depositBps: wholeOr(stored.depositBps, 0, 10_000, 5000),
  cancelDays: wholeOr(stored.cancelDays, 0, 60, 7),
  ranges: listOf(stored.ranges)
    .flatMap(range => normalizeRange(asJsonObject(range)) ?? [])
    .sort((a, b) => compareByCodeUnits(a.from + a.to, b.from + b.to)),
})

function normalizeRange(stored: Record<string, unknown>) {
  // Checks the digits and dashes only, not whether the day exists in the calendar.
  const [from, to] = [stored.from, stored.to].map(day => textLike(day, /^\d{4}-\d{2}-\d{2}$/))
  const label = typeof stored.label === 'string' ? stored.label.trim().slice(0, 40) : ''
  // Dates written this way compare as text in the order of time. A range of one day is kept; one
  // from 2025-06-02 to 2025-06-01 is dropped.
  return from && to && from <= to ? { from, to, label } : undefined
}
