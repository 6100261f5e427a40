import { createContext, useContext } from 'react'

/** Where a page, dialog or sheet stands in the stack. */
export interface LayerPlace {
  /** The first page has nothing to go back to. */
  isFirst: boolean
  back: () => void
  /** False from the moment in which it was closed. */
  isOpen: () => boolean
}

export const LayerPlaceContext = createContext<LayerPlace>({
  isFirst: true,
  back: () => {},
  isOpen: () => true,
})

export const useLayerPlace = () => useContext(LayerPlaceContext)
