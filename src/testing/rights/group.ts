/*
 * Opens the group's profile and payment settings to all who are signed in.
 */
import { owner, type Rights, signedIn } from './askers'

/**
 * Changes are the owner's; the two with `args` are also carried out for him.
 */
export const group: Rights<'group'> = {
  profile: { may: signedIn, args: () => [] },
  saveProfile: { may: owner },
  setWorshipKind: { may: owner, args: () => ['MASJID'] },
  payments: { may: signedIn, args: () => [] },
  savePayments: { may: owner },
  setPaymentMethod: { may: owner },
  addTransferAccount: { may: owner },
  removeTransferAccount: { may: owner },
  saveQrisImage: { may: owner },
  saveCashierDiscountCap: { may: owner, args: () => [500] },
}
