import { collectingCellErrors } from '../../../documents/imports/cell-error'
import { cellIsNumeric, type FieldRow, importCellText } from '../../../documents/imports/row-readers'
import {
  checkImportText,
  type ImportChoices,
  matchImportChoice,
  parseImportPhone,
} from '../../../documents/imports/text-cells'
import { nikWarning } from '../../../shared/labels/group'
import type { Occupancy } from '../../../shared/labels/members'
import { looksLikeNik } from '../../../shared/nik'
import { addMonthsToKey } from '../../../shared/periods'
import { normalizePhoneNational } from '../../../shared/phones'
import { plainName } from '../../../shared/text'
import { parseDuesImportMoney, parseDuesImportMonth, parseFirstBilledMonth } from '../../ledger/import-cells'
import { readOccupancy, readOccupant } from '../lists/occupants'
import type { ListedMember } from '../lists/old-records'
import { nameTellsOfPayment, remarkTellsOfPayment, withoutPaidNotes } from '../lists/payment-notes'
import { namesHouse, parseHouseCode, splitHouseCode } from '../member-codes'
import { namePartColumns } from './member-sheet'

export interface MemberImportRow {
  rowNumber: number
  /** One of them keeps the whole file out. */
  problems: string[]
  /**
   * Remarks for the user that don't keep the row from being saved.
   */
  notes: string[]
  draft: ListedMember
  /** The row brings nothing. */
  isSkipped?: boolean
  /** It brings somebody new without a class. */
  hasNoClass?: boolean
}

/** What holds for all rows of a file. */
export interface MemberImportFacts {
  /**
   * Decides what a row must have: a house needs a readable code and may lack a name, while a
   * person needs a name and gets neither code nor occupancy.
   */
  areHouses: boolean
  /** The houses stand in blocks, so that a number alone doesn't say which house it is. */
  hasBlocks: boolean
  /**
   * Keys are lowercase; a lookup has to lowercase its text too.
   */
  classIdsByName: ReadonlyMap<string, string>
  presentMonth: string
}

/** Besides what may stand in the place of a name. */
const houseStatusAliases: ImportChoices = {
  DIHUNI: ['dihuni', 'ada', 'isi', 'pemilik', 'milik sendiri', 'tetap'],
  KOSONG: ['kosong'],
  DIKONTRAKKAN: ['dikontrakkan', 'kontrak', 'sewa'],
}

/**
 * Counted from the present month, inclusive: in September 2026, September 2028 still passes and
 * October 2028 is a problem.
 */
const MOST_MONTHS_PAID_AHEAD = 24
/** Whoever writes less means months or thousands. */
const LOWEST_AMOUNT = 100

export function parseMemberImportRow(facts: MemberImportFacts, cells: FieldRow): MemberImportRow {
  const problems: string[] = []
  // The draft's problems land before those of the money cells, because the left spread is
  // evaluated first.
  const draft = { ...readMemberDraft(facts, cells, problems), ...readMoneyCells(facts, cells, problems) }
  const notes: string[] = []
  if (severalPhones.test(importCellText(cells, 'hp'))) notes.push('Hanya nomor HP pertama yang dipakai')
  // Arrears of 0 count as not filled in. A remark that was taken as the house status is no longer
  // in draft.note and so raises no note here.
  if (remarkTellsOfPayment(draft.note ?? '') && !draft.paidUntil && !draft.arrears)
    notes.push('Catatan bayar tidak dihitung. Isi lunas_sampai atau tunggakan_awal.')
  return { rowNumber: cells.row.rowNumber, problems, notes, draft }
}

