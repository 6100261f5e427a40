import { type PointerEvent, useRef } from 'react'

/** Less is a tap that wasn't quite steady. */
const MOVED_PX = 12
const GONE_PX = 72

/** Lets a finger push something away, sideways or down. Spread the answer into it. */
export function useSwipeAway(onGone: () => void) {
  const start = useRef<{ x: number; y: number }>(undefined)

  const release = ({ currentTarget }: PointerEvent<HTMLElement>) => {
    start.current = undefined
    currentTarget.style.translate = ''
  }
  return {
    style: { touchAction: 'none' },
    onPointerDown({ clientX, clientY }: PointerEvent<HTMLElement>) {
      start.current = { x: clientX, y: clientY }
    },
    onPointerMove({ clientX, clientY, pointerId, currentTarget }: PointerEvent<HTMLElement>) {
      if (!start.current) return
      const x = clientX - start.current.x
      const y = Math.max(clientY - start.current.y, 0)
      if (Math.hypot(x, y) < MOVED_PX) return
      currentTarget.setPointerCapture(pointerId) // so that no button under the finger takes it for a tap
      currentTarget.style.translate = `${x}px ${y}px`
    },
    onPointerUp(event: PointerEvent<HTMLElement>) {
      const { x, y } = start.current ?? { x: event.clientX, y: event.clientY }
      if (Math.hypot(event.clientX - x, Math.max(event.clientY - y, 0)) >= GONE_PX) onGone()
      release(event)
    },
    onPointerCancel: release,
  }
}
