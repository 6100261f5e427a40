/*
 * Renders the optional part of the profile editor as one run of sections, with all values read
 * from and written to the form behind the `editor` prop. Most inputs get their value and callback
 * by spreading `editor.field(name)`; those whose form key differs from the name of their fault
 * call `change` with that fault named by hand. Extra types, village and temporary closing each
 * have a small component that opens a picker, awaits it and writes back only if something came
 * out. No state is kept here, so what is shown follows the form on every render, including which
 * sections appear at all.
 */
import AddIcon from 'icon:add'
import CalendarIcon from 'icon:calendar_month'
import VillageIcon from 'icon:holiday_village'
import { Button } from '../../../page/buttons/button'
import { SwitchRow } from '../../../page/fields/choice-rows'
import { pickDay } from '../../../page/fields/dates/day-sheet'
import { PhoneField, TextField } from '../../../page/fields/text-field'
import { Inline } from '../../../page/layout/stacks'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { addDaysToKey, formatDateLong, formatYmdKey } from '../../../shared/dates'
import { needsClassFormats, OTHER_GROUP, storeCategoryLabel } from '../../../shared/listing/categories'
import { amenities, classFormats, listingLimits as limits } from '../../../shared/listing/options'
import { isIndonesiaCountry, type RegionRef } from '../../../shared/listing/regions'
import { pickVillage } from '../../regions/screens/pickers'
import type { ProfileField } from '../../validation'
import { OptionChips } from '../choices'
import { pickExtraTypes } from '../type-picker'
import {
  ChosenRows,
  type EditorProps,
  FieldErrorLines,
  ListHeading,
  type PublicProfileEditorState,
  RemoveButton,
} from './editor'
import { ServiceAreas } from './service-areas'

/** A fault in one of these opens the part that holds them. */
// biome-ignore format: a list of names
export const moreFields: readonly ProfileField[] = [
  'name', 'description', 'extraTypes', 'landmark', 'postalCode', 'subarea', 'serviceRadiusM', 'serviceAreas',
  'classFormats', 'amenities', 'whatsapp', 'social', 'tempClosedUntil', 'tempClosedNote',
]

/** What a listing can do without. */
export function MoreFields({ editor, seed }: EditorProps) {
  // `change` takes the new form values and, second, the names of the faults the edit bears on. The
  // two can differ: the radius is held as typed under `serviceRadiusKm`, but its fault is called
  // `serviceRadiusM`, so that input cannot simply spread `field`.
  const { form, field, change, faults } = editor
  // Follows the country in the form, so a change of country also changes the postal code input:
  // digits with at most 5 characters at home, a freer code with at most 10 elsewhere.
  const atHome = isIndonesiaCountry(form.countryCode)
  // The three accounts have a form key each but share one fault, `social`, which is why they are
  // not bound through `field`. The message is shown once, under the website input, being the last
  // of the three.
  const account = (name: 'instagram' | 'tiktok' | 'website') => ({
    value: form[name],
    // The computed key writes just the account typed in: text in the TikTok input gives `{ tiktok:
    // text }` and leaves the other two alone.
    onChange: (text: string) => change({ [name]: text }, ['social']),
  })
  // Several parts depend on earlier answers. Extra types need a chosen group other than
  // `OTHER_GROUP`, the village needs an area to search within, and class formats hang on
  // `needsClassFormats`. The error line for `subarea` stands outside the village condition, so a
  // fault on it stays visible when no area is set.
  return (
    <>
      <SectionHeader title="Lengkapi profil" />
      <TextField
        {...field('name')}
        label="Nama yang dilihat pelanggan"
        help={`Kosong = ${seed.defaultName}`}
        maxLength={limits.nameMax}
        capitalize="words"
      />
      <TextField
        {...field('description')}
        label="Deskripsi singkat"
        hint="mis. Laundry kiloan 1 hari jadi"
        lines={2}
        maxLength={limits.descriptionMax}
        testId="pp-desc"
      />
      {form.group && form.group !== OTHER_GROUP && <ExtraTypes editor={editor} group={form.group} />}
      <TextField
        {...field('landmark')}
        label="Patokan"
        hint="mis. sebelah Indomaret, depan masjid"
        maxLength={limits.landmarkMax}
      />
      <TextField
        {...field('postalCode')}
        label="Kode pos (opsional)"
        kind={atHome ? 'digits' : 'code'}
        maxLength={atHome ? 5 : 10}
        testId="pp-postal"
      />
      {form.area && <Village editor={editor} area={form.area} />}
      <FieldErrorLines editor={editor} of={['subarea']} />

      <SectionHeader title="Antar, jemput & panggilan" />
      <TextField
        label="Jarak layanan maksimal (km)"
        help="Kosongkan bila tanpa batas"
        kind="decimal"
        suffix="km"
        value={form.serviceRadiusKm}
        onChange={serviceRadiusKm => change({ serviceRadiusKm }, ['serviceRadiusM'])}
        error={faults.serviceRadiusM}
        testId="pp-radius"
      />
      <ServiceAreas editor={editor} />

      {needsClassFormats(form) && (
        <>
          <SectionHeader title="Format kelas" />
          <OptionChips {...field('classFormats')} label="Format kelas" options={classFormats} />
          <FieldErrorLines editor={editor} of={['classFormats']} />
        </>
      )}
      <SectionHeader title="Fasilitas" />
      <OptionChips {...field('amenities')} label="Fasilitas" options={amenities} testId="pp-amenity" />

      <SectionHeader title="Kontak" />
      <PhoneField
        {...field('whatsapp')}
        label="No. WhatsApp (bila beda dari telepon)"
        hint={seed.phone ?? undefined}
        testId="pp-wa"
      />
      <TextField {...account('instagram')} label="Instagram" prefix="@" kind="code" testId="pp-ig" />
      <TextField {...account('tiktok')} label="TikTok" prefix="@" kind="code" testId="pp-tiktok" />
      <TextField
        {...account('website')}
        label="Website"
        hint="https://…"
        kind="address"
        error={faults.social}
        testId="pp-web"
      />

      <TemporaryClosing editor={editor} />
      <SwitchRow
        {...field('hideExact')}
        label="Sembunyikan alamat persis"
        detail="Untuk usaha di rumah: pelanggan hanya melihat perkiraan lokasi (± 200 m) dan wilayahnya."
        testId="pp-hide-exact"
      />
    </>
  )
}

