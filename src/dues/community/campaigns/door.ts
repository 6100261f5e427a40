/*
 * Registers the campaign functions under the names that screens ask for, each wrapped as a read or
 * a write.
 */
import { read, write } from '../../../app/door'
import {
  findDonors,
  loadCampaignDetail,
  loadCampaignForm,
  loadCampaignList,
  loadDonationForm,
} from './answers/campaign-pages'
import { createCampaign } from './create-campaign'
import { recordCampaignDonation } from './donations'
import { cancelCampaign, finishCampaign, moveCampaignLeftover } from './end-campaign'
import { buildCampaignInvites } from './invitations'

/**
 * The screens pass these keys as strings, as in `useAnswer('campaigns', 'detail', id)`, so a
 * renamed key must change there as well.
 */
export const campaigns = {
  list: read(loadCampaignList),
  form: read(loadCampaignForm),
  create: write(createCampaign),

  detail: read(loadCampaignDetail),
  invitations: read(buildCampaignInvites),
  finish: write(finishCampaign),
  cancel: write(cancelCampaign),
  moveLeftover: write(moveCampaignLeftover),

  donationForm: read(loadDonationForm),
  donors: read(findDonors),
  donate: write(recordCampaignDonation),
}
