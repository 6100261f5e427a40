import { createContext, type ReactNode, useContext, useRef, useState } from 'react'
import { useIsWideLayout } from '../look/window-size'
import { MessagePlace } from '../messages/message-bar'
import { useLayerPlace } from '../stack/layer-place'
import { BottomArea } from './bottom-areas'
import styles from './frame.module.css'

import { PullToRefresh, RefreshButton } from './pull-to-refresh'
import { TitleBar } from './title-bar'

interface ColumnProps {
  /** How wide the column may grow: 520 for sign-in and short forms, 900 for tables. Otherwise 720; tabs have 900. */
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
    <div className={styles.page} data-page="" data-testid={testId}>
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
        <div className={styles.panes}>
          <div className={styles.page}>
            <Column {...column} />
          </div>
          <div>
            <InPaneContext value>{detail}</InPaneContext>
          </div>
        </div>
      ) : (
        <Column {...column} />
      )}
    </div>
  )
}

function Column({ maxWidth, top, bottom, floating, onRefresh, children }: ColumnProps) {
  const scroller = useRef<HTMLDivElement>(null)
  const [scrolled, setScrolled] = useState(false)
  const column = (kind: string, parts: ReactNode) => (
    <div className={`${styles.column} ${kind}`} style={{ maxWidth }}>
      {parts}
    </div>
  )
  return (
    <>
      {top && column(styles.top, top)}
      <div className={styles.window}>
        {onRefresh && <PullToRefresh scroller={scroller} onRefresh={onRefresh} />}
        <div
          ref={scroller}
          className={styles.scroller}
          onScroll={event => setScrolled(event.currentTarget.scrollTop > 0)}
          data-scrolled={scrolled}
          data-scroll-area=""
          // biome-ignore lint/a11y/noNoninteractiveTabindex: a keyboard must scroll a page of mere text too
          tabIndex={0}
        >
          {column(styles.content, children)}
        </div>
        {floating && column(styles.floating, floating)}
      </div>
      <MessagePlace />
      {bottom && <BottomArea maxWidth={maxWidth}>{bottom}</BottomArea>}
    </>
  )
}
