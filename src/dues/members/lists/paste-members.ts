import type { ServiceContext } from '../../../core/service-context'
import { currentMemberKind } from '../../../group/group-kind'
import { requireVivovManage } from '../../../group/rights'
import { newInvalidError } from '../../../shared/errors'
import { freeClassNote } from '../fees/unbilled-classes'
import { existingMemberCodes } from '../member-codes'
import { doubtsAboutLines, isNumberedList, type ListBefore, type ListLine } from './list-lines'
import { readListedMembers } from './listed-members'
import { linesOf, type PastedMemberRow, parsePastedMembers } from './pasted-list'
import { saveListedMembers } from './save-list'

/**
 * What the group's members are in a pasted text. `before` tells of the list that it is left of, `chosenMonth` from when
 * somebody wants all of them billed.
 */
export function readPastedList(
  context: ServiceContext,
  text: string,
  before?: ListBefore,
  chosenMonth?: string,
) {
  requireVivovManage(context)
  const kind = currentMemberKind(context.db)
  const { rows, skipped } = parsePastedMembers(text, kind)
  const lines = rows.map(lineOfRow)
  const registered = existingMemberCodes(context.db)
  for (const [place, doubt] of doubtsAboutLines(lines, kind, registered, before).entries())
    if (doubt) rows[place].problems = [doubt]
  const sound = rows.filter(isSound)
  const read = readListedMembers(context.db, sound, chosenMonth)
  for (const row of sound) {
    const { adds, notes, takenBy, hasNoClass } = read(row)
    Object.assign(row, { notes, isSkipped: !adds, hasNoClass })
    if (takenBy) row.problems.push('PHONE_TAKEN')
  }
  const ready = readyRows(rows)
  return {
    rows,
    skipped,
    isNumbered: isNumberedList(lines, before),
    ready: ready.length,
    classNote: freeClassNote(context.db, ready),
  }
}

const lineOfRow = ({ name, phone, occupancy, ...row }: PastedMemberRow): ListLine => ({
  code: row.code,
  hasJoinedNumbers: row.hasJoinedNumbers,
  text: name ?? '',
  isCounted: row.isCounted,
  hasPhone: phone !== null,
  isAlone: !phone && !occupancy && !(row.code && name),
})

const isSound = ({ problems }: PastedMemberRow): boolean => problems.length === 0

export const readyRows = (rows: readonly PastedMemberRow[]): PastedMemberRow[] =>
  rows.filter(row => isSound(row) && !row.isSkipped)

/**
 * Saves what can be saved of a pasted text, and answers what is left of it for people to look at. Its title and thanks
 * alone are nothing of the kind.
 */
export function addPastedMembers(
  context: ServiceContext,
  text: string,
  before?: ListBefore,
  chosenMonth?: string,
): { saved: number; left: string } & ListBefore {
  const { rows, isNumbered } = readPastedList(context, text, before, chosenMonth)
  const saved = saveMembersFromPaste(context, readyRows(rows), chosenMonth).length
  const lines = linesOf(text)
  const waiting = rows.filter(row => !isSound(row))
  const isDone = waiting.every(({ problems }) => problems[0] === 'NO_MEMBER')
  const left = isDone ? [] : waiting.map(({ line }) => lines[line - 1])
  return { saved, left: left.join('\n'), isNumbered }
}

/** All of them or none; answers the ids of the members in the order of the rows. */
export function saveMembersFromPaste(
  context: ServiceContext,
  rows: readonly PastedMemberRow[],
  chosenMonth?: string,
): string[] {
  const unclear = rows.find(row => !isSound(row))
  if (unclear) throw newInvalidError(`Baris ${unclear.line} perlu diperiksa dulu`)
  if (rows.length === 0) throw newInvalidError('Belum ada baris untuk disimpan')
  return saveListedMembers(context, rows, chosenMonth)
}
