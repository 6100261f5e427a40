import type { CSSProperties, ReactElement, ReactNode } from 'react'
import type { Tone } from '../look/tones'
import styles from './stacks.module.css'
import { Heading } from './text'

interface Parts {
  testId?: string
  children: ReactNode
}

interface StackProps extends Parts {
  /** As between the parts of a page, unless told otherwise. */
  gap?: 'none' | 'small'
  centered?: boolean
}

/** Parts below one another. A page's column and a dialog are stacks already. */
export const Stack = ({ gap, centered, testId, children }: StackProps) => (
  <div className={styles.stack} data-gap={gap} data-centered={centered} data-testid={testId}>
    {children}
  </div>
)

/** Parts beside each other, each as wide as it needs; what doesn't fit goes on in the next line. */
export const Inline = ({ testId, children }: Parts) => (
  <div className={styles.inline} data-testid={testId}>
    {children}
  </div>
)

interface BesideProps extends Parts {
  start?: ReactNode
  end?: ReactNode
}

/** One line: the children take the room that `start` and `end` (a photo, a button, an amount) leave. */
export const Beside = ({ start, end, testId, children }: BesideProps) => (
  <div className={styles.beside} data-testid={testId}>
    {start}
    <div className={styles.middle}>{children}</div>
    {end}
  </div>
)

/** Columns of one width for fields or cards; fewer where one would be narrower than `least` pixels. */
export const Columns = ({ least = 140, testId, children }: Parts & { least?: number }) => (
  <div className={styles.columns} style={{ '--least': `${least}px` } as CSSProperties} data-testid={testId}>
    {children}
  </div>
)

/** Fields that the enter key sends, as a button with `submits` does. */
export const Form = ({ onSubmit, children }: { onSubmit: () => void; children: ReactNode }) => (
  <form
    className={styles.stack}
    noValidate
    onSubmit={event => {
      event.preventDefault()
      onSubmit()
    }}
  >
    {children}
  </form>
)

/** A surface for texts and buttons that belong together. Rows have their `<RowGroup>`. */
export const Card = ({ title, testId, children }: Parts & { title?: string }) => (
  <div className={styles.card} data-testid={testId}>
    {title && <Heading size="small">{title}</Heading>}
    {children}
  </div>
)

/** A large icon that says how something went, or what a page is about. */
export const Emblem = ({ icon, tone = 'info' }: { icon: ReactElement; tone?: Tone }) => (
  <span className={styles.emblem} data-tone={tone}>
    {icon}
  </span>
)

export const Divider = () => <hr className={styles.divider} />
