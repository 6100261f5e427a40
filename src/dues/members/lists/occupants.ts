import type { MemberKind } from '../../../shared/group-kinds'
import type { Occupancy } from '../../../shared/labels/members'
import { collapseSpaces } from '../../../shared/text'

const occupancyWords: readonly { occupancy: Occupancy; words: string }[] = [
  {
    occupancy: 'KOSONG',
    words:
      'kosong(?:[ ,/-]+dijual)?|(?:belum|blm|tidak|tdk|tak) (?:(?:di ?)?huni|ditempati|dibangun|berpenghuni|ada penghuni(?:nya)?)',
  },
  { occupancy: 'DIKONTRAKKAN', words: 'dikontrakkan|dikontrak|kontrakan|ngontrak|disewakan' },
  { occupancy: 'DIHUNI', words: 'dihuni|ditempati' },
]

const forms = occupancyWords.map(({ occupancy, words }) => ({
  occupancy,
  form: new RegExp(
    `(?<![\\p{L}\\p{M}\\d])(?:(?:rumah|rmh|ruko|unit) )?(?:${words})(?![\\p{L}\\p{M}\\d])`,
    'giu',
  ),
}))

/** A plot, or a house that is for sale. Beside a name, somebody may well live there. */
const nobodysPlace =
  /^\(?(?:(?:rumah|rmh|ruko|unit) )?(?:(?:tanah|lahan|kavling|kapling|dijual|(?:belum|blm) (?:terjual|laku))(?:[ ,/)-]+|$))+$/i

/**
 * What a list says in place of a house's resident, or beside the name: "Kosong", "Ani (dikontrakkan)". Of persons only
 * a free place is told so.
 */
export function readOccupant(written: string, kind: MemberKind): { name: string; occupancy?: Occupancy } {
  const text = collapseSpaces(written)
  const found = findOccupancy(text)
  const name = trimName(found ? text.replace(found.form, ' ') : text)
  if (kind !== 'RUMAH') return { name: name && trimName(text) }
  return nobodysPlace.test(name) ? { name: '', occupancy: 'KOSONG' } : { name, occupancy: found?.occupancy }
}

export const readOccupancy = (written: string): Occupancy | undefined =>
  findOccupancy(collapseSpaces(written))?.occupancy

const findOccupancy = (text: string) => forms.find(({ form }) => text.search(form) >= 0)

/** Without what is left around a name when something was taken out beside it. */
const trimName = (text: string): string =>
  collapseSpaces(text.replace(/\(\s*\)/g, ' ')).replace(/^[ ,./;:-]+|[ ,./;:-]+$/g, '')
