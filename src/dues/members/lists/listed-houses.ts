import { scheduleInvoiceId } from '../../../billing/invoices'
import { storedPeriods } from '../../../billing/schedules/schedule-runs'
import { requireBillSchedule } from '../../../billing/schedules/schedule-terms'
import { type AppDatabase, queryOne } from '../../../core/database'
import { oldDepositIds } from '../../../customers/credit'
import { presentMonth } from '../../../group/settings'
import { formatBillPeriod, isMonthPeriodCode } from '../../../shared/bill-periods'
import { isLivedInAgain, standsEmpty } from '../../../shared/empty-houses'
import { isNameOfOne } from '../contacts'
import { defaultClassFor, getMemberClass } from '../fees/classes'
import { paidUntil } from '../fees/group-start'
import { codeTakenText } from '../member-draft'
import { knownName, type VivovMember } from '../members'
import { newBillsText } from '../move-in'
import { emptyHouseQuestion } from '../same-person'
import { type ListedMember, type ListMonths, readOldRecords } from './old-records'

/*
 * Most neighbourhoods make their houses first, and bring their list afterwards: a line adds to its house what isn't known
 * yet. Who lives there, as long as nobody is; and what the old records say, as long as no month is billed. Until its first
 * month is billed or over, the lists may come in any order: nobody moves in by one, and an empty house stays empty until
 * one says otherwise. Persons are read like houses in which somebody lives.
 */

interface KnownHouse extends VivovMember {
  /** No month is billed, nor is the first one over, in which others may have moved in. With persons nobody does. */
  isBeginning: boolean
}

export interface ListedHouse extends KnownHouse {
  /** Whoever the line names is new there. */
  movesIn: boolean
}

export interface ReadLine {
  /** What there is to save; nothing of a line that is skipped. */
  adds?: ListedMember
  /** To which it is added; nothing where it makes a new member. */
  house?: ListedHouse
  /** What the line brings, and what of it isn't taken. */
  notes: string[]
}

export const registered = 'Sudah terdaftar, dilewati'
const hasLeft = (name: string) =>
  `${name} sudah terdaftar, tetapi tidak aktif. Ikut lagi? Centang "Tampilkan yang pindah / berhenti", buka ${name}, lalu ketuk "Aktif lagi".`
const inNameOf = (resident: string) => `Di aplikasi atas nama ${resident}`
const alreadyBilled = 'Tagihannya sudah terbit: tunggakan, titipan, dan bulan mulai tidak diambil'
const classStays = (db: AppDatabase, classId: ListedMember['classId']) =>
  `Golongannya tetap "${getMemberClass(db, classId)?.name ?? '-'}", bisa diganti lewat tombol pensil.`

export const oldArrearsPeriod = formatBillPeriod({ kind: 'opening', code: 'awal' })

const ofResident = ['name', 'phone', 'note', 'occupancy', 'classId'] as const
const ofMoney = ['firstBilledMonth', 'paidUntil', 'arrears', 'deposit'] as const

export function readHouse(
  db: AppDatabase,
  member: VivovMember,
  line: ListedMember,
  months: ListMonths,
): ReadLine {
  const { resident, money, firstMonth, isBilled } = knownOf(db, member)
  const isBeginning = !isBilled && (member.kind === 'ORANG' || firstMonth >= presentMonth(db))
  const house = { ...member, isBeginning }
  const hindrance = whatHinders(db, house, line)
  if (hindrance) return { notes: hindrance }

  const { occupancy, classId, ...contact } = resident
  const settled = house.isBeginning ? contact : resident
  const told = { ...fitted(db, house, line), ...(resident.name && settled), ...money }
  told.paidUntil = line.paidUntil ?? money.paidUntil
  // Its month is told where the line changes it.
  const records = readOldRecords(told, ownMonth(member, firstMonth, months), {
    ...months,
    proposedMonth: firstMonth,
  })
  told.firstBilledMonth = records.firstMonth
  if (told.paidUntil && told.paidUntil < presentMonth(db)) told.paidUntil = undefined // no bill can ask for it

  const known: ListedMember = { ...resident, ...money, firstBilledMonth: firstMonth }
  const newOf = (keys: readonly (keyof ListedMember)[]) =>
    keys.filter(key => told[key] && told[key] !== known[key])
  const taken = [...newOf(ofResident), ...(isBilled ? [] : newOf(ofMoney))]
  const adds: ListedMember = Object.fromEntries(taken.map(key => [key, told[key]]))
  const movesIn = !house.isBeginning && Boolean(adds.name) && isLivedInAgain(house, told.occupancy)
  const staysEmpty = adds.name && !line.occupancy && told.occupancy === 'KOSONG'
  const isEmptied = resident.name && !line.name && adds.occupancy === 'KOSONG'

  const begins = movesIn
    ? [newBillsText(db, house, { ...told, name: told.name!, firstMonth: records.firstMonth })]
    : records.begins
  const notes = isBilled
    ? [...(newOf(ofMoney).length > 0 ? [alreadyBilled] : []), ...(movesIn ? begins : [])]
    : [
        ...(staysEmpty ? ['Tetap rumah kosong'] : []),
        ...(isEmptied ? [inNameOf(resident.name!)] : []),
        ...records.notes,
        ...begins,
      ]
  if (line.classId && line.classId !== told.classId) notes.push(classStays(db, told.classId))
  return taken.length > 0 ? { adds, house: { ...house, movesIn }, notes } : { notes: [registered, ...notes] }
}

