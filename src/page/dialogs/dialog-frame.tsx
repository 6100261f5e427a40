import { type FormEvent, type ReactNode, useId } from 'react'
import { Button } from '../buttons/button'
import { MainAction } from '../frame/bottom-areas'
import { Heading } from '../layout/text'
import styles from './dialogs.module.css'
import { Modal } from './modal'

interface DialogFrameProps {
  title?: ReactNode
  /** Left with the back button, the escape key, a tap beside it or the way back. */
  onCancel: () => void
  /** What the filled button says and does; the enter key does it too. */
  confirmLabel: string
  onConfirm: () => void
  confirmTestId?: string
  /** The way back, which names itself unless told otherwise; `null` where there is nothing to cancel. */
  cancelLabel?: string | null
  /** The confirmed step takes something away. */
  destructive?: boolean
  busy?: boolean
  /** Something that the dialog can't do without is still missing. */
  confirmDisabled?: boolean
  /** A third way out, between the other two: a text `<Button>`. */
  otherAction?: ReactNode
  /** Stays in view above the buttons: `<SaveHint>`. */
  hint?: ReactNode
  testId?: string
  children?: ReactNode
}

/** Where something is cancelled, "Batal" would be taken for doing so. */
const wayBack = ({ title, confirmLabel }: DialogFrameProps) =>
  /batal/i.test(`${title} ${confirmLabel}`) ? 'Kembali' : 'Batal'

/** The shape of every dialog: a question or a short form, and two ways out of it. */
export function DialogFrame(props: DialogFrameProps) {
  const { title, onCancel, onConfirm, confirmLabel, cancelLabel = wayBack(props), busy, children } = props
  const titleId = useId()
  const confirm = (event: FormEvent) => {
    event.preventDefault()
    onConfirm()
  }
  return (
    <Modal kind="box" labelId={titleId} onLeave={() => busy || onCancel()} testId={props.testId}>
      <form className={styles.form} noValidate onSubmit={confirm}>
        {title && (
          <div id={titleId}>
            <Heading>{title}</Heading>
          </div>
        )}
        {children && (
          <div className={styles.parts} id={title ? undefined : titleId} data-scroll-area="">
            {children}
          </div>
        )}
        {props.hint}
        <div className={styles.buttons}>
          {/* What runs can't be called back, so nothing may promise it. */}
          {cancelLabel && (
            <Button variant="text" onClick={onCancel} disabled={busy}>
              {cancelLabel}
            </Button>
          )}
          {props.otherAction}
          <MainAction
            submits
            destructive={props.destructive}
            busy={busy}
            disabled={props.confirmDisabled}
            testId={props.confirmTestId}
          >
            {confirmLabel}
          </MainAction>
        </div>
      </form>
    </Modal>
  )
}
