/*
 * Wraps the e-mail text field and puts a button below it whenever there is a corrected spelling to
 * offer.
 */
import InfoIcon from '@mui/icons-material/InfoOutlined'
import Button from '@mui/material/Button'
import { type PlainFieldProps, TextField } from '../../../page/fields/text-field'
import { suggestEmailFix } from '../../../shared/email'

/** An e-mail address; a known slip of the finger is offered corrected. */
export function EmailField(props: PlainFieldProps) {
  // Worked out from the current value at each rendering, so nothing has to be reset. A tap sends
  // the suggestion through the same `onChange` as typing does.
  const suggestion = suggestEmailFix(props.value)
  return (
    <>
      <TextField {...props} kind="email" hint="mis. sari@gmail.com" />
      {suggestion && (
        <Button
          startIcon={<InfoIcon />}
          onClick={() => props.onChange(suggestion)}
          sx={{ alignSelf: 'flex-start', mt: -1 }}
          data-testid={`${props.testId}-fix`}
        >
          Maksud Anda {suggestion}?
        </Button>
      )}
    </>
  )
}
