/*
 * Renders the part of the editor that an outlet must fill in before it can appear: group and main
 * types, region, address, point and ways of serving. Answers that depend on one another are reset
 * together, so a new group clears the main types, and a new country clears the regions, time zone
 * and service areas. Such resets go through a single `change` call, which keeps the form from
 * holding a mix of old and new. The only state kept here is the country's display name.
 */
import PlaceIcon from 'icon:location_on'
import StarIcon from 'icon:star'
import MainStarIcon from 'icon:star-fill'
import { useState } from 'react'
import { Button, IconButton } from '../../../page/buttons/button'
import { TextField } from '../../../page/fields/text-field'
import { Beside } from '../../../page/layout/stacks'
import { Text } from '../../../page/layout/text'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { OTHER_GROUP, storeCategoryLabel, storeTypeGroupCode } from '../../../shared/listing/categories'
import { formatE6Degrees } from '../../../shared/listing/map-point'
import { listingLimits, serviceModes } from '../../../shared/listing/options'
import { isIndonesiaCountry, noRegions, type RegionPick, regionLevels } from '../../../shared/listing/regions'
import { pickCountry } from '../../regions/screens/pickers'
import { RegionSearchField } from '../../regions/screens/region-search-field'
import { GroupField, OptionChips } from '../choices'
import { PointField } from '../point-field'
import { pickMainTypes } from '../type-picker'
import {
  FieldErrorLines,
  ListHeading,
  type PublicProfileEditorState,
  RemoveButton,
  serviceLocationSummary,
  without,
} from './editor'

/** What the map asks of every outlet. */
export function RequiredFields({ editor }: { editor: PublicProfileEditorState }) {
  const { form, change, field, faults } = editor
  // Main types belong to one group, so they are emptied when it changes. Extra types come from
  // other groups, so those that fall in the new group are dropped: with extras from groups A and
  // B, a switch to B keeps only those from A.
  const changeGroup = (group: string) => {
    const extraTypes = form.extraTypes.filter(code => storeTypeGroupCode(code) !== group)
    change({ group, types: [], extraTypes }, ['group'])
  }
  // The point is stored under `point` but its fault is called `location`, hence the explicit
  // binding. The main types appear once a group is chosen, as their picker needs one.
  return (
    <>
      <SectionHeader title="Wajib untuk tampil" />
      <GroupField value={form.group} onChange={changeGroup} error={faults.group} />
      {form.group && <MainTypes editor={editor} group={form.group} />}

      <RegionFields editor={editor} />
      <TextField
        {...field('address')}
        label="Alamat"
        hint="Jalan, nomor, RT/RW"
        lines={2}
        capitalize="words"
      />

      <SectionHeader title="Titik lokasi" />
      <PointField
        value={form.point}
        onChange={point => change({ point }, ['location'])}
        country={form.countryCode}
        help="Di Google Maps: tekan lama lokasi outlet → salin koordinat, atau Bagikan → Salin link"
        confirmation={({ latE6, lngE6 }) =>
          `✓ Titik terbaca: ${formatE6Degrees(latE6)}, ${formatE6Degrees(lngE6)}`
        }
        error={faults.location}
      />

      <SectionHeader title="Cara melayani" />
      <OptionChips {...field('serviceModes')} label="Cara melayani" options={serviceModes} testId="pp-mode" />
      <FieldErrorLines editor={editor} of={['serviceModes']} />
    </>
  )
}

/**
 * The order of `types` carries meaning: the first is the main one. Nothing else marks it, so code
 * that rebuilds this list must keep the order.
 */
