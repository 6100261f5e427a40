/*
 * Puts together what the campaign screens show: the list, the card, the detail page, the form for
 * a new campaign, and the gift form with its search for a donor. Each loader takes the service
 * context and combines stored campaigns with what this officer may see or do, so the screens get
 * ready-made flags. The two forms and the donor search throw without the right they need, whereas
 * the list, the card and the detail page only leave things out or switch flags off.
 */
import { hasPermission, requirePermission, type ServiceContext } from '../../../../core/service-context'
import { servedBlocks } from '../../../../group/collector-blocks'
import { currentMemberKind } from '../../../../group/group-kind'
import {
  canManageVivov,
  canSeePayerNames,
  canSeePayerPhones,
  canSeeSales,
  canTakeDues,
  requireVivovManage,
} from '../../../../group/rights'
import { todayKeyInZone } from '../../../../group/settings'
import { listPeriodBills, payerLabel } from '../../../bills/kit-invoices'
import { incomeMethods } from '../../../cashbook/income-sale'
import { fundBalance } from '../../../ledger/balances'
import { listMemberClasses } from '../../../members/fees/classes'
import { listMemberBlocks, loadVivovMembers, shownName, type VivovMember } from '../../../members/members'
import { campaignPeriodKey, listVivovCampaigns, requireCampaign, type VivovCampaign } from '../campaigns'
import { isLeftoverMoved, leftoverTargets } from '../end-campaign'
import { campaignProgress, listCampaignContributions } from '../progress'

const ON_THE_CARD = 3
const DONORS_FOUND = 6

const withProgress = (context: ServiceContext, campaign: VivovCampaign) => ({
  ...campaign,
  progress: campaignProgress(context, campaign),
})

export const loadCampaignList = (context: ServiceContext) => ({
  campaigns: listVivovCampaigns(context.db).map(campaign => withProgress(context, campaign)),
  canManage: canManageVivov(context),
})

/** How many run, and how far the newest have come. */
export function loadCampaignsCard(context: ServiceContext) {
  // The count covers all that run, but progress is worked out for the first three alone: with five
  // running the card says 5 and shows 3.
  const running = listVivovCampaigns(context.db, { activeOnly: true })
  return {
    count: running.length,
    newest: running.slice(0, ON_THE_CARD).map(campaign => withProgress(context, campaign)),
  }
}

export function loadCampaignDetail(context: ServiceContext, id: string) {
  const { db } = context
  const campaign = requireCampaign(db, id)
  const isRunning = campaign.status === 'AKTIF'
  // Gifts are for running voluntary campaigns; a mandatory one is paid through its bills. Taking a
  // gift and inviting both depend on this, each with a right of its own.
  const takesGifts = isRunning && !campaign.mandatory
  // Without this the bills are undefined rather than an empty list, so the page can tell "not
  // shown" from "none yet".
  const showsBills = campaign.mandatory && hasPermission(context, 'services.operate')
  return {
    campaign: withProgress(context, campaign),
    bills: showsBills ? listPeriodBills(context, campaignPeriodKey(campaign.code)) : undefined,
    gifts: listCampaignContributions(db, id),
    leftover: movableLeftover(context, campaign),
    canSteer: isRunning && canManageVivov(context),
    canTakeGift: takesGifts && canTakeDues(context),
    canSeeSales: canSeeSales(context),
    canInvite: takesGifts && hasPermission(context, 'customers.contact'),
  }
}

/**
 * What is left in the campaign's own fund and where it could go. A running campaign has one too.
 * There is none after cancelling, nor once it has been moved, even if money comes into the fund
 * later. A balance of 0 or below also gives undefined.
 */
function movableLeftover(context: ServiceContext, { id, fundId, status }: VivovCampaign) {
  const { db } = context
  if (!fundId || status === 'BATAL' || !canManageVivov(context) || isLeftoverMoved(db, id)) return undefined
  const amount = fundBalance(db, fundId)
  return amount > 0 ? { amount, funds: leftoverTargets(db, fundId) } : undefined
}

/**
 * Blocks are offered only where the members are houses, and the empty name of houses without a
 * block is dropped.
 */
export function loadCampaignForm(context: ServiceContext) {
  requireVivovManage(context)
  const { db } = context
  const kind = currentMemberKind(db)
  return {
    isHouses: kind === 'RUMAH',
    classes: listMemberClasses(db, { kind, activeOnly: true }),
    blocks: kind === 'RUMAH' ? listMemberBlocks(db).filter(block => block !== '') : [],
    today: todayKeyInZone(db),
  }
}

export function loadDonationForm(context: ServiceContext, id: string) {
  requirePermission(context, 'sales.checkout')
  const { name, minIdr } = requireCampaign(context.db, id)
  return {
    name,
    minIdr,
    isHouses: currentMemberKind(context.db) === 'RUMAH',
    methods: incomeMethods(context),
  }
}

/** The first members that fit, of those whose gift this officer may take. */
export function findDonors(context: ServiceContext, search: string) {
  // Checked before the empty search, so an officer without the right gets an error and not an
  // empty list.
  requirePermission(context, 'sales.checkout')
  if (search.trim() === '') return []
  const { db } = context
  const isServed = servedBlocks(context)
  // The member as this officer may see it: a name that may not be seen becomes empty, and a phone
  // number null. It goes into the search and is applied again when the label is made.
  const shown = ({ code, contactName, contactPhone }: VivovMember) => ({
    code,
    contactName: canSeePayerNames(context) ? contactName : '',
    contactPhone: canSeePayerPhones(context) ? contactPhone : null,
  })
  // The served blocks are filtered before the cut to six. The other way round, six matches from
  // foreign blocks could push out the one house that this officer serves.
  return loadVivovMembers(db, { search, status: 'AKTIF', shown })
    .filter(({ block }) => isServed(block))
    .slice(0, DONORS_FOUND)
    .map(member => {
      const { code, contactName } = shown(member)
      return { id: member.id, code, label: payerLabel(code, shownName(code, contactName)) }
    })
}
