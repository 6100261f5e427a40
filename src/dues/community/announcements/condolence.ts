import { editionConfig } from '../../../core/config'
import type { ServiceContext } from '../../../core/service-context'
import { requireVivovManage } from '../../../group/rights'
import { todayKeyInZone } from '../../../group/settings'
import { addDaysToKey } from '../../../shared/dates'
import { newInvalidError } from '../../../shared/errors'
import { collapseSpaces } from '../../../shared/text'
import { renderWaTemplate } from '../../bills/whatsapp/wa-templates'
import { createCampaign } from '../campaigns/create-campaign'

const { duka } = editionConfig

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
    name: renderWaTemplate(duka.name, { nama: name }),
    purpose: renderWaTemplate(house ? duka.purpose : duka.purposeNoHouse, { nama: name, rumah: house }),
    mandatory: false,
    target: { mode: 'SEMUA' },
    dueOn: addDaysToKey(todayKeyInZone(context.db), duka.dueDays),
  })
}
