/*
 * Turns a table read from a file into members in two stages: a plan that judges every row, and a
 * save that refuses the whole file if one row has a problem. The plan first parses each row by
 * itself, then compares the rows with each other and with the saved members, and last looks at the
 * list as a whole. The later passes write their findings into the same row objects, so their order
 * matters. The save makes its plan anew inside its own transaction and doesn't rest on one made
 * earlier.
 */
import { type AppDatabase, inTransaction } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import type { ServiceContext } from '../../../core/service-context'
import { importCellHasValue } from '../../../documents/imports/row-readers'
import type { ImportTable } from '../../../documents/tabular-file'
import type { TabularRow } from '../../../documents/tabular-row'
import { currentGroupKind, currentMemberKind } from '../../../group/group-kind'
import { requireVivovManage } from '../../../group/rights'
import { presentMonth } from '../../../group/settings'
import { newInvalidError } from '../../../shared/errors'
import { labelOf } from '../../../shared/labels/label-of'
import { pasteProblemMessages } from '../../../shared/labels/members'
import { lowerFirst } from '../../../shared/text'
import { numberTakenText } from '../contacts'
import { listMemberClasses, seedDefaultMemberClasses } from '../fees/classes'
import { freeClassNote } from '../fees/unbilled-classes'
import { doubtsAboutLines, joinedNumbers, type ListLine } from '../lists/list-lines'
import { readListedMembers } from '../lists/listed-members'
import { saveListedMembers } from '../lists/save-list'
import { existingMemberCodes, parseHouseCode } from '../member-codes'
import type { MemberDraft } from '../member-draft'
import { matchMemberImportColumns } from './member-columns'
import { type MemberImportRow, parseMemberImportRow } from './member-rows'

export interface MemberImportPlan {
  rows: MemberImportRow[]
  /** About the file as a whole. */
  notes: string[]
}

/**
 * An empty array passes `every`, so a file without rows needs the length check. Notes don't count:
 * a row with notes but no problems can be saved.
 */
export const canSaveMemberImport = ({ rows }: MemberImportPlan): boolean =>
  rows.length > 0 && rows.every(({ problems }) => problems.length === 0)

/** What each row of a file would become. Writes nothing but the default classes, which rows may name. */
export function planMemberImport(context: ServiceContext, file: ImportTable): MemberImportPlan {
  requireVivovManage(context)
  const { db } = context
  // Has to run before listMemberClasses below, or rows that name a default class wouldn't find its
  // id.
  seedDefaultMemberClasses(db, requireStoreLocationId(db), currentGroupKind(db))
  const areHouses = currentMemberKind(db) === 'RUMAH'
  const { table, columnIndex, notes, runningTexts } = matchMemberImportColumns(file, areHouses)
  const classes = listMemberClasses(db, { activeOnly: true })
  // One filled blok cell anywhere sets hasBlocks for the whole file, and a bare house number
  // without a block is then a problem in any row. Class names become lowercase keys because the
  // row parser lowercases its cell before the lookup.
  const facts = {
    areHouses,
    hasBlocks: table.rows.some(row => importCellHasValue({ row, columnIndex }, 'blok')),
    classIdsByName: new Map(classes.map(({ id, name }) => [name.toLowerCase(), id])),
    presentMonth: presentMonth(db),
  }
  const rows = table.rows.map((row, index) => {
    context.progress(index, table.rows.length)
    return parseMemberImportRow(facts, { row, columnIndex })
  })
  // Sets isSkipped and hasNoClass on the rows, so it comes before freeClassNote, which gets the
  // same rows.
  checkMemberImportRows(db, rows, areHouses)
  const classNote = freeClassNote(db, rows)
  if (classNote) notes.push(`Baris tanpa golongan: ${lowerFirst(classNote)}`)
  // Pairs draft and table row by index, so neither array may be filtered or sorted in between.
  const lines = rows.map(({ draft }, index) => lineOfRow(draft, table.rows[index], runningTexts))
  const doubts = doubtsAboutLines(lines, areHouses ? 'RUMAH' : 'ORANG', existingMemberCodes(db))
  // A doubt replaces whatever was found in the row so far: one message is left as its problem, and
  // its notes are emptied.
  for (const [index, doubt] of doubts.entries())
    if (doubt) Object.assign(rows[index], { problems: [labelOf(pasteProblemMessages, doubt)], notes: [] })
  return { rows, notes }
}

/** Where a row has no name, its title or sum may stand in any column. */
function lineOfRow(
  { code, name, phone }: MemberDraft,
  { rowNumber, cells }: TabularRow,
  runningTexts: ReadonlyMap<number, string>,
): ListLine {
  // Looked up by the row's own rowNumber, not by its index in the table.
  const running = runningTexts.get(rowNumber) ?? ''
  // The text is the first candidate with a letter in it: the name, the running text, then the
  // cells, but those only if the row has no code. Without name, code or running text, the cells
  // "12" and "Total" give "Total". A running text of "12" is counted, "12 rumah" isn't.
  return {
    code,
    hasJoinedNumbers: cells.some(cell => joinedNumbers.test(cell) && parseHouseCode(cell) === code),
    text: [name ?? '', running, ...(code ? [] : cells)].find(text => /\p{L}/u.test(text)) ?? '',
    isCounted: /\d/.test(running) && !/\p{L}/u.test(running),
    hasPhone: Boolean(phone),
    isAlone: cells.filter(cell => cell.trim() !== '').length < 2,
  }
}

function checkMemberImportRows(db: AppDatabase, rows: readonly MemberImportRow[], areHouses: boolean): void {
  const read = readListedMembers(
    db,
    rows.map(({ draft }) => draft),
  )
  const met = new Set<string>()
  for (const row of rows) {
    const { draft, problems, notes } = row
    // The later row of a pair gets the problem: with C-12 in rows 5 and 9, row 9 carries it. Rows
    // without a code aren't compared here.
    if (draft.code) {
      if (met.has(draft.code)) problems.push(`${draft.code} muncul dua kali di file`)
      met.add(draft.code)
    }
    const { adds, house, takenBy, notes: said, hasNoClass } = read(draft)
    Object.assign(row, { isSkipped: !adds, hasNoClass })
    if (takenBy) problems.push(numberTakenText(takenBy))
    // Must come before row.notes is assigned below, as that copies the array.
    if (areHouses && !house && !draft.name) notes.push('Nama diisi nanti')
    // A row that adds nothing loses its notes from parsing and keeps just those from `read`. Its
    // problems stay, so even a skipped row can hold up the file.
    row.notes = adds ? [...notes, ...said] : said
  }
}

/** All of a file or nothing; answers the ids of the members that it brought, or of which it told something new. */
export function importMembers(context: ServiceContext, file: ImportTable): string[] {
  return inTransaction(context.db, () => {
    // Planning in here brings the rights check and the seeding of classes into the transaction.
    // Progress is silenced for the plan alone; the save below gets the caller's own context.
    const { rows } = planMemberImport({ ...context, progress: () => {} }, file)
    if (rows.length === 0) throw newInvalidError('File tidak berisi baris data')
    // Reports one message, the first of the first wrong row, so the order in which checks push
    // their problems decides what the user reads.
    const wrong = rows.find(({ problems }) => problems.length > 0)
    if (wrong) throw newInvalidError(`Baris ${wrong.rowNumber}: ${wrong.problems[0]}`)
    return saveListedMembers(
      context,
      rows.map(({ draft }) => draft),
    )
  })
}
