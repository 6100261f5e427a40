import { billing } from './billing'
import { laundryPayment, presetRules, presets, tripService } from './presets'
import { fixedRoleIds, roles } from './roles'
import { setup } from './setup'
import { vivov } from './vivov'

/** What the program knows before anybody types a word. Nothing here changes while it runs. */
export const productConfig = {
  roles,
  fixedRoleIds,
  setup,
  presets,
  presetRules,
  tripService,
  laundryPayment,
  billing,
  invite: {
    settingTitle: 'Ajakan di bawah nota',
    settingHint: 'Struk mengajak pembacanya memakai Lumeka Vivov untuk kelompoknya.',
    invitation: 'Kas kelompok Anda juga bisa dicatat di Lumeka Vivov:',
    noAddress: 'Aplikasi versi ini belum punya alamat web, jadi ajakan belum muncul.',
  },
  /** One customer stands for every buyer without a name. */
  walkInCustomer: { id: 'customer-walk-in', name: 'Pelanggan umum' },
  vivov,
} as const

export type ProductConfig = typeof productConfig

/** The section of the edition that runs. */
export const editionConfig = productConfig.vivov

export type DuesEditionConfig = typeof editionConfig
