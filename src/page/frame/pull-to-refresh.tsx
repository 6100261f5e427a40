/*
 * Turns a one-finger pull at the top of a scrolling element into a refresh. Touch listeners on
 * that element keep the start point and distance in plain variables, while state holds only what
 * is drawn: the pulled distance and whether a refresh is running. Letting go far enough awaits
 * `onRefresh`, and the circle stays until that settles.
 */
import RefreshIcon from 'icon:refresh'
import { type RefObject, useEffect, useRef, useState } from 'react'
import { IconButton, Spinner } from '../buttons/button'
import styles from './frame.module.css'

const pullPx = 72
const restPx = 40

interface PullToRefreshProps {
  scroller: RefObject<HTMLElement | null>
  onRefresh: () => unknown
}

/** The turning circle that follows the finger when a list is pulled down at its upper edge. */
export function PullToRefresh({ scroller, onRefresh }: PullToRefreshProps) {
  const [pulled, setPulled] = useState(0)
  const [busy, setBusy] = useState(false)
  const refresh = useRef(onRefresh)
  // Runs after every render, so the listeners, which are attached once per `scroller`, still call
  // the newest `onRefresh`.
  useEffect(() => {
    refresh.current = onRefresh
  })

  useEffect(() => {
    const element = scroller.current
    if (!element) return
    let startY: number | undefined
    let distance = 0
    const start = (event: TouchEvent) => {
      startY = element.scrollTop <= 0 && event.touches.length === 1 ? event.touches[0]!.clientY : undefined
    }
    const move = (event: TouchEvent) => {
      if (startY === undefined) return
      // Once the element has scrolled, the pull is over for this touch. The finger's travel is
      // halved: 144px down gives 72, just enough to refresh.
      if (element.scrollTop > 0) startY = undefined
      distance = startY === undefined ? 0 : Math.max(0, (event.touches[0]!.clientY - startY) / 2)
      setPulled(Math.min(distance, pullPx * 1.3))
    }
    const release = async () => {
      // Must be read before the reset below, which lets the next touch start from zero.
      const far = distance >= pullPx
      startY = undefined
      distance = 0
      setPulled(0)
      if (!far) return
      setBusy(true)
      try {
        await refresh.current()
      } finally {
        setBusy(false)
      }
    }
    const cancel = () => {
      // Zeroed first, so that `release` tidies up but never refreshes.
      distance = 0
      void release()
    }
    const passive = { passive: true }
    element.addEventListener('touchstart', start, passive)
    element.addEventListener('touchmove', move, passive)
    element.addEventListener('touchend', release)
    element.addEventListener('touchcancel', cancel)
    return () => {
      element.removeEventListener('touchstart', start)
      element.removeEventListener('touchmove', move)
      element.removeEventListener('touchend', release)
      element.removeEventListener('touchcancel', cancel)
    }
  }, [scroller])

  if (!busy && pulled === 0) return null
  return (
    <div
      className={styles.pull}
      role="status"
      aria-label={busy ? 'Memuat ulang' : undefined}
      data-far={busy || pulled >= pullPx}
      style={{ translate: `0 ${busy ? restPx : pulled}px`, rotate: `${pulled * 3}deg` }}
    >
      {busy ? <Spinner /> : <RefreshIcon />}
    </div>
  )
}

/** Refreshes the page for those who have no touch screen to pull on. */
export const RefreshButton = ({ onRefresh }: { onRefresh: () => unknown }) => (
  <span className={styles.refresh}>
    <IconButton icon={<RefreshIcon />} label="Muat ulang" onClick={onRefresh} />
  </span>
)
