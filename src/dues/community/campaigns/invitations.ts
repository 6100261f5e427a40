/*
 * Builds the WhatsApp invitations for one campaign, ready to send. The values that are the same
 * for everybody, such as progress and target, are worked out once, and the name, house code and
 * paying link are then added for each member. Whether a member has a link decides which of two
 * templates is filled in.
 */
import type { WaTextKey } from '../../../core/config/vivov-texts'
import type { AppDatabase } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import { servedBlocks } from '../../../group/collector-blocks'
import { payingLinkById } from '../../../group/resident-links'
import { canSeePayerPhones } from '../../../group/rights'
import { formatRupiah } from '../../../shared/money'
import { campaignWaValues } from '../../bills/whatsapp/bill-texts'
import { groupWaValues, renderWaTemplate, waTemplate } from '../../bills/whatsapp/wa-templates'
import { addressedName } from '../../members/members'
import { campaignTargetMembers, requireCampaign, type VivovCampaign } from './campaigns'
import { campaignProgress } from './progress'

export interface CampaignInvite {
  memberId: string
  code: string
  name: string
  /**
   * A member without a number still gets an entry, so whoever uses the list must handle null.
   */
  phone: string | null
  text: string
}

/** One for each member whom the campaign asks and this officer may reach. Nothing about invitations is stored. */
export function buildCampaignInvites(context: ServiceContext, campaignId: string): CampaignInvite[] {
  const { db } = context
  const campaign = requireCampaign(db, campaignId)
  // An officer who may not see phone numbers gets an empty list, not an error.
  if (!canSeePayerPhones(context)) return []
  const progress = campaignProgress(context, campaign)
  const common = {
    ...groupWaValues(context),
    ...campaignWaValues(campaign),
    progres: `${progress.text}.`,
    terkumpul: formatRupiah(progress.collected),
    target: campaign.targetIdr > 0 ? formatRupiah(campaign.targetIdr) : '',
  }
  // Both templates are prepared before the loop, since one list can hold members with a paying
  // link and members without.
  const withLink = inviteTemplate(db, 'campaignInvite', campaign)
  const withoutLink = inviteTemplate(db, 'campaignInviteNoLink', campaign)
  const isServed = servedBlocks(context)
  return campaignTargetMembers(db, campaign)
    .filter(({ block }) => isServed(block))
    .map(({ id, code, contactName, contactPhone }) => {
      const name = addressedName(code, contactName)
      const values = { ...common, nama: name, rumah: code, tautan: payingLinkById(db, id) }
      return {
        memberId: id,
        code,
        name,
        phone: contactPhone,
        text: renderWaTemplate(values.tautan ? withLink : withoutLink, values),
      }
    })
}

/** Without a target its sentence would end in "Terkumpul Rp0 dari ." */
function inviteTemplate(db: AppDatabase, key: WaTextKey, { targetIdr }: VivovCampaign): string {
  const template = waTemplate(db, key)
  // Only this exact wording is cut, leading space included. A template that puts the target in
  // other words keeps them, and `{target}` is then filled with an empty string.
  return targetIdr > 0 ? template : template.replaceAll(' dari {target}', '')
}
