/*
 * Offers the work on residents' links to the app, with changes as writes and questions as reads.
 * One part concerns the addresses and their codes, the other takes a resident's request from the
 * inbox to its acceptance or rejection.
 */
import { read, write } from '../../../app/door'
import { requireServiceContext } from '../../../app/environment'
import { currentMemberKind } from '../../../group/group-kind'
import { ensureReportCode } from '../../../group/link-info'
import { residentLinksActive } from '../../../group/resident-links'
import { loadLinkSettings } from './answers/addresses'
import { loadLinkRequestInbox } from './inbox'
import { fetchLinkFile } from './link-files'
import { rotateMemberLink, rotateReportCode, saveLinkContactSettings } from './link-settings'
import { notedTransferText } from './noted-transfers'
import {
  acceptLinkGift,
  acceptLinkProof,
  rejectLinkGift,
  rejectLinkProof,
  requireLinkReviewPermission,
} from './review'

/** The residents' pages: their addresses, and what residents send from them. */
export const links = {
  rotateMember: write(rotateMemberLink),
  settings: read(loadLinkSettings),
  ensureReportCode: write(({ db }) => {
    // While the links are not active this does nothing and still succeeds, so the caller need not
    // ask first.
    if (residentLinksActive(db)) ensureReportCode(db)
  }),
  rotateReport: write(rotateReportCode),
  saveContact: write(saveLinkContactSettings),

  inbox: read(context => {
    // The loader below takes a database and knows no user, so the right to review must be checked
    // before it runs.
    requireLinkReviewPermission(context)
    return {
      requests: loadLinkRequestInbox(context.db).map(request => ({
        ...request,
        notedTransfer: notedTransferText(context.db, request),
      })),
      memberKind: currentMemberKind(context.db),
      barrier: context.barrierTo('sync'),
      /** Pictures that were sent before can still be fetched while synchronisation is off. */
      noServer: context.barrierTo('server'),
    }
  }),
  file: read.open((env, fileId: string) => {
    // `read.open` hands over the environment, whose `apiAccess` the download needs. The context is
    // made here for the permission check alone, which must come before the fetch, as
    // `fetchLinkFile` checks no rights.
    requireLinkReviewPermission(requireServiceContext(env))
    return fetchLinkFile(env.apiAccess, fileId)
  }),
  acceptProof: write(acceptLinkProof),
  acceptGift: write(acceptLinkGift),
  rejectProof: write(rejectLinkProof),
  rejectGift: write(rejectLinkGift),
}
