import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import { MessagePlace } from '../messages/message-bar'
import styles from './dialogs.module.css'

interface ModalProps {
  /** In the middle, at the lower edge, there in nearly the whole height, or black over everything. */
  kind: 'box' | 'sheet' | 'tall' | 'dark'
  label?: string
  labelId?: string
  /** By the escape key or a tap beside it. */
  onLeave: () => void
  testId?: string
  children: ReactNode
}

/** What dialogs and sheets share. Each stands in its own layer of the stack, which keeps focus and reader inside. */
export function Modal({ kind, label, labelId, onLeave, testId, children }: ModalProps) {
  const dialog = useRef<HTMLDialogElement>(null)
  // On the whole page: the focus is nowhere once the button that had it is disabled.
  const leaveByKey = useEffectEvent(({ key }: KeyboardEvent) => {
    if (key === 'Escape' && !dialog.current?.closest('[inert]')) onLeave()
  })
  useEffect(() => {
    document.addEventListener('keydown', leaveByKey)
    return () => document.removeEventListener('keydown', leaveByKey)
  }, [])
  return (
    <div className={styles.modal} data-kind={kind} data-testid={testId}>
      <div className={styles.scrim} aria-hidden onClick={() => onLeave()} />
      <dialog ref={dialog} open tabIndex={-1} aria-modal aria-label={label} aria-labelledby={labelId}>
        {children}
      </dialog>
      <MessagePlace />
    </div>
  )
}
