/*
 * Sheets in which the user chooses a service area, a country or a village. Each pick function
 * pushes a sheet onto the page stack and hands it a close function, through which the choice goes
 * back; closing without a value means that nothing was chosen. The country and village lists are
 * asked for through the regions door when their sheet is shown, and useLookup supplies the result,
 * the failure and the waiting state. One frame gives all three the same title, cancel button and
 * layout.
 */
import FlagIcon from 'icon:flag'
import { type ReactNode, useState } from 'react'
import { Button, ButtonRow, Spinner } from '../../../page/buttons/button'
import { SheetFrame } from '../../../page/dialogs/sheet-frame'
import { ask } from '../../../page/door'
import { SearchField } from '../../../page/fields/search-field'
import { Stack } from '../../../page/layout/stacks'
import { Text } from '../../../page/layout/text'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import { type Close, push } from '../../../page/stack/stack'
import { foldRegionText, type RegionPick, type RegionRef } from '../../../shared/listing/regions'
import type { Country } from '../lookups'
import { RegionSearchField } from './region-search-field'
import { useLookup } from './use-lookup'

/**
 * The country limits the search inside the sheet; the answer is a full pick with its levels and
 * label, not a bare reference.
 */
export const pickServiceArea = (country: string) =>
  push<RegionPick>(close => <ServiceAreaDialog country={country} close={close} />)

/**
 * Answers with code and name, whether the country came from the server or is the built-in
 * Indonesia.
 */
export const pickCountry = () => push<Country>(close => <CountryPicker close={close} />)

/** One of the villages of a district. */
export const pickVillage = (area: RegionRef) =>
  push<RegionRef>(close => <SubareaPicker area={area} close={close} />)

/**
 * The search field gets close itself as onPick, so the first pick ends the sheet: each opening
 * gives at most one area.
 */
const ServiceAreaDialog = ({ country, close }: { country: string; close: Close<RegionPick> }) => (
  <PickerFrame title="Tambah area layanan" onCancel={close}>
    <RegionSearchField country={country} onPick={close} autoFocus testId="pp-area-search" />
  </PickerFrame>
)

/** Indonesia can always be chosen; the others are the server's. */
function CountryPicker({ close }: { close: Close<Country> }) {
  // The empty default lets the filter below run while the list is under way or has failed.
  // Indonesia's row depends on none of this, so it can be chosen at any time.
  const { result = [], failure, isPending } = useLookup(() => ask('regions', 'countries'))
  const [search, setSearch] = useState('')
  // Folded like the names and codes it is compared with, so capitals and accents make no
  // difference. Once the field is cleared, every country matches again.
  const wanted = foldRegionText(search)
  // A name matches anywhere, a code only from its start: "s" and "sg" find SG by its code, "g"
  // doesn't.
  const found = result.filter(
    ({ code, name }) => foldRegionText(name).includes(wanted) || foldRegionText(code).startsWith(wanted),
  )
  return (
    <PickerFrame title="Pilih negara" onCancel={close}>
      <RowGroup>
        <ListRow
          icon={<FlagIcon />}
          title="Indonesia"
          trailing={null}
          onClick={() => close({ code: 'ID', name: 'Indonesia' })}
          testId="pp-country-ID"
        />
      </RowGroup>
      <SearchField label="Cari negara lain" value={search} onChange={setSearch} testId="pp-country-search" />
      {isPending && <Waiting />}
      {failure && (
        <Text tone="error" testId="pp-country-error">{`${failure}\nNegara lain butuh internet.`}</Text>
      )}
      {found.length > 0 && (
        <RowGroup>
          {found.map(country => (
            <ListRow
              key={country.code}
              title={country.name}
              trailing={country.code}
              onClick={() => close(country)}
              testId={`pp-country-${country.code}`}
            />
          ))}
        </RowGroup>
      )}
    </PickerFrame>
  )
}

/**
 * Unlike the country sheet, this one has no choice that works without the server, so a failure
 * comes with a button to try again.
 */
function SubareaPicker({ area, close }: { area: RegionRef; close: Close<RegionRef> }) {
  // The whole reference is passed on, since the lookup uses its id and falls back on its code.
  const { result = [], failure, isPending, retry } = useLookup(() => ask('regions', 'villages', area))
  return (
    <PickerFrame title={`Kelurahan / desa di ${area.name}`} onCancel={close}>
      {isPending && <Waiting />}
      {failure && (
        <>
          <Text tone="error" testId="pp-subarea-error">
            {failure}
          </Text>
          <Button onClick={retry}>Coba lagi</Button>
        </>
      )}
      {result.length > 0 && (
        <RowGroup>
          {result.map(village => (
            <ListRow
              key={village.id}
              title={village.name}
              trailing={null}
              onClick={() => close(village)}
              testId={`pp-subarea-${village.code || village.id}`}
            />
          ))}
        </RowGroup>
      )}
    </PickerFrame>
  )
}

const Waiting = () => (
  <Stack centered>
    <Spinner />
  </Stack>
)

interface PickerFrameProps {
  title: string
  /**
   * Takes no value, so a sheet can pass its close function here, and calling it ends the sheet
   * without a choice.
   */
  onCancel: () => void
  children: ReactNode
}

/**
 * The cancel button calls onCancel through a function of its own: handed over directly, close
 * could take an argument of the click for the chosen value.
 */
const PickerFrame = ({ title, onCancel, children }: PickerFrameProps) => (
  <SheetFrame
    title={title}
    tall
    onClose={onCancel}
    bottom={
      <ButtonRow>
        <Button onClick={() => onCancel()}>Batal</Button>
      </ButtonRow>
    }
  >
    <Stack>{children}</Stack>
  </SheetFrame>
)
