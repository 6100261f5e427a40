/*
 * Writes the lines of an imported list into the member records inside one transaction. Each line
 * is first read against the members that exist; it then completes a known house, adds a new
 * member, or is passed over. After that the old paid-until month, arrears and deposit are booked
 * on the member just saved, so the member must be there before its money.
 */
import { issueBillInvoice } from '../../../billing/issue-invoices'
import { buildScheduleInvoice } from '../../../billing/schedules/special-invoices'
import { inTransaction } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import { oldDepositIds, postCustomerCreditEntry } from '../../../customers/credit'
import { requireVivovManage } from '../../../group/rights'
import { todayKeyInZone } from '../../../group/settings'
import { linkTexts } from '../../../shared/labels/community'
import { setOldDepositApart } from '../../ledger/fund-moves'
import { notePaidUntil } from '../fees/group-start'
import { moveFirstMonth, takeClass } from '../fees/member-terms'
import { existingMemberCodes, nextPersonCodes } from '../member-codes'
import { getVivovMember, type VivovMember } from '../members'
import { saveListedMember } from '../save-member'
import { updateVivovMember } from '../update-member'
import { type ListedHouse, oldArrearsPeriod } from './listed-houses'
import { readListedMembers } from './listed-members'
import type { ListedMember } from './old-records'

/** Saves what the lines of a list bring, all of it or nothing; answers the ids of the members in their order. */
export function saveListedMembers(
  context: ServiceContext,
  lines: readonly ListedMember[],
  chosenMonth?: string,
): string[] {
  requireVivovManage(context)
  const { db } = context
  return inTransaction(db, () => {
    // The whole list is read before the loop below saves anything, so no reading sees members that
    // an earlier line has just added.
    const readings = lines.map(readListedMembers(db, lines, chosenMonth))
    // One code for each line is enough even if all are new persons. A code is taken only by a line
    // without its own: after A-007, the first such line gets A-008.
    const personCodes = nextPersonCodes(existingMemberCodes(db), lines.length)
    return readings.flatMap(({ adds, house }, index) => {
      context.progress(index, lines.length)
      // Such a line gives no id, so the answer can be shorter than the list and can't be matched
      // to it by index.
      if (!adds) return []
      const id = house
        ? completeHouse(context, house, adds)
        : saveListedMember(context, adds, adds.code ?? personCodes.shift())
      addOpenings(context, getVivovMember(db, id), adds)
      return id
    })
  })
}

function completeHouse(context: ServiceContext, house: ListedHouse, adds: ListedMember): string {
  const { db } = context
  const { id, scheduleId, contactName: name, note } = house
  if (adds.firstBilledMonth) moveFirstMonth(db, scheduleId!, adds.firstBilledMonth)
  const known = { name, phone: '•', note } // dots stand for the number that is there
  // Keys in `adds` win over the known ones, also when their value is null or undefined; the known
  // name and note stand only where the key is absent.
  updateVivovMember(context, id, { ...known, ...adds }, !house.movesIn)
  if (house.isBeginning && adds.classId) takeClass(context, id) // from the first month on, also where it was due
  return id
}

/** What the old records say of the member's money. */
function addOpenings(context: ServiceContext, member: VivovMember, listed: ListedMember): void {
  const { paidUntil, arrears, deposit } = listed
  // Zero and null both count as nothing told, so an arrears or deposit of 0 books nothing.
  if (paidUntil) notePaidUntil(context.db, member.scheduleId!, paidUntil)
  if (arrears) billOldArrears(context, member, arrears)
  if (deposit) keepOldDeposit(context, member, deposit)
}

function billOldArrears(context: ServiceContext, { scheduleId }: VivovMember, amountIdr: number): void {
  const invoiceId = buildScheduleInvoice(context, scheduleId!, {
    period: oldArrearsPeriod,
    dueOn: todayKeyInZone(context.db),
    lines: [{ kind: 'OPENING', code: 'OPENING', label: linkTexts.importOpening, amountIdr }],
  })
  // Without an id no bill was built, and there is nothing to issue.
  if (invoiceId) issueBillInvoice(context, invoiceId)
}

function keepOldDeposit(context: ServiceContext, { id, customerId }: VivovMember, amount: number): void {
  // A house that two phones import is one house, with one deposit.
  const ids = oldDepositIds(id)
  const note = linkTexts.importCredit
  postCustomerCreditEntry(context, {
    id: ids('customer_credits'),
    customerId: customerId!,
    amount,
    kind: 'TOPUP',
    note,
  })
  // Same amount and note as the credit entry above, with an id from the same maker; the two belong
  // together.
  setOldDepositApart(context, amount, note, ids('vivov_fund_moves'))
}
