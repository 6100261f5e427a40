import type { ReactNode } from 'react'
import { Button } from './buttons/button'
import { Heading, Note, Text } from './layout/text'
import styles from './stop-page.module.css'

/** A few words and a way on, in the middle of an otherwise empty page. */
export const BarePage = ({ children, testId }: { children: ReactNode; testId?: string }) => (
  <div className={styles.page} data-page="" data-testid={testId}>
    {children}
  </div>
)

interface StopPageProps {
  title: string
  text: string
  detail?: string
  action: string
  onAction: () => void
}

/** Stands in place of the whole program when it can't run. */
export const StopPage = ({ title, text, detail, action, onAction }: StopPageProps) => (
  <main className={styles.page}>
    <Heading level={1}>{title}</Heading>
    <Text>{text}</Text>
    {detail && <Note>{detail}</Note>}
    <Button variant="filled" onClick={onAction}>
      {action}
    </Button>
  </main>
)
