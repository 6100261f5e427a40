/*
 * Gives signed-in askers the settings, test paper and invitation, managers the sale papers, and
 * the owner `setInvite`.
 */
import { managers, owner, type Rights, signedIn } from './askers'

export const printing: Rights<'printing'> = {
  settings: { may: signedIn },
  saveSettings: { may: signedIn },
  testPaper: { may: signedIn },
  saleReceipt: { may: managers, args: k => [k.saleId] },
  refundNote: { may: managers },
  invite: { may: signedIn },
  setInvite: { may: owner },
}
