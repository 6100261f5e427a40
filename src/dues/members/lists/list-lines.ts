import { writtenMonths } from '../../../shared/dates'
import type { MemberKind } from '../../../shared/group-kinds'
import type { PasteProblem } from '../../../shared/labels/members'
import { splitHouseCode } from '../member-codes'

/*
 * Lists also hold titles, sums and signatures. Taken for a member, such a line is billed month after month: so whatever
 * may be one waits until somebody has looked at it.
 */

export interface ListLine {
  /** Houses only. */
  code?: string | null
  /** It was written as in "A5/6". */
  hasJoinedNumbers?: boolean
  /** The name, or what stands in its place. */
  text: string
  /** The list has given it a number. */
  isCounted: boolean
  hasPhone: boolean
  /** Nothing else stands in the line. */
  isAlone: boolean
}

/** What is known of a list of which a part was saved, when the lines that are left are read. */
export interface ListBefore {
  isNumbered: boolean
}

/** Titles, sums and signatures have no number in a list that numbers its people. */
export function isNumberedList(lines: readonly ListLine[], before?: ListBefore): boolean {
  const counted = lines.filter(({ isCounted }) => isCounted).length - numberedTitles(lines).length
  return before?.isNumbered || (counted > 1 && counted >= lines.length / 3)
}

/** "1. Kelompok 1" and below it its people, who have no numbers. Groups that are members themselves follow each other. */
function numberedTitles(lines: readonly ListLine[]): ListLine[] {
  const titles = [...lines.entries()].filter(([, line]) => line.isCounted && meaningOf(line) === 'TITLE')
  const haveLinesBelow = titles.every(([place]) => lines[place + 1]?.isCounted === false)
  return haveLinesBelow ? titles.map(([, line]) => line) : []
}

/** Why each line may be no member, or no single one; none for those that are. `registered` are the codes of the group. */
export function doubtsAboutLines(
  lines: readonly ListLine[],
  kind: MemberKind,
  registered: ReadonlySet<string>,
  before?: ListBefore,
): (PasteProblem | undefined)[] {
  const titles = new Set(numberedTitles(lines))
  const parts = lines.map((line, place) =>
    titles.has(line) ? 'NO_MEMBER' : partOfList(line, kind, lines[place + 1]),
  )
  const firstMember = before ? -1 : parts.findIndex(part => part !== 'SIGNATURE' && part !== 'NO_MEMBER')
  // A chat may begin with the place and the day.
  const signature = parts.findIndex((part, place) => part === 'SIGNATURE' && place > firstMember)
  const isNumbered = kind === 'ORANG' && isNumberedList(lines, before)
  const doubtAboutHouse = readHouses(lines, parts, registered)

  return lines.map((line, place) => {
    const part = parts[place]
    if (part === 'HOUSE') return doubtAboutHouse(line, place)
    if (part === 'PERSON') return undefined
    if (part !== 'TEXT') return part === 'BLOCK_TITLE' ? part : 'NO_MEMBER'
    if (signature >= 0 && signature < place) return 'BELOW_SIGNATURE'
    return isNumbered ? 'UNNUMBERED' : undefined
  })
}

type PartOfList = 'HOUSE' | 'PERSON' | 'TEXT' | 'BLOCK_TITLE' | 'SIGNATURE' | 'NO_MEMBER'

/** What a line is by itself. A "TEXT" is a name, or anything else. */
function partOfList(line: ListLine, kind: MemberKind, next: ListLine | undefined): PartOfList {
  const meaning = meaningOf(line)
  if (meaning === 'SIGNATURE') return 'SIGNATURE'
  if (meaning === 'SUM') return 'NO_MEMBER'
  if (kind === 'RUMAH' && isBlockTitle(line, next)) return 'BLOCK_TITLE'
  if (line.code) return 'HOUSE'
  if (line.isCounted || line.hasPhone) return 'PERSON'
  if (meaning === 'OFFICE') return 'SIGNATURE'
  return meaning || (kind === 'ORANG' && line.text.length === 1) ? 'NO_MEMBER' : 'TEXT'
}

