import { type RefObject, useEffect, useRef, useState } from 'react'
import { countErrorsSaid } from '../messages/messages'
import { useLayerPlace } from '../stack/layer-place'
import { watchOpenPages } from '../stack/stack'

/**
 * A tap that waits for what is still on its way to the page, and then counts, once. The button is tapped anew for it:
 * by then it knows what has come, and whether it is still offered.
 */
export function useWaitingTap(button: RefObject<HTMLButtonElement | null>) {
  const { arrivals } = useLayerPlace()
  const [isWaiting, setWaiting] = useState(false)
  const tapsAnew = useRef(false)

  useEffect(() => {
    if (!isWaiting) return
    const errorsBefore = countErrorsSaid()
    const forget = arrivals.whenAllAreThere(() => {
      tapsAnew.current = true
      if (countErrorsSaid() === errorsBefore) button.current?.click()
      tapsAnew.current = false
      setWaiting(false)
    })
    // A dialog says what failed, or asks whoever goes back: nothing is saved behind it, nor by itself after it.
    const unwatch = watchOpenPages(() => {
      forget()
      setWaiting(false)
    })
    return () => {
      forget()
      unwatch()
    }
  }, [isWaiting, arrivals, button])

  /** Asked at each tap. */
  function mustWait(): boolean {
    if (tapsAnew.current) return false
    const isTooSoon = arrivals.areExpected()
    if (isTooSoon) setWaiting(true)
    return isTooSoon || isWaiting
  }
  return { isWaiting, mustWait }
}
