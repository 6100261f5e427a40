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
  testId?: string
  children: ReactNode
}

export function Heading({ size = 'medium', level = 2, testId, children }: HeadingProps) {
  const Tag = `h${level}` as const
  return (
    <Tag
      className={styles.heading}
      data-size={size}
      tabIndex={level === 1 ? -1 : undefined}
      data-testid={testId}
    >
      {children}
    </Tag>
  )
}
