/*
 * Turns pasted text into rows that each carry a list of problems, and saves rows whose list is
 * empty. Reading goes in a fixed order: parsing, doubts about the lines among each other, then a
 * comparison with the members already registered, which writes its findings into the same row
 * objects. Saving looks at those lists once more and creates the members in one transaction.
 * `addPastedMembers` joins both steps and hands back the lines that still wait.
 */
import { type AppDatabase, inTransaction } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { currentMemberKind } from '../../group/group-kind'
import { requireVivovManage } from '../../group/rights'
import { newInvalidError } from '../../shared/errors'
import type { MemberKind } from '../../shared/group-kinds'
import { registeredPersons } from './contacts'
import { doubtsAboutLines, isNumberedList, type ListBefore, type ListLine } from './list-lines'
import { readListedNumbers } from './listed-persons'
import { existingMemberCodes, nextPersonCodes } from './member-codes'
import { linesOf, type PastedMemberRow, parsePastedMembers } from './pasted-list'
import { saveListedMember } from './save-member'

/** What the group's members are in a pasted text. `before` tells of the list that it is left of. */
export function readPastedList(context: ServiceContext, text: string, before?: ListBefore) {
  requireVivovManage(context)
  const kind = currentMemberKind(context.db)
  const { rows, skipped } = parsePastedMembers(text, kind, existingMemberCodes(context.db))
  const lines = rows.map(lineOfRow)
  // The doubts stand in the order of the rows, so `place` finds the row of each. A doubt replaces
  // whatever the parser had noted there.
  for (const [place, doubt] of doubtsAboutLines(lines, kind, before).entries())
    if (doubt) rows[place].problems = [doubt]
  // Has to come after the doubts, since it passes over rows that have a problem, and before
  // `readyRows` counts, since it adds problems of its own.
  checkAgainstMembers(context.db, rows, kind)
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

/** A member would be billed twice. */
function checkAgainstMembers(db: AppDatabase, rows: readonly PastedMemberRow[], kind: MemberKind): void {
  // For houses the answer is always no, so PERSON_EXISTS comes up among persons alone.
  const isMember = kind === 'ORANG' ? registeredPersons(db) : () => false
  const readNumber = readListedNumbers(db)
  for (const row of rows) {
    const { name, phone, problems } = row
    if (problems.length > 0) continue
    if (name && isMember({ name, phone })) {
      problems.push('PERSON_EXISTS')
      continue
    }
    const { takenBy, knownAs } = readNumber(row)
    if (takenBy) problems.push('PHONE_TAKEN')
    // Noted beside PHONE_TAKEN too: the row keeps the name by which the number is known either
    // way.
    row.numberKnownAs = knownAs
  }
}

/**
 * Saves what can be saved of a pasted text, and answers what is left of it for people to look at. Its title and thanks
 * alone are nothing of the kind.
 */
export function addPastedMembers(
  context: ServiceContext,
  text: string,
  before: ListBefore | undefined,
  firstBilledMonth: string,
): { added: number; left: string } & ListBefore {
  const { rows, isNumbered } = readPastedList(context, text, before)
  // A text without one ready row is refused in this call, and no `left` is answered.
  const added = saveMembersFromPaste(context, readyRows(rows), firstBilledMonth).length
  const lines = linesOf(text)
  const waiting = rows.filter(({ problems }) => problems.length > 0)
  // NO_MEMBER as the first problem of every waiting row means that nothing is left to do. One row
  // with another problem brings all waiting lines back, so a title returns together with the
  // doubtful line below it.
  const isDone = waiting.every(({ problems }) => problems[0] === 'NO_MEMBER')
  const left = isDone ? [] : waiting.map(({ line }) => lines[line - 1])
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
    // Codes for persons are drawn together before the first insert, one for each row, and take the
    // place of a code written in the row. For houses the list is empty, so `codes[index]` is
    // undefined and the row's own code is used.
    const codes =
      currentMemberKind(db) === 'ORANG' ? nextPersonCodes(existingMemberCodes(db), rows.length) : []
    return rows.map(({ code, name, phone, occupancy }, index) => {
      context.progress(index, rows.length)
      return saveListedMember(context, { code, name, phone, occupancy, firstBilledMonth }, codes[index])
    })
  })
}
