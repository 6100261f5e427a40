import { writtenMonths } from '../../../shared/dates'
import type { MemberKind } from '../../../shared/group-kinds'
import type { Occupancy, PasteProblem } from '../../../shared/labels/members'
import { normalizePhoneNational } from '../../../shared/phones'
import { collapseSpaces, personNameKey, withoutSigns } from '../../../shared/text'
import { houseCode, namesHouse } from '../member-codes'
import { joinedNumbers, remark } from './list-lines'
import { readOccupant } from './occupants'
import { nameTellsOfPayment, withoutPaidNotes } from './payment-notes'

/*
 * Most groups hold their members as a message in a chat: a line for each, with a number or a bullet before it, and
 * the house, the name and the telephone in any order.
 */

const LONGEST_NAME = 120
const LONGEST_PHONE = 20

export interface PastedMemberRow {
  /** In the pasted text, blank lines included. */
  line: number
  /** Houses only. */
  code: string | null
  /** The code was written as in "A5/6". */
  hasJoinedNumbers?: boolean
  name: string | null
  phone: string | null
  occupancy: Occupancy | null
  /** With a number or a bullet before it. */
  isCounted: boolean
  /** None when the row can be saved. */
  problems: PasteProblem[]
  /** What becomes of it, where that isn't plain. */
  notes?: string[]
  /** It tells nothing new. */
  isSkipped?: boolean
  /** It brings somebody new. */
  hasNoClass?: boolean
}

export interface PastedList {
  rows: PastedMemberRow[]
  /** The numbers of the lines that say nothing of a member. */
  skipped: number[]
}

export const linesOf = (text: string): string[] => text.split(/\r\n|\r|\n/)

export function parsePastedMembers(text: string, kind: MemberKind): PastedList {
  const rows: PastedMemberRow[] = []
  const skipped: number[] = []
  const seen = new Set<string>()
  const withoutNotes = linesWithNumbers(withoutPaidNotes(text))
  for (const [index, line] of linesWithNumbers(text).entries()) {
    if (line.trim() === '') continue
    const bare = parseMemberLine(withoutNotes[index], index + 1, kind)
    // In "A5 ✅ Mei" lives Mei, and in "A5 kosong ✅ Mei" nobody.
    const isWhole = personNameKey(bare?.name ?? '') || bare?.occupancy === 'KOSONG'
    const row = isWhole ? bare : parseMemberLine(line, index + 1, kind)
    if (!row) {
      skipped.push(index + 1)
      continue
    }
    rows.push(row)
    if (!row.code) continue
    if (seen.has(row.code)) row.problems.push('CODE_TWICE')
    seen.add(row.code)
  }
  return { rows, skipped }
}

/** What is found is taken out of the line; the name is what remains. */
function parseMemberLine(written: string, line: number, kind: MemberKind): PastedMemberRow | undefined {
  if (remark.test(written)) return undefined
  const isHouse = kind === 'RUMAH'
  const problems: PasteProblem[] = []
  let text = cleanLine(written)
  const take = <Found extends Span>(found: Found | undefined): Found | undefined => {
    if (found) text = collapseSpaces(`${text.slice(0, found.start)} ${text.slice(found.end)}`)
    return found
  }

  const house = isHouse ? findHouseCode(text) : undefined
  const hasJoinedNumbers = house && joinedNumbers.test(text.slice(house.start, house.end))
  const isOneOfSeveral = house && furtherHouse.test(text.slice(house.end))
  const code = take(house)?.code ?? null
  const span = findPhoneSpan(text)
  const phone = (span && normalizePhoneNational(text.slice(span.start, span.end))) ?? null
  if (take(span) && !phone) problems.push('PHONE_INVALID')
  const { name: rest, occupancy = null } = readOccupant(text, kind)
  if (!letterOrMark.test(rest) && !phone && !code) return undefined

  const name = titleCaseName(rest) || null
  if (isOneOfSeveral) problems.push('SEVERAL_HOUSES')
  else if (name && nameTellsOfPayment(name)) problems.push('PAYMENT_NOTE')
  else if (name && /\d/.test(name)) problems.push('NAME_DIGITS')
  if (name && name.length > LONGEST_NAME) problems.push('NAME_LONG')
  if (!name && !isHouse) problems.push('NAME_EMPTY')
  if (isHouse && !code) problems.push('CODE_MISSING')
  const isCounted = listNumber.test(written.trim())
  return { line, code, hasJoinedNumbers, name, phone, occupancy, isCounted, problems }
}

