import { BEFORE_ISSUE } from '../../billing/invoices'
import { type AppDatabase, queryOne } from '../../core/database'
import { customerMergeIds, sumByCustomerIds } from '../../customers/families'
import { presentMonth, todayKeyInZone } from '../../group/settings'
import { isLivedInAgain, standsEmpty } from '../../shared/empty-houses'
import { AppError } from '../../shared/errors'
import { formatRupiah } from '../../shared/money'
import { joinSentences } from '../../shared/text'
import { leftUnbilled, OWED } from '../ledger/owed-bills'
import { isNameOfOne, isSameNumber, membersOfContact } from './contacts'
import { listOpenReliefs } from './fees/relief-end'
import { type BillTo, isDefaultPayerName, type VivovMember } from './members'
import { type Newcomer, newBillsText } from './move-in'
import { paidAheadText } from './paid-ahead'

/*
 * Whoever is typed over a member's contact may be the same person, mended, or somebody new. Where money or another member
 * hangs on that, only people can tell.
 */

/** Crosses the door as the `data` of the refusal. The change is then saved again with the answer. */
export interface SamePersonQuestion {
  title: string
  change: string
  ifYes: string
  ifNo: string
  no: 'Bukan' | 'Tidak'
  /** Otherwise "Ya" says that somebody new moved in. */
  yesIsSame: boolean
}

/**
 * Whether somebody new was typed over the contact; `known` is the record that the books have of them. Refused with the
 * question where only people can tell.
 */
export function isNewcomer(
  db: AppDatabase,
  member: VivovMember,
  typed: TypedContact,
  known: string | undefined,
): boolean {
  if (!member.customerId) return true
  const isUnnamed = isDefaultPayerName(member.contactName)
  const staysUnnamed = isUnnamed && isDefaultPayerName(typed.name)
  if (staysUnnamed && !mayBeOthers(member, typed)) return false
  const question =
    isUnnamed && standsEmpty(member)
      ? emptyHouseQuestion(db, member, typed)
      : changedPersonQuestion(db, member, typed)
  if (question) throw new AppError('SAME_PERSON', `${question.title} ${question.change}`, undefined, question)
  // Of whom nothing is noted, nothing has to be kept apart.
  if (staysUnnamed) return hasMoneyOrRelief(db, member)
  if (isNameOfOne(member.contactName, typed.name)) return false
  // Who is known from elsewhere keeps his record.
  return isLivedInAgain(member, typed.occupancy) || (!isUnnamed && known !== undefined)
}

export interface TypedContact extends Newcomer {
  billTo?: BillTo
}

/** Without a name: who left an ended house is back in it, and an owner who has let his goes on paying. */
const mayBeOthers = (member: VivovMember, { occupancy, billTo }: TypedContact): boolean =>
  member.status === 'AKTIF' &&
  isLivedInAgain(member, occupancy) &&
  !(occupancy === 'DIKONTRAKKAN' && billTo === 'PEMILIK')

/**
 * Who comes to an empty house may be new there, or own it already. Where their name is to follow, it would be too late to
 * ask then: it is the name of who lives there.
 */
export function emptyHouseQuestion(
  db: AppDatabase,
  member: VivovMember,
  typed: Newcomer,
): SamePersonQuestion | undefined {
  const isNamed = !isDefaultPayerName(typed.name)
  const family = customerMergeIds(db, member.customerId!)
  const debt = debtOf(db, family, isNamed ? undefined : todayKeyInZone(db))
  const [what, amount] = debt > 0 ? ['tunggakan', debt] : ['saldo', creditOf(db, family)]
  const hasRelief = listOpenReliefs(db, member.id, presentMonth(db)).length > 0
  if (amount === 0 && !hasRelief && isLivedInAgain(member, typed.occupancy)) return undefined
  const ifAny = (text: string) => (amount === 0 ? '' : text)
  return {
    title: isNamed ? `${typed.name} warga baru?` : `Ada warga baru di ${member.code}?`,
    change: `${member.code} ${member.status === 'AKTIF' ? 'dulu kosong' : 'tidak aktif'}${ifAny(`, dengan ${what} ${formatRupiah(amount)}`)}.`,
    ifYes: withNewBills(`Ya, baru pindah ke sini${ifAny(`: ${what} itu tidak ikut`)}.`, db, member, typed),
    ifNo: `${isNamed ? 'Bukan, pemilik lama' : 'Tidak, masih yang lama'}${ifAny(`: ${what} itu ikut`)}.`,
    no: isNamed ? 'Bukan' : 'Tidak',
    yesIsSame: false,
  }
}

