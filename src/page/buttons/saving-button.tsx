import { useLayoutEffect, useRef } from 'react'
import { Button, type ButtonProps } from './button'
import { closeFields } from './closed-fields'
import { useWaitingTap } from './waiting-tap'

/**
 * Works with what is filled in around it, so a tap waits until all of that is there. From the tap until its action is
 * done the fields are closed: what is filled in meanwhile would be shown and not saved.
 */
export function SavingButton(props: ButtonProps) {
  const button = useRef<HTMLButtonElement>(null)
  const { isWaiting, mustWait } = useWaitingTap(button)
  const busy = props.busy || isWaiting
  useLayoutEffect(() => (busy ? closeFields(button.current!) : undefined), [busy])
  return <Button {...props} ref={button} busy={busy} holdsTap={() => props.busy || mustWait()} />
}
