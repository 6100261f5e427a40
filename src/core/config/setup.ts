/** A unit in which goods or services are counted. */
export interface PresetUnit {
  readonly name: string
  readonly code: string
  readonly fractional: boolean
}

export const unit = (name: string, code: string): PresetUnit => ({ name, code, fractional: false })
export const fractionalUnit = (name: string, code: string): PresetUnit => ({ name, code, fractional: true })

/** What every new business starts with, whatever its type. */
export const setup = {
  locationName: 'Toko Utama',
  receiptFooter: 'Terima kasih atas kunjungan Anda',
  units: [
    unit('Pcs', 'pcs'),
    fractionalUnit('Kilogram', 'kg'),
    unit('Gram', 'g'),
    fractionalUnit('Liter', 'l'),
    unit('Lusin', 'lsn'),
    unit('Box', 'box'),
    unit('Pack', 'pak'),
  ],
  categories: ['Umum'],
  cashAccounts: [
    { name: 'Laci Kasir', type: 'CASH_DRAWER' },
    { name: 'Rekening Bank', type: 'BANK' },
  ],
  defaultModules: ['inventory', 'customers', 'purchasing', 'finance', 'promotions'],
} as const
