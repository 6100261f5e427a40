/*
 * Says who may follow, run and collect for a campaign.
 */
import { cashHolders, managers, type Rights, signedIn } from './askers'

/**
 * The collector takes donations, so he gets that form and the donors, but not the form for a new
 * campaign.
 */
export const campaigns: Rights<'campaigns'> = {
  list: { may: signedIn, args: () => [] },
  form: { may: managers, args: () => [] },
  create: { may: managers },
  detail: { may: signedIn, args: k => [k.campaignId] },
  invitations: { may: signedIn, args: k => [k.campaignId] },
  finish: { may: managers },
  cancel: { may: managers },
  moveLeftover: { may: managers },
  donationForm: { may: cashHolders, args: k => [k.campaignId] },
  donors: { may: cashHolders, args: () => ['1'] },
  donate: { may: cashHolders },
}
