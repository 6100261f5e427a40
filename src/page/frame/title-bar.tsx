/*
 * Draws a page header: a back button when `onBack` is given, a heading, an optional second line,
 * then the actions. The heading can take focus from script but is left out of the Tab order.
 */
import ArrowBackIcon from 'icon:arrow_back'
import type { ReactNode } from 'react'
import { IconButton } from '../buttons/button'
import styles from './frame.module.css'

interface TitleBarProps {
  title?: ReactNode
  subtitle?: ReactNode
  actions?: ReactNode
  onBack?: () => void
  /** In the edition's own colour, by day and by night. */
  branded?: boolean
}

export const TitleBar = ({ title, subtitle, actions, onBack, branded }: TitleBarProps) => (
  <header className={styles.titleBar} data-branded={branded}>
    {onBack && <IconButton icon={<ArrowBackIcon />} label="Kembali" onClick={onBack} />}
    <div>
      <h1 tabIndex={-1}>{title}</h1>
      {subtitle && <p>{subtitle}</p>}
    </div>
    {actions}
  </header>
)