/**
 * Takes `group` apart from the editor because the caller has already checked that it is set.
 * Picking and removing both go through the same `onChange` with a whole new list, never a single
 * added or removed code.
 */
function ExtraTypes({ editor, group }: { editor: PublicProfileEditorState; group: string }) {
  const { value: types, onChange } = editor.field('extraTypes')
  async function pick() {
    const picked = await pickExtraTypes(group, types)
    // A picker left without an answer must not touch the list. An empty array is truthy, though,
    // so an answer with no types in it does clear the list.
    if (picked) onChange(picked)
  }
  return (
    <>
      <ListHeading title="Juga melayani">
        Jenis usaha dari kelompok lain, maks. {limits.extraTypesMax} (mis. laundry + cuci motor).
      </ListHeading>
      <ChosenRows value={types} onChange={onChange} labelOf={storeCategoryLabel} testId="pp-extra" />
      <Button icon={<AddIcon />} onClick={pick} testId="pp-pick-extra">
        Tambah
      </Button>
      <FieldErrorLines editor={editor} of={['extraTypes']} />
    </>
  )
}

/**
 * Holds at most one village, picked within `area`. A new pick replaces the old one, and the remove
 * button writes null, which brings back the prompt text.
 */
function Village({ editor, area }: { editor: PublicProfileEditorState; area: RegionRef }) {
  const { value: village, onChange } = editor.field('subarea')
  async function pick() {
    const picked = await pickVillage(area)
    // Leaving the picker keeps the present village; taking it away is the remove button's job
    // alone.
    if (picked) onChange(picked)
  }
  // With a village set, the row gives its end to the remove button and passes null as `trailing`.
  // With none, `trailing` is undefined, which counts as not given and leaves the row to its own
  // default.
  return (
    <RowGroup>
      <ListRow
        icon={<VillageIcon />}
        title={village?.name ?? 'Kelurahan / desa (opsional)'}
        detail={village ? 'Ketuk untuk mengganti' : 'Butuh internet untuk memilih'}
        trailing={village ? null : undefined}
        action={village && <RemoveButton label="Hapus kelurahan" onClick={() => onChange(null)} />}
        onClick={pick}
        testId="pp-subarea"
      />
    </RowGroup>
  )
}

/**
 * The date doubles as the switch: null means not closed, and a date means closed until then. The
 * reopen button and the note input exist only while a date is set, and reopening writes null.
 */
function TemporaryClosing({ editor }: { editor: PublicProfileEditorState }) {
  const { value: until, onChange } = editor.field('tempClosedUntil')
  async function pickClosedUntil() {
    // Worked out on the tap and not on render, so an editor left open past midnight still offers
    // the right first day.
    const today = formatYmdKey(new Date())
    // Day keys are allowed from today up to 366 days ahead. On 1 March, with no 29 February in
    // between, the last day is 2 March of the next year, and the suggested start below is 8 March.
    const range = { first: today, last: addDaysToKey(today, 366) }
    const day = await pickDay('Tutup sampai tanggal', {
      value: until,
      start: addDaysToKey(today, 7),
      ...range,
    })
    // Dismissing the sheet leaves the stored date alone; it does not reopen the outlet.
    if (day) onChange(day)
  }
  return (
    <>
      <SectionHeader title="Tutup sementara" />
      <Inline>
        <Button icon={<CalendarIcon />} onClick={pickClosedUntil} testId="pp-closed-until">
          {until ? `Tutup s/d ${formatDateLong(until)}` : 'Tidak tutup'}
        </Button>
        {until && (
          <Button variant="text" onClick={() => onChange(null)}>
            Buka lagi
          </Button>
        )}
      </Inline>
      <FieldErrorLines editor={editor} of={['tempClosedUntil']} />
      {until && (
        <TextField
          {...editor.field('tempClosedNote')}
          label="Catatan"
          hint="mis. Libur Lebaran"
          maxLength={limits.tempClosedNoteMax}
          testId="pp-closed-note"
        />
      )}
    </>
  )
}
