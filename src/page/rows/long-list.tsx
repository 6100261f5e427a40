import { defaultRangeExtractor, type Range, useVirtualizer } from '@tanstack/react-virtual'
import { memo, type ReactNode, useCallback, useLayoutEffect, useRef, useState } from 'react'
import styles from './long-list.module.css'
import { RowGroup } from './row-group'

interface LongListProps<Item> {
  items: readonly Item[]
  keyOf: (item: Item) => string
  row: (item: Item) => ReactNode
  /** Roughly; each row is measured once it is in view. */
  rowHeight?: number
  /** The rows bring their own surfaces, as tiles do, and the gaps between them. */
  bare?: boolean
  label?: string
  testId?: string
}

/** A `ListRow` with one line of detail. A right guess spares moving all rows below at each measurement. */
const usualRowHeight = 66

/** A list that nobody has scrolled yet draws only what is seen: each row beyond would delay the tap that opens it. */
const rowsToDraw = (range: Range) =>
  defaultRangeExtractor(range.startIndex > 0 ? range : { ...range, overscan: 1 })

/** Thousands of rows in the page's own scrolling column: only those in view exist. */
export function LongList<Item>({
  items,
  keyOf,
  row,
  rowHeight = usualRowHeight,
  bare,
  label,
  testId,
}: LongListProps<Item>) {
  const list = useRef<HTMLDivElement>(null)
  const { scroller, above } = usePlaceInScroller(list)
  // The tab key leaves the list when no button is drawn beyond the one it is on, as before a heading.
  const [byKeyboard, setByKeyboard] = useState(false)
  // A new function would have the places of all rows worked out anew, each time that the list draws itself.
  const getItemKey = useCallback((index: number) => keyOf(items[index]), [keyOf, items])
  const rows = useVirtualizer({
    count: items.length,
    getScrollElement: () => scroller,
    estimateSize: () => rowHeight,
    getItemKey,
    scrollMargin: above,
    initialRect: { width: 0, height: innerHeight * 0.6 }, // until it is known how much stands above the list
    overscan: Math.ceil(400 / rowHeight), // half a screen to either side
    rangeExtractor: byKeyboard ? defaultRangeExtractor : rowsToDraw,
  })
  const inView = rows.getVirtualItems()
  const content = (
    <div style={{ height: rows.getTotalSize() }}>
      <ul
        className={styles.rows}
        aria-label={label}
        data-bare={bare}
        style={{ transform: `translateY(${(inView[0]?.start ?? above) - above}px)` }}
      >
        {inView.map(({ key, index }) => (
          <li
            key={key}
            ref={rows.measureElement}
            data-index={index}
            aria-setsize={items.length}
            aria-posinset={index + 1}
          >
            <Row item={items[index]} row={row} />
          </li>
        ))}
      </ul>
    </div>
  )
  return (
    <div ref={list} onKeyDownCapture={() => setByKeyboard(true)} data-testid={testId}>
      {bare ? content : <RowGroup>{content}</RowGroup>}
    </div>
  )
}

/** Drawn once: the rows that stay in view don't come anew with each that scrolls in. */
const Row = memo(function Row<Item>({ item, row }: Pick<LongListProps<Item>, 'row'> & { item: Item }) {
  return row(item)
}) as <Item>(props: Pick<LongListProps<Item>, 'row'> & { item: Item }) => ReactNode

/** The column in which the list scrolls, and how much of the page stands above the list in it. */
function usePlaceInScroller(list: { current: HTMLElement | null }) {
  const [place, setPlace] = useState<{ scroller: Element | null; above: number }>({
    scroller: null,
    above: 0,
  })
  useLayoutEffect(() => {
    const scroller = list.current!.closest('[data-scroll-area]')
    if (!scroller) throw new Error('A long list stands in the column of a page')
    const measure = () => {
      const top = list.current!.getBoundingClientRect().top - scroller.getBoundingClientRect().top
      const above = Math.round(top + scroller.scrollTop)
      setPlace(known => (known.scroller === scroller && known.above === above ? known : { scroller, above }))
    }
    measure()
    const whatStandsAbove = new ResizeObserver(measure)
    whatStandsAbove.observe(scroller.firstElementChild!) // grows with any of its parts
    return () => whatStandsAbove.disconnect()
  }, [list])
  return place
}
