import { editionConfig } from '../core/config'
import { type AppDatabase, queryAll, queryOne } from '../core/database'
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
  if (period.startsWith('X:')) return campaignName(db, code) ?? code
  if (period.startsWith('A:')) return arisanRoundLabel(db, code)
  return period.startsWith('O:') ? editionConfig.linkTexts.importOpening : period
}

export const campaignName = (db: AppDatabase, code: string): string | undefined =>
  queryOne<{ name: string }>(db, 'SELECT name FROM vivov_campaigns WHERE code = ? AND deleted_at IS NULL', [
    code,
  ])?.name

function arisanRoundLabel(db: AppDatabase, code: string): string {
  const { arisanCode, round } = splitArisanCode(code)
  const arisan = queryAll<{ name: string; schedule_json: string | null }>(
    db,
    'SELECT name, schedule_json FROM vivov_arisans WHERE deleted_at IS NULL',
  ).find(
    ({ schedule_json }) => parseJsonObject<{ code?: unknown } | null>(schedule_json)?.code === arisanCode,
  )
  return arisan ? `Setoran ${arisan.name} putaran ${round}` : `Setoran arisan putaran ${round}`
}

/** The round stands behind the last hyphen: the code itself may have some. */
export function splitArisanCode(code: string): { arisanCode: string; round: string } {
  const hyphen = code.lastIndexOf('-')
  return hyphen > 0
    ? { arisanCode: code.slice(0, hyphen), round: code.slice(hyphen + 1) }
    : { arisanCode: code, round: '' }
}

/** A campaign's name without the word that the sentence around it says already. */
export const stripVivovPrefix = (name: string): string =>
  name.replace(/^\s*vivov\s+(khusus\s+)?/i, '').trim() || name
