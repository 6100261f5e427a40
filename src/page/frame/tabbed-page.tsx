import { Activity, type ReactElement, type ReactNode, useState } from 'react'
import { countRefreshes, TabOpenedAtContext } from '../door'
import { FaultBoundary } from '../fault'
import { useChoice } from '../fields/choice'
import { useBackStep } from '../stack/stack'
import styles from './frame.module.css'

export interface PageTab {
  key: string
  label: string
  icon: ReactElement
  /** A `<PageFrame header={null}>`. */
  page: ReactNode
}

interface TabbedPageProps {
  /** Stands above all tabs: a `<TitleBar>`, of one line on all but the first. */
  header: ReactNode
  tabs: readonly PageTab[]
  /** The key of the open one. */
  value: string
  onChange: (key: string) => void
  /** The tab bar carries it with "-nav". */
  testId?: string
}

/**
 * Several pages below one header. Each keeps its place, and what was typed on it, while another one is open. The back
 * button leads to the first.
 */
export function TabbedPage({ header, tabs, value, onChange, testId }: TabbedPageProps) {
  const [chosen, choose] = useChoice(value, onChange)
  const [open, setOpen] = useState(value)
  const [openedAt, setOpenedAt] = useState<Record<string, number>>({})
  const [firstAt] = useState(countRefreshes)
  if (open !== value) {
    setOpen(value)
    setOpenedAt({ ...openedAt, [value]: countRefreshes() })
  }
  const isWorking = value !== tabs[0].key
  useBackStep(isWorking, () => choose(tabs[0].key))
  return (
    <div className={styles.page} data-page="" data-working={isWorking} data-testid={testId}>
      {header}
      <div className={styles.tabs}>
        {tabs.map(({ key, page }) => (
          // The others are drawn when there is nothing else to do, and so open at once.
          <Activity key={key} mode={key === value ? 'visible' : 'hidden'}>
            <div data-testid={`tab-${key}`}>
              {/* Its own, or a tab that may not be opened would take the others away too. */}
              <FaultBoundary tryAgainAt={openedAt[key]}>
                <TabOpenedAtContext value={openedAt[key] ?? firstAt}>{page}</TabOpenedAtContext>
              </FaultBoundary>
            </div>
          </Activity>
        ))}
      </div>
      <nav className={styles.tabBar} data-testid={testId && `${testId}-nav`}>
        {tabs.map(({ key, label, icon }) => (
          <button
            key={key}
            type="button"
            aria-current={key === chosen}
            onClick={() => choose(key)}
            data-testid={`nav-${key}`}
          >
            {icon}
            {label}
          </button>
        ))}
      </nav>
    </div>
  )
}
