/*
 * Offers two cards that read the same answer: one switches between a group and its counterpart,
 * the other creates an arisan group. `other` decides between them, so for one answer at most one
 * card shows: with `other` the switch, without it the offer, if `canCreate` allows it.
 */
import AddIcon from 'icon:add'
import ArisanIcon from 'icon:casino'
import MainGroupIcon from 'icon:home_work'
import SwapIcon from 'icon:swap_horiz'
import { askTextDialog } from '../../../page/dialogs/dialogs'
import { useAction } from '../../../page/door'
import { useOneAtATime } from '../../../page/feedback'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import { StatusChip } from '../../../page/rows/status-chip'
import type { loadArisanGroupCard } from '../answers/arisan-pages'

type ArisanGroup = ReturnType<typeof loadArisanGroupCard>

/** The home's way from the main group into its arisan group, and back. */
export function OtherGroupCard({ other, leadsBack, waiting }: ArisanGroup) {
  const switchGroup = useAction('arisan', 'switchGroup')
  // Stands after `useAction`, as React needs the same hooks to run in each render, also when there
  // is nothing to show.
  if (!other) return null
  return (
    <RowGroup>
      <ListRow
        icon={leadsBack ? <MainGroupIcon /> : <ArisanIcon />}
        title={`Buka ${other.name}`}
        detail={leadsBack ? 'Kelompok utama' : 'Kelompok Arisan'}
        trailing={<SwapIcon />}
        onClick={() => switchGroup(other.id)}
        testId="home-other-group"
      >
        {waiting > 0 && <StatusChip label={`${waiting} hal menunggu Anda`} tone="warning" />}
      </ListRow>
    </RowGroup>
  )
}

/** Offers an arisan group to a group that has none. */
export function ArisanGroupCard({ other, canCreate }: ArisanGroup) {
  const createGroup = useAction('arisan', 'createGroup', { done: 'Kelompok Arisan dibuat' })
  const switchGroup = useAction('arisan', 'switchGroup')
  const create = useOneAtATime(async () => {
    const name = await askTextDialog('Tambah kelompok Arisan', 'Buat', {
      label: 'Nama arisan',
      min: 3,
      max: 60,
      confirmTestId: 'arisan-group-ok',
    })
    // An empty or missing name ends here without creating a group, and `id` is then falsy too.
    const id = name && (await createGroup(name))
    // The switch needs the id that `createGroup` gives back, so it must wait for it. Without an id
    // the user stays in the present group.
    if (id) await switchGroup(id)
  })
  if (other || !canCreate) return null
  return (
    <RowGroup>
      <ListRow
        icon={<ArisanIcon />}
        title="Ada arisan juga?"
        detail="Catat di HP ini, dengan kas sendiri"
        trailing={<AddIcon />}
        onClick={create}
        testId="home-add-arisan-group"
      />
    </RowGroup>
  )
}
