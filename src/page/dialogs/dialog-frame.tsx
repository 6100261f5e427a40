import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import { type FormEvent, type ReactNode, useId } from 'react'
import { keepInView } from '../frame/bottom-areas'
import { useLayerPlace } from '../stack/layer-place'

/** Dialogs and sheets stand in their own layer of the stack, which already keeps focus and reader inside. */
export function useModalPlace() {
  const { element } = useLayerPlace()
  return {
    disablePortal: true,
    container: element,
    disableScrollLock: true,
    disableEnforceFocus: true,
  } as const
}

interface DialogFrameProps {
  title?: ReactNode
  /** Left with the back button, the escape key, a tap beside it or "Batal". */
  onCancel: () => void
  /** What the filled button says and does; the enter key does it too. */
  confirmLabel: string
  onConfirm: () => void
  confirmTestId?: string
  /** "Batal" unless told otherwise; `null` where there is nothing to cancel. */
  cancelLabel?: string | null
  /** The confirmed step takes something away. */
  destructive?: boolean
  busy?: boolean
  /** Something that the dialog can't do without is still missing. */
  confirmDisabled?: boolean
  /** Stays in view above the buttons: `<SaveHint>`. */
  hint?: ReactNode
  testId?: string
  children?: ReactNode
}

/** The shape of every dialog: a question or a short form, and two ways out of it. */
export function DialogFrame(props: DialogFrameProps) {
  const { title, onCancel, onConfirm, confirmLabel, cancelLabel = 'Batal', busy, children } = props
  const titleId = useId()
  const confirm = (event: FormEvent) => {
    event.preventDefault()
    onConfirm()
  }
  return (
    <Dialog
      open
      {...useModalPlace()}
      onClose={() => busy || onCancel()}
      aria-labelledby={title ? titleId : undefined}
      data-testid={props.testId}
      slotProps={{ paper: { component: 'form', onSubmit: confirm } }}
    >
      {title && <DialogTitle id={titleId}>{title}</DialogTitle>}
      {children && <DialogContent sx={title ? parts : { ...parts, pt: 3 }}>{children}</DialogContent>}
      {props.hint}
      <DialogActions {...keepInView}>
        {/* What runs can't be called back, so nothing may promise it. */}
        {cancelLabel && (
          <Button onClick={() => onCancel()} disabled={busy}>
            {cancelLabel}
          </Button>
        )}
        <Button
          type="submit"
          variant="contained"
          color={props.destructive ? 'error' : 'primary'}
          loading={busy}
          disabled={props.confirmDisabled}
          data-testid={props.confirmTestId}
        >
          {confirmLabel}
        </Button>
      </DialogActions>
    </Dialog>
  )
}

const parts = { display: 'flex', flexDirection: 'column', gap: 2, whiteSpace: 'pre-line' } as const
