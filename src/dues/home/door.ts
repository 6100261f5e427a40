import { read, write } from '../../app/door'
import { currentGroupKind } from '../../group/group-kind'
import { loadDuesSettings } from '../../group/settings'
import { setWorshipKind } from '../../group/worship'
import { loadSetupForm } from '../../setup/answers/setup-form'
import { changeGroupKind } from '../../setup/change-kind'
import { runVivovSetup } from '../../setup/first-setup'
import { loadHome } from './answers/home'
import { loadBillingSettings, saveBillingSettingsForm } from './billing-settings-form'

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
