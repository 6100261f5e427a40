import { type AppDatabase, queryOne } from '../../core/database'
import { isSameName } from '../../customers/auto-merge'
import { customerMergeIds, sumByCustomerIds } from '../../customers/families'
import { AppError } from '../../shared/errors'
import { type ContactInput, isNumberOf, membersOfContact, type NumberHolder } from './contacts'
import { isDefaultPayerName, type VivovMember } from './members'

/*
 * Whoever is typed over a member's contact may be the same person, mended, or somebody else. Where money or another
 * member hangs on that, only people can tell.
 */

/** Crosses the door as the `data` of the refusal. The change is then saved again with the answer. */
export interface SamePersonQuestion {
  change: string
  ifSame: string
  ifOther: string
  /** Whether somebody else would be a new resident. Otherwise the two only share a number. */
  isNewcomer: boolean
}

export const newSamePersonError = (question: SamePersonQuestion) =>
  new AppError('SAME_PERSON', `Orang yang sama? ${question.change}`, undefined, question)

/** Nothing where the answer makes no difference. `stranger` is somebody else who has the typed number. */
export function samePersonQuestion(
  db: AppDatabase,
  member: VivovMember & { customerId: string },
  typed: ContactInput,
  stranger: NumberHolder | undefined,
): SamePersonQuestion | undefined {
  const { contactName, contactPhone, customerId } = member
  const others = membersOfContact(db, customerId, member.id)
  const isOwnerOfMore = others.length > 0
  const keepsNumber = isNumberOf(member, typed.phone)
  // The first number of who has one house tells nothing new; that of an owner may be his tenant's.
  const isRenumbered = typed.phone && !keepsNumber && (contactPhone || isOwnerOfMore)
  const isKnown = !isDefaultPayerName(contactName) || isRenumbered
  if (!isOwnerOfMore && !(isKnown && hasBillsOrCredit(db, customerId))) return undefined

  const isRenamed = !isSameName(contactName, typed.name)
  const changes = [
    isRenamed && `Dulu ${contactName}, sekarang ${atTheEnd(typed.name)}`,
    stranger && `Nomor ini milik ${atTheEnd(stranger.name)}`,
    isRenumbered && !isRenamed && !stranger && `Nomor ${contactName} berubah.`,
  ].filter(Boolean)
  if (changes.length === 0) return undefined

  const changed = stranger ? [...others, ...membersOfContact(db, stranger.id, member.id)] : others
  const stays = keepsNumber ? 'tunggakan, saldo, dan nomor HP' : 'tunggakan dan saldo'
  return {
    change: changes.join(' '),
    ifSame: `Sama atau sekeluarga: tunggakan dan saldo ikut.${alsoChanged(changed)}`,
    ifOther: `Bukan: ${stays} tetap milik ${atTheEnd(contactName)}`,
    isNewcomer: isRenamed || isOwnerOfMore || !stranger,
  }
}

function hasBillsOrCredit(db: AppDatabase, customerId: string): boolean {
  const family = customerMergeIds(db, customerId)
  const issued = `SELECT 1 FROM bill_invoices WHERE customer_id IN (SELECT value FROM json_each(?))
    AND status IN ('ISSUED', 'PART', 'PAID') AND deleted_at IS NULL LIMIT 1`
  return (
    queryOne(db, issued, [JSON.stringify(family)]) !== undefined ||
    sumByCustomerIds(db, 'customer_credits', 'amount', family) !== 0
  )
}

/** Of a sentence: "Ani S." has its full stop. */
const atTheEnd = (name: string) => name.replace(/\.?$/, '.')

const MOST_NAMED = 3

function alsoChanged(members: ReturnType<typeof membersOfContact>): string {
  if (members.length === 0) return ''
  const codes = members.map(({ kind, code }) => (kind === 'RUMAH' ? code : `anggota ${code}`))
  const rest = codes.length - MOST_NAMED
  return ` ${codes.slice(0, MOST_NAMED).join(', ')}${rest > 0 ? ` dan ${rest} lainnya` : ''} juga berubah.`
}
