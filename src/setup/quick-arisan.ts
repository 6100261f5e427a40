import { inTransaction } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { type ArisanDraft, createArisan } from '../dues/arisan/create-arisan'
import { readPastedList, readyRows, saveMembersFromPaste } from '../dues/members/lists/paste-members'
import { defaultFirstBilledMonth } from '../dues/members/members'
import { runVivovSetup } from './first-setup'

/** All that a group needs which is only an arisan: every pasted name gets a slot. Answers the arisan's id. */
export function setUpQuickArisan(
  context: ServiceContext,
  terms: Omit<ArisanDraft, 'slots'>,
  pasted: string,
): string {
  const { db } = context
  const { rows } = readPastedList(context, pasted)
  return inTransaction(db, () => {
    runVivovSetup(context, {
      address: '',
      area: '',
      fees: [],
      houses: [],
      startMonth: defaultFirstBilledMonth(db),
    })
    const slots = saveMembersFromPaste(context, readyRows(rows)).map(memberId => [memberId])
    return createArisan(context, { ...terms, slots })
  })
}