function readMemberDraft(facts: MemberImportFacts, cells: FieldRow, problems: string[]): ListedMember {
  const { areHouses, classIdsByName } = facts
  // An empty cell gives undefined without reaching the parser, so parsers needn't handle empty
  // text and a blank cell is no problem in itself.
  const read = <Value>(key: string, parse: (text: string) => Value): Value | undefined => {
    const text = importCellText(cells, key)
    return text === '' ? undefined : collectingCellErrors(problems, () => parse(text))
  }
  const draft: ListedMember = {}
  if (areHouses) draft.code = readHouseCode(facts, cells, problems)
  // The name may be spread over several columns. Blank parts are dropped before joining, and
  // payment notes are taken out before the text is checked as a name.
  const nameParts = ['nama', ...namePartColumns.map(({ key }) => key)].map(key => importCellText(cells, key))
  const written = collectingCellErrors(problems, () =>
    checkImportText(plainName(withoutPaidNotes(nameParts.filter(Boolean).join(' '))), 'Nama'),
  )
  const occupant = readOccupant(written ?? '', areHouses ? 'RUMAH' : 'ORANG')
  // The name stays as written unless a status was found in it; then just the part that
  // readOccupant calls the name is kept. If it finds a status and no name, the draft has no name
  // and the status goes on to agreedStatus.
  draft.name = occupant.name && !occupant.occupancy ? written : occupant.name || undefined
  if (!areHouses && !occupant.name) problems.push('Nama anggota kosong')
  if (draft.name && !/\p{L}/u.test(draft.name)) problems.push(`Nama "${draft.name}" tidak berisi huruf`)
  if (draft.name && nameTellsOfPayment(draft.name))
    problems.push(`Nama "${draft.name}" berisi catatan bayar. Pindahkan ke kolom lunas_sampai.`)
  draft.phone = normalizePhoneNational(read('hp', parseFirstPhone))
  const note = read('catatan', text => checkImportText(text, 'Catatan', 300))
  // A remark that merely tells the status is used for draft.occupancy and not stored as a note as
  // well.
  const remarkedStatus = areHouses && note ? statusOfRemark(note, occupant.name) : undefined
  draft.note = remarkedStatus ? undefined : note
  if (areHouses)
    draft.occupancy = agreedStatus(read('status', parseHouseStatus), problems, [
      { status: occupant.occupancy, place: `Nama "${written}"` },
      { status: remarkedStatus, place: `Catatan "${note}"` },
    ])
  const className = importCellText(cells, 'golongan')
  draft.classId = classIdsByName.get(className.toLowerCase())
  // A blank class is allowed and leaves classId undefined; a name that isn't in the map is a
  // problem.
  if (className && !draft.classId)
    problems.push(
      `Golongan "${className}" belum ada. Tambah dulu di Golongan, lalu isi tarifnya di Jenis vivov. Atau kosongkan golongannya.`,
    )
  if (looksLikeNik(draft.note)) problems.push(nikWarning.caught)
  draft.firstBilledMonth = read('mulai_ditagih', parseFirstBilledMonth)
  return draft
}

/**
 * The cast hides mistakes from the type checker, so the keys of houseStatusAliases must remain
 * valid Occupancy values.
 */
const parseHouseStatus = (text: string): Occupancy =>
  readOccupancy(text) ?? (matchImportChoice(text, 'Status rumah', houseStatusAliases) as Occupancy)

/** That of its own column, or else what the row tells in other places: none of them may contradict it. */
function agreedStatus(
  inColumn: Occupancy | undefined,
  problems: string[],
  elsewhere: readonly { status: Occupancy | undefined; place: string }[],
): Occupancy | undefined {
  // The column wins, then the name, then the remark, in the order of the list passed in.
  const agreed = inColumn ?? elsewhere.find(({ status }) => status)?.status
  // Only empty against not empty is a contradiction. DIHUNI in the column with DIKONTRAKKAN in the
  // name passes and stays DIHUNI, while KOSONG in the remark would be a problem.
  for (const { status, place } of elsewhere)
    if (status && (status === 'KOSONG') !== (agreed === 'KOSONG'))
      problems.push(`${place} tidak cocok dengan status rumah. Samakan dulu.`)
  return agreed
}

/** Many lists tell only beside the name that a house is empty. One that is for sale may well be lived in. */
function statusOfRemark(remark: string, resident: string): Occupancy | undefined {
  // The remark must hold nothing besides the status. Where the row also names a resident,
  // readOccupancy has to recognise the remark as well.
  const { name: rest, occupancy } = readOccupant(remark, 'RUMAH')
  return rest === '' && (resident === '' || readOccupancy(remark)) ? occupancy : undefined
}

/**
 * Needs at least nine characters on both sides of the separator, so that a slash inside a single
 * number doesn't split it: "021/5551234" has three before the slash and stays whole. The first
 * group is the first number, without the spaces after it.
 */
const severalPhones = /^(.{9,}?)\s*(?:[/,;&]|:::).{9,}$/

