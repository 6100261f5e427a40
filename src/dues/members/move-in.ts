import { BEFORE_ISSUE } from '../../billing/invoices'
import { redraftBills, storedPeriods } from '../../billing/schedules/schedule-runs'
import { requireBillSchedule } from '../../billing/schedules/schedule-terms'
import { insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, inTransaction, reviseRow, reviseRows } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { nameKey } from '../../customers/auto-merge'
import { createCustomer } from '../../customers/customers'
import { renewTrackCode } from '../../group/link-info'
import { requireVivovManage } from '../../group/rights'
import { todayKeyInZone } from '../../group/settings'
import { padTwo } from '../../shared/dates'
import { isLivedInAgain, paysAsLivedIn, standsEmpty } from '../../shared/empty-houses'
import { newInvalidError } from '../../shared/errors'
import type { Occupancy } from '../../shared/labels/members'
import { formatRupiah } from '../../shared/money'
import { formatPeriodLabel, nextMonthKey, previousPeriodKey } from '../../shared/periods'
import { joinSentences, personNameKey } from '../../shared/text'
import {
  type ContactInput,
  checkContact,
  endContactPeriod,
  idOfSuccessor,
  membersOfContact,
  startContactPeriod,
} from './contacts'
import { defaultClassFor, getMemberClass, isEmptyHouseClass } from './fees/classes'
import {
  findBilledMember,
  isStillAway,
  loadMemberTerms,
  MOVING_IN,
  monthlyDuesIn,
  takeNewestTerms,
  takeReliefs,
  termsOfMonth,
} from './fees/member-terms'
import { newestTerms } from './fees/newest-terms'
import { endRelief, listOpenReliefs } from './fees/relief-end'
import { continueSchedule } from './member-end'
import { defaultFirstBilledMonth, getVivovMember, isDefaultPayerName, type VivovMember } from './members'
import { paidAheadText } from './paid-ahead'
import { type KnownNewcomer, listBillsInWrongName, recogniseNewcomer } from './wrong-newcomer'

/*
 * Whoever moves in begins anew, whichever way that is noted: by "Warga baru", by a name typed over another, or by the
 * first name of a house that stood empty. All of them go through `moveIn`.
 */

export interface Newcomer extends ContactInput, KnownNewcomer {
  /** The house's own without it. */
  classId?: string | null
  occupancy?: Occupancy | null
  /** They are billed for no month before it. */
  firstMonth?: string
}

/**
 * "Warga baru". `isSamePerson` answers the question with which a former contact's name may be refused. Answers whether that
 * put a mistake right.
 */
export function changeMainContact(
  context: ServiceContext,
  memberId: string,
  input: ContactInput,
  isSamePerson?: boolean,
): boolean {
  requireVivovManage(context)
  const member = getVivovMember(context.db, memberId)
  const contact = checkContact(input, 'Nama warga baru wajib diisi')
  const known = recogniseNewcomer(context.db, member, contact, isSamePerson)
  moveIn(context, member, { ...contact, ...known })
  return known.mistakeIn !== undefined
}

/**
 * Debts and credit stay with who left, as do the second contact and the address of the member's private page. Nobody
 * owes the months in which the house was empty. Who is known keeps his record, and with it his credit.
 */
export function moveIn(context: ServiceContext, member: VivovMember, newcomer: Newcomer): void {
  const { db, user } = context
  const { id, scheduleId } = member
  inTransaction(db, () => {
    // What was forgotten until now is still asked of who left.
    if (scheduleId) redraftBills(db, scheduleId)
    const { house, bills } = planMove(db, member, newcomer)
    const customerId = recordOf(context, member, newcomer)
    if (newcomer.mistakeIn)
      for (const bill of listBillsInWrongName(db, member))
        reviseRow(db, 'bill_invoices', bill.id, { customer_id: customerId })
    reviseRow(db, 'vivov_members', id, { ...house, customer_id: customerId })
    startContactPeriod(db, id, customerId, 'UTAMA', { fromOn: bills?.firstOn, leftOn: member.leftOn })
    endContactPeriod(db, id, 'KEDUA')
    renewTrackCode(db, id)
    if (scheduleId) reviseRow(db, 'bill_schedules', scheduleId, { customer_id: customerId })
    if (bills) startBills(context, id, customerId, bills)
    insertAuditLog(db, user.id, 'VIVOV_CONTACT_CHANGE', 'vivov_members', {
      entityId: id,
      after: { customer: customerId },
    })
  })
}

