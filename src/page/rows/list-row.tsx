import ChevronRightIcon from 'icon:chevron_right'
import type { ReactElement, ReactNode } from 'react'
import type { Tone } from '../look/tones'
import styles from './list-row.module.css'

interface ListRowProps {
  /** An icon, or a short text such as an initial or a house number, in a round badge. */
  icon?: ReactElement | string
  iconTone?: Tone
  /** In place of the badge: a photo. */
  leading?: ReactNode
  title: string
  /** For the row that should catch the eye, or for one that no longer counts. */
  titleTone?: 'strong' | 'muted'
  /** At most two lines; the rest is cut. */
  detail?: string
  /** For rows that explain themselves to a newcomer: the detail takes the lines it needs, and keeps its own. */
  wholeDetail?: boolean
  /** Already written out, with its sign: "+Rp150.000". It stands on the title's line. */
  amount?: string
  /** "struck" for an amount that no longer counts. */
  amountTone?: 'success' | 'error' | 'struck'
  /** A status chip or a word. A row that is tapped and has neither this nor an amount shows a chevron; `null` for none. */
  trailing?: ReactNode
  /** A button beside the row, with a tap of its own. */
  action?: ReactNode
  onClick?: () => void
  /** Open in the pane beside the list. */
  selected?: boolean
  disabled?: boolean
  testId?: string
  /** Below the detail, in its whole width: a status chip, a progress bar, a warning. Nothing that is tapped. */
  children?: ReactNode
}

export function ListRow(props: ListRowProps) {
  const { icon, title, detail, amount, onClick, disabled, testId, children } = props
  const { trailing = onClick && !amount && <ChevronRightIcon /> } = props
  const content = (
    <>
      {props.leading ?? (icon && <RowBadge tone={props.iconTone}>{icon}</RowBadge>)}
      <span className={styles.texts}>
        <span className={styles.title} data-weight={props.titleTone}>
          <span>{title}</span>
          {amount && <strong data-tone={props.amountTone}>{amount}</strong>}
        </span>
        {detail && (
          <span className={styles.detail} data-whole={props.wholeDetail}>
            {detail}
          </span>
        )}
        {children && <span className={styles.more}>{children}</span>}
      </span>
      {trailing}
    </>
  )
  return (
    <div className={styles.row} data-selected={props.selected} data-disabled={disabled}>
      {onClick ? (
        <button
          type="button"
          className={styles.body}
          onClick={() => onClick()}
          disabled={disabled}
          aria-current={props.selected}
          data-testid={testId}
        >
          {content}
        </button>
      ) : (
        <div className={styles.body} data-testid={testId}>
          {content}
        </div>
      )}
      {props.action}
    </div>
  )
}

/** The round sign at the start of a row: an icon, an initial or a house number. */
export const RowBadge = ({ tone = 'info', children }: { tone?: Tone; children: ReactNode }) => (
  <span className={styles.badge} data-tone={tone}>
    {children}
  </span>
)
