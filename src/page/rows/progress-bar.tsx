import { useId } from 'react'
import styles from './progress-bar.module.css'

interface ProgressBarProps {
  /** Parts and whole, such as houses that paid and all houses. Without a whole, the bar only says that work goes on. */
  done: number
  total?: number
  /** The line below the bar: "34 dari 40 rumah lunas". */
  label: string
  testId?: string
}

export function ProgressBar({ done, total, label, testId }: ProgressBarProps) {
  const id = useId()
  return (
    <div className={styles.progress} data-testid={testId}>
      <progress value={total && done} max={total || 1} aria-labelledby={id} />
      <span id={id}>{label}</span>
    </div>
  )
}
