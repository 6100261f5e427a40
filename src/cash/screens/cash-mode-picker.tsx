/*
 * Shows the two ways to record cash as radio rows and passes the chosen one to `onChange`. It
 * stores nothing itself: `value` comes from the form around it, and a choice counts only when that
 * form is saved.
 */
import { useAnswer } from '../../page/door'
import { RadioRows } from '../../page/fields/choice-rows'
import { Inline, Stack } from '../../page/layout/stacks'
import { Note } from '../../page/layout/text'
import { StatusChip } from '../../page/rows/status-chip'
import type { CashMode } from '../cash-mode'

interface CashModePickerProps {
  value: CashMode
  onChange: (mode: CashMode) => void
  testId?: string
}

/** How the group records its cash. It changes with the form that holds the picker. */
export function CashModePicker({ value, onChange, testId }: CashModePickerProps) {
  // One answer decides both the disabled rows and the note below them. Someone without the right
  // still sees which mode is in force, and reads who can change it.
  const mayChange = useAnswer('cash', 'mayChangeMode')
  return (
    <Stack gap="small" testId={testId}>
      <RadioRows<CashMode>
        label="Cara mencatat uang"
        options={[
          {
            value: 'NO_SHIFT',
            label: (
              <Inline>
                Tanpa shift (Kas saya) <StatusChip label="Paling mudah" tone="info" />
              </Inline>
            ),
            detail: 'Tunai yang diterima langsung masuk Kas saya tiap penagih, lalu disetor ke bendahara.',
            disabled: !mayChange,
          },
          {
            value: 'SHIFT',
            label: 'Dengan shift',
            detail:
              'Penagih membuka shift dengan modal awal sebelum menerima uang dan menghitung uang saat tutup.',
            disabled: !mayChange,
          },
        ]}
        value={value}
        onChange={onChange}
        testId="cash-mode"
      />
      {!mayChange && (
        <Note testId="cash-mode-only-owner">Hanya Pemilik yang bisa mengganti cara mencatat uang.</Note>
      )}
    </Stack>
  )
}
