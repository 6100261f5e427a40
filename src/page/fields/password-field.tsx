import VisibilityIcon from 'icon:visibility'
import VisibilityOffIcon from 'icon:visibility_off'
import { useState } from 'react'
import { IconButton } from '../buttons/button'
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
          icon={hidden ? <VisibilityIcon /> : <VisibilityOffIcon />}
          onClick={() => setHidden(!hidden)}
          label={toggleLabel}
        />
      }
    />
  )
}
