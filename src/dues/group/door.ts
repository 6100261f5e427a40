/*
 * Gathers what can be asked about the group itself under short names, each marked as a read or a
 * write. The functions live in the modules beside it; only `settings` is put together here, from
 * the kind, the worship setting and the user who asks.
 */
import { read, write } from '../../app/door'
import { loadBillingSettings, saveBillingSettingsForm } from './billing-settings-form'
import { changeGroupKind } from './change-kind'
import { runVivovSetup } from './first-setup'
import { currentGroupKind } from './group-kind'
import { loadHome } from './home'
import { loadDuesSettings } from './settings'
import { loadSetupForm } from './setup-form'
import { setWorshipKind } from './worship'

export const group = {
  home: read(loadHome),

  setupForm: read(loadSetupForm),
  setUp: write(runVivovSetup),

  /** What the settings page needs to know who may do what on it. */
  settings: read(({ db, user }) => ({
    kind: currentGroupKind(db),
    worship: loadDuesSettings(db).worship,
    user,
  })),
  changeKind: write(changeGroupKind),
  setWorshipKind: write(setWorshipKind),

  billingSettings: read(loadBillingSettings),
  saveBillingSettings: write(saveBillingSettingsForm),
}
