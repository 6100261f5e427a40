import { managers, owner, type Rights, signedIn } from './askers'

export const home: Rights<'home'> = {
  page: { may: signedIn, args: () => [] },
  setupForm: { may: managers, args: () => [] },
  setUp: { may: managers },
  settings: { may: signedIn, args: () => [] },
  changeKind: { may: owner, args: () => ['KOMUNITAS'] },
  setWorshipKind: { may: owner, args: () => ['MASJID'] },
  billingSettings: { may: signedIn, args: () => [] },
  saveBillingSettings: { may: owner },
}
