import type { ReactNode } from 'react'
import styles from './text.module.css'

interface TextProps {
  /** "code" for what is copied or read out letter by letter: a key, a technical detail, a receipt's lines. */
  size?: 'small' | 'code'
  tone?: 'muted' | 'success' | 'warning' | 'error'
  strong?: boolean
  centered?: boolean
  /** No longer counts. */
  struck?: boolean
  testId?: string
  children: ReactNode
}

/** A paragraph. It keeps its line breaks, and its digits have one width. */
export const Text = ({ size, tone, strong, centered, struck, testId, children }: TextProps) => (
  <p
    className={styles.text}
    data-size={size}
    data-tone={tone}
    data-strong={strong}
    data-centered={centered}
    data-struck={struck}
    data-testid={testId}
  >
    {children}
  </p>
)

/** A quiet line of explanation. */
export const Note = (props: Omit<TextProps, 'size'>) => <Text size="small" tone="muted" {...props} />

interface HeadingProps {
  size?: 'large' | 'medium' | 'small'
  /** 2 below the page's title, 3 below a `<SectionHeader>`; 1 only on a page without a title bar. */
  level?: 1 | 2 | 3
  /** The page has changed under whoever can't see it: a screen reader goes on here. */
  isNews?: boolean
  testId?: string
  children: ReactNode
}

const focus = (element: HTMLElement | null) => element?.focus({ preventScroll: true })

export function Heading({ size = 'medium', level = 2, isNews, testId, children }: HeadingProps) {
  const Tag = `h${level}` as const
  return (
    <Tag
      className={styles.heading}
      data-size={size}
      ref={isNews ? focus : undefined}
      tabIndex={level === 1 || isNews ? -1 : undefined}
      data-testid={testId}
    >
      {children}
    </Tag>
  )
}
