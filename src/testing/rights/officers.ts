/*
 * Grants for `officers`: signed-in askers get the list, `financeViewers` the handover and its PDF,
 * and the owner the remaining operations.
 */
import { financeViewers, owner, type Rights, signedIn } from './askers'

export const officers: Rights<'officers'> = {
  list: { may: signedIn, args: () => [] },
  form: { may: owner, args: () => [] },
  add: { may: owner },
  update: { may: owner },
  endTerm: { may: owner },
  startHandover: { may: owner },
  handover: { may: financeViewers },
  handoverPdf: { may: financeViewers },
  agree: { may: owner },
  finish: { may: owner },
  cancel: { may: owner },
}
