import Box from '@mui/material/Box'
import { createContext, type ReactNode, useContext, useRef, useState } from 'react'
import { useIsWideLayout } from '../look/window-size'
import { useLayerPlace } from '../stack/layer-place'
import { BottomArea, FloatingArea } from './bottom-areas'
import { MaxWidthBody } from './max-width-body'
import { PullToRefresh, RefreshButton } from './pull-to-refresh'
import { TitleBar } from './title-bar'

interface ColumnProps {
  /** How wide the column may grow: 520 for sign-in and short forms, 720 for most, 900 for tables. */
  maxWidth?: number
  /** Stays in view above the column: tabs, a search field. */
  top?: ReactNode
  /** Stays in view below the column: `<MainAction>`, with a total above it where there is one. */
  bottom?: ReactNode
  /** `<FloatingButton>` */
  floating?: ReactNode
  onRefresh?: () => unknown
  children: ReactNode
}

interface PageFrameProps extends ColumnProps {
  title?: ReactNode
  subtitle?: ReactNode
  /** Icon buttons in the title bar. */
  actions?: ReactNode
  /** In place of the title bar; `null` for a page without one. */
  header?: ReactNode
  /** On a wide window stands beside the column. A page in it has no back button. */
  detail?: ReactNode
  testId?: string
}

const InPaneContext = createContext(false)

/** Every page: title bar, one scrolling column, and what must stay at hand below it. */
export function PageFrame(props: PageFrameProps) {
  const { title, subtitle, actions, header, detail, testId, ...column } = props
  const { isFirst, back } = useLayerPlace()
  const isPane = useContext(InPaneContext)
  const standsAlone = isFirst || isPane
  const hasDetail = useIsWideLayout() && detail !== undefined
  return (
    <Box
      data-testid={testId}
      data-page=""
      sx={{
        height: '100%',
        display: 'flex',
        flexDirection: 'column',
        bgcolor: 'background.default',
        color: 'text.primary',
      }}
    >
      {header === undefined ? (
        <TitleBar
          title={title}
          subtitle={subtitle}
          actions={
            <>
              {column.onRefresh && <RefreshButton onRefresh={column.onRefresh} />}
              {actions}
            </>
          }
          onBack={standsAlone ? undefined : back}
        />
      ) : (
        header
      )}
      {hasDetail ? (
        <Box sx={{ flex: 1, minHeight: 0, display: 'flex' }}>
          <Box
            sx={{
              width: 420,
              display: 'flex',
              flexDirection: 'column',
              borderRight: 1,
              borderColor: 'divider',
            }}
          >
            <Column {...column} />
          </Box>
          <Box sx={{ flex: 1, minWidth: 0 }}>
            <InPaneContext value>{detail}</InPaneContext>
          </Box>
        </Box>
      ) : (
        <Column {...column} />
      )}
    </Box>
  )
}

function Column(props: ColumnProps) {
  const { maxWidth = 720, top, bottom, floating, onRefresh, children } = props
  const scroller = useRef<HTMLDivElement>(null)
  const [scrolled, setScrolled] = useState(false)
  return (
    <>
      {top && (
        <MaxWidthBody maxWidth={maxWidth}>
          <Box sx={{ display: 'flex', flexDirection: 'column', gap: 1.5, px: 2, py: 1 }}>{top}</Box>
        </MaxWidthBody>
      )}
      <Box sx={{ position: 'relative', flex: 1, minHeight: 0, display: 'flex', flexDirection: 'column' }}>
        <Box sx={{ height: '1px', bgcolor: scrolled ? 'divider' : 'transparent' }} />
        {onRefresh && <PullToRefresh scroller={scroller} onRefresh={onRefresh} />}
        <Box
          ref={scroller}
          onScroll={event => setScrolled(event.currentTarget.scrollTop > 0)}
          data-scroll-area=""
          sx={{ flex: 1, minHeight: 0, overflowY: 'auto', overscrollBehaviorY: 'contain' }}
        >
          <MaxWidthBody maxWidth={maxWidth}>
            <Box sx={{ ...parts, pb: floating ? 12 : 3 }}>{children}</Box>
          </MaxWidthBody>
        </Box>
        {floating && <FloatingArea maxWidth={maxWidth}>{floating}</FloatingArea>}
      </Box>
      {bottom && <BottomArea maxWidth={maxWidth}>{bottom}</BottomArea>}
    </>
  )
}

const parts = { display: 'flex', flexDirection: 'column', gap: 2, px: 2, pt: 1 } as const
