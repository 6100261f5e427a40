/*
 * Lets the user tick business types in a sheet, either the main types of one group or extra ones
 * from other groups. Both exported functions hand the same picker a title, a filter and the codes
 * chosen so far. The picker keeps the ticks to itself and closes with them, so the caller gets
 * them only as the outcome of the push. Nothing is saved here.
 */
import { useState } from 'react'
import { SheetFrame } from '../../page/dialogs/sheet-frame'
import { SearchField } from '../../page/fields/search-field'
import { MainAction } from '../../page/frame/bottom-areas'
import { EmptyStateText } from '../../page/rows/empty-state'
import { type Close, push } from '../../page/stack/stack'
import {
  OTHER_GROUP,
  type StoreType,
  searchStoreTypes,
  storeCategoryLabel,
  storeTypes,
} from '../../shared/listing/categories'
import { listingLimits } from '../../shared/listing/options'
import { TickRows } from './choices'

/** The types of a group. Those that stay keep their order, so that the main type survives. */
export async function pickMainTypes(group: string, chosen: readonly string[]) {
  const title = `Jenis usaha · ${storeCategoryLabel(group)}`
  const picked = await pickBusinessTypes({ title, offers: type => type.group === group, chosen })
  // Codes chosen before come first in their old order, new ones follow, and the Set drops the
  // repeats: chosen [a, b] and picked [c, b] give [b, c]. An empty pick stays an empty list, while
  // a sheet closed without an outcome passes that on unchanged.
  return picked && [...new Set([...chosen.filter(code => picked.includes(code)), ...picked])]
}

export const pickExtraTypes = (group: string, chosen: readonly string[]) =>
  pickBusinessTypes({
    title: `Juga melayani (maks. ${listingLimits.extraTypesMax}, kelompok lain)`,
    // Types of `OTHER_GROUP` are not offered as extras, whatever the main group is.
    offers: type => type.group !== group && type.group !== OTHER_GROUP,
    chosen,
    max: listingLimits.extraTypesMax,
  })

interface TypeWish {
  title: string
  offers: (type: StoreType) => boolean
  chosen: readonly string[]
  max?: number
}

const pickBusinessTypes = (wish: TypeWish) =>
  push<readonly string[]>(close => <BusinessTypePicker {...wish} close={close} />)

function BusinessTypePicker({
  title,
  offers,
  chosen,
  max,
  close,
}: TypeWish & { close: Close<readonly string[]> }) {
  const [ticked, setTicked] = useState(chosen)
  const [search, setSearch] = useState('')
  // A blank search lists all types. Typing changes only the rows shown and leaves `ticked` alone,
  // so the count on the button includes ticks that the search hides.
  const found = (search.trim() ? searchStoreTypes(search) : storeTypes).filter(offers)
  return (
    <SheetFrame
      title={title}
      tall
      onClose={close}
      top={
        <SearchField
          label="Cari, mis. londri, cuci motor, boba"
          value={search}
          onChange={setSearch}
          testId="pp-type-search"
        />
      }
      bottom={
        <MainAction onClick={() => close(ticked)} testId="pp-pick-done">
          Pilih ({ticked.length})
        </MainAction>
      }
    >
      {found.length > 0 ? (
        <TickRows
          label={title}
          options={found.map(({ code, label, group }) => ({
            value: code,
            label,
            detail: storeCategoryLabel(group),
          }))}
          value={ticked}
          onChange={setTicked}
          max={max}
          testId="pp-pick"
        />
      ) : (
        <EmptyStateText text="Tidak ada jenis usaha yang cocok" />
      )}
    </SheetFrame>
  )
}
