import FormControl from '@mui/material/FormControl'
import FormHelperText from '@mui/material/FormHelperText'
import FormLabel from '@mui/material/FormLabel'
import { type ReactNode, useId } from 'react'

/** The texts around a field. The label stands above it, where it stays readable while one types. */
export interface FieldTexts {
  label: string
  /** One or more lines below the field. */
  help?: string
  /** Takes the place of the help. */
  error?: string
}

interface FieldFrameProps extends FieldTexts {
  disabled?: boolean
  children: (ids: FieldIds) => ReactNode
}

export interface FieldIds {
  field: string
  label: string
  /** Help or error, for `aria-describedby`. */
  note?: string
}

export function FieldFrame({ label, help, error, disabled, children }: FieldFrameProps) {
  const id = useId()
  const note = error || help
  const ids: FieldIds = { field: id, label: `${id}-label`, note: note && `${id}-note` }
  return (
    <FormControl fullWidth error={Boolean(error)} disabled={disabled}>
      <FormLabel
        id={ids.label}
        htmlFor={ids.field}
        sx={{ mx: 0.5, mb: 0.75, typography: 'body2', fontWeight: 500 }}
      >
        {label}
      </FormLabel>
      {children(ids)}
      {note && (
        <FormHelperText id={ids.note} sx={{ typography: 'body2' }}>
          {note}
        </FormHelperText>
      )}
    </FormControl>
  )
}
