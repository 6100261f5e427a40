/*
 * Shows the stored discount limit and lets those with the right change and save it. Edits stay
 * local until the button sends them to saveCashierDiscountCap; without the right, the field is
 * disabled and the button is missing.
 */
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useState } from 'react'
import { useAction } from '../../page/door'
import { PercentField } from '../../page/fields/percent-field'
import { keepInView } from '../../page/frame/bottom-areas'

/** Up to where cashiers give a discount on their own. */
export function DiscountCap({ stored, mayChange }: { stored: number; mayChange: boolean }) {
  // The stored value only sets the start: a later change of the prop doesn't replace what is
  // typed. A null is passed to save as it is.
  const [cap, setCap] = useState<number | null>(stored)
  const save = useAction('setup', 'saveCashierDiscountCap', { done: 'Batas diskon kasir disimpan' })
  return (
    <Box
      {...keepInView}
      sx={{ display: 'flex', flexDirection: 'column', alignItems: 'flex-start', gap: 1.5 }}
    >
      <PercentField
        label="Batas diskon tanpa persetujuan"
        help="Diskon manual di atas batas ini perlu PIN supervisor."
        value={cap}
        onChange={setCap}
        disabled={!mayChange}
        testId="pay-discount-cap"
      />
      {mayChange && (
        <Button
          variant="outlined"
          loading={save.busy}
          onClick={() => save(cap)}
          data-testid="pay-discount-save"
        >
          Simpan
        </Button>
      )}
    </Box>
  )
}
