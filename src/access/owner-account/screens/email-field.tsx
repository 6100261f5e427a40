/*
 * Wraps the plain text field with a button that appears when the typed address has a likely
 * correction. The address changes only when that button is tapped.
 */
import InfoIcon from 'icon:info'
import { Button } from '../../../page/buttons/button'
import { type PlainFieldProps, TextField } from '../../../page/fields/text-field'
import { suggestEmailFix } from '../../../shared/email'

/** An e-mail address; a known slip of the finger is offered corrected. */
export function EmailField(props: PlainFieldProps) {
  // Worked out anew from the value at each render, so there is no state to keep in step.
  const suggestion = suggestEmailFix(props.value)
  return (
    <>
      <TextField {...props} kind="email" hint="mis. sari@gmail.com" />
      {suggestion && (
        <Button
          variant="text"
          icon={<InfoIcon />}
          onClick={() => props.onChange(suggestion)}
          testId={`${props.testId}-fix`}
        >
          Maksud Anda {suggestion}?
        </Button>
      )}
    </>
  )
}
