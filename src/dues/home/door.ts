import { read, write } from '../../app/door'
import { setWorshipKind } from '../../group/settings'
import { loadSetupForm } from '../../setup/answers/setup-form'
import { changeGroupKind } from '../../setup/change-kind'
import { runVivovSetup } from '../../setup/first-setup'
import { loadHome } from './answers/home'
import { loadSettingsPage } from './answers/settings-page'
import { loadBillingSettings, saveBillingSettingsForm } from './billing-settings-form'

export const home = {
  page: read(loadHome),

  setupForm: read(loadSetupForm),
  setUp: write(runVivovSetup),

  settings: read(loadSettingsPage),
  changeKind: write(changeGroupKind),
  setWorshipKind: write(setWorshipKind),

  billingSettings: read(loadBillingSettings),
  saveBillingSettings: write(saveBillingSettingsForm),
}
