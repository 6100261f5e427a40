import { createContext, useContext, useEffect, useId, useLayoutEffect } from 'react'
import { createArrivals } from './arrivals'
import type { Change } from './layers'

/** Where a page, dialog or sheet stands in the stack. */
export interface LayerPlace {
  /** Of the layer; the first page has none. */
  id?: number
  /** The first page has nothing to go back to. */
  isFirst: boolean
  back: () => void
  /** False from the moment in which it was closed. */
  isOpen: () => boolean
  /** Two pages or more lie over it: closing the topmost won't show it. */
  isBuried: () => boolean
  /** Only a page remembers changes: a dialog is short, and its back button is another "Batal". */
  noteChange: <Value>(field: string, change: Change<Value>) => void
  /** Of one field, or of all that are here. */
  forgetChanges: (field?: string) => void
  /** The person has left it and chose to lose what was filled in. */
  wasDiscarded: () => boolean
  /** Something is being written from here. Gives what tells that it is over. */
  beginSaving: () => () => void
  /** What its main button waits for. */
  arrivals: ReturnType<typeof createArrivals>
}

export const LayerPlaceContext = createContext<LayerPlace>({
  isFirst: true,
  back: () => {},
  isOpen: () => true,
  isBuried: () => false,
  noteChange: () => {},
  forgetChanges: () => {},
  wasDiscarded: () => false,
  beginSaving: () => () => {},
  arrivals: createArrivals(),
})

export const useLayerPlace = () => useContext(LayerPlaceContext)

/**
 * For whatever a person fills in: call it with what it held and what it holds now. While the two differ, the page asks
 * before it is left. An action of the page that went well settles it.
 */
export function useUnsaved<Value>(isSame?: Change<Value>['isSame']) {
  const { noteChange, forgetChanges } = useLayerPlace()
  const field = useId()
  useEffect(() => () => forgetChanges(field), [forgetChanges, field])
  return (before: Value, now: Value) => noteChange(field, { before, now, isSame })
}

/** For whatever a tap sets off and the page shows a moment later: until it is there, the main button waits. */
export function useOnItsWay(isOnItsWay: boolean): void {
  const { arrivals } = useLayerPlace()
  useLayoutEffect(() => (isOnItsWay ? arrivals.expect() : undefined), [isOnItsWay, arrivals])
}
