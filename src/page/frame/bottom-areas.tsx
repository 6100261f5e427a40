import { type ReactElement, type ReactNode, useLayoutEffect, useRef } from 'react'
import { Button, type ButtonProps } from '../buttons/button'
import { closeFields } from '../buttons/closed-fields'
import { useWaitingTap } from '../buttons/waiting-tap'
import styles from './frame.module.css'

export const BottomArea = ({ maxWidth, children }: { maxWidth?: number; children: ReactNode }) => (
  <div className={styles.bottom}>
    <div className={styles.column} style={{ maxWidth }}>
      {children}
    </div>
  </div>
)

/**
 * The one thing that a page or dialog is for: `<PageFrame bottom={<MainAction …>Simpan</MainAction>}>`. It works with
 * what the person has chosen, so a tap waits until all of it is there. From the tap on the fields around it are closed:
 * what is filled in meanwhile would be shown and not saved.
 */
export function MainAction(props: Omit<ButtonProps, 'variant'>) {
  const button = useRef<HTMLButtonElement>(null)
  const { isWaiting, mustWait } = useWaitingTap(button)
  const busy = props.busy || isWaiting
  useLayoutEffect(() => (busy ? closeFields(button.current!) : undefined), [busy])
  return (
    <Button {...props} ref={button} variant="filled" busy={busy} holdsTap={() => props.busy || mustWait()} />
  )
}

interface FloatingButtonProps {
  icon: ReactElement
  label: string
  onClick: () => void
  testId?: string
}

/** Adds something to the list behind it. */
export const FloatingButton = ({ label, ...button }: FloatingButtonProps) => (
  <Button {...button} variant="filled">
    {label}
  </Button>
)
