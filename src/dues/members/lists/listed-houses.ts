import { scheduleInvoiceId } from '../../../billing/invoices'
import { storedPeriods } from '../../../billing/schedules/schedule-runs'
import { requireBillSchedule } from '../../../billing/schedules/schedule-terms'
import { type AppDatabase, queryOne } from '../../../core/database'
import { oldDepositIds } from '../../../customers/credit'
import { presentMonth } from '../../../group/settings'
import { formatBillPeriod, isMonthPeriodCode } from '../../../shared/bill-periods'
import { isLivedInAgain, standsEmpty } from '../../../shared/empty-houses'
import { isNameOfOne } from '../contacts'
import { defaultClassFor } from '../fees/classes'
import { paidUntil } from '../fees/group-start'
import { codeTakenText } from '../member-draft'
import { knownName, type VivovMember } from '../members'
import { newBillsText } from '../move-in'
import { emptyHouseQuestion } from '../same-person'
import { type ListedMember, type ListMonths, readOldRecords } from './old-records'

/*
 * Most neighbourhoods make their houses first, and bring their list afterwards: a line adds to its house what isn't known
 * yet. Who lives there, as long as nobody is; and what the old records say, as long as no month is billed.
 */

export interface ListedHouse extends VivovMember {
  /** A month's bill is out, be it that somebody paid ahead. */
  isBilled: boolean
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
const alreadyBilled = 'Tagihannya sudah terbit: tunggakan, titipan, dan bulan mulai tidak diambil'

export const oldArrearsPeriod = formatBillPeriod({ kind: 'opening', code: 'awal' })

const ofResident = ['name', 'phone', 'note', 'occupancy', 'classId'] as const
const ofMoney = ['firstBilledMonth', 'paidUntil', 'arrears', 'deposit'] as const

export function readHouse(
  db: AppDatabase,
  house: VivovMember,
  line: ListedMember,
  months: ListMonths,
): ReadLine {
  const hindrance = whatHinders(db, house, line)
  if (hindrance) return { notes: hindrance }

  const { resident, money, firstMonth, isBilled } = knownOf(db, house)
  const told = { ...fitted(db, house, line), ...(resident.name && resident), ...money }
  told.paidUntil = line.paidUntil ?? money.paidUntil
  const records = readOldRecords(told, ownMonth(firstMonth, months), months)
  told.firstBilledMonth = records.firstMonth
  if (told.paidUntil && told.paidUntil < presentMonth(db)) told.paidUntil = undefined // no bill can ask for it

  const known: ListedMember = { ...resident, ...money, firstBilledMonth: firstMonth }
  const newOf = (keys: readonly (keyof ListedMember)[]) =>
    keys.filter(key => told[key] && told[key] !== known[key])
  const taken = [...newOf(ofResident), ...(isBilled ? [] : newOf(ofMoney))]
  const adds: ListedMember = Object.fromEntries(taken.map(key => [key, told[key]]))
  const movesIn = Boolean(adds.name) && isLivedInAgain(house, told.occupancy)

  const begins = movesIn
    ? [newBillsText(db, house, { ...told, name: told.name!, firstMonth: records.firstMonth })]
    : records.begins
  const notes = isBilled
    ? [...(newOf(ofMoney).length > 0 ? [alreadyBilled] : []), ...(movesIn ? begins : [])]
    : [...records.notes, ...begins]
  return taken.length > 0
    ? { adds, house: { ...house, isBilled, movesIn }, notes }
    : { notes: [registered, ...notes] }
}

/** A list can't ask who somebody is. */
function whatHinders(db: AppDatabase, house: VivovMember, line: ListedMember): string[] | undefined {
  const { code, status, occupancy } = house
  if (status !== 'AKTIF') return [codeTakenText(code, status)]
  const resident = knownName(code, house.contactName)
  if (resident) {
    const isSomebodyElse = line.name
      ? !isNameOfOne(resident, line.name)
      : line.occupancy === 'KOSONG' && occupancy !== 'KOSONG'
    return isSomebodyElse ? [registered, `Di aplikasi atas nama ${resident}`] : undefined
  }
  const isLivedIn = line.name || (line.occupancy && isLivedInAgain(house, line.occupancy))
  if (!isLivedIn || !standsEmpty(house)) return undefined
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
    isBilled: [...storedPeriods(db, schedule.id).issued].some(isMonthPeriodCode),
  }
}

const present = (facts: ListedMember): ListedMember =>
  Object.fromEntries(Object.entries(facts).filter(([, value]) => value != null))

/** A name makes an empty house lived in. A class that came with that goes with it; any other belongs to the house. */
function fitted(db: AppDatabase, house: VivovMember, line: ListedMember): ListedMember {
  const usualClass = (status: string | null) => defaultClassFor(db, 'RUMAH', status)
  const occupancy = line.occupancy ?? (line.name && standsEmpty(house) ? 'DIHUNI' : house.occupancy)
  const classId = house.classId === usualClass(house.occupancy) ? usualClass(occupancy) : house.classId
  return { ...line, occupancy, classId: line.classId ?? classId }
}

/** Whoever has paid ahead keeps her month when another is chosen for all. */
const ownMonth = (firstMonth: string, { chosenMonth, proposedMonth }: ListMonths): string =>
  chosenMonth && firstMonth <= proposedMonth ? chosenMonth : firstMonth
