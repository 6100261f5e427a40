import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import { useAnswer } from '../../page/door'
import { RadioRows } from '../../page/fields/choice-rows'
import { StatusChip } from '../../page/rows/status-chip'
import type { CashMode } from '../cash-mode'

interface CashModePickerProps {
  value: CashMode
  onChange: (mode: CashMode) => void
  testId?: string
}

/** How the group records its cash. It changes with the form that holds the picker. */
export function CashModePicker({ value, onChange, testId }: CashModePickerProps) {
  const mayChange = useAnswer('cash', 'mayChangeMode')
  return (
    <div data-testid={testId}>
      <RadioRows<CashMode>
        label="Cara mencatat uang"
        options={[
          {
            value: 'NO_SHIFT',
            label: (
              <Box component="span" sx={{ display: 'flex', flexWrap: 'wrap', gap: '4px 8px', mb: 0.5 }}>
                Tanpa shift (Kas saya) <StatusChip label="Paling mudah" tone="info" />
              </Box>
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
        <Typography variant="body2" color="textSecondary" sx={{ mt: 1 }} data-testid="cash-mode-only-owner">
          Hanya Pemilik yang bisa mengganti cara mencatat uang.
        </Typography>
      )}
    </div>
  )
}
