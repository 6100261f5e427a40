import { inTransaction } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { currentMemberKind } from '../../group/group-kind'
import { requireVivovManage } from '../../group/rights'
import { newInvalidError } from '../../shared/errors'
import { numberHoldersOfList, registeredPersons } from './contacts'
import { doubtsAboutLines, isNumberedList, type ListBefore, type ListLine } from './list-lines'
import { existingMemberCodes, nextPersonCodes } from './member-codes'
import { linesOf, type PastedMemberRow, parsePastedMembers } from './pasted-list'
import { saveVivovMember } from './save-member'

/** What the group's members are in a pasted text. `before` tells of the list that it is left of. */
export function readPastedList(context: ServiceContext, text: string, before?: ListBefore) {
  requireVivovManage(context)
  const kind = currentMemberKind(context.db)
  const { rows, skipped } = parsePastedMembers(text, kind, existingMemberCodes(context.db))
  const lines = rows.map(lineOfRow)
  for (const [place, doubt] of doubtsAboutLines(lines, kind, before).entries())
    if (doubt) rows[place].problems = [doubt]
  if (kind === 'ORANG') markKnownPersons(context, rows)
  return { rows, skipped, isNumbered: isNumberedList(lines, before), ready: readyRows(rows).length }
}

const lineOfRow = ({ code, name, phone, occupancy, isCounted }: PastedMemberRow): ListLine => ({
  code,
  text: name ?? '',
  isCounted,
  hasPhone: phone !== null,
  isAlone: !phone && !occupancy && !(code && name),
})

export const readyRows = (rows: readonly PastedMemberRow[]): PastedMemberRow[] =>
  rows.filter(({ problems }) => problems.length === 0)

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

/** Saves what can be saved of a pasted text, and answers what is left of it. */
export function addPastedMembers(
  context: ServiceContext,
  text: string,
  before: ListBefore | undefined,
  firstBilledMonth: string,
): { added: number; left: string } & ListBefore {
  const { rows, isNumbered } = readPastedList(context, text, before)
  const added = saveMembersFromPaste(context, readyRows(rows), firstBilledMonth).length
  const lines = linesOf(text)
  const left = rows.filter(({ problems }) => problems.length > 0).map(({ line }) => lines[line - 1])
  return { added, left: left.join('\n'), isNumbered }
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
