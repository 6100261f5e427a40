/*
 * Says who may call which operation of `members`: every saving or changing entry is for managers,
 * and signed-in askers get the plain lists.
 */
import { billViewers, managers, type Rights, signedIn } from './askers'

/**
 * `detail` spreads `billViewers` and adds 'reader', so a role added to `billViewers` gains
 * `detail` as well as `billHouse`.
 */
export const members: Rights<'members'> = {
  tab: { may: signedIn, args: () => [{ search: 'B-1' }] },
  detail: { may: ['reader', ...billViewers], args: k => [k.memberId] },
  longUnpaid: { may: signedIn, args: () => [] },
  billHouse: { may: billViewers, args: k => [k.billId] },
  form: { may: managers, args: k => [k.memberId] },
  save: { may: managers },
  previewHouses: { may: managers },
  addHouses: { may: managers },
  readPasted: { may: managers },
  addPasted: { may: managers },
  addSecondContact: { may: managers },
  changeMainContact: { may: managers },
  end: { may: managers },
  reactivate: { may: managers },
  fees: { may: signedIn, args: () => [] },
  saveFee: { may: managers },
  applyFees: { may: managers },
  classes: { may: signedIn, args: () => [] },
  saveClass: { may: managers },
}
