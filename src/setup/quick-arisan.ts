import { inTransaction } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { type ArisanDraft, createArisan } from '../dues/arisan/create-arisan'
import { defaultFirstBilledMonth } from '../dues/members/members'
import { saveMembersFromPaste } from '../dues/members/paste-members'
import type { PastedMemberRow } from '../dues/members/pasted-list'
import { runVivovSetup } from './first-setup'

/** All that a group needs which is only an arisan: every pasted name gets a slot. Answers the arisan's id. */
export function setUpQuickArisan(
  context: ServiceContext,
  terms: Omit<ArisanDraft, 'slots'>,
  rows: readonly PastedMemberRow[],
): string {
  const { db } = context
  return inTransaction(db, () => {
    runVivovSetup(context, {
      address: '',
      area: '',
      fees: [],
      houses: [],
      startMonth: defaultFirstBilledMonth(db),
    })
    const slots = saveMembersFromPaste(context, rows).map(memberId => [memberId])
    return createArisan(context, { ...terms, slots })
  })
}
