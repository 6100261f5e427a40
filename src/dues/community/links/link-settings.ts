/*
 * Changes the codes in the residents' addresses and the contact details that their pages show.
 * Each change first checks the right to make it, and then writes in one transaction, so that a
 * failure leaves no half of it behind. The two rotations also leave an audit entry and return the
 * new code.
 */
import { insertAuditLog } from '../../../core/audit-log'
import { editionConfig } from '../../../core/config'
import { inTransaction } from '../../../core/database'
import { requirePermission, type ServiceContext } from '../../../core/service-context'
import { newLinkCode, refreshMemberLinkInfo, renewTrackCode } from '../../../group/link-info'
import { requireVivovManage } from '../../../group/rights'
import { saveDuesSettings } from '../../../group/settings'
import { newInvalidError } from '../../../shared/errors'
import { getVivovMember } from '../../members/members'

export function rotateMemberLink(context: ServiceContext, memberId: string): string {
  requireVivovManage(context)
  const { db, user } = context
  // An unknown member ends here with an error, before an audit entry is written.
  const { id } = getVivovMember(db, memberId)
  return inTransaction(db, () => {
    insertAuditLog(db, user.id, 'VIVOV_LINK_ROTATE', 'vivov_members', { entityId: id })
    return renewTrackCode(db, id)
  })
}

/** A new address for the public cash report. */
export function rotateReportCode(context: ServiceContext): string {
  requirePermission(context, 'settings.manage')
  const { db, user } = context
  const reportCode = newLinkCode()
  inTransaction(db, () => {
    saveDuesSettings(db, { reportCode })
    insertAuditLog(db, user.id, 'VIVOV_REPORT_ROTATE', 'settings', { entityId: editionConfig.setting })
  })
  return reportCode
}

/** Whom the pages tell residents to call, and what the public report gives away. */
export interface LinkContactSettings {
  contactName: string
  contactPhone: string
  showOfficerPhone: boolean
  showPaidHouses: boolean
}

export function saveLinkContactSettings(context: ServiceContext, settings: LinkContactSettings): void {
  requirePermission(context, 'settings.manage')
  const { db } = context
  // Spaces, dashes and letters go, while a plus stays and counts towards the length: '+62
  // 812-3456-789' becomes 13 characters and passes, '0812-3456' becomes 8 and is refused. Nothing
  // left after cleaning means no phone, which is accepted.
  const phone = settings.contactPhone.replace(/[^\d+]/g, '')
  if (phone !== '' && (phone.length < 9 || phone.length > 16))
    throw newInvalidError('Nomor WhatsApp tidak valid')
  const name = settings.contactName.trim()
  if (name.length > 60) throw newInvalidError('Nama paling banyak 60 huruf')
  inTransaction(db, () => {
    saveDuesSettings(db, {
      linkContactName: name,
      linkContactPhone: phone,
      reportShowPhone: settings.showOfficerPhone,
      reportShowPaid: settings.showPaidHouses,
    })
    // Runs after the save and in the same transaction, so that the members' link info is not left
    // behind when the contact changes.
    refreshMemberLinkInfo(db)
  })
}
