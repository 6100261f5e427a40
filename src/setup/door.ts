import { read, write } from '../app/door'
import { hasPermission } from '../core/service-context'
import {
  requireBusinessProfile,
  saveCashierDiscountCap,
  validateStoreProfile,
} from '../group/business-profile'
import {
  addTransferAccount,
  hasQrisImage,
  loadPaymentSettings,
  removeTransferAccount,
  savePaymentSettings,
  saveQrisImage,
  setPaymentMethodEnabled,
} from '../group/payment-settings'
import { AppIdentity } from '../shared/identity'
import { chooseBranch, loadBranchChoice } from './branches'
import { createGroup } from './create-group'
import { businessTypePreset } from './presets'

export const setup = {
  /** What a new group finds ready. */
  preset: read.open(() => businessTypePreset(AppIdentity.current.businessType)),
  create: write.open(createGroup),

  branchChoice: read.open(loadBranchChoice),
  chooseBranch: write.open(chooseBranch),

  profile: read(({ db }) => requireBusinessProfile(db)),
  saveProfile: write(validateStoreProfile),

  payments: read(context => ({
    ...loadPaymentSettings(context.db),
    hasQrisImage: hasQrisImage(context),
    maxCashierDiscountBps: requireBusinessProfile(context.db).max_cashier_discount_bps,
    mayChange: hasPermission(context, 'settings.manage'),
  })),
  savePayments: write(savePaymentSettings),
  setPaymentMethod: write(setPaymentMethodEnabled),
  addTransferAccount: write(addTransferAccount),
  removeTransferAccount: write(removeTransferAccount),
  saveQrisImage: write(saveQrisImage),
  saveCashierDiscountCap: write(saveCashierDiscountCap),
}
