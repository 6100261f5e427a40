import { type ApprovalCredentials, approveWithChairPin } from '../../access/approvals'
import type { ServiceContext } from '../../core/service-context'

/** The chair's consent to something that `creatorId` recorded; answers the approver's user id. */
export const requireChairApproval = (
  context: ServiceContext,
  subject: string,
  creatorId: string | null,
  credentials: ApprovalCredentials | undefined,
): string =>
  approveWithChairPin(
    context,
    credentials,
    {
      notAllowed: 'Pengurus ini tidak bisa menyetujui',
      required: `${subject} perlu disetujui Ketua. Minta Ketua mengisi username dan PIN-nya.`,
      ownItem: `${subject} disetujui pengurus lain. Yang mencatat tidak bisa menyetujui sendiri.`,
    },
    creatorId,
  )
