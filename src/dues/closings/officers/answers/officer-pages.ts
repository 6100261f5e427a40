/*
 * Shapes what the officer screens show: the list, the form for one officer, and the page of one
 * handover. Position codes become labels on the way, and both the list and the page describe a
 * handover through the same summary. The form and the handover page start with a check of rights,
 * while the list only leaves its handovers empty for those who may not see them.
 */
import { queryAll } from '../../../../core/database'
import type { ServiceContext } from '../../../../core/service-context'
import { groupName } from '../../../../group/group-name'
import {
  initOfficerForm,
  listActiveOfficers,
  listEndedOfficers,
  type OfficerRecord,
  officerPositionLabel,
} from '../../../../group/officers'
import {
  canManageOfficers,
  canSeeHandover,
  requireHandoverView,
  requireOfficerManager,
} from '../../../../group/rights'
import { unlessRefused } from '../../../../shared/errors'
import { shortFingerprint } from '../../fingerprint'
import { handoverReportLines } from '../handover-report'
import { getHandover, listHandovers, type VivovHandover } from '../handovers'
import { isTreasurerToEquip, newTreasurersNeeds } from './new-treasurer'

export function loadOfficers(context: ServiceContext) {
  const { db } = context
  const shown = (officer: OfficerRecord) => ({ ...officer, position: officerPositionLabel(officer.position) })
  const handovers = listHandovers(db)
  // Running means that no successor is recorded yet; cancelled ones are already left out by
  // `listHandovers`.
  const running = handovers.filter(({ toOfficerId }) => !toOfficerId)
  const serving = listActiveOfficers(db)
  // This searches all handovers, not just the running ones, because only a finished one names a
  // successor. A treasurer who was added by hand matches none and brings no reminder.
  const newTreasurer = serving.find(
    officer =>
      isTreasurerToEquip(db, officer) && handovers.some(({ toOfficerId }) => toOfficerId === officer.id),
  )
  return {
    serving: serving.map(shown),
    leftToDo: newTreasurer && newTreasurersNeeds(context, newTreasurer.name),
    handovers: canSeeHandover(context) ? running.map(handoverSummary) : [],
    ended: listEndedOfficers(db).map(shown),
    canManage: canManageOfficers(context),
    hasResidentPages: !context.barrierTo('server'),
  }
}

export function loadOfficerForm(context: ServiceContext, id?: string) {
  requireOfficerManager(context)
  const { db } = context
  const accounts = 'SELECT id, name FROM users WHERE deleted_at IS NULL AND active = 1 ORDER BY name'
  return { officer: initOfficerForm(db, id), accounts: queryAll<{ id: string; name: string }>(db, accounts) }
}

/** Nothing once it has been cancelled, which another phone may do while it is open. */
export function loadHandoverPage(context: ServiceContext, id: string) {
  requireHandoverView(context)
  const { db } = context
  // Only the lookup is wrapped. The check of rights stays outside, so its refusal isn't mistaken
  // for a cancelled handover.
  const handover = unlessRefused(() => getHandover(db, id), null)
  if (!handover) return null
  const { snapshot, textHash, toOfficerId } = handover
  // Here the treasurer's reminder hangs on the finished handover alone. The thirty days and the
  // missing account matter only in the list.
  const isFinished = toOfficerId !== null
  return {
    ...handoverSummary(handover),
    group: groupName(db),
    fingerprint: shortFingerprint(textHash),
    lines: handoverReportLines(snapshot),
    isFinished,
    leftToDo:
      isFinished && snapshot.position === 'BENDAHARA' ? newTreasurersNeeds(context, snapshot.to) : undefined,
    canManage: canManageOfficers(context),
  }
}

const handoverSummary = ({ id, agreed, snapshot: { position, from, to, on } }: VivovHandover) => ({
  id,
  position: officerPositionLabel(position),
  from,
  to,
  on,
  agreed,
})
