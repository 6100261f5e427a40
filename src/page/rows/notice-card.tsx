import SuccessIcon from 'icon:check_circle'
import ErrorIcon from 'icon:error'
import InfoIcon from 'icon:info'
import WarningIcon from 'icon:warning'
import type { ReactElement, ReactNode } from 'react'
import styles from './notice-card.module.css'

const signs = { warning: <WarningIcon />, error: <ErrorIcon />, info: <InfoIcon />, success: <SuccessIcon /> }

interface NoticeCardProps {
  tone: keyof typeof signs
  /** In place of the tone's own sign. */
  icon?: ReactElement
  title?: string
  children: ReactNode
  /** Buttons below the text, where they have room. */
  action?: ReactNode
  testId?: string
}

/** Something on the page that wants to be read first. */
export const NoticeCard = ({
  tone,
  icon = signs[tone],
  title,
  children,
  action,
  testId,
}: NoticeCardProps) => (
  <div className={styles.notice} role="note" data-tone={tone} data-testid={testId}>
    {icon}
    <div>
      {title && <strong className={styles.title}>{title}</strong>}
      {children}
      {action && <div className={styles.actions}>{action}</div>}
    </div>
  </div>
)

/**
 * What saving will bring with it, or why it can't be done yet. It stands in a page's `bottom` above the button that
 * saves, or is a dialog's `hint`: in the scrolling column it would be out of sight when it matters.
 */
export const SaveHint = ({
  tone = 'warning',
  testId,
  children,
}: Partial<Pick<NoticeCardProps, 'tone' | 'testId' | 'children'>>) => (
  <div className={`${styles.notice} ${styles.hint}`} role="status" data-tone={tone} data-testid={testId}>
    {signs[tone]}
    <div>{children}</div>
  </div>
)
