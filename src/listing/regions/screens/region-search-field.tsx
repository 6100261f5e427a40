/*
 * Turns typed text into region hits and hands the chosen one to the caller. The text lives in the
 * field component; the hook beneath it derives hits, message and spinner state from that text and
 * the country, asking over the `regions` door. RegionChoice swaps this field for a row with the
 * picked place as soon as its value is set, and clearing that value brings the field back.
 */
import CloseIcon from 'icon:close'
import CityIcon from 'icon:location_city'
import PlaceIcon from 'icon:location_on'
import SearchIcon from 'icon:search'
import { useEffect, useState } from 'react'
import { IconButton, Spinner } from '../../../page/buttons/button'
import { ask } from '../../../page/door'
import { TextField } from '../../../page/fields/text-field'
import { Stack } from '../../../page/layout/stacks'
import { Note } from '../../../page/layout/text'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import { errorMessageText } from '../../../shared/errors'
import {
  foldRegionText,
  isIndonesiaCountry,
  isSearchable,
  type RegionPick,
} from '../../../shared/listing/regions'
import { useLookup } from './use-lookup'

/** The server is asked when the typing pauses; the phone's own data at every letter. */
const ONLINE_PAUSE_MS = 400

interface RegionSearchProps {
  country: string
  onPick: (pick: RegionPick) => void
  autoFocus?: boolean
  testId: string
}

/** Finds a province, city or district by the beginning of its name. What was picked is the screen's to show. */
export function RegionSearchField({ country, onPick, autoFocus, testId }: RegionSearchProps) {
  const [text, setText] = useState('')
  const { hits, message, isSearching } = useRegionSearch(text, country)
  const pick = (hit: RegionPick) => {
    onPick(hit)
    setText('')
  }
  return (
    <Stack gap="small" testId={`pp-region-${country}`}>
      <TextField
        label="Ketik kecamatan atau kota"
        hint={isIndonesiaCountry(country) ? 'mis. Cibiru' : 'mis. Kuala Lumpur'}
        kind="search"
        suffix={isSearching ? <Spinner /> : <SearchIcon />}
        value={text}
        onChange={setText}
        autoFocus={autoFocus}
        testId={testId}
      />
      {message && (
        <Note tone="error" testId="pp-region-error">
          {message}
        </Note>
      )}
      {hits.length > 0 && (
        <RowGroup ref={showWithField}>
          {hits.map((hit, place) => (
            <ListRow
              key={place}
              icon={<CityIcon />}
              title={hit.label}
              trailing={null}
              onClick={() => pick(hit)}
              testId={`pp-region-hit-${place}`}
            />
          ))}
        </RowGroup>
      )}
    </Stack>
  )
}

/** The hits would lie behind the keyboard. */
function showWithField(hits: HTMLElement | null) {
  // React calls a ref with null when the list goes, hence the optional chain. Since this function
  // keeps one identity across renders, the scroll happens when the list appears and not at each
  // letter.
  hits?.parentElement?.scrollIntoView({ block: 'nearest' })
}

interface Search {
  hits: RegionPick[]
  message?: string
  isSearching?: boolean
}

function useRegionSearch(text: string, country: string): Search {
  const isOffline = isIndonesiaCountry(country)
  // Indonesia's data is prepared as soon as the field opens, so that it may be ready before the
  // first letters. For another country this resolves to false without asking.
  const dataset = useLookup(async () => isOffline && ask('regions', 'prepare'))
  const [search, setSearch] = useState<Search>({ hits: [] })
  const isWorthIt = isSearchable(foldRegionText(text))

  useEffect(() => {
    if (!isWorthIt) return setSearch({ hits: [] })
    // Each run owns its flag. The cleanup lowers it when text or country changes, so a slow answer
    // to "Ban" can't replace the hits for "Bandung".
    let isNewest = true
    async function run() {
      // Earlier hits stay visible under the spinner. The result replaces the whole state, which
      // also ends `isSearching`.
      if (!isOffline) setSearch(before => ({ ...before, isSearching: true }))
      // A failure becomes a message with no hits, so `run` doesn't reject. An empty result is put
      // into words for online searches; an offline one just shows no list.
      const found = await ask('regions', 'search', text, country).then(
        hits => ({ hits, message: hits.length === 0 && !isOffline ? 'Tidak ditemukan' : undefined }),
        error => ({ hits: [], message: errorMessageText(error) }),
      )
      if (isNewest) setSearch(found)
    }
    const timer = setTimeout(run, isOffline ? 0 : ONLINE_PAUSE_MS)
    return () => {
      isNewest = false
      clearTimeout(timer)
    }
  }, [text, country, isOffline, isWorthIt])

  // The loading message covers the search state without erasing it: a result that came in
  // meanwhile appears once the preparation has ended, even if that failed.
  return isWorthIt && dataset.isPending ? { hits: [], message: 'Data wilayah sedang dimuat…' } : search
}

interface RegionChoiceProps {
  value: RegionPick | null
  onChange: (value: RegionPick | null) => void
  /** The picked place carries it with "-picked". */
  testId: string
}

/** One place in Indonesia: the search, and in its stead what was picked. */
export function RegionChoice({ value, onChange, testId }: RegionChoiceProps) {
  if (!value) return <RegionSearchField country="ID" onPick={onChange} testId={testId} />
  return (
    <RowGroup>
      <ListRow
        icon={<PlaceIcon />}
        title={value.label}
        action={<IconButton icon={<CloseIcon />} label="Hapus wilayah" onClick={() => onChange(null)} />}
        testId={`${testId}-picked`}
      />
    </RowGroup>
  )
}
