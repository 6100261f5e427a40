import { createContext, useContext } from 'react'

/** Where a page, dialog or sheet stands in the stack. */
export interface LayerPlace {
  /** The first page has nothing to go back to. */
  isFirst: boolean
  back: () => void
  element: () => HTMLElement | null
}

export const LayerPlaceContext = createContext<LayerPlace>({
  isFirst: true,
  back: () => {},
  element: () => null,
})

export const useLayerPlace = () => useContext(LayerPlaceContext)
