/*
 * Puts an optional icon before a label in one span; the tone reaches the stylesheet as
 * `data-tone`, 'neutral' when none is given.
 */
import type { ReactElement } from 'react'
import type { Tone } from '../look/tones'
import styles from './status-chip.module.css'

interface StatusChipProps {
  label: string
  tone?: Tone
  icon?: ReactElement
  testId?: string
}

/** Says how something stands; it can't be tapped. */
export const StatusChip = ({ label, tone = 'neutral', icon, testId }: StatusChipProps) => (
  <span className={styles.chip} data-tone={tone} data-testid={testId}>
    {icon}
    {label}
  </span>
)
