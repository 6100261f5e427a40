import { type MouseEvent, useRef } from 'react'
import styles from './stack.module.css'

const SHIELDED_MS = 400

/**
 * Lies for a moment over the place of the tap that opened or closed a page. Whoever taps twice would press what has
 * come to stand there: first "Terima bayar", then the button that saves the payment. Who taps on meets it again.
 */
export function useTapShield() {
  const shield = useRef<HTMLDivElement>(null)
  const lifting = useRef<ReturnType<typeof setTimeout>>(undefined)
  const tap = useRef<{ left: string; top: string }>(undefined)
  function liftLater() {
    const { style } = shield.current! // which is gone by then when another officer's pages have come
    clearTimeout(lifting.current)
    lifting.current = setTimeout(() => Object.assign(style, { display: 'none' }), SHIELDED_MS)
  }
  return {
    element: <div className={styles.shield} ref={shield} onPointerDown={liftLater} />,
    noteTap({ detail, clientX, clientY }: MouseEvent) {
      const isByFinger = detail > 0 // a key has no place, nor has a tap that had to wait: the finger's own holds
      if (isByFinger) tap.current = { left: `${clientX}px`, top: `${clientY}px` }
    },
    /** Each tap counts once: whoever comes back with the phone's own button may tap the same place again at once. */
    pageChanged(opened: boolean) {
      if (opened && !tap.current) return // the tap closed a sheet first, and is shielded
      Object.assign(shield.current!.style, tap.current, { display: tap.current ? 'block' : 'none' })
      liftLater()
      tap.current = undefined
    },
  }
}
