/*
 * Edits the list of slots in a draft that the caller holds. Rows and pickers read the list from
 * the props, and each change builds a new array and hands it to onChange, so the old one is never
 * altered. A slot's position is its number, counted from 0 in the code and from 1 on the screen.
 * Adding puts slots at the end, while moving, sharing and removing all go through one helper in
 * `edit`.
 */
import DownIcon from 'icon:arrow_downward'
import UpIcon from 'icon:arrow_upward'
import RemoveIcon from 'icon:delete'
import ShareIcon from 'icon:group'
import MoreIcon from 'icon:more_vert'
import AddIcon from 'icon:person_add'
import { Button } from '../../../page/buttons/button'
import { pickFromList, tickFromList } from '../../../page/dialogs/pick-sheets'
import { chooseFromSheet } from '../../../page/dialogs/sheets'
import type { Answer } from '../../../page/door'
import { Note } from '../../../page/layout/text'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { slotLabel } from '../../../shared/labels/arisan'
import type { ArisanDraft } from '../create-arisan'

/**
 * Each slot is a list of member ids: [['a'], ['b', 'c']] is two slots, the second shared by two
 * members.
 */
export type Slots = ArisanDraft['slots']

interface SlotsEditorProps {
  members: Answer<'arisan', 'form'>['members']
  slots: Slots
  onChange: (slots: Slots) => void
}

/** Who takes part, in their order. A member may be added twice, and two may share a slot. */
export function SlotsEditor({ members, slots, onChange }: SlotsEditorProps) {
  const options = members.map(({ id, label }) => ({ value: id, label }))
  // Slots hold ids only, so the rows look up their names here. An id that is not among the members
  // shows as empty text.
  const labelOf = new Map(members.map(({ id, label }) => [id, label]))
  const searchLabel = 'Cari nama atau kode'

  async function add() {
    const ticked = await tickFromList({
      title: 'Pilih peserta',
      options,
      searchLabel,
      confirmLabel: 'Tambahkan',
      testId: 'arisan-pick',
    })
    // Each ticked member gets a slot of their own. Those already in the list are not left out of
    // the options, which is how someone gets a second slot: ticking a and b on [['a']] gives
    // [['a'], ['a'], ['b']].
    if (ticked) onChange([...slots, ...ticked.map(id => [id])])
  }

  async function edit(place: number) {
    const [first, second] = slots[place]
    // Puts `others` in place of `count` slots starting at `from`, in a copy. Without `others` it
    // just removes them.
    const replace = (from: number, count: number, ...others: Slots) =>
      onChange([...slots.slice(0, from), ...others, ...slots.slice(from + count)])
    const choice = await chooseFromSheet(slotLabel(place + 1), [
      { value: 'up', label: 'Naikkan', icon: <UpIcon />, disabled: place === 0, testId: 'arisan-slot-up' },
      { value: 'down', label: 'Turunkan', icon: <DownIcon />, disabled: place === slots.length - 1 },
      {
        value: 'share',
        label: second ? 'Jadikan satu bagian penuh' : 'Bagi dua dengan orang lain',
        icon: <ShareIcon />,
        testId: 'arisan-slot-share',
      },
      { value: 'remove', label: 'Hapus dari daftar', icon: <RemoveIcon /> },
    ] as const)
    // Moving rewrites two neighbours in reverse order. For place 2 in a, b, c it replaces two
    // slots from place 1 with c and b, which gives a, c, b. The entry is disabled at place 0,
    // where `from` would be -1.
    if (choice === 'up') replace(place - 1, 2, slots[place], slots[place - 1])
    if (choice === 'down') replace(place, 2, slots[place + 1], slots[place])
    if (choice === 'remove') replace(place, 1)
    // What follows is about sharing only. The other choices are done by now, and a sheet closed
    // without a choice ends here too.
    if (choice !== 'share') return
    // Ending a shared slot keeps its first member and drops the second from it: ['a', 'b'] becomes
    // ['a'].
    if (second) return replace(place, 1, [first])
    // Nobody can share a slot with themselves. Members who have slots elsewhere are still offered.
    const others = options.filter(({ value }) => value !== first)
    const partner = await pickFromList({
      title: 'Setengah bagian lainnya',
      options: others,
      searchLabel,
      testId: 'arisan-partner',
    })
    // If no partner is picked, the slot stays whole.
    if (partner) replace(place, 1, [first, partner])
  }

  return (
    <>
      <SectionHeader title={slots.length > 0 ? `Peserta (${slots.length} bagian)` : 'Peserta'} />
      {slots.length > 0 && (
        <RowGroup>
          {slots.map((memberIds, place) => (
            <ListRow
              key={place}
              icon={String(place + 1)}
              title={memberIds.map(id => labelOf.get(id)).join(' & ')}
              detail={memberIds.length > 1 ? 'Setengah bagian masing-masing' : undefined}
              trailing={<MoreIcon />}
              onClick={() => edit(place)}
              testId={`arisan-slot-${place + 1}`}
            />
          ))}
        </RowGroup>
      )}
      {members.length === 0 && <Note>Belum ada anggota aktif. Tambahkan anggota dulu.</Note>}
      <Button icon={<AddIcon />} disabled={members.length === 0} onClick={add} testId="arisan-add-slots">
        Tambah peserta
      </Button>
    </>
  )
}
