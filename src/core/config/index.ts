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
    settingTitle: 'Ajakan di bawah kuitansi',
    settingHint: 'Satu baris kecil yang memberi tahu penerima kuitansi tentang aplikasi ini.',
  },
  /** One customer stands for every buyer without a name. */
  walkInCustomer: { id: 'customer-walk-in', name: 'Pelanggan umum' },
  vivov,
} as const

export type ProductConfig = typeof productConfig

/** The section of the edition that runs. */
export const editionConfig = productConfig.vivov

export type DuesEditionConfig = typeof editionConfig
