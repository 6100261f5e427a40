import type { ReactNode } from 'react'
import styles from './value-rows.module.css'

interface LabelValueRowProps {
  label: string
  value: string
  /** For the line that counts: a total. */
  emphasis?: boolean
  tone?: 'success' | 'error'
  /** A part of the line above it. */
  indented?: boolean
  /** An icon button before the value, which so stays in line with the values above and below. */
  action?: ReactNode
  testId?: string
}

/** A long value wraps within its share of the row and never pushes the label out. */
export function LabelValueRow({
  label,
  value,
  emphasis,
  tone,
  indented,
  action,
  testId,
}: LabelValueRowProps) {
  return (
    <div className={styles.row} data-emphasis={emphasis} data-indented={indented} data-testid={testId}>
      <span>{label}</span>
      {action}
      <strong data-tone={tone}>{value}</strong>
    </div>
  )
}

interface TabularAmountRowProps {
  label: string
  value: string
  small?: boolean
  bold?: boolean
  /** A part of the line above it. */
  indented?: boolean
  testId?: string
}

/** One line of a report: the figures of lines below one another stand in columns. */
export function TabularAmountRow({ label, value, small, bold, indented, testId }: TabularAmountRowProps) {
  return (
    <div
      className={styles.reportLine}
      data-small={small}
      data-bold={bold}
      data-indented={indented}
      data-testid={testId}
    >
      <span>{label}</span>
      <span>{value}</span>
    </div>
  )
}
