import type { MemberKind } from '../../shared/group-kinds'
import type { Occupancy } from '../../shared/labels/members'
import { collapseSpaces } from '../../shared/text'

const occupancyWords: readonly { occupancy: Occupancy; words: string }[] = [
  {
    occupancy: 'KOSONG',
    words:
      'kosong(?:[ ,/-]+dijual)?|(?:belum|blm|tidak|tdk|tak) (?:dihuni|ditempati|berpenghuni|ada penghuni(?:nya)?)',
  },
  { occupancy: 'DIKONTRAKKAN', words: 'dikontrakkan|dikontrak|kontrakan|ngontrak|disewakan' },
  { occupancy: 'DIHUNI', words: 'dihuni|ditempati' },
]

const forms = occupancyWords.map(({ occupancy, words }) => ({
  occupancy,
  form: new RegExp(
    `(?<![\\p{L}\\p{M}\\d])(?:(?:rumah|rmh|kavling|unit) )?(?:${words})(?![\\p{L}\\p{M}\\d])`,
    'giu',
  ),
}))

/**
 * What a list says in place of a house's resident, or beside the name: "Kosong", "Ani (dikontrakkan)". Of persons only
 * a free place is told so.
 */
export function readOccupant(written: string, kind: MemberKind): { name: string; occupancy?: Occupancy } {
  const text = collapseSpaces(written)
  const found = forms.find(({ form }) => text.search(form) >= 0)
  const name = trimName(found ? text.replace(found.form, ' ') : text)
  return kind === 'RUMAH' ? { name, occupancy: found?.occupancy } : { name: name && trimName(text) }
}

/** Without what is left around a name when something was taken out beside it. */
const trimName = (text: string): string =>
  collapseSpaces(text.replace(/\(\s*\)/g, ' ')).replace(/^[ ,./;:-]+|[ ,./;:-]+$/g, '')
