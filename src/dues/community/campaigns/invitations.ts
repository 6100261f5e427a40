import type { ServiceContext } from '../../../core/service-context'
import { canAccessMemberBlock } from '../../../group/collector-blocks'
import { memberLinkById } from '../../../group/resident-links'
import { formatRupiah } from '../../../shared/money'
import { stripUntukPrefix } from '../../bills/whatsapp/bill-texts'
import { groupWaValues, renderWaText } from '../../bills/whatsapp/wa-templates'
import { defaultPayerName } from '../../members/members'
import { campaignTargetMembers, requireCampaign } from './campaigns'
import { campaignProgress } from './progress'

export interface CampaignInvite {
  memberId: string
  code: string
  name: string
  phone: string | null
  text: string
}

/** One for each member whom the campaign asks and this officer may reach. Nothing about invitations is stored. */
export function buildCampaignInvites(context: ServiceContext, campaignId: string): CampaignInvite[] {
  const { db } = context
  const campaign = requireCampaign(db, campaignId)
  const progress = campaignProgress(context, campaign)
  const common = {
    ...groupWaValues(context),
    vivov_khusus: campaign.name,
    untuk_apa: stripUntukPrefix(campaign.purpose),
    progres: `${progress.text}.`,
    terkumpul: formatRupiah(progress.collected),
    target: campaign.targetIdr > 0 ? formatRupiah(campaign.targetIdr) : '',
  }
  return campaignTargetMembers(db, campaign)
    .filter(({ block }) => canAccessMemberBlock(context, block, { contact: true }))
    .map(({ id, code, contactName, contactPhone }) => {
      const name = contactName === defaultPayerName(code) ? 'Bapak/Ibu' : contactName
      const values = { ...common, nama: name, rumah: code, tautan: memberLinkById(db, id) }
      return {
        memberId: id,
        code,
        name,
        phone: contactPhone,
        text: renderWaText(db, 'campaignInvite', values),
      }
    })
}
