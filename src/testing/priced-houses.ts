import type { ServiceContext } from '../core/service-context'
import { runVivovSetup } from '../setup/first-setup'

/** From January 2025 on a house that is lived in pays 50,000 a month, and an empty one 20,000. */
export const setUpPricedHouses = (
  context: ServiceContext,
  houses: Parameters<typeof runVivovSetup>[1]['houses'] = [],
) =>
  runVivovSetup(context, {
    address: '',
    area: '',
    fees: [{ code: 'keamanan', prices: { DIHUNI: 50_000, KOSONG: 20_000 } }],
    houses,
    startMonth: '2025-01',
  })
