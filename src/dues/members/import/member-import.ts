import { issueBillInvoice } from '../../../billing/issue-invoices'
import { buildScheduleInvoice } from '../../../billing/schedules/special-invoices'
import { type AppDatabase, inTransaction, queryOne } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import type { ServiceContext } from '../../../core/service-context'
import { oldDepositIds, postCustomerCreditEntry } from '../../../customers/credit'
import { importCellHasValue } from '../../../documents/imports/row-readers'
import type { ImportTable } from '../../../documents/tabular-file'
import type { TabularRow } from '../../../documents/tabular-row'
import { currentGroupKind, currentMemberKind } from '../../../group/group-kind'
import { requireVivovManage } from '../../../group/rights'
import { todayKeyInZone } from '../../../group/settings'
import { formatBillPeriod } from '../../../shared/bill-periods'
import { newInvalidError } from '../../../shared/errors'
import { linkTexts } from '../../../shared/labels/community'
import { labelOf } from '../../../shared/labels/label-of'
import { numberKnownText, pasteProblemMessages } from '../../../shared/labels/members'
import { periodLabel } from '../../../shared/periods'
import { setOldDepositApart } from '../../ledger/fund-moves'
import { numberTakenText, registeredPersons } from '../contacts'
import { listMemberClasses, seedDefaultMemberClasses } from '../fees/classes'
import { firstFeeMonth, firstMonthChoice } from '../fees/fees'
import { doubtsAboutLines, type ListLine } from '../list-lines'
import { readListedNumbers } from '../listed-persons'
import { existingMemberCodes, nextPersonCodes } from '../member-codes'
import type { MemberDraft } from '../member-draft'
import { saveListedMember } from '../save-member'
import { matchMemberImportColumns } from './member-columns'
import { type MemberImportRow, parseMemberImportRow } from './member-rows'

export interface MemberImportPlan {
  rows: MemberImportRow[]
  /** About the file as a whole. */
  notes: string[]
}

const registeredNote = 'Sudah terdaftar, dilewati'

export const newMemberRows = ({ rows }: MemberImportPlan): MemberImportRow[] =>
  rows.filter(({ notes }) => !notes.includes(registeredNote))

export const canSaveMemberImport = ({ rows }: MemberImportPlan): boolean =>
  rows.length > 0 && rows.every(({ problems }) => problems.length === 0)

/** What each row of a file would become. Writes nothing but the default classes, which rows may name. */
export function planMemberImport(context: ServiceContext, file: ImportTable): MemberImportPlan {
  requireVivovManage(context)
  const { db } = context
  seedDefaultMemberClasses(db, requireStoreLocationId(db), currentGroupKind(db))
  const areHouses = currentMemberKind(db) === 'RUMAH'
  const { table, columnIndex, notes, runningTexts } = matchMemberImportColumns(file, areHouses)
  const classes = listMemberClasses(db, { activeOnly: true })
  const facts = {
    areHouses,
    hasBlocks: table.rows.some(row => importCellHasValue({ row, columnIndex }, 'blok')),
    classIdsByName: new Map(classes.map(({ id, name }) => [name.toLowerCase(), id])),
    defaultStart: firstMonthChoice(db).proposedMonth,
    feesBegin: firstFeeMonth(db),
  }
  const rows = table.rows.map((row, index) => {
    context.progress(index, table.rows.length)
    return parseMemberImportRow(facts, { row, columnIndex })
  })
  checkMemberImportRows(db, rows, areHouses)
  const lines = rows.map(({ draft }, index) => lineOfRow(draft, table.rows[index], runningTexts))
  for (const [index, doubt] of doubtsAboutLines(lines, areHouses ? 'RUMAH' : 'ORANG').entries())
    if (doubt) Object.assign(rows[index], { problems: [labelOf(pasteProblemMessages, doubt)], notes: [] })
  return { rows, notes }
}

