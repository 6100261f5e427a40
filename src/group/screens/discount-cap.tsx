/*
 * Edits the cashiers' discount limit as a draft, which is sent only when the button is tapped.
 * Without the right to change it, the field is disabled and the button is left out.
 */
import { useState } from 'react'
import { SavingButton } from '../../page/buttons/saving-button'
import { useAction } from '../../page/door'
import { PercentField } from '../../page/fields/percent-field'

/** Up to where cashiers give a discount on their own. */
export function DiscountCap({ stored, mayChange }: { stored: number; mayChange: boolean }) {
  // `stored` only seeds the draft: a later value of the prop doesn't replace it. An emptied field
  // holds null.
  const [cap, setCap] = useState<number | null>(stored)
  const save = useAction('group', 'saveCashierDiscountCap', { done: 'Batas diskon kasir disimpan' })
  return (
    <>
      <PercentField
        label="Batas diskon tanpa persetujuan"
        help="Diskon manual di atas batas ini perlu PIN supervisor."
        value={cap}
        onChange={setCap}
        disabled={!mayChange}
        testId="pay-discount-cap"
      />
      {mayChange && (
        <SavingButton busy={save.busy} onClick={() => save(cap)} testId="pay-discount-save">
          Simpan
        </SavingButton>
      )}
    </>
  )
}
