import { inTransaction } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { currentMemberKind } from '../../group/group-kind'
import { requireVivovManage } from '../../group/rights'
import { newInvalidError } from '../../shared/errors'
import { numberHoldersOfList, registeredPersons } from './contacts'
import { existingMemberCodes, nextPersonCodes } from './member-codes'
import { type PastedList, type PastedMemberRow, parsePastedMembers } from './pasted-list'
import { saveVivovMember } from './save-member'

/** What the group's members are in a pasted text. */
export function readPastedList(context: ServiceContext, text: string): PastedList {
  requireVivovManage(context)
  const kind = currentMemberKind(context.db)
  const list = parsePastedMembers(text, kind, existingMemberCodes(context.db))
  if (kind === 'ORANG') markKnownPersons(context, list.rows)
  return list
}

/** Members would be billed twice, and a number of somebody else would keep all the others from being saved. */
function markKnownPersons(context: ServiceContext, rows: readonly PastedMemberRow[]): void {
  const isMember = registeredPersons(context.db)
  const otherHolder = numberHoldersOfList(context)
  for (const { name, phone, problems } of rows) {
    if (!name || problems.length > 0) continue
    if (isMember({ name, phone })) problems.push('PERSON_EXISTS')
    else if (otherHolder({ name, phone })) problems.push('PHONE_TAKEN')
  }
}

/** All of them or none; answers the ids of the new members in the order of the rows. */
export function saveMembersFromPaste(
  context: ServiceContext,
  rows: readonly PastedMemberRow[],
  firstBilledMonth?: string | null,
): string[] {
  requireVivovManage(context)
  const { db } = context
  const unclear = rows.find(({ problems }) => problems.length > 0)
  if (unclear) throw newInvalidError(`Baris ${unclear.line} perlu diperiksa dulu`)
  if (rows.length === 0) throw newInvalidError('Belum ada baris untuk disimpan')
  return inTransaction(db, () => {
    const codes =
      currentMemberKind(db) === 'ORANG' ? nextPersonCodes(existingMemberCodes(db), rows.length) : []
    return rows.map(({ code, name, phone, occupancy }, index) => {
      context.progress(index, rows.length)
      return saveVivovMember(context, { code, name, phone, occupancy, firstBilledMonth }, codes[index])
    })
  })
}
