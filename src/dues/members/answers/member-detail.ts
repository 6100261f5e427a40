import { requireBillSchedule } from '../../../billing/schedules/schedule-terms'
import type { AppDatabase } from '../../../core/database'
import { requirePermission, type ServiceContext } from '../../../core/service-context'
import { requireServedBlock } from '../../../group/collector-blocks'
import { groupKindWords } from '../../../group/group-kind'
import { canManageVivov, canSeeBills, canSeeNames, canTakeDues, isCollectorUser } from '../../../group/rights'
import { presentMonth, todayKeyInZone } from '../../../group/settings'
import { totalOf } from '../../../shared/numbers'
import { compareByCodeUnits } from '../../../shared/text'
import { canPayAhead } from '../../bills/answers/payment-form'
import { draftDay } from '../../bills/bill-words'
import { ofMember, queryDuesInvoiceRows, requireDuesInvoiceRow } from '../../bills/dues-invoices'
import { isAsked } from '../../bills/house-debts'
import { toKitInvoices } from '../../bills/kit-invoices'
import { loadMemberLink } from '../../community/links/answers/addresses'
import { showRelief } from '../../community/reliefs/answers/relief-pages'
import { listVivovReliefs } from '../../community/reliefs/reliefs'
import { listMemberContacts } from '../contacts'
import { defaultClassFor, getMemberClass, isEmptyHouseClass } from '../fees/classes'
import { listBilledFees, monthlyDuesOf } from '../fees/fees'
import { readPaidBefore } from '../fees/group-start'
import { lastIssuedMonth, monthlyDuesOfMember } from '../fees/member-terms'
import { mayNotExist } from '../member-end'
import { getVivovMember, shownContactName, shownName, shownPhone, type VivovMember } from '../members'
import { hasPaidAhead } from '../paid-ahead'

const LATEST_BILLS = 8

/** Everything an officer needs at the door. */
export function loadMemberDetail(context: ServiceContext, memberId: string) {
  const { db } = context
  const canView = canSeeNames(context)
  if (!canView) requirePermission(context, 'services.operate')
  const member = getVivovMember(db, memberId)
  requireServedBlock(context, member.block)
  const bills = listMemberBills(context, memberId)
  const open = bills.filter(({ isOwed }) => isOwed)
  const canManage = canManageVivov(context)
  const today = todayKeyInZone(db)
  const monthlyDues = monthlyDuesOfMember(db, memberId)
  return {
    member: {
      ...member,
      contactName: shownContactName(context, member),
      contactPhone: canView ? shownPhone(context, member.contactPhone, member.block) : null,
      note: canView ? member.note : null,
    },
    className: getMemberClass(db, member.classId)?.name,
    monthlyDues,
    contacts: canView
      ? listMemberContacts(db, memberId).map(contact => ({
          ...contact,
          name: shownName(member.code, contact.name),
          phone: shownPhone(context, contact.phone, member.block),
        }))
      : [],
    link: loadMemberLink(context, member),
    reliefs: listVivovReliefs(db, { memberId }).map(relief => showRelief(context, relief)),
    /** With every month that is paid ahead: whoever wants that money back has each of them cancelled here. */
    bills: bills.filter(({ paid, dueOn }, place) => place < LATEST_BILLS || (paid > 0 && dueOn > today)),
    /** Of all bills: it is what the payment form will ask for. */
    openTotal: totalOf(open.filter(isAsked).map(({ rest }) => rest)),
    /** Instead of a bill of this month. */
    paidBefore: readPaidBefore(db, presentMonth(db))(member.scheduleId),
    /** When the next bills are made; none for whoever pays nothing or has left. */
    draftDay: monthlyDues && member.status === 'AKTIF' ? draftDay(db) : undefined,
    ending: canManage && member.status === 'AKTIF' ? describeEnding(db, member) : undefined,
    canManage,
    canOpenBills: canSeeBills(context),
    canTakePayment: canTakeDues(context) && (open.length > 0 || canPayAhead(context, memberId)),
  }
}

/** What an officer has to know before the member is ended. */
function describeEnding(db: AppDatabase, member: VivovMember) {
  const { scheduleId } = member
  const month = presentMonth(db)
  const issuedAhead = scheduleId ? lastIssuedMonth(db, scheduleId) : undefined
  const firstMonth = scheduleId ? requireBillSchedule(db, scheduleId).start_on.slice(0, 7) : month
  return {
    isBilledThisMonth: !mayNotExist(db, member) && firstMonth <= month,
    /** Of a later month whose bill is out: it stays. */
    issuedAhead: issuedAhead && issuedAhead > month ? issuedAhead : undefined,
    hasPaidAhead: hasPaidAhead(db, member),
    emptyHouses: emptyHousesPrice(db, member),
  }
}

/** Of a house whose owner may go on paying when nobody lives there. */
function emptyHousesPrice(db: AppDatabase, { kind, classId }: VivovMember) {
  const emptyId = defaultClassFor(db, 'RUMAH', 'KOSONG')
  if (kind !== 'RUMAH' || !emptyId || emptyId === classId || !isEmptyHouseClass(db, emptyId)) return undefined
  const price = monthlyDuesOf(listBilledFees(db), emptyId)
  return price > 0 ? { className: getMemberClass(db, emptyId)!.name, price } : undefined
}

/** The latest first. */
const listMemberBills = (context: ServiceContext, memberId: string) =>
  toKitInvoices(
    context,
    queryDuesInvoiceRows(context, ofMember, [memberId])
      .filter(({ status }) => status !== 'VOID')
      .sort(
        ({ invoice: a }, { invoice: b }) =>
          compareByCodeUnits(b.due_on, a.due_on) || compareByCodeUnits(b.number, a.number),
      ),
  )

/** Whose bill it is. Collectors don't get to the member's own page. */
export function loadBillHouse(context: ServiceContext, invoiceId: string) {
  const { memberId, memberCode, periodLabel } = requireDuesInvoiceRow(context, invoiceId)
  return {
    title: `${groupKindWords(context.db).member} ${memberCode}`,
    periodLabel,
    memberId: isCollectorUser(context) ? undefined : memberId,
  }
}
