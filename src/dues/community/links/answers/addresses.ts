/*
 * Collects what is needed to show the residents' addresses: that of one member, and that of the
 * public report with its contact settings. Both answers carry the sync barrier beside the address
 * instead of withholding the address for it. Names, phones and the right to change something
 * depend on who asks.
 */
import { hasPermission, type ServiceContext } from '../../../../core/service-context'
import { communityShortName } from '../../../../group/group-name'
import { memberLinkById, publicReportLink } from '../../../../group/resident-links'
import { canManageVivov, canSeePayerNames, canSeePayerPhones } from '../../../../group/rights'
import { loadDuesSettings } from '../../../../group/settings'
import { addressedName, type VivovMember } from '../../../members/members'
import type { LinkContactSettings } from '../link-settings'

/** The address opens the member's bills: it is for those who keep the records or take the member's money. */
export function loadMemberLink(context: ServiceContext, member: VivovMember) {
  const { db } = context
  const canRotate = canManageVivov(context)
  // Either right is enough to see the link. With checkout alone, the address comes with
  // `canRotate` false.
  if (!canRotate && !hasPermission(context, 'sales.checkout')) return undefined
  // A barrier to the server leaves no link to show, whereas one to synchronisation is passed on
  // below.
  if (context.barrierTo('server')) return undefined
  return {
    barrier: context.barrierTo('sync'),
    address: memberLinkById(db, member.id),
    code: member.code,
    name: addressedName(member.code, canSeePayerNames(context) ? member.contactName : ''),
    phone: canSeePayerPhones(context) ? member.contactPhone : null,
    canRotate,
  }
}

export function loadLinkSettings(context: ServiceContext) {
  const { db } = context
  const settings = loadDuesSettings(db)
  // Contact details that were not saved yet become empty text, as the type has no place for
  // undefined.
  const contact: LinkContactSettings = {
    contactName: settings.linkContactName ?? '',
    contactPhone: settings.linkContactPhone ?? '',
    showOfficerPhone: settings.reportShowPhone,
    showPaidHouses: settings.reportShowPaid,
  }
  return {
    barrier: context.barrierTo('sync'),
    address: publicReportLink(db),
    groupName: communityShortName(db),
    contact,
    mayChange: hasPermission(context, 'settings.manage'),
  }
}
