import type { ServiceContext } from '../../../core/service-context'
import { requireVivovManage } from '../../../group/rights'
import { todayKeyInZone } from '../../../group/settings'
import { addDaysToKey } from '../../../shared/dates'
import { newInvalidError } from '../../../shared/errors'
import { collapseSpaces } from '../../../shared/text'
import { createCampaign } from '../campaigns/create-campaign'

const DUE_DAYS = 14

/** A voluntary collection from everybody for a mourning family; answers the campaign's id. */
export function createCondolenceCampaign(
  context: ServiceContext,
  typedName: string,
  typedHouse = '',
): string {
  requireVivovManage(context)
  const name = collapseSpaces(typedName)
  const house = typedHouse.trim()
  if (!name) throw newInvalidError('Nama wajib diisi')
  return createCampaign(context, {
    name: `Santunan duka keluarga ${name}`,
    purpose: `Santunan untuk keluarga ${name}${house && ` (${house})`}`,
    mandatory: false,
    target: { mode: 'SEMUA' },
    dueOn: addDaysToKey(todayKeyInZone(context.db), DUE_DAYS),
  })
}
