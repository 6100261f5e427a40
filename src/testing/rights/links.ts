/*
 * Maps operation names of `links` to the askers who may call them; where `args` is given, it
 * builds the argument list of a call.
 */
import { managers, owner, type Rights, signedIn } from './askers'

export const links: Rights<'links'> = {
  rotateMember: { may: managers },
  settings: { may: signedIn, args: () => [] },
  ensureReportCode: { may: signedIn, args: () => [] },
  rotateReport: { may: owner },
  saveContact: { may: owner },
  inbox: { may: managers, args: () => [] },
  file: { may: managers },
  acceptProof: { may: managers },
  acceptGift: { may: managers },
  rejectProof: { may: managers },
  rejectGift: { may: managers },
}
