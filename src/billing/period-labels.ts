import { editionConfig } from '../core/config'
import { type AppDatabase, queryAll, queryOne } from '../core/database'
import type { Row } from '../core/schema/rows'
import { parseJsonObject } from '../shared/json'
import { formatPeriodLabel } from '../shared/periods'

/*
 * A bill is for a month ("2025-03"), or it stands apart from the months: "X:" and the code of a campaign, "A:"
 * with the code of an arisan and its round ("A:K1-3"), "O:" for what was owed before the program came.
 */

const monthCode = /^\d{4}-(0[1-9]|1[0-2])$/

export const isMonthPeriodCode = (period: string): boolean => monthCode.test(period)

/** What a bill is for, in words. */
export function describeBillPeriod(db: AppDatabase, period: string): string {
  if (isMonthPeriodCode(period)) return formatPeriodLabel(period)
  const code = period.slice(2)
  if (period.startsWith('X:')) return findCampaign(db, code)?.name ?? code
  if (period.startsWith('A:')) return arisanRoundLabel(db, code)
  return period.startsWith('O:') ? editionConfig.linkTexts.importOpening : period
}

export const findCampaign = (
  db: AppDatabase,
  code: string,
): Pick<Row<'vivov_campaigns'>, 'name' | 'purpose'> | undefined =>
  queryOne(db, 'SELECT name, purpose FROM vivov_campaigns WHERE code = ? AND deleted_at IS NULL', [code])

function arisanRoundLabel(db: AppDatabase, code: string): string {
  const { arisan, round } = findArisanRound(db, code)
  return `Setoran ${arisan?.name ?? 'arisan'} putaran ${round}`
}

/** The arisan behind a code such as "K1-3", and which of its rounds. */
export function findArisanRound(db: AppDatabase, code: string) {
  // The round stands behind the last hyphen: the arisan's own code may have some.
  const hyphen = code.lastIndexOf('-')
  const [arisanCode, round] = hyphen > 0 ? [code.slice(0, hyphen), code.slice(hyphen + 1)] : [code, '']
  const arisans = queryAll<Pick<Row<'vivov_arisans'>, 'name' | 'fund_id' | 'schedule_json'>>(
    db,
    'SELECT name, fund_id, schedule_json FROM vivov_arisans WHERE deleted_at IS NULL',
  )
  const arisan = arisans.find(
    ({ schedule_json }) => parseJsonObject<{ code?: unknown } | null>(schedule_json)?.code === arisanCode,
  )
  return { arisan, round }
}

/** A campaign's name without the word that the sentence around it says already. */
export const stripVivovPrefix = (name: string): string =>
  name.replace(/^\s*vivov\s+(khusus\s+)?/i, '').trim() || name
