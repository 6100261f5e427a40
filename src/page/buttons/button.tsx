import type { MouseEvent, ReactElement, ReactNode, Ref } from 'react'
import styles from './button.module.css'

export interface ButtonProps {
  /** "filled" for the one step that is expected next, "text" for a way aside. */
  variant?: 'filled' | 'outlined' | 'text'
  icon?: ReactElement
  /** The step takes something away. */
  destructive?: boolean
  /** Its action is running: it takes no further tap, and keeps its label and the focus. */
  busy?: boolean
  disabled?: boolean
  /** Sends the `<Form>` or dialog around it, as the enter key does. */
  submits?: boolean
  onClick?: () => void
  testId?: string
  children: ReactNode
}

interface ButtonInKitProps extends ButtonProps {
  ref?: Ref<HTMLButtonElement>
  /** Asked at each tap, in place of `busy`: whether it does nothing for now. */
  holdsTap?: () => boolean | undefined
}

export function Button(props: ButtonInKitProps) {
  const { variant = 'outlined', icon, busy, onClick, holdsTap = () => busy } = props
  const tap = (event: MouseEvent) => (holdsTap() ? event.preventDefault() : onClick?.())
  return (
    <button
      ref={props.ref}
      type={props.submits ? 'submit' : 'button'}
      className={styles.button}
      data-variant={variant}
      data-destructive={props.destructive}
      disabled={props.disabled}
      aria-disabled={busy || undefined}
      onClick={tap}
      data-testid={props.testId}
    >
      {busy ? <Spinner /> : icon}
      <span>{props.children}</span>
    </button>
  )
}

interface IconButtonProps {
  icon: ReactElement
  /** What it does, for screen readers and below the mouse. */
  label: string
  /** On a tinted ground: one step less or more, back or forward. */
  tinted?: boolean
  disabled?: boolean
  onClick?: () => void
  testId?: string
}

export const IconButton = ({ icon, label, tinted, disabled, onClick, testId }: IconButtonProps) => (
  <button
    type="button"
    className={styles.iconButton}
    data-tinted={tinted}
    aria-label={label}
    title={label}
    disabled={disabled}
    onClick={() => onClick?.()}
    data-testid={testId}
  >
    {icon}
  </button>
)

/** A turning circle in the place of an icon. */
export const Spinner = () => <i className={styles.spinner} />

/** Buttons of one weight beside each other; below one another where a narrow phone or large letters need the room. */
export const ButtonRow = ({ children }: { children: ReactNode }) => (
  <div className={styles.row}>{children}</div>
)

/** The secondary actions above a list: buttons with icons in one low line, which scrolls when they are many. */
export const ActionRow = ({ children }: { children: ReactNode }) => (
  <div className={styles.actions}>{children}</div>
)
