import { createContext, useContext } from 'react'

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
}

export const LayerPlaceContext = createContext<LayerPlace>({
  isFirst: true,
  back: () => {},
  isOpen: () => true,
  isBuried: () => false,
})

export const useLayerPlace = () => useContext(LayerPlaceContext)