function MainTypes({ editor, group }: { editor: PublicProfileEditorState; group: string }) {
  const { value: types, onChange } = editor.field('types')
  async function pick() {
    const picked = await pickMainTypes(group, types)
    // A dismissed picker leaves the types and their order as they were.
    if (picked) onChange(picked)
  }
  // The star puts its code in front and keeps the rest in order: starring c in a, b, c gives c, a,
  // b. The first row has no star button, and removing that row makes the next type the main one.
  // The suggestion input appears only for `OTHER_GROUP`.
  return (
    <>
      <ListHeading title="Jenis usaha">
        {types.length < 2
          ? 'Boleh lebih dari satu.'
          : 'Yang pertama tampil di kartu. Ketuk ★ untuk menjadikan utama.'}
      </ListHeading>
      {types.length > 0 && (
        <RowGroup>
          {types.map((code, place) => (
            <ListRow
              key={code}
              icon={<MainStarIcon />}
              leading={
                place === 0 ? undefined : (
                  <IconButton
                    icon={<StarIcon />}
                    label="Jadikan utama"
                    onClick={() => onChange([code, ...without(types, code)])}
                    testId={`pp-main-${code}`}
                  />
                )
              }
              title={storeCategoryLabel(code)}
              detail={place === 0 ? 'Utama (tampil di kartu)' : undefined}
              action={<RemoveButton onClick={() => onChange(without(types, code))} />}
              testId={`pp-type-${code}`}
            />
          ))}
        </RowGroup>
      )}
      <Button onClick={pick} testId="pp-pick-types">
        {types.length > 0 ? 'Ubah jenis usaha' : 'Pilih jenis usaha'}
      </Button>
      <FieldErrorLines editor={editor} of={['types']} />
      {group === OTHER_GROUP && (
        <TextField
          {...editor.field('categorySuggestion')}
          label="Usulan kategori"
          help="Tulis jenis usaha Anda, Lumeka akan menambahkannya ke daftar"
          maxLength={listingLimits.categorySuggestionMax}
          testId="pp-suggestion"
        />
      )}
    </>
  )
}

/**
 * Country and region levels are treated as one question: a new place bears on all of these faults,
 * and their messages stand together under the chosen region. `as const` keeps the names as literal
 * types and not plain strings.
 */
const regionFaults = ['countryCode', ...regionLevels] as const

/**
 * The country's name starts as "Indonesia" or, for other countries, as the bare code; a readable
 * name for those comes only from picking a country here.
 */
function RegionFields({ editor }: { editor: PublicProfileEditorState }) {
  const { form, change } = editor
  const { countryCode, timezone } = form
  // Only its code is stored.
  const [countryName, setCountryName] = useState(countryCode === 'ID' ? 'Indonesia' : countryCode)
  const summary = serviceLocationSummary(form)
  // Shown only for places outside Indonesia, in the row of the chosen region.
  const zone = timezone ? `Zona waktu: ${timezone}` : 'Zona waktu belum diketahui'

  async function changeCountry() {
    const country = await pickCountry()
    // Picking the same country again must stop here, or the call below would wipe the region, time
    // zone and service areas for nothing.
    if (!country || country.code === countryCode) return
    setCountryName(country.name)
    // All of these belong to the old country. Service area keys even differ in kind, being codes
    // at home and ids abroad, so they cannot be carried over. The edit reaches so far that it
    // names 'all' faults and not a list.
    change({ countryCode: country.code, ...noRegions, timezone: null, serviceAreas: [] }, 'all')
  }
  // The label is only for display, so it is split off and the remaining parts of the pick go into
  // the form.
  const changePlace = ({ label: _, ...place }: RegionPick) => change(place, regionFaults)
  // The `key` on the search field remounts it when the country changes, so no text or results from
  // the old country linger.
  return (
    <>
      <SectionHeader title="Wilayah" />
      <Beside
        end={
          <Button variant="text" onClick={changeCountry} testId="pp-country">
            Ganti negara
          </Button>
        }
      >
        <Text>Negara: {countryName}</Text>
      </Beside>
      <RegionSearchField
        key={countryCode}
        country={countryCode}
        onPick={changePlace}
        testId="pp-region-search"
      />
      {summary && (
        <RowGroup>
          <ListRow
            icon={<PlaceIcon />}
            title={summary}
            detail={isIndonesiaCountry(countryCode) ? undefined : zone}
            testId="pp-region-chosen"
          />
        </RowGroup>
      )}
      <FieldErrorLines editor={editor} of={regionFaults} />
    </>
  )
}
