import BottomNavigation from '@mui/material/BottomNavigation'
import BottomNavigationAction from '@mui/material/BottomNavigationAction'
import Box from '@mui/material/Box'
import { Activity, type ReactElement, type ReactNode, useState } from 'react'
import { countRefreshes, TabOpenedAtContext } from '../door'
import { FaultBoundary } from '../fault'
import { useChoice } from '../fields/choice'
import { NavigationArea } from './bottom-areas'

export interface PageTab {
  key: string
  label: string
  icon: ReactElement
  /** A `<PageFrame header={null}>`. */
  page: ReactNode
}

interface TabbedPageProps {
  /** Stands above all tabs. */
  header: ReactNode
  tabs: readonly PageTab[]
  /** The key of the open one. */
  value: string
  onChange: (key: string) => void
  /** The tab bar carries it with "-nav". */
  testId?: string
}

/** Several pages below one header. Each keeps its place, and what was typed on it, while another one is open. */
export function TabbedPage({ header, tabs, value, onChange, testId }: TabbedPageProps) {
  const [chosen, choose] = useChoice(value, onChange)
  const [open, setOpen] = useState(value)
  const [openedAt, setOpenedAt] = useState<Record<string, number>>({})
  const [firstAt] = useState(countRefreshes)
  if (open !== value) {
    setOpen(value)
    setOpenedAt({ ...openedAt, [value]: countRefreshes() })
  }
  return (
    <Box
      data-testid={testId}
      sx={{ height: '100%', display: 'flex', flexDirection: 'column', bgcolor: 'background.default' }}
    >
      {header}
      <Box sx={{ flex: 1, minHeight: 0 }}>
        {tabs.map(({ key, page }) => (
          // The others are drawn when there is nothing else to do, and so open at once.
          <Activity key={key} mode={key === value ? 'visible' : 'hidden'}>
            <div data-testid={`tab-${key}`} style={{ height: '100%' }}>
              {/* Its own, or a tab that may not be opened would take the others away too. */}
              <FaultBoundary>
                <TabOpenedAtContext value={openedAt[key] ?? firstAt}>{page}</TabOpenedAtContext>
              </FaultBoundary>
            </div>
          </Activity>
        ))}
      </Box>
      <NavigationArea>
        <BottomNavigation
          showLabels
          value={chosen}
          onChange={(_, key) => choose(key)}
          data-testid={testId && `${testId}-nav`}
        >
          {tabs.map(({ key, label, icon }) => (
            <BottomNavigationAction
              key={key}
              value={key}
              label={label}
              icon={icon}
              data-testid={`nav-${key}`}
            />
          ))}
        </BottomNavigation>
      </NavigationArea>
    </Box>
  )
}
