import type { AppDatabase } from '../../../core/database'
import { currentMemberKind } from '../../../group/group-kind'
import { numberKnownText } from '../../../shared/labels/members'
import { registeredPersons } from '../contacts'
import { firstFeeMonth, firstMonthChoice } from '../fees/group-start'
import { loadVivovMembers } from '../members'
import { type ReadLine, readHouse, registered } from './listed-houses'
import { readListedNumbers } from './listed-persons'
import { type ListedMember, type ListMonths, readOldRecords } from './old-records'

export interface ReadMember extends ReadLine {
  /** The number of a person belongs to this other member. */
  takenBy?: string
  /** Somebody new, to whom the line gives no class. */
  hasNoClass?: boolean
}

/**
 * What there is to save of a line, and what becomes of the rest: pasted lists and files go by this before they are saved,
 * and again then. Ask it for each line in turn.
 */
export function readListedMembers(db: AppDatabase, chosenMonth?: string): (line: ListedMember) => ReadMember {
  const months = { chosenMonth, ...firstMonthChoice(db), feesBegin: firstFeeMonth(db) }
  const houses = new Map(loadVivovMembers(db).map(house => [house.code.toUpperCase(), house]))
  const isMember = currentMemberKind(db) === 'ORANG' ? registeredPersons(db) : () => false
  const readNumber = readListedNumbers(db)
  return line => {
    const { code, name, phone } = line
    const house = code ? houses.get(code) : undefined
    if (!code && name && isMember({ name, phone })) return { notes: [registered] }
    const read = house ? readHouse(db, house, line, months) : readNewMember(line, months)
    if (!read.adds) return read
    const { takenBy, knownAs } = readNumber(line)
    return { ...read, takenBy, notes: knownAs ? [numberKnownText(knownAs), ...read.notes] : read.notes }
  }
}

function readNewMember(line: ListedMember, months: ListMonths): ReadMember {
  const { chosenMonth, proposedMonth } = months
  const { firstMonth, notes, begins } = readOldRecords(line, chosenMonth ?? proposedMonth, months)
  const hasNoClass = !line.classId && line.occupancy !== 'KOSONG'
  return { adds: { ...line, firstBilledMonth: firstMonth }, notes: [...notes, ...begins], hasNoClass }
}