/** What "Warga baru" will bring, and when it isn't the way to note somebody. */
export function tellNewBills(context: ServiceContext, memberId: string): string {
  requireVivovManage(context)
  const member = getVivovMember(context.db, memberId)
  return joinSentences(
    newBillsText(context.db, member),
    paidAheadText(context.db, member),
    otherWayToNote(member),
  )
}

function otherWayToNote(member: VivovMember): string {
  if (standsEmpty(member)) return ''
  if (member.occupancy === 'DIKONTRAKKAN' && member.billTo === 'PEMILIK')
    return 'Kalau tetap pemilik rumah yang bayar, batalkan, lalu catat penyewa sebagai kontak kedua.'
  return isDefaultPayerName(member.contactName)
    ? 'Kalau sudah lama tinggal di sini, batalkan, lalu isi namanya lewat pensil di atas.'
    : ''
}

/** What the officer reads before saving: "Ditagih mulai April 2027: Rumah dihuni, Rp85.000." */
export function newBillsText(
  db: AppDatabase,
  member: VivovMember,
  newcomer?: Partial<Newcomer>,
  billed = 'Ditagih',
): string {
  const { house, bills } = planMove(db, member, { name: '', ...newcomer })
  if (!bills) return ''
  const className = getMemberClass(db, house.class_id)?.name
  const isRelieved = listOpenReliefs(db, member.id, bills.firstMonth).length > 0
  return joinSentences(
    bills.monthlyDues > 0 &&
      `${billed} mulai ${formatPeriodLabel(bills.firstMonth)}: ${className}, ${formatRupiah(bills.monthlyDues)}.`,
    isRelieved && 'Keringanan berakhir.',
  )
}

/** By which class the same people go on. Where nobody lived, they pay like new ones, from this month on if it isn't billed. */
export function classOfSame(db: AppDatabase, member: VivovMember, typed: Newcomer) {
  const { classId = member.classId } = typed
  const named = (name: string) => (isDefaultPayerName(name) ? '' : name)
  const house = { ...member, name: named(member.contactName) }
  if (!paysAsLivedIn(house, { ...typed, name: named(typed.name) })) return { classId }
  const { house: livedIn, bills } = planMove(db, member, typed)
  const nextMonth = defaultFirstBilledMonth(db)
  const isFree = member.status === 'AKTIF' && bills && bills.firstMonth < nextMonth
  return { classId: livedIn.class_id, fromMonth: isFree ? bills.firstMonth : nextMonth }
}

/** A cleared name alone is nobody who moves in: the house stays as it is noted, and an ended one isn't billed. */
function planMove(db: AppDatabase, member: VivovMember, newcomer: Newcomer) {
  const { name, occupancy = member.occupancy, classId = member.classId } = newcomer
  const isNobody = isDefaultPayerName(name) && !isLivedInAgain(member, occupancy)
  // Chosen just now: a new owner doesn't live there yet.
  const staysEmpty = occupancy === 'KOSONG' && member.occupancy !== 'KOSONG'
  const isLivedIn = member.kind === 'RUMAH' && occupancy !== 'DIKONTRAKKAN' && !staysEmpty
  const house = isNobody
    ? { status: member.status, occupancy, class_id: classId }
    : {
        status: 'AKTIF',
        left_on: null,
        occupancy: isLivedIn ? 'DIHUNI' : occupancy,
        class_id: !staysEmpty && isEmptyHouseClass(db, classId) ? defaultClassFor(db, 'RUMAH') : classId,
      }
  const isBilled = house.status === 'AKTIF'
  return { house, bills: isBilled ? planBills(db, member, house.class_id ?? null, newcomer) : undefined }
}