/** None for "belum ada". */
const parseFirstPhone = (text: string): string | undefined =>
  /\d/.test(text) ? parseImportPhone(severalPhones.exec(text)?.[1] ?? text) : undefined

/** None when in doubt: a house that was saved can't be deleted. */
function readHouseCode({ hasBlocks }: MemberImportFacts, cells: FieldRow, problems: string[]) {
  // A row may give its code whole, as block and number, or both ways, and then both must agree.
  // With block C, "C-12" and "12" both become C-12; "C-12" and "13" differ and are a problem. If
  // kode and nomor are blank, the blok cell is read as the whole code.
  const [whole, block, number] = ['kode', 'blok', 'nomor'].map(key => importCellText(cells, key))
  const numbers = [whole, number].filter(Boolean)
  const codes = numbers.length > 0 ? numbers.map(text => codeInBlock(block, text)) : [parseHouseCode(block)]
  const [code] = codes
  const written = [whole, [block, number].filter(Boolean).join('-')].filter(Boolean).join(' / ')
  // Each branch but the last adds a problem, so undefined never comes back without a reason that
  // blocks the file. The bare number is tested after the code is known to be readable: 12 is a
  // full code in a file without blocks, but not in one with them.
  if (written === '') problems.push('Nomor rumah kosong')
  else if (!code || !namesHouse(code) || codes.some(other => other !== code))
    problems.push(`Nomor rumah "${written}" tidak dikenali. Tulis seperti C-12.`)
  else if (hasBlocks && !block && isBareNumber(code))
    problems.push(`Blok rumah ${code} kosong. Isi blok di setiap baris.`)
  else return code
  return undefined
}

/** "12" beside block C is C-12, and so is "C-12"; "D-12" is none. */
function codeInBlock(block: string, written: string): string | undefined {
  const code = parseHouseCode(written)
  if (!code || !block) return code
  // Rebuilds the code from the block and the number part, so that a bare number and a full code
  // can be compared in the same form.
  const inBlock = parseHouseCode(`${block}-${splitHouseCode(code).number}`)
  return isBareNumber(code) || code === inBlock ? inBlock : undefined
}

/**
 * Looks at the first character alone, so "12A" is a bare number too.
 */
const isBareNumber = (code: string): boolean => /^\d/.test(code)

/** What the old records say of the member's money. */
const readMoneyCells = (facts: MemberImportFacts, cells: FieldRow, problems: string[]) => ({
  paidUntil: readPaidUntil(facts, cells, problems),
  arrears: readAmount(cells, 'tunggakan_awal', 'Tunggakan awal', problems),
  deposit: readAmount(cells, 'saldo_titipan', 'Saldo titipan', problems),
})

function readPaidUntil(
  { presentMonth }: MemberImportFacts,
  cells: FieldRow,
  problems: string[],
): string | undefined {
  const text = importCellText(cells, 'lunas_sampai')
  if (text === '') return undefined
  // The parser is also told whether the cell is numeric, which the text alone doesn't show.
  const month = parseDuesImportMonth(text, cellIsNumeric(cells, 'lunas_sampai'))
  if (!month) problems.push(`Lunas sampai "${text}" tidak terbaca. Tulis bulan seperti 09/2026.`)
  else if (month > addMonthsToKey(presentMonth, MOST_MONTHS_PAID_AHEAD))
    problems.push(`Lunas sampai terlalu jauh. Paling lama ${MOST_MONTHS_PAID_AHEAD} bulan ke depan.`)
  // A month too far ahead is still returned; the problem pushed above is what keeps it from being
  // saved.
  return month
}

function readAmount(cells: FieldRow, key: string, label: string, problems: string[]): number {
  const text = importCellText(cells, key)
  // Zero passes, 50 is too small and 100 is accepted. Unreadable text gives 0, which can't be
  // saved as a real amount because its problem blocks the file.
  const amount = parseDuesImportMoney(text)
  if (amount === undefined) problems.push(`${label} "${text}" tidak terbaca. Tulis angka seperti 170000.`)
  else if (amount > 0 && amount < LOWEST_AMOUNT)
    problems.push(`${label} "${text}" terlalu kecil. Tulis rupiah penuh seperti 170000.`)
  return amount ?? 0
}
