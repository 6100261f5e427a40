/*
 * Draws the outlet part of a staff form that it doesn't own: three fields come in through `value`,
 * and each change goes out as a partial form through `onChange`. The mode decides what follows
 * below the segments: check rows for several outlets, a select field for one, nothing more for
 * all. The ticked outlets and the single outlet are separate fields, so switching the mode back
 * and forth loses neither.
 */
import { CheckRow } from '../../page/fields/choice-rows'
import { SegmentedChoice } from '../../page/fields/segmented-choice'
import { SelectField } from '../../page/fields/select-field'
import { Note } from '../../page/layout/text'
import { RowGroup } from '../../page/rows/row-group'
import { SectionHeader } from '../../page/rows/section-header'
import type { OutletMode, StaffForm } from '../staff-editor'

/**
 * `satisfies` checks each value against `OutletMode` while `as const` keeps the literal types, so
 * a misspelt mode fails to compile.
 */
const modes = [
  {
    value: 'ALL',
    label: 'Semua outlet',
    meaning: 'Bisa bekerja di semua outlet, termasuk outlet yang dibuat nanti.',
  },
  {
    value: 'SELECTED',
    label: 'Outlet terpilih',
    meaning: 'Hanya bisa masuk di perangkat outlet yang dicentang.',
  },
  { value: 'SINGLE', label: 'Satu outlet', meaning: 'Hanya bisa masuk di perangkat outlet ini.' },
] as const satisfies { value: OutletMode; label: string; meaning: string }[]

interface Outlet {
  id: string
  name: string
  /**
   * Without a code the label is the bare name, and the check row's test id falls back to the
   * outlet's id.
   */
  code: string | null
}

interface OutletAccessProps {
  value: Pick<StaffForm, 'outletMode' | 'chosenOutlets' | 'singleOutlet'>
  onChange: (changes: Partial<StaffForm>) => void
  outlets: readonly Outlet[]
  /**
   * When false, the 'ALL' segment is left out. The note still searches the full list of modes, so
   * a form that already stands on 'ALL' shows its meaning.
   */
  mayGiveAll: boolean
}

/** On which outlets' phones somebody may sign in. Chosen outlets that are not offered stay as they are. */
export function OutletAccess({ value, onChange, outlets, mayGiveAll }: OutletAccessProps) {
  const { outletMode, chosenOutlets, singleOutlet } = value
  // Works on the chosen ids and not on the offered outlets: with ['a', 'x'] chosen and only 'a'
  // offered, unticking 'a' leaves ['x'].
  const toggle = (id: string, on: boolean) =>
    onChange({ chosenOutlets: on ? [...chosenOutlets, id] : chosenOutlets.filter(other => other !== id) })
  // Falls back to the first offered outlet when `singleOutlet` matches none of them. With no
  // outlets at all it is undefined, and the select field gets null.
  const shownOutlet = outlets.find(({ id }) => id === singleOutlet) ?? outlets.at(0)
  return (
    <>
      <SectionHeader title="Akses outlet" />
      <SegmentedChoice
        label="Akses outlet"
        options={modes.filter(mode => mayGiveAll || mode.value !== 'ALL')}
        value={outletMode}
        onChange={mode => onChange({ outletMode: mode })}
        testId="staff-access"
      />
      <Note>{modes.find(mode => mode.value === outletMode)?.meaning}</Note>
      {outletMode === 'SELECTED' && (
        <RowGroup>
          {outlets.map(outlet => (
            <CheckRow
              key={outlet.id}
              label={labelOf(outlet)}
              value={chosenOutlets.includes(outlet.id)}
              onChange={on => toggle(outlet.id, on)}
              testId={`staff-branch-${outlet.code || outlet.id}`}
            />
          ))}
        </RowGroup>
      )}
      {outletMode === 'SINGLE' && (
        <SelectField
          label="Outlet"
          options={outlets.map(outlet => ({ value: outlet.id, label: labelOf(outlet) }))}
          value={shownOutlet?.id ?? null}
          onChange={id => onChange({ singleOutlet: id })}
          testId="staff-single"
        />
      )}
    </>
  )
}

const labelOf = ({ name, code }: Outlet) => (code ? `${name} (${code})` : name)
