/*
 * Mounts one of two galleries inside the theme, a page stack and a page frame.
 */
import CssBaseline from '@mui/material/CssBaseline'
import { ThemeProvider } from '@mui/material/styles'
import { createRoot } from 'react-dom/client'
import { PageFrame } from '../frame'
import { RowsGallery } from '../rows/gallery'
import { PageStack } from '../stack'
import { buildAppTheme } from '../theme'
import { FieldsGallery } from './gallery'

/**
 * Read once, at load: changing the hash afterwards needs a reload to switch galleries.
 */
const Gallery = location.hash === '#rows' ? RowsGallery : FieldsGallery
createRoot(document.getElementById('root')!).render(
  <ThemeProvider theme={buildAppTheme('media')}>
    <CssBaseline />
    <PageStack>
      <PageFrame title="Kit">
        <Gallery />
      </PageFrame>
    </PageStack>
  </ThemeProvider>,
)
