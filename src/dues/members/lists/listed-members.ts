import type { AppDatabase } from '../../../core/database'
import { currentMemberKind } from '../../../group/group-kind'
import { numberKnownText } from '../../../shared/labels/members'
import { numberTakenText } from '../contacts'
import { firstFeeMonth, firstMonthChoice } from '../fees/group-start'
import { loadVivovMembers, type VivovMember } from '../members'
import { type ReadLine, readHouse, registered } from './listed-houses'
import { findAlikePersons, findListedPersons, readListedNumbers } from './listed-persons'
import { type ListedMember, type ListMonths, readOldRecords } from './old-records'

export interface ReadMember extends ReadLine {
  /** The number of a new person belongs to this other member. */
  takenBy?: string
  /** Somebody new, to whom the line gives no class. */
  hasNoClass?: boolean
}

/**
 * What there is to save of a line, and what becomes of the rest: pasted lists and files go by this before they are saved,
 * and again then. Ask it for each of the lines in turn.
 */
export function readListedMembers(
  db: AppDatabase,
  lines: readonly ListedMember[],
  chosenMonth?: string,
): (line: ListedMember) => ReadMember {
  const months = { chosenMonth, ...firstMonthChoice(db), feesBegin: firstFeeMonth(db) }
  const members = loadVivovMembers(db)
  const arePersons = currentMemberKind(db) === 'ORANG'
  const find = arePersons ? findListedPersons(members, lines) : findListedHouses(members)
  const findAlike = arePersons ? findAlikePersons(members, lines) : () => undefined
  // Beside rows of members that read alike, nobody would notice somebody new.
  const tellsNewcomers = arePersons && lines.some(line => find(line))
  const readNumber = readListedNumbers(db)
  return line => {
    const member = find(line)
    if (member === 'NAMESAKES') return { notes: [registered, ...wayToTellApart(line)] }
    const readAs = (told: ListedMember) =>
      member ? readHouse(db, member, told, months) : readNewMember(told, months)
    const read = readAs(line)
    if (!read.adds) return read
    const { takenBy, knownAs } = readNumber({ name: line.name, phone: read.adds.phone })
    if (member && takenBy) {
      const { notes, ...rest } = readAs({ ...line, phone: undefined })
      return { ...rest, notes: [...notes, numberTakenText(takenBy)] }
    }
    const alike = member ? undefined : findAlike(line)
    const isNewcomer = !member && !takenBy && (tellsNewcomers || alike)
    const asked = [
      ...(isNewcomer ? ['Dicatat sebagai orang baru'] : []),
      ...(alike ? [`Sama dengan ${alike}? Samakan nama dan nomornya dulu.`] : []),
      ...(knownAs ? [numberKnownText(knownAs)] : []),
    ]
    return { ...read, takenBy, notes: [...asked, ...read.notes] }
  }
}

/** Where their money hangs on it. */
const wayToTellApart = ({ name, paidUntil, arrears, deposit }: ListedMember): string[] =>
  paidUntil || arrears || deposit
    ? [`Ada beberapa ${name}. Bedakan namanya di aplikasi dan di file, lalu impor lagi.`]
    : []

function findListedHouses(members: readonly VivovMember[]): (line: ListedMember) => VivovMember | undefined {
  const houses = new Map(members.map(house => [house.code.toUpperCase(), house]))
  return ({ code }) => houses.get(code ?? '')
}

function readNewMember(line: ListedMember, months: ListMonths): ReadMember {
  const { chosenMonth, proposedMonth } = months
  const { firstMonth, notes, begins } = readOldRecords(line, chosenMonth ?? proposedMonth, months)
  const hasNoClass = !line.classId && line.occupancy !== 'KOSONG'
  return { adds: { ...line, firstBilledMonth: firstMonth }, notes: [...notes, ...begins], hasNoClass }
}
