import Alert from '@mui/material/Alert'
import type { ReactElement, ReactNode } from 'react'

interface NoticeCardProps {
  tone: 'warning' | 'error' | 'info' | 'success'
  /** In place of the tone's own sign. */
  icon?: ReactElement
  title?: string
  children: ReactNode
  /** A button below the text, where it has room. */
  action?: ReactNode
  testId?: string
}

/** Something on the page that wants to be read first. */
export function NoticeCard({ tone, icon, title, children, action, testId }: NoticeCardProps) {
  return (
    <Alert severity={tone} icon={icon} role="note" data-testid={testId}>
      {title && <strong style={{ display: 'block' }}>{title}</strong>}
      {children}
      {action && <div style={{ marginTop: 8 }}>{action}</div>}
    </Alert>
  )
}
