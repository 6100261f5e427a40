/*
 * Shows the home page and settings to all signed in; only the owner saves.
 */
import { owner, type Rights, signedIn } from './askers'

export const home: Rights<'home'> = {
  page: { may: signedIn, args: () => [] },
  settings: { may: signedIn, args: () => [] },
  billingSettings: { may: signedIn, args: () => [] },
  saveBillingSettings: { may: owner },
}
