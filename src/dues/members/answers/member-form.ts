import type { ServiceContext } from '../../../core/service-context'
import { currentMemberKind, groupKindWords } from '../../../group/group-kind'
import { requireVivovManage } from '../../../group/rights'
import { standsEmpty } from '../../../shared/empty-houses'
import { occupancy as occupancies } from '../../../shared/labels/members'
import { defaultClassFor, listMemberClasses } from '../fees/classes'
import { listBilledFees, listFeeCatalog, monthlyDuesOf, standingCycle } from '../fees/fees'
import { firstMonthChoice } from '../fees/group-start'
import { firstBillOfNewClass, monthlyDuesOfMember } from '../fees/member-terms'
import { defaultPayerName, getVivovMember, listMemberBlocks, shownPhone } from '../members'
import { newBillsText } from '../move-in'

/** With what the form of a member begins, and what can be chosen there; without an id, for new members. */
export function loadMemberForm(context: ServiceContext, memberId?: string) {
  requireVivovManage(context)
  const { db } = context
  const member = memberId ? getVivovMember(db, memberId) : undefined
  const kind = member?.kind ?? currentMemberKind(db)
  const fees = listFeeCatalog(db, { activeOnly: true })
  const billedFees = listBilledFees(db)
  const classes = listMemberClasses(db, { kind, activeOnly: true })
  const { earliestMonth, proposedMonth } = firstMonthChoice(db)
  // Who comes back to an ended house is billed from next month on.
  const billed = member?.status === 'AKTIF' ? 'Ditagih' : 'Warga baru ditagih'
  return {
    kind,
    memberWord: groupKindWords(db).member,
    hasNoBlocks: kind === 'RUMAH' && !listMemberBlocks(db).some(Boolean),
    member: member && {
      ...member,
      // A name that stands for "unknown" is no name to correct.
      contactName: member.contactName === defaultPayerName(member.code) ? '' : member.contactName,
      monthlyDues: monthlyDuesOfMember(db, member.id),
      contactPhone: shownPhone(context, member.contactPhone, member.block),
    },
    classes: classes.map(({ id, name }) => ({
      id,
      name,
      monthlyDues: monthlyDuesOf(fees, id),
    })),
    /** How new people of a house that stands empty will be billed, in words, by their class. */
    newBills:
      member && standsEmpty(member)
        ? Object.fromEntries(classes.map(({ id }) => [id, newBillsText(db, member, { classId: id }, billed)]))
        : undefined,
    /** The class of who isn't given one. */
    defaultClasses: Object.fromEntries(
      occupancies.map(({ code }) => [code, defaultClassFor(db, kind, code)]),
    ),
    /** Nothing where no fee is billed: a month to begin with would promise bills that never come. */
    earliestMonth: billedFees.length > 0 ? earliestMonth : undefined,
    billedFees: billedFees.map(fee => ({ label: fee.label, cycle: standingCycle(fee) })),
    firstBilledMonth: proposedMonth,
    /** With which month's bill a member that is edited pays by another class. */
    nextOpenMonth: member?.scheduleId ? firstBillOfNewClass(db, member.id) : '',
  }
}
