import { everybody, owner, type Rights, signedIn } from './askers'

export const setup: Rights<'setup'> = {
  preset: { may: everybody },
  create: { may: everybody },
  branchChoice: { may: everybody, args: () => [] },
  chooseBranch: { may: everybody },
  profile: { may: signedIn, args: () => [] },
  saveProfile: { may: owner },
  payments: { may: signedIn, args: () => [] },
  savePayments: { may: owner },
  setPaymentMethod: { may: owner },
  addTransferAccount: { may: owner },
  removeTransferAccount: { may: owner },
  saveQrisImage: { may: owner },
  saveCashierDiscountCap: { may: owner, args: () => [500] },
}