function changedPersonQuestion(
  db: AppDatabase,
  member: VivovMember,
  typed: Newcomer,
): SamePersonQuestion | undefined {
  const { contactName, contactPhone, customerId } = member
  const others = membersOfContact(db, customerId!, member.id)
  const keepsNumber = isSameNumber(typed.phone, contactPhone)
  const getsOtherNumber = Boolean(typed.phone) && !keepsNumber
  const isRenamed = !isNameOfOne(contactName, typed.name)
  // The number alone may be a tenant's.
  const isTenants = getsOtherNumber && member.kind === 'RUMAH' && others.some(({ kind }) => kind === 'RUMAH')
  if (!isRenamed && !isTenants) return undefined
  // Who had no name was known by the number, if at all.
  const isKnown = !isDefaultPayerName(contactName) || (contactPhone && getsOtherNumber)
  const hangsOnIt =
    others.length > 0 || (isKnown && (member.status !== 'AKTIF' || hasMoneyOrRelief(db, member)))
  if (!hangsOnIt) return undefined
  const stays = keepsNumber ? 'tunggakan, saldo, dan nomor HP' : 'tunggakan dan saldo'
  return {
    title: 'Orang yang sama?',
    change: isRenamed
      ? `Dulu ${contactName}, sekarang ${isDefaultPayerName(typed.name) ? 'tanpa nama.' : atTheEnd(typed.name)}`
      : `Nomor ${contactName} berubah.`,
    ifYes: `Sama atau sekeluarga: tunggakan dan saldo ikut.${alsoChanged(others)}`,
    ifNo: withNewBills(`Bukan: ${stays} tetap milik ${atTheEnd(contactName)}`, db, member, typed),
    no: 'Bukan',
    yesIsSame: true,
  }
}

/** The answer names those who were there before: without a word, they would seem to be billed. */
const withNewBills = (answer: string, db: AppDatabase, member: VivovMember, typed: Newcomer): string =>
  joinSentences(answer, newBillsText(db, member, typed, 'Yang baru ditagih'), paidAheadText(db, member))

function hasMoneyOrRelief(db: AppDatabase, { id, customerId }: VivovMember): boolean {
  const family = customerMergeIds(db, customerId!)
  const billed = `SELECT 1 FROM bill_invoices WHERE customer_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL
    AND (status IN ('ISSUED', 'PART', 'PAID') OR (status <> 'VOID' AND due_on < ?)) LIMIT 1`
  return (
    queryOne(db, billed, [JSON.stringify(family), todayKeyInZone(db)]) !== undefined ||
    creditOf(db, family) !== 0 ||
    listOpenReliefs(db, id, presentMonth(db)).length > 0
  )
}

const creditOf = (db: AppDatabase, family: readonly string[]): number =>
  sumByCustomerIds(db, 'customer_credits', 'amount', family)

/** With what was due before a day and was forgotten: it still will be asked for. */
const debtOf = (db: AppDatabase, family: readonly string[], forgottenBefore = ''): number =>
  queryOne<{ debt: number }>(
    db,
    `SELECT coalesce(sum(i.subtotal_idr - i.paid_idr), 0) AS debt FROM bill_invoices i
     WHERE i.customer_id IN (SELECT value FROM json_each(?)) AND i.deleted_at IS NULL
       AND (${OWED} OR (i.status IN ${BEFORE_ISSUE} AND i.due_on < ? AND NOT ${leftUnbilled(db)}))`,
    [JSON.stringify(family), forgottenBefore],
  )!.debt

/** Of a sentence: "Ani S." has its full stop. */
const atTheEnd = (name: string) => name.replace(/\.?$/, '.')

const MOST_NAMED = 3

function alsoChanged(members: ReturnType<typeof membersOfContact>): string {
  if (members.length === 0) return ''
  const codes = members.map(({ kind, code }) => (kind === 'RUMAH' ? code : `anggota ${code}`))
  const rest = codes.length - MOST_NAMED
  return ` ${codes.slice(0, MOST_NAMED).join(', ')}${rest > 0 ? ` dan ${rest} lainnya` : ''} juga berubah.`
}
