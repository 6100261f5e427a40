/*
 * Stores an arisan through createArisan and reads its rounds and slots back, so that a test holds
 * the ids it needs to act on them.
 */
import type { ServiceContext } from '../core/service-context'
import { listArisanRounds, listArisanSlots } from '../dues/arisan/arisans'
import { type ArisanDraft, createArisan } from '../dues/arisan/create-arisan'
import { todayKeyInZone } from '../group/settings'

/** A monthly arisan that begins today, with a slot for each of these members. */
export function anArisan(
  context: ServiceContext,
  memberIds: readonly string[],
  terms: Partial<ArisanDraft> = {},
) {
  const { db } = context
  // Whatever `terms` holds wins, as it is spread last; its `slots` would replace those made here,
  // where members a and b give [[a], [b]].
  const id = createArisan(context, {
    name: 'Arisan Ibu-Ibu Blok C',
    firstOn: todayKeyInZone(db),
    every: 'MONTH',
    order: 'KOCOK',
    lateRule: 'POTONG',
    amount: 50_000,
    cut: 0,
    disclaimerAccepted: true,
    slots: memberIds.map(memberId => [memberId]),
    ...terms,
  })
  return {
    id,
    rounds: listArisanRounds(db, id).map(round => round.id),
    slots: listArisanSlots(db, id).map(slot => slot.id),
  }
}
