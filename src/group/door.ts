/*
 * Names the calls through which the rest of the app reads and changes the group's profile and
 * payment settings. Each entry wraps a function in read or write, and the changes themselves are
 * left to the functions passed in, so that validateStoreProfile, for one, checks the officer's
 * right itself and mayChange only informs.
 */
import { read, write } from '../app/door'
import { hasPermission } from '../core/service-context'
import { requireBusinessProfile, saveCashierDiscountCap, validateStoreProfile } from './business-profile'
import { isArisanGroupLocation } from './group-kind'
import { groupName } from './group-name'
import {
  addTransferAccount,
  hasQrisImage,
  loadPaymentSettings,
  removeTransferAccount,
  savePaymentSettings,
  saveQrisImage,
  setPaymentMethodEnabled,
} from './payment-settings'
import { setWorshipKind } from './settings'

/**
 * In the profile, name must come after the spread: a rename in the arisan's books goes to its
 * location, and the row still holds the main group's name.
 */
export const group = {
  profile: read(({ db }) => ({ ...requireBusinessProfile(db), name: groupName(db) })),
  saveProfile: write(validateStoreProfile),
  setWorshipKind: write(setWorshipKind),

  payments: read(context => ({
    ...loadPaymentSettings(context.db),
    hasQrisImage: hasQrisImage(context),
    maxCashierDiscountBps: requireBusinessProfile(context.db).max_cashier_discount_bps,
    mayChange: hasPermission(context, 'settings.manage'),
    /** Set in the books of the group's arisan. */
    arisanName: isArisanGroupLocation(context.db) ? groupName(context.db) : undefined,
  })),
  savePayments: write(savePaymentSettings),
  setPaymentMethod: write(setPaymentMethodEnabled),
  addTransferAccount: write(addTransferAccount),
  removeTransferAccount: write(removeTransferAccount),
  saveQrisImage: write(saveQrisImage),
  saveCashierDiscountCap: write(saveCashierDiscountCap),
}