/** Where a row has no name, its title or sum may stand in any column. */
function lineOfRow(
  { code, name, phone }: MemberDraft,
  { rowNumber, cells }: TabularRow,
  runningTexts: ReadonlyMap<number, string>,
): ListLine {
  const running = runningTexts.get(rowNumber) ?? ''
  return {
    code,
    text: [name ?? '', running, ...(code ? [] : cells)].find(text => /\p{L}/u.test(text)) ?? '',
    isCounted: /\d/.test(running) && !/\p{L}/u.test(running),
    hasPhone: Boolean(phone),
    isAlone: cells.filter(cell => cell.trim() !== '').length < 2,
  }
}

function checkMemberImportRows(db: AppDatabase, rows: readonly MemberImportRow[], areHouses: boolean): void {
  const registered = existingMemberCodes(db)
  const isMember = areHouses ? () => false : registeredPersons(db)
  const readNumber = readListedNumbers(db)
  const met = new Set<string>()
  for (const { draft, problems, notes } of rows) {
    const { code, name, phone, firstBilledMonth } = draft
    if (code) {
      if (met.has(code)) problems.push(`${code} muncul dua kali di file`)
      met.add(code)
    }
    if (code ? registered.has(code) : name && isMember({ name, phone })) {
      notes.push(registeredNote)
      continue
    }
    const { takenBy, knownAs } = readNumber(draft)
    if (takenBy) problems.push(numberTakenText(takenBy))
    if (knownAs) notes.push(numberKnownText(knownAs))
    if (areHouses && !name) notes.push('Nama diisi nanti')
    if (firstBilledMonth && !notes.some(note => note.includes('ditagih mulai')))
      notes.push(`Ditagih mulai ${periodLabel(firstBilledMonth)}`)
  }
}

/** All new members of a file or none; answers their ids. Houses that are registered stay as they are. */
export function importMembers(context: ServiceContext, file: ImportTable): string[] {
  const { db } = context
  return inTransaction(db, () => {
    const plan = planMemberImport({ ...context, progress: () => {} }, file)
    if (plan.rows.length === 0) throw newInvalidError('File tidak berisi baris data')
    const wrong = plan.rows.find(({ problems }) => problems.length > 0)
    if (wrong) throw newInvalidError(`Baris ${wrong.rowNumber}: ${wrong.problems[0]}`)
    const rows = newMemberRows(plan)
    const personCodes = nextPersonCodes(existingMemberCodes(db), rows.length)
    return rows.map((row, index) => {
      context.progress(index, rows.length)
      const id = saveListedMember(context, row.draft, row.draft.code ?? personCodes[index])
      addImportedOpenings(context, id, row)
      return id
    })
  })
}

function addImportedOpenings(
  context: ServiceContext,
  memberId: string,
  { arrears, deposit }: MemberImportRow,
) {
  if (arrears === 0 && deposit === 0) return
  const member = queryOne<{ schedule_id: string; customer_id: string }>(
    context.db,
    'SELECT schedule_id, customer_id FROM vivov_members WHERE id = ?',
    [memberId],
  )!
  if (arrears > 0) billOldArrears(context, member.schedule_id, arrears)
  if (deposit > 0) keepOldDeposit(context, memberId, member.customer_id, deposit)
}

function billOldArrears(context: ServiceContext, scheduleId: string, amountIdr: number): void {
  const invoiceId = buildScheduleInvoice(context, scheduleId, {
    period: formatBillPeriod({ kind: 'opening', code: 'awal' }),
    dueOn: todayKeyInZone(context.db),
    lines: [{ kind: 'OPENING', code: 'OPENING', label: linkTexts.importOpening, amountIdr }],
  })
  if (invoiceId) issueBillInvoice(context, invoiceId)
}

function keepOldDeposit(context: ServiceContext, memberId: string, customerId: string, amount: number): void {
  // A house that two phones import is one house, with one deposit.
  const ids = oldDepositIds(memberId)
  const note = linkTexts.importCredit
  postCustomerCreditEntry(context, { id: ids('customer_credits'), customerId, amount, kind: 'TOPUP', note })
  setOldDepositApart(context, amount, note, ids('vivov_fund_moves'))
}
