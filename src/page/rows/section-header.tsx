import type { ReactNode } from 'react'
import styles from './section-header.module.css'

interface SectionHeaderProps {
  title: string
  /** A button or a figure at the right. */
  trailing?: ReactNode
}

export const SectionHeader = ({ title, trailing }: SectionHeaderProps) => (
  <div className={styles.header}>
    <h2>{title}</h2>
    {trailing}
  </div>
)
