import { sha256 } from '@noble/hashes/sha2.js'
import { utf8ToBytes } from '@noble/hashes/utils.js'
import {
  type AppDatabase,
  insertRow,
  inTransaction,
  queryAll,
  queryOne,
  sqlPlaceholders,
} from '../core/database'
import { stableIdFromKey } from '../core/ids'
import type { ServiceContext } from '../core/service-context'
import { formatUtcTimestamp } from '../core/time'
import { daysInMonth, formatYmdKey } from '../shared/dates'
import { postLoyaltyPoints } from './loyalty-points'
import { type BirthdayVoucherRule, type LoyaltyTier, loadLoyaltySettings } from './loyalty-settings'

const DAY_MS = 24 * 60 * 60 * 1000
/** Who comes a few days late still gets the present. */
const LAST_DAY = 6

interface Birthday {
  customerId: string
  tier: LoyaltyTier
  year: number
  /** Names the present on every device, so that nobody gets it twice. */
  key: string
}

/** Gives members points and vouchers around their birthday, once a year. */
export function grantBirthdayRewards(context: ServiceContext, now: Date): void {
  const { db } = context
  const tiers = loadLoyaltySettings(context).tiers.filter(
    tier => tier.birthdayPoints >= 1 || tier.birthdayVoucher,
  )
  if (tiers.length === 0) return
  inTransaction(db, () => {
    const members = queryAll<{ id: string; birth_date: string; tier: string }>(
      db,
      `SELECT id, birth_date, tier FROM customers WHERE deleted_at IS NULL AND merged_into IS NULL AND birth_date IS NOT NULL AND tier IN (${sqlPlaceholders(tiers)})`,
      tiers.map(tier => tier.key),
    )
    for (const member of members) {
      const year = birthdayInWindow(member.birth_date, now)
      if (year === undefined) continue
      const tier = tiers.find(({ key }) => key === member.tier)!
      const birthday = { customerId: member.id, tier, year, key: `birthday:${member.id}:${year}` }
      grantPoints(context, birthday, now)
      if (tier.birthdayVoucher) issueVoucher(db, birthday, tier.birthdayVoucher, now)
    }
  })
}

function grantPoints(context: ServiceContext, { customerId, tier, year, key }: Birthday, now: Date): void {
  const id = stableIdFromKey(key)
  if (tier.birthdayPoints < 1) return
  if (queryOne(context.db, 'SELECT id FROM loyalty_ledger WHERE id = ?', [id])) return
  postLoyaltyPoints(context, {
    id,
    customerId,
    points: tier.birthdayPoints,
    kind: 'EARN',
    note: `Bonus ulang tahun ${year} (${tier.name})`,
    refType: 'birthday_bonus',
    refId: String(year),
    at: formatUtcTimestamp(now),
  })
}

function issueVoucher(
  db: AppDatabase,
  { customerId, year, key }: Birthday,
  rule: BirthdayVoucherRule,
  now: Date,
): void {
  const id = stableIdFromKey(`${key}:voucher`)
  if (queryOne(db, 'SELECT id FROM loyalty_vouchers WHERE id = ?', [id])) return
  const at = formatUtcTimestamp(now)
  insertRow(db, 'loyalty_vouchers', {
    id,
    code: birthdayVoucherCode(key),
    customer_id: customerId,
    source: 'BIRTHDAY',
    kind: rule.kind,
    value: rule.value,
    max_discount: rule.maxDiscount,
    min_spend: rule.minSpend,
    valid_from: at,
    expires_at: formatUtcTimestamp(new Date(now.getTime() + rule.validDays * DAY_MS)),
    note: `Voucher ulang tahun ${year}`,
    created_at: at,
    updated_at: at,
  })
}

/** Without letters and digits that look alike. */
const ALPHABET = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'

/** The same code on every device. */
function birthdayVoucherCode(key: string): string {
  const digest = sha256(utf8ToBytes(`voucher:${key}`))
  return `B${[...digest.slice(0, 7)].map(byte => ALPHABET[byte % 32]).join('')}`
}

/** The year whose birthday is today or was in the last days: in early January it can be the old year. */
function birthdayInWindow(birthDate: string, now: Date): number | undefined {
  const [, month, day] = (/^\d{4}-(\d{2})-(\d{2})$/.exec(birthDate) ?? []).map(Number)
  if (!(month >= 1 && month <= 12 && day >= 1 && day <= 31)) return undefined
  const today = formatYmdKey(now)
  return [now.getFullYear(), now.getFullYear() - 1].find(year => {
    // Who was born on 29 February celebrates on the 28th in other years.
    const first = Math.min(day, daysInMonth(year, month))
    const dayKey = (date: number) => formatYmdKey(new Date(year, month - 1, date))
    return dayKey(first) <= today && today <= dayKey(first + LAST_DAY)
  })
}