/** "1 Budi", but not "1 Juni". */
const bareNumber = new RegExp(`^\\s*(\\d{1,3}) +(?!(${writtenMonths.join('|')})\\b)\\p{L}`, 'iu')

/** The lines of a text, with a full stop behind numbers that count them as emoji ("1️⃣ Budi") or bare ("1 Budi", "2 Ani"). */
function linesWithNumbers(text: string): string[] {
  const written = text
    .replaceAll('🔟', '10. ')
    .replace(/(\d\uFE0F?\u20E3)+/g, keys => `${keys.replace(/\D/g, '')}. `)
  const lines = linesOf(withoutSigns(written))
  const bare = lines.map(line => Number(bareNumber.exec(line)?.[1]))
  return lines.map((line, index) => {
    const isCounted = bare[index] === bare[index - 1] + 1 || bare[index] === bare[index + 1] - 1
    return isCounted ? line.replace(/\d+/, '$&.') : line
  })
}

interface Span {
  start: number
  end: number
}

const letterOrMark = /[\p{L}\p{M}]/u

/** "1.", "(1)", "1- ", a bullet, or the number in its own cell of a spreadsheet. */
const listNumber = /^(\(?\d{1,3}([.)]+(?!\d)|[:-]\s|\t)|[-*•·]\s)\s*/

/** Without its number or bullet, and without emoji and other decoration. */
const cleanLine = (line: string): string =>
  collapseSpaces(
    line
      .replace(/[‘’ʼ`´]/g, "'")
      .trim()
      .replace(listNumber, '')
      .replace(/[^\p{L}\p{M}0-9&.,'()\-/+]/gu, ' '),
  )

const SEPARATOR = '(?:no\\.?|nomor|[-/.])'
const NUMBER = '(\\d{1,4}[A-Za-z]?)'

/** The first form that is found anywhere in the line wins: "blok C no 7" says more than "no 7". */
const houseCodePatterns = [
  `blok\\s*([A-Za-z]{1,3}\\d{1,2})\\s*${SEPARATOR}\\s*${NUMBER}`,
  `blok\\s*([A-Za-z]{1,3})\\s*${SEPARATOR}?\\s*${NUMBER}`,
  `([A-Za-z]{1,3}\\d{1,2})[-/]${NUMBER}`,
  // "C no 12", but "Ani no 12" is Ani.
  `([A-Za-z]\\d{0,2})\\s*(?:no\\.?|nomor)\\s*${NUMBER}`,
  // "no.12" is house 12, not house 12 of a block "NO".
  `(?!no\\.?\\d)([A-Za-z]{1,3})[-/.]?${NUMBER}`,
  `(?:no\\.?|nomor)\\s*${NUMBER}`,
].map(form => new RegExp(`(?<![A-Za-z0-9])${form}(?![A-Za-z0-9])`, 'i'))

function findHouseCode(text: string): (Span & { code: string }) | undefined {
  for (const form of houseCodePatterns) {
    const found = form.exec(text)
    const code = found && houseCode(found.slice(1))
    if (code && namesHouse(code)) return { ...spanOf(found), code }
  }
  return undefined
}

/** Behind "A5": "/6", ", A6" or "dan 6", but no telephone number, and no "RT 05". */
const furtherHouse =
  /^ *([-/,&+]|dan|s\/?d|sampai) *(?!r[tw](?!\p{L}))([a-z]{1,3}[-. ]?)?\d{1,4}[a-z]?(?![ .-]?\d|\p{L})/iu

const spanOf = ({ 0: match, index }: RegExpExecArray): Span => ({ start: index, end: index + match.length })

/** Where a telephone number may begin: not within a word or another number. */
const phoneStart = /\+|(?<![\p{L}\p{M}\d])\d/gu

/** What looks like an Indonesian mobile number, valid or not. */
function findPhoneSpan(text: string): Span | undefined {
  let end = 0
  for (const { index: start } of text.matchAll(phoneStart)) {
    // Numbers that stand side by side end together: looked for from each one, a long row of them would take ages.
    if (start >= end) end = start + /^\+?[\d .-]*/.exec(text.slice(start))![0].replace(/[ .-]+$/, '').length
    const digits = end - start > LONGEST_PHONE ? '' : text.slice(start, end).replace(/\D/g, '')
    if (/^(08|628|8)/.test(digits) && digits.length >= 9) return { start, end }
  }
  return undefined
}

/** A name in capitals or small letters throughout is written as names are; a mixed one stays. */
function titleCaseName(name: string): string {
  if (name !== name.toUpperCase() && name !== name.toLowerCase()) return name
  return name.toLowerCase().replace(/(?<=^| )./gu, first => first.toUpperCase())
}