/** Which house a line means, may depend on the blocks that the group and the list have. */
function readHouses(
  lines: readonly ListLine[],
  parts: readonly PartOfList[],
  registered: ReadonlySet<string>,
): (line: ListLine, place: number) => PasteProblem | undefined {
  const codesOf = (part: PartOfList) =>
    lines.flatMap(({ code }, place) => (code && parts[place] === part ? code : []))
  const blocks = [
    ...[...new Set([...registered, ...codesOf('HOUSE')])].map(blockOf),
    ...codesOf('BLOCK_TITLE').map(code => code.replace('-', '')),
  ]
  const standInBlocks = registered.size > 0 && [...registered].every(blockOf)
  const firstTitle = parts.indexOf('BLOCK_TITLE')

  return ({ code, hasJoinedNumbers }, place) => {
    const block = blockOf(code!)
    if (!block) return standInBlocks || (firstTitle >= 0 && firstTitle < place) ? 'BLOCK_MISSING' : undefined
    // "A5/6" is house 6 of block A5, or what somebody writes who owns A5 and A6.
    const isOnlyOne = blocks.filter(other => other === block).length === 1
    return hasJoinedNumbers &&
      !registered.has(code!) &&
      isOnlyOne &&
      blocks.includes(block.replace(/\d+$/, ''))
      ? 'SEVERAL_HOUSES'
      : undefined
  }
}

const blockOf = (code: string): string | null => splitHouseCode(code).block

export const joinedNumbers = /\d[-/]\d/

const things =
  'anggota|warga|kk|rumah|unit|peserta|jamaah|orang|org|jiwa|penghuni|iuran|vivov|tunggakan|titipan|tagihan|bulan'
const sums = `${things}|total|jumlah|kas|uang|dana|bayar|pembayaran|pemasukan|semua|seluruh|seluruhnya|keseluruhan|awal|akhir|terkumpul|masuk|rp`
const month = `(${writtenMonths.join('|')})`

/** "Jakarta, 1 Januari 2027", or with room for the day. */
const placeAndDay = new RegExp(
  `^[\\p{L} .]+,[ ._…]*(\\d{1,2}[ ./-]+)?(${month}|\\d{1,2})?[ ._…/-]*\\d{4}$`,
  'iu',
)

/** "Ket: …", "NB: …"; but "Ket Ming" and "N.B. Santoso" are persons, and "NB 2" a house. */
export const remark = /^[^\p{L}\d]*(ket|nb) *[:.]/iu

/** What whole lines are, in small letters and without marks. Names only resemble them: "Totalindo", "Jumlahwati". */
const meanings: readonly ['SUM' | 'SIGNATURE' | 'OFFICE' | 'TITLE', RegExp][] = [
  ['SUM', new RegExp(`^((grand|sub) ?)?(jumlah|jml|jlh|total|saldo|rata-rata)( (\\d.*|(${sums})( .*)?))?$`)],
  ['SUM', new RegExp(`^\\d+ (${things})$`)],
  [
    'SIGNATURE',
    /^((yang|yg) )?(mengetahui|menyetujui|diketahui|disetujui|dibuat|membuat|tertanda|ttd|hormat (kami|saya))( .*)?$/,
  ],
  ['OFFICE', /^(wakil )?(ketua|bendahara|sekretaris)( (rt|rw|dkm|arisan|umum|\d+))*$/],
  [
    'TITLE',
    /^(kelompok|grup|blok|dasawisma|dawis|kloter|daftar|nama|peserta|anggota|warga|jamaah|donatur|pengurus|arisan|iuran|infa[kq]|periode|catatan|keterangan|alamat)( .*)?$/,
  ],
  ['TITLE', /^((yang|yg) )?(sudah|sdh|belum|blm)( (bayar|byr|lunas|setor|transfer)( .*)?)?$/],
  ['TITLE', /^(rt|rw|gang|gg|jalan|jl|lantai|wilayah|regu|tim) \d.*$/],
  ['TITLE', /^(assalamu.*|bismillah.*|terima ?kasih.*|selamat (pagi|siang|sore|malam).*)$/],
  ['TITLE', new RegExp(`(^| )${month} \\d{4}$`, 'u')],
]

function meaningOf({ text }: ListLine) {
  if (placeAndDay.test(text)) return 'SIGNATURE'
  if (remark.test(text)) return 'TITLE'
  const words = text
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\d-]+/gu, ' ')
    .replace(/(?<=^| )(\p{L}) (?=\p{L}( |$))/gu, '$1') // "T O T A L"
    .trim()
  return meanings.find(([, form]) => form.test(words))?.[0]
}

const blockTitle = /^((blok|block|cluster|gang|gg|jalan|jl)\b.*|(?!rt|rw)[a-z]{1,3}[ -]?\d{1,2}|[a-z])$/i

/** "Blok D"; and "Blok C4", which might be house 4 of block C, where a house of block C4 or of no block comes next. */
function isBlockTitle(line: ListLine, next: ListLine | undefined): boolean {
  if (line.isCounted || !line.isAlone) return false
  if (!line.code) return blockTitle.test(line.text)
  const { block, number } = splitHouseCode(line.code)
  if (!block || !next || meaningOf(next)) return false
  const nextBlock = next.code ? splitHouseCode(next.code).block : null
  return nextBlock === null || nextBlock === block + number
}
