import type { ReactElement, ReactNode } from 'react'
import { Emblem } from '../layout/stacks'
import styles from './empty-state.module.css'

/** The text in a list that has no rows. */
export const EmptyStateText = ({ text, testId }: { text: string; testId?: string }) => (
  <p className={styles.empty} data-testid={testId}>
    {text}
  </p>
)

interface EmptyStateProps {
  icon: ReactElement
  text: string
  /** The next step, as a button. */
  children?: ReactNode
  testId?: string
}

/** A page that has nothing to show yet says what to do about it. */
export const EmptyState = ({ icon, text, children, testId }: EmptyStateProps) => (
  <div className={styles.empty} data-testid={testId}>
    <Emblem icon={icon} />
    <p>{text}</p>
    {children}
  </div>
)
