import { editionConfig } from '../../../core/config'
import type { AppDatabase } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import { requireVivovManage } from '../../../group/rights'
import { todayKeyInZone } from '../../../group/settings'
import { addDaysToKey } from '../../../shared/dates'
import { newInvalidError } from '../../../shared/errors'
import { collapseSpaces } from '../../../shared/text'
import { renderWaTemplate } from '../../bills/whatsapp/wa-templates'
import { parseHouseCode } from '../../members/member-codes'
import { loadVivovMembers } from '../../members/members'
import { createCampaign } from '../campaigns/create-campaign'

const { duka } = editionConfig

/** A voluntary collection for a mourning family, from everybody else; answers the campaign's id. */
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
    target: { mode: 'SEMUA', except: housesCalled(context.db, house) },
    dueOn: addDaysToKey(todayKeyInZone(context.db), duka.dueDays),
  })
}

/** As it is typed: "a5" is house A-5. Where members are persons, an address may look like one of their codes. */
const housesCalled = (db: AppDatabase, typed: string): string[] =>
  loadVivovMembers(db)
    .filter(({ kind, code }) => kind === 'RUMAH' && code === parseHouseCode(typed))
    .map(({ id }) => id)
