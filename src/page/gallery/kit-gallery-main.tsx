/*
 * Mounts the kit gallery into the page's `root` element, which must already exist, as a
 * transition.
 */
import { StrictMode, startTransition } from 'react'
import { createRoot } from 'react-dom/client'
import { KitGallery } from './kit-gallery'

const root = createRoot(document.getElementById('root')!)
startTransition(() =>
  root.render(
    <StrictMode>
      <KitGallery />
    </StrictMode>,
  ),
)
