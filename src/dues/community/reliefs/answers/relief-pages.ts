/*
 * Shapes stored reliefs for the officer who looks at them, and writes nothing. Both the list and
 * the reminders pass their rows through `showRelief`, so hiding names and working out the shown
 * status happen in one place. The chair's waiting list skips that step, as it prints just a member
 * code and a fee label. The form loader gathers what a new request can be about.
 */
import type { ServiceContext } from '../../../../core/service-context'
import { canManageVivov, canSeeNames, requireVivovManage } from '../../../../group/rights'
import { presentMonth } from '../../../../group/settings'
import { listBilledFees } from '../../../members/fees/fees'
import { lastIssuedMonth } from '../../../members/fees/member-terms'
import { getVivovMember } from '../../../members/members'
import { canApproveReliefDirectly } from '../decide-relief'
import {
  listVivovReliefs,
  reliefEndingReminderText,
  reliefLabel,
  reliefsEndingSoon,
  type VivovRelief,
} from '../reliefs'

export type ShownRelief = ReturnType<typeof showRelief>

/** As this officer may see it, with what they may do. Why somebody needs relief is as private as their name. */
export function showRelief(context: ServiceContext, relief: VivovRelief) {
  // Once a relief is decided nobody approves it alone, whatever their rights.
  const approvesAlone = relief.status === 'MENUNGGU' && canApproveReliefDirectly(context, relief)
  const canManage = canManageVivov(context)
  const month = presentMonth(context.db)
  // An open-ended relief counts the present month as its last, so it is never over by date, just
  // by `wasEnded`. With a last month of 2025-11 a relief still runs in 2025-11 and is over in
  // 2025-12.
  const last = relief.untilPeriod ?? month
  const isOver = relief.status === 'DISETUJUI' && (last < month || relief.wasEnded)
  return {
    ...relief,
    ...(isOver && { status: 'BERAKHIR' as const }),
    ...(!canSeeNames(context) && { contactName: '', reason: '' }),
    label: reliefLabel(relief),
    canManage,
    canEnd: canManage && relief.status === 'DISETUJUI' && (!relief.untilPeriod || last > month),
    approvesAlone,
    rejectsAlone: approvesAlone || relief.requestedBy === context.user.id,
  }
}

export const loadReliefList = (context: ServiceContext) => ({
  reliefs: listVivovReliefs(context.db).map(relief => showRelief(context, relief)),
  ending: listEndingReliefs(context),
})

export const listEndingReliefs = (context: ServiceContext) =>
  reliefsEndingSoon(context.db).map(relief => {
    // The reminder is built from the shown copy: where the name was emptied, its text falls back
    // to the member code.
    const shown = showRelief(context, relief)
    const { id, memberId, memberCode, label } = shown
    return { id, memberId, text: reliefEndingReminderText(shown), detail: `${memberCode} · ${label}` }
  })

/** "A-1 Bebas Keamanan" for each that waits for the chair. */
export const listWaitingReliefs = ({ db }: ServiceContext): string[] =>
  listVivovReliefs(db, { status: 'MENUNGGU' }).map(relief => `${relief.memberCode} ${reliefLabel(relief)}`)

/** Offers the fees that this member is billed for. */
export function loadReliefForm(context: ServiceContext, memberId: string) {
  // Prices depend on the member's class. A fee without a price for it counts as 0 and is not
  // offered.
  requireVivovManage(context)
  const { db } = context
  const { code, classId, scheduleId } = getVivovMember(db, memberId)
  return {
    memberCode: code,
    month: presentMonth(db),
    lastIssuedMonth: scheduleId ? lastIssuedMonth(db, scheduleId) : undefined,
    fees: listBilledFees(db)
      .map(({ code, label, prices }) => ({ code, label, price: prices[classId ?? ''] ?? 0 }))
      .filter(({ price }) => price > 0),
  }
}
