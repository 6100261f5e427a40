import { queryAll } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { parseJsonList, parseJsonObject, parseJsonStringList } from '../../shared/json'
import { isWholeBetween, proportion } from '../../shared/numbers'
import { amountForQty } from './line-totals'

/** An automatic discount. Each line of a sale gets the one that takes the most off. */
export interface Promotion {
  id: string
  name: string
  type: string
  /** "ALL", "CATEGORY", or else the targets are variants. */
  scope: string
  targetIds: readonly string[]
  /** Basis points, or rupiah per base unit. */
  value: number
  buyQty?: number | null
  getQty?: number | null
  minQtyMilli?: number | null
  usageLimit?: number | null
  usageCount: number
  code?: string | null
  startsAt?: string | null
  endsAt?: string | null
  /** Sunday is 0. */
  daysOfWeek?: readonly number[]
  timeFrom?: string | null
  timeTo?: string | null
}

/** A priced line in base units. */
export interface PromotionLine {
  key: string
  variantId: string
  categoryId: string | null
  unitPrice: number
  qtyMilli: number
}

export interface BestPromotion {
  promotion: Promotion
  amount: number
}

/** The promotions of this phone's location, the oldest first. */
export function loadActivePromotions({ db }: ServiceContext): Promotion[] {
  const location = requireStoreLocationId(db)
  return queryAll<Row<'promotions'>>(
    db,
    'SELECT * FROM promotions WHERE active = 1 AND deleted_at IS NULL ORDER BY rowid',
  )
    .filter(row => parsePromotionLocations(row.location_ids_json)?.includes(location) ?? true)
    .map(promotionFromRow)
}

const promotionFromRow = (row: Row<'promotions'>): Promotion => ({
  id: row.id,
  name: row.name,
  type: row.type,
  scope: row.scope,
  targetIds: parsePromotionTargets(row.target_ids_json),
  value: row.value,
  buyQty: row.buy_qty,
  getQty: row.get_qty,
  minQtyMilli: row.min_qty_milli,
  usageLimit: row.usage_limit,
  usageCount: row.usage_count,
  code: row.code,
  startsAt: row.starts_at,
  endsAt: row.ends_at,
  daysOfWeek: parsePromotionDays(row.days_of_week_json),
  timeFrom: row.time_from,
  timeTo: row.time_to,
})

/** The best promotion of each line that gets one, by the line's key; the earlier one wins when equal. */
export function pickBestPromotions(
  lines: readonly PromotionLine[],
  promotions: readonly Promotion[],
  now: Date,
): Map<string, BestPromotion> {
  const eligible = promotions.filter(promotion => isPromotionEligibleNow(promotion, now))
  const best = new Map<string, BestPromotion>()
  for (const line of lines) {
    for (const promotion of eligible) {
      const amount = promotionAmountForLine(promotion, line)
      if (amount > (best.get(line.key)?.amount ?? 0)) best.set(line.key, { promotion, amount })
    }
  }
  return best
}

export function isPromotionEligibleNow(promotion: Promotion, now: Date): boolean {
  const { startsAt, endsAt, usageLimit, usageCount, code } = promotion
  const starts = parsePromotionInstant(startsAt)
  const ends = parsePromotionInstant(endsAt)
  if (starts !== undefined && now.getTime() < starts) return false
  if (ends !== undefined && now.getTime() > ends) return false
  if (!isInPromotionWindow(now, promotion)) return false
  if (usageLimit != null && usageCount >= usageLimit) return false
  // Nobody types promotion codes here.
  return !code
}

/** A bare day means midnight UTC of that day. */
function parsePromotionInstant(text: string | null | undefined): number | undefined {
  if (!text) return undefined
  const at = Date.parse(/^\d{4}-\d{2}-\d{2}$/.test(text) ? `${text}T00:00:00Z` : text)
  return Number.isNaN(at) ? undefined : at
}

/** Days and hours by the phone's own clock. Hours may run past midnight: they belong to the day they began. */
function isInPromotionWindow(
  now: Date,
  { daysOfWeek, timeFrom, timeTo }: Pick<Promotion, 'daysOfWeek' | 'timeFrom' | 'timeTo'>,
): boolean {
  const minutes = now.getHours() * 60 + now.getMinutes()
  const from = parseClockMinutes(timeFrom) ?? 0
  const to = parseClockMinutes(timeTo) ?? 1440
  let day = now.getDay()
  if (from < to && (minutes < from || minutes >= to)) return false
  if (from > to && minutes < from) {
    if (minutes >= to) return false
    day = (day + 6) % 7
  }
  return !daysOfWeek?.length || daysOfWeek.includes(day)
}

function parseClockMinutes(text: string | null | undefined): number | undefined {
  const [, hours, minutes] = /^(\d{1,2}):(\d{2})$/.exec(text ?? '') ?? []
  const time = Number(hours) * 60 + Number(minutes)
  return Number(minutes) <= 59 && time <= 1440 ? time : undefined
}

export function promotionAmountForLine(promotion: Promotion, line: PromotionLine): number {
  if (!promotionMatchesLine(promotion, line)) return 0
  if (line.qtyMilli < (promotion.minQtyMilli ?? 0)) return 0
  const gross = amountForQty(line.unitPrice, line.qtyMilli)
  return Math.min(gross, fullPromotionAmount(promotion, line, gross))
}

function promotionMatchesLine({ scope, targetIds }: Promotion, line: PromotionLine): boolean {
  if (scope === 'ALL') return true
  const target = scope === 'CATEGORY' ? line.categoryId : line.variantId
  return target !== null && targetIds.includes(target)
}

function fullPromotionAmount(promotion: Promotion, line: PromotionLine, gross: number): number {
  const { type, value, buyQty, getQty } = promotion
  if (type === 'PERCENT_OFF') return proportion(gross, value, 10_000)
  if (type === 'AMOUNT_OFF') return amountForQty(value, line.qtyMilli)
  if (type !== 'BUY_X_GET_Y' || !buyQty || !getQty || buyQty < 0 || getQty < 0) return 0
  const units = Math.floor(line.qtyMilli / 1000)
  return Math.floor(units / (buyQty + getQty)) * getQty * line.unitPrice
}

/** The weekdays of a promotion, or nothing for every day. */
export const parsePromotionDays = (text: string | null | undefined): number[] | undefined => {
  const days = parseJsonObject(text)
  if (!Array.isArray(days) || days.length === 0) return undefined
  return days.filter(day => isWholeBetween(day, 0, 6))
}

export const parsePromotionTargets = (text: string | null | undefined): string[] =>
  parseJsonStringList(text) ?? []

/** The locations of a promotion, or nothing for all of them. */
export const parsePromotionLocations = (value: unknown): string[] | undefined => parseJsonList(value)
