import { inTransaction } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { currentMemberKind } from '../../group/group-kind'
import { requireVivovManage } from '../../group/rights'
import { newInvalidError } from '../../shared/errors'
import { numberHoldersOfList } from './contacts'
import { existingMemberCodes, nextPersonCodes } from './member-codes'
import { type PastedList, type PastedMemberRow, parsePastedMembers } from './pasted-list'
import { saveVivovMember } from './save-member'

/** What the group's members are in a pasted text. */
export function readPastedList(context: ServiceContext, text: string): PastedList {
  requireVivovManage(context)
  const kind = currentMemberKind(context.db)
  const list = parsePastedMembers(text, kind, existingMemberCodes(context.db))
  if (kind === 'ORANG') markTakenNumbers(context, list.rows)
  return list
}

/** One such row would keep all the others from being saved. */
function markTakenNumbers(context: ServiceContext, rows: readonly PastedMemberRow[]): void {
  const otherHolder = numberHoldersOfList(context)
  for (const { name, phone, problems } of rows)
    if (name && problems.length === 0 && otherHolder({ name, phone })) problems.push('PHONE_TAKEN')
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
