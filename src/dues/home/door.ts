/*
 * Names the home's reads and its one write for the screens, which ask by these names, as in
 * 'home', 'billingSettings'.
 */
import { read, write } from '../../app/door'
import { loadHome } from './answers/home'
import { loadSettingsPage } from './answers/settings-page'
import { loadBillingSettings, saveBillingSettingsForm } from './billing-settings-form'

export const home = {
  page: read(loadHome),
  settings: read(loadSettingsPage),

  billingSettings: read(loadBillingSettings),
  saveBillingSettings: write(saveBillingSettingsForm),
}
