import VisibilityOffIcon from '@mui/icons-material/VisibilityOffOutlined'
import VisibilityIcon from '@mui/icons-material/VisibilityOutlined'
import IconButton from '@mui/material/IconButton'
import { useState } from 'react'
import { InputField } from './input-field'
import type { PlainFieldProps } from './text-field'

interface PasswordFieldProps extends PlainFieldProps {
  /** A password that is being chosen, which the phone may offer to make up and keep. */
  isNew?: boolean
}

/** Hidden until the person wants to see what was typed. */
export function PasswordField({ onChange, isNew, ...field }: PasswordFieldProps) {
  const [hidden, setHidden] = useState(true)
  const toggleLabel = hidden ? 'Lihat kata sandi' : 'Sembunyikan kata sandi'
  return (
    <InputField
      {...field}
      onChange={event => onChange(event.target.value)}
      typing={{
        type: hidden ? 'password' : 'text',
        autoComplete: isNew ? 'new-password' : 'current-password',
        autoCapitalize: 'none',
        autoCorrect: 'off',
        spellCheck: false,
      }}
      suffix={
        <IconButton
          edge="end"
          onClick={() => setHidden(!hidden)}
          aria-label={toggleLabel}
          title={toggleLabel}
        >
          {hidden ? <VisibilityIcon /> : <VisibilityOffIcon />}
        </IconButton>
      }
    />
  )
}