type PlannedBills = NonNullable<ReturnType<typeof planBills>>

/**
 * An active house keeps its terms: a new price may wait for its month. The newest hold where it was ended or gets another
 * class.
 */
function planBills(db: AppDatabase, member: VivovMember, classId: string | null, newcomer: Newcomer) {
  const billed = findBilledMember(db, member.id)
  if (!billed) return undefined
  const standing = loadMemberTerms(db, billed)
  const schedule = requireBillSchedule(db, billed.schedule_id)
  const { issued } = storedPeriods(db, schedule.id)
  const since = newcomer.mistakeIn ?? todayKeyInZone(db) // a month stands before all its days
  let startMonth = [since.slice(0, 7), schedule.start_on.slice(0, 7), newcomer.firstMonth ?? ''].sort()[2]
  const wasEnded = member.status !== 'AKTIF' || isStillAway(db, billed, startMonth)
  const takesNewest = wasEnded || classId !== member.classId
  const termsIn = (month: string) =>
    takesNewest ? newestTerms(db, { ...billed, class_id: classId }, month) : termsOfMonth(standing, month)!
  const dueOn = (month: string) => `${month}-${padTwo(termsIn(month).due.day ?? 1)}`
  while (dueOn(startMonth) < since) startMonth = nextMonthKey(startMonth)
  // Months that who left has paid ahead become theirs if the money is given back.
  let firstMonth = startMonth
  while (issued.has(firstMonth)) firstMonth = nextMonthKey(firstMonth)
  return {
    scheduleId: schedule.id,
    since,
    startMonth,
    startOn: dueOn(startMonth),
    takesNewest,
    firstMonth,
    firstOn: dueOn(firstMonth),
    monthlyDues: monthlyDuesIn(termsIn(firstMonth), firstMonth),
  }
}

/** The schedule begins anew, so that no later decision reaches the months before. */
function startBills(
  context: ServiceContext,
  memberId: string,
  customerId: string,
  { scheduleId, since, startMonth, startOn, firstMonth, takesNewest }: PlannedBills,
): void {
  const { db } = context
  continueSchedule(db, scheduleId, startMonth)
  reviseRow(db, 'bill_schedules', scheduleId, { start_on: startOn })
  // Drafts of times yet to come are theirs: who left would pay them from credit.
  reviseRows(
    db,
    'bill_invoices',
    { customer_id: customerId },
    `schedule_id = ? AND status IN ${BEFORE_ISSUE} AND period >= ? AND period_from >= ?`,
    [scheduleId, startMonth, since],
  )
  for (const relief of listOpenReliefs(db, memberId, firstMonth))
    endRelief(context, relief, previousPeriodKey(firstMonth))
  const take = takesNewest ? takeNewestTerms : takeReliefs
  take(context, memberId, startMonth, MOVING_IN)
  redraftBills(db, scheduleId)
}

/**
 * Where the present contact is named once more and had not left, what was noted here so far was never his: he gets a new
 * record, and takes his number along, or the two would be joined by it.
 */
function recordOf(context: ServiceContext, member: VivovMember, { name, phone, known }: Newcomer): string {
  const { db } = context
  if (known && (known !== member.customerId || member.status !== 'AKTIF')) {
    // Who is back by the name alone may have a number now.
    if (phone) reviseRows(db, 'customers', { phone }, 'id = ? AND phone IS NULL', [known])
    return known
  }
  const idOfNew = idOfSuccessor(db, member.id, 'UTAMA', personNameKey(name) || nameKey(name))
  if (known) {
    const ownsMore = membersOfContact(db, known, member.id).length > 0
    if (ownsMore) throw newInvalidError('Warga ini sudah kontak utama rumah ini')
    reviseRow(db, 'customers', known, { phone: null })
  }
  return createCustomer(context, { name, phone }, idOfNew, { mayShareNumber: true })
}
