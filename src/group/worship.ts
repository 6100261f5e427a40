import type { ServiceContext } from '../core/service-context'
import { newInvalidError } from '../shared/errors'
import { worshipWords } from '../shared/labels/group'
import { mergeDuesSettings } from './settings'

/** Which kind of place of worship the group has: gifts are called by its word. */
export function setWorshipKind(context: ServiceContext, code: string): void {
  const worship = worshipWords.find(words => words.code === code)
  if (!worship) throw newInvalidError('Jenis rumah ibadah tidak dikenal')
  mergeDuesSettings(context, { worship: worship.code })
}
