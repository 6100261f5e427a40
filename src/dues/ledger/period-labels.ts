import { type AppDatabase, queryAll, queryOne } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import { inTheseBooks } from '../../group/group-kind'
import { parseBillPeriod } from '../../shared/bill-periods'
import { parseJsonObject } from '../../shared/json'
import { linkTexts } from '../../shared/labels/community'
import { formatPeriodLabel } from '../../shared/periods'

/** What a bill is for, in words. */
export function describeBillPeriod(db: AppDatabase, text: string): string {
  const period = parseBillPeriod(text)
  switch (period.kind) {
    case 'month':
      return formatPeriodLabel(period.month)
    case 'campaign':
      return findCampaign(db, period.code)?.name ?? period.code
    case 'arisan':
      return `Setoran ${arisanName(db, period.code)} putaran ${period.round}`
    case 'opening':
      return linkTexts.importOpening
    case 'other':
      return text
  }
}

/** In these books: those of the group's arisan can have the same code, given on a phone that hadn't heard of it. */
export const findCampaign = (
  db: AppDatabase,
  code: string,
): Pick<Row<'vivov_campaigns'>, 'name' | 'purpose'> | undefined =>
  queryOne(
    db,
    `SELECT name, purpose FROM vivov_campaigns
     WHERE code = ? AND deleted_at IS NULL AND ${inTheseBooks(db, 'location_id')}`,
    [code],
  )

/** The same for an arisan. */
export const findArisan = (db: AppDatabase, code: string) =>
  queryAll<Pick<Row<'vivov_arisans'>, 'name' | 'fund_id' | 'schedule_json'>>(
    db,
    `SELECT name, fund_id, schedule_json FROM vivov_arisans
     WHERE deleted_at IS NULL AND ${inTheseBooks(db, 'location_id')}`,
  ).find(({ schedule_json }) => parseJsonObject<{ code?: unknown } | null>(schedule_json)?.code === code)

export const arisanName = (db: AppDatabase, code: string): string => findArisan(db, code)?.name ?? 'arisan'

/** A campaign's name without the word that the sentence around it says already. */
export const stripVivovPrefix = (name: string): string =>
  name.replace(/^\s*vivov\s+(khusus\s+)?/i, '').trim() || name
