/*
 * Finds the sentence that tells what a form's changes would do to a member's bills. The cases are
 * tried in turn and the first that fits answers, so a change of class hides one of occupancy.
 */
import type { Answer } from '../../../page/door'
import { isLivedInAgain, paysAsLivedIn } from '../../../shared/empty-houses'
import type { Occupancy } from '../../../shared/labels/members'
import { formatPeriodLabel } from '../../../shared/periods'

type FormAnswer = Answer<'members', 'form'>

interface EditedMember extends Pick<FormAnswer, 'newBills' | 'nextOpenMonth'> {
  member: NonNullable<FormAnswer['member']>
}

/** What saving changes of a member's bills; nothing where they stay as they are. */
export function tellBills(
  { member, newBills, nextOpenMonth }: EditedMember,
  typed: { name: string; classId: string | null; occupancy: Occupancy },
): string | undefined {
  const house = { ...member, name: member.contactName }
  // Ends here even when there is no text for the chosen class; the cases below are then not tried.
  if (paysAsLivedIn(house, { ...typed, name: typed.name.trim() })) return newBills?.[typed.classId ?? '']
  if (member.status !== 'AKTIF')
    return isLivedInAgain(house, typed.occupancy) ? `${member.code} aktif lagi mulai bulan depan.` : undefined
  if (typed.classId !== member.classId)
    return `Tarif golongan baru mulai tagihan ${formatPeriodLabel(nextOpenMonth)}.`
  // A member without an occupancy is compared as DIHUNI.
  return typed.occupancy !== (member.occupancy ?? 'DIHUNI')
    ? 'Tagihannya tetap: tarif ikut golongan, bukan status rumah.'
    : undefined
}
