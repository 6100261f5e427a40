/*
 * Answers the members' tab with the month's bills block by block or with a plain list, never with
 * both. loadMembersTab chooses by the group's kind and the search, then hands over to the bill
 * board or to listMembers. Both get the context, since the names they return depend on who asks.
 */
import { hasPermission, type ServiceContext } from '../../../core/service-context'
import { currentMemberKind, groupKindWords } from '../../../group/group-kind'
import { canManageVivov, canSeeNames } from '../../../group/rights'
import { presentMonth } from '../../../group/settings'
import { listVivovReliefs } from '../../community/reliefs/reliefs'
import { loadMemberBillBoard } from '../bill-board'
import { listMemberClasses } from '../fees/classes'
import { loadVivovMembers, shownContactName, type VivovMember } from '../members'

export interface MembersFilter {
  search?: string
  /** Of the board; this month when nobody chose another. */
  month?: string
  /** Also those who moved away or take part no more. */
  showAll?: boolean
}

/** Houses stand on a board by their blocks; persons, and whatever was searched for, in a list. */
export function loadMembersTab(context: ServiceContext, { search = '', month, showAll }: MembersFilter) {
  const { db } = context
  const memberKind = currentMemberKind(db)
  const currentMonth = presentMonth(db)
  // A search of blanks counts as none. In a group of kind RUMAH, "C-6" leaves blocks undefined and
  // fills members instead; month then changes nothing, as only the board reads it.
  const showsBoard = memberKind === 'RUMAH' && search.trim() === ''
  return {
    memberKind,
    memberWord: groupKindWords(db).member,
    currentMonth,
    waitingReliefs: listVivovReliefs(db, { status: 'MENUNGGU' }).length,
    blocks: showsBoard
      ? loadMemberBillBoard(context, month ?? currentMonth, { activeOnly: !showAll })
      : undefined,
    members: showsBoard ? undefined : listMembers(context, search, showAll),
    canManage: canManageVivov(context),
  }
}

function listMembers(context: ServiceContext, search: string, showAll?: boolean) {
  const { db } = context
  const classNames = new Map(listMemberClasses(db).map(({ id, name }) => [id, name]))
  // Two separate rights: an officer may see names without numbers. What is lacking becomes '' or
  // null before it goes to the loader along with the search; the code stays for everyone.
  const [seesNames, seesPhones] = [canSeeNames(context), hasPermission(context, 'customers.contact')]
  const shown = ({ code, contactName, contactPhone }: VivovMember) => ({
    code,
    contactName: seesNames ? contactName : '',
    contactPhone: seesPhones ? contactPhone : null,
  })
  return loadVivovMembers(db, { search, status: showAll ? undefined : 'AKTIF', shown }).map(member => ({
    id: member.id,
    code: member.code,
    name: shownContactName(context, member),
    className: classNames.get(member.classId ?? ''),
    status: member.status,
  }))
}
