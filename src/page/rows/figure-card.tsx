import ChevronRightIcon from 'icon:chevron_right'
import UnfoldIcon from 'icon:keyboard_arrow_down'
import type { CSSProperties, ReactElement, ReactNode } from 'react'
import styles from './figure-card.module.css'

interface Figure {
  /** None for a figure that says itself what it counts: "42 rumah aktif". */
  label?: string
  /** Already written out: "Rp1.250.000", "34 dari 40 rumah". */
  figure: string
  detail?: string
  icon?: ReactElement
  tone?: 'success' | 'error'
  /** Below the texts: a progress bar, a few rows. */
  children?: ReactNode
}

/** The one figure that a glance should catch. */
export function FigureCard({
  onClick,
  testId,
  ...figure
}: Figure & { onClick?: () => void; testId?: string }) {
  if (!onClick)
    return (
      <div className={styles.card} data-testid={testId}>
        <Body {...figure} />
      </div>
    )
  return (
    <button type="button" className={styles.card} onClick={() => onClick()} data-testid={testId}>
      <Body {...figure} />
      <ChevronRightIcon />
    </button>
  )
}

interface FoldedFigureCardProps extends Figure {
  /** The rows hold something that must be seen. */
  unfolded?: boolean
  testId?: string
}

/** A figure above a list. The rows that it is made of would push the list off the screen: a tap unfolds them. */
export const FoldedFigureCard = ({ unfolded, testId, children, ...figure }: FoldedFigureCardProps) => (
  <details className={styles.folded} open={unfolded} data-testid={testId}>
    <summary>
      <Body {...figure} />
      Rincian
      <UnfoldIcon />
    </summary>
    <div className={styles.rows}>{children}</div>
  </details>
)

/** An amount's; figures that stand side by side so have one size. */
const usualLetters = 13

const Body = ({ label, figure, detail, icon, tone, children }: Figure) => (
  <span className={styles.body}>
    {label && (
      <span className={styles.label}>
        {icon}
        {label}
      </span>
    )}
    <strong data-tone={tone} style={{ '--letters': Math.max(figure.length, usualLetters) } as CSSProperties}>
      {figure}
    </strong>
    {detail && <span className={styles.label}>{detail}</span>}
    {children}
  </span>
)