/** A list can't ask who somebody is. */
function whatHinders(db: AppDatabase, house: KnownHouse, line: ListedMember): string[] | undefined {
  const { kind, code, status, occupancy, isBeginning } = house
  if (status !== 'AKTIF') return [kind === 'ORANG' ? hasLeft(house.contactName) : codeTakenText(code, status)]
  const resident = knownName(code, house.contactName)
  if (resident) {
    const isSomebodyElse = line.name
      ? !isNameOfOne(resident, line.name)
      : !isBeginning && line.occupancy === 'KOSONG' && occupancy !== 'KOSONG'
    return isSomebodyElse ? [registered, inNameOf(resident)] : undefined
  }
  const isLivedIn = line.name || (line.occupancy && isLivedInAgain(house, line.occupancy))
  if (isBeginning || !isLivedIn || !standsEmpty(house)) return undefined
  const typed = { name: line.name ?? house.contactName, occupancy: 'DIHUNI' } as const
  const question = emptyHouseQuestion(db, house, typed)
  const way = line.name ? 'pakai "Warga baru"' : 'ubah status rumahnya'
  return question && [question.change, `Ada warga baru? Buka ${code}, lalu ${way}.`]
}

/** What the house's own books say already. */
function knownOf(db: AppDatabase, house: VivovMember) {
  const schedule = requireBillSchedule(db, house.scheduleId!)
  const amountOf = (sql: string, id: string) => queryOne<{ amount: number }>(db, sql, [id])?.amount
  const { contactPhone: phone, note, occupancy, classId } = house
  return {
    resident: present({ name: knownName(house.code, house.contactName), phone, note, occupancy, classId }),
    money: present({
      paidUntil: paidUntil(db, schedule.id) ?? undefined,
      arrears: amountOf(
        'SELECT subtotal_idr AS amount FROM bill_invoices WHERE id = ?',
        scheduleInvoiceId(schedule.id, oldArrearsPeriod),
      ),
      deposit: amountOf(
        'SELECT amount FROM customer_credits WHERE id = ?',
        oldDepositIds(house.id)('customer_credits'),
      ),
    }),
    firstMonth: schedule.start_on.slice(0, 7),
    /** Be it that somebody paid ahead. */
    isBilled: [...storedPeriods(db, schedule.id).issued].some(isMonthPeriodCode),
  }
}

const present = (facts: ListedMember): ListedMember =>
  Object.fromEntries(Object.entries(facts).filter(([, value]) => value != null))

/**
 * A name makes an empty house lived in, unless it is beginning. A class that came with that goes with it; any other belongs
 * to the house, and somebody has chosen it.
 */
function fitted(db: AppDatabase, house: KnownHouse, line: ListedMember): ListedMember {
  const usualClass = (status: string | null) => defaultClassFor(db, house.kind, status)
  const movesIn = line.name && standsEmpty(house) && !house.isBeginning
  const occupancy = line.occupancy ?? (movesIn ? 'DIHUNI' : house.occupancy)
  const hasUsualClass = house.classId === usualClass(house.occupancy)
  const ownClass = hasUsualClass ? usualClass(occupancy) : house.classId
  // Many lists give each house the class of those that are lived in: that says no more than a name.
  const saysNothing = line.classId === usualClass('DIHUNI') && !line.occupancy
  const isTaken = line.classId && !(house.isBeginning && (saysNothing || !hasUsualClass))
  return { ...line, occupancy, classId: isTaken ? line.classId : ownClass }
}

/**
 * Houses move along when a month is chosen for their list, but for those that have paid ahead. In a list of persons it is
 * that of the newcomers.
 */
const ownMonth = (
  { kind }: VivovMember,
  firstMonth: string,
  { chosenMonth, proposedMonth }: ListMonths,
): string => (kind === 'RUMAH' && chosenMonth && firstMonth <= proposedMonth ? chosenMonth : firstMonth)
