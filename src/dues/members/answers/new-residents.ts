import type { ServiceContext } from '../../../core/service-context'
import { loadArisanPart } from '../../arisan/answers/arisan-pages'
import { tellNewBills } from '../move-in'

/** What "Warga baru" will bring to who moves in. */
export const tellNewResidents = (context: ServiceContext, memberId: string): string =>
  [
    tellNewBills(context, memberId),
    loadArisanPart(context, memberId) ? 'Bagian arisan rumah ini ikut ke warga baru.' : '',
  ]
    .join(' ')
    .trim()
