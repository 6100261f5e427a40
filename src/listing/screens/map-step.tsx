/*
 * Asks, while a store is being created, whether it shall appear on the map, and if so collects its
 * category, region, point and ways of serving. The values live with the parent: each input reports
 * just its own change through `onChange`, and the parent merges it. Everything below the first
 * question is drawn only when the answer is yes. The messages here only inform, as nothing in this
 * section holds the user back.
 */
import { useState } from 'react'
import { Button } from '../../page/buttons/button'
import { RadioRows } from '../../page/fields/choice-rows'
import { Inline } from '../../page/layout/stacks'
import { Note } from '../../page/layout/text'
import { SectionHeader } from '../../page/rows/section-header'
import { StatusChip } from '../../page/rows/status-chip'
import { storeCategoryLabel } from '../../shared/listing/categories'
import { serviceModes } from '../../shared/listing/options'
import { RegionChoice } from '../regions/screens/region-search-field'
import type { MapStep } from '../wizard-listing'
import { GroupField, OptionChips } from './choices'
import { PointField } from './point-field'
import { pickMainTypes } from './type-picker'

interface MapStepProps {
  value: MapStep
  /** Takes only what changed: a GPS fix comes late, when other fields have moved on. */
  onChange: (changes: Partial<MapStep>) => void
}

/** In the form that creates a store: may it appear on the map, and as what. */
export default function MapStepSection({ value, onChange: change }: MapStepProps) {
  // Keeps the value from the first render, since the setter is dropped. It lets a user who tries
  // another group and returns get the initial types back: starting with group A and type x,
  // choosing B empties the types, and choosing A again restores x. Types picked later are not
  // remembered this way.
  const [first] = useState(value)
  const { showOnMap, group, types } = value
  // The button for this is drawn only once a group is chosen, which is what `group!` relies on. A
  // dismissed picker writes the present types back, so the choice stays.
  const pickTypes = async () => change({ types: (await pickMainTypes(group!, types)) ?? types })
  // Answering "later" changes only `showOnMap`, so what was filled in is still there if the user
  // switches back. For a GPS point `confirmation` returns undefined, because the point field
  // already shows its accuracy.
  return (
    <>
      <SectionHeader title="Ingin promosi Gratis dan display usaha kamu di peta?" />
      <Note>
        Nama, kategori, jam buka, dan lokasi outlet ini akan bisa dilihat calon pelanggan di aplikasi dan
        website Lumeka.
      </Note>
      <RadioRows
        label="Tampil di peta"
        options={[
          { value: 'yes', label: 'Ya, tampilkan' },
          {
            value: 'later',
            label: 'Nanti saja',
            detail: 'Bisa dinyalakan kapan saja di Pengaturan → Profil toko',
          },
        ]}
        value={showOnMap ? 'yes' : 'later'}
        onChange={answer => change({ showOnMap: answer === 'yes' })}
        testId="map-show"
      />
      {showOnMap && (
        <>
          <GroupField
            value={group}
            onChange={chosen => change({ group: chosen, types: chosen === first.group ? first.types : [] })}
            error={group ? undefined : 'Pilih kategori, atau pilih "Nanti saja"'}
          />
          {group && (
            <Inline>
              {types.map(code => (
                <StatusChip key={code} tone="info" label={storeCategoryLabel(code)} />
              ))}
              <Button onClick={pickTypes} testId="pp-pick-types">
                {types.length > 0 ? 'Ubah jenis' : 'Pilih jenis usaha'}
              </Button>
            </Inline>
          )}
          {types.length === 0 && <Note tone="error">Pilih minimal satu jenis usaha</Note>}

          <SectionHeader title="Wilayah" />
          <RegionChoice
            value={value.place}
            onChange={place => change({ place })}
            testId="map-region-search"
          />

          <SectionHeader title="Titik lokasi" />
          <PointField
            value={value.point}
            onChange={point => change({ point })}
            country="ID"
            help='Sedang di toko? Tekan "Pakai lokasi saat ini". Boleh dikosongkan dan diisi nanti.'
            confirmation={(_, isFromGps) => (isFromGps ? undefined : '✓ Titik terbaca')}
          />

          <SectionHeader title="Cara melayani" />
          <OptionChips
            label="Cara melayani"
            options={serviceModes}
            value={value.serviceModes}
            onChange={modes => change({ serviceModes: modes })}
            testId="pp-mode"
          />
          <Note>
            Yang belum lengkap bisa diisi nanti. Usaha tampil di peta setelah kategori, wilayah, dan titik
            lokasi terisi.
          </Note>
        </>
      )}
    </>
  )
}
