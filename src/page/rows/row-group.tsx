import type { ReactNode, Ref } from 'react'
import styles from './row-group.module.css'

interface RowGroupProps {
  /** Stands out from the others: somebody waits for it. */
  urgent?: boolean
  /** Deep red in light and dark alike: people are in danger. */
  alarm?: boolean
  ref?: Ref<HTMLDivElement>
  testId?: string
  children: ReactNode
}

/** One surface for rows that belong together, parted by thin lines. */
export const RowGroup = ({ urgent, alarm, ref, testId, children }: RowGroupProps) => (
  <div ref={ref} className={styles.group} data-urgent={urgent} data-alarm={alarm} data-testid={testId}>
    {children}
  </div>
)

/** A row of a group that holds anything: value rows without lines between them, texts, a field, buttons. */
export const RowBlock = ({ testId, children }: { testId?: string; children: ReactNode }) => (
  <div className={styles.block} data-testid={testId}>
    {children}
  </div>
)

interface RowHeadingProps {
  title: string
  /** At the right: "3 dari 12 lunas". */
  detail?: string
  testId?: string
}

/** Names the rows below it, within one long list. */
export const RowHeading = ({ title, detail, testId }: RowHeadingProps) => (
  <div className={styles.heading} data-testid={testId}>
    <strong>{title}</strong>
    {detail}
  </div>
)
