/*
 * Shows the gallery inside the app's frame: a list of chapters, each pushed onto the stack when
 * tapped. `KitGallery` holds the progress, because the frame is handed it while the dialogs page,
 * further down, starts the work. Two chapters throw on purpose, to show a failed and a refused
 * page.
 */
import DarkModeIcon from 'icon:dark_mode'
import { type ReactNode, useState } from 'react'
import type { Progress } from '../../app/messages'
import { AppError } from '../../shared/errors'
import { AppFrame } from '../app-frame'
import { IconButton } from '../buttons/button'
import { PageFrame } from '../frame/frame'
import { offerProblemReports, showInfoSnackbar } from '../messages/messages'
import { ListRow } from '../rows/list-row'
import { RowGroup } from '../rows/row-group'
import { push } from '../stack/stack'
import { FieldsGallery } from './fields'
import { ButtonsPage, DialogsPage, HomePage, MembersPage } from './kit-gallery-pages'
import { RowsGallery } from './rows'

// Runs once, when the module loads; a report here becomes a message on the screen.
offerProblemReports(message => showInfoSnackbar(`Laporan: ${message}`))

/** The whole kit, for the development build. */
export function KitGallery() {
  const [progress, setProgress] = useState<Progress>()
  // Counts from 0 to 1000 in 21 steps of 100 ms, about 2.1 seconds, then clears the progress.
  const work = async () => {
    for (let done = 0; done <= 1000; done += 50) {
      setProgress({ done, total: 1000 })
      await new Promise(resolve => setTimeout(resolve, 100))
    }
    setProgress(undefined)
  }
  return (
    <AppFrame pagesKey="gallery" progress={progress}>
      <Contents onWork={work} />
    </AppFrame>
  )
}

function Contents({ onWork }: { onWork: () => void }) {
  // The elements are made at once but mounted only after `push`, so `Failing` doesn't throw before
  // its row is tapped.
  const chapters: [string, ReactNode][] = [
    ['Tombol dan huruf', <ButtonsPage key="buttons" />],
    ['Isian', <Chapter key="fields" title="Isian" content={<FieldsGallery />} />],
    ['Baris dan kartu', <Chapter key="rows" title="Baris dan kartu" content={<RowsGallery />} />],
    ['Dialog, lembar dan pesan', <DialogsPage key="dialogs" onWork={onWork} />],
    ['Beranda', <HomePage key="home" />],
    ['Daftar dan rincian', <MembersPage key="members" />],
    ['Halaman gagal', <Failing key="failed" error={new TypeError('x is undefined')} />],
    [
      'Halaman ditolak',
      <Failing
        key="refused"
        error={new AppError('FORBIDDEN', 'Anda tidak memiliki akses untuk tindakan ini')}
      />,
    ],
  ]
  return (
    <PageFrame
      title="Bahan halaman"
      actions={<IconButton icon={<DarkModeIcon />} label="Terang atau gelap" onClick={switchScheme} />}
    >
      <RowGroup>
        {chapters.map(([title, page]) => (
          <ListRow key={title} title={title} onClick={() => push(() => page)} />
        ))}
      </RowGroup>
    </PageFrame>
  )
}

/** Turns the stylesheet's rule for the dark on or off, whatever the system says. */
function switchScheme() {
  // Has to be read before the rule changes. `not all` never matches and `all` always does; the
  // rule's own text still holds `color-scheme: dark`, so the next call finds it again.
  const isDark = getComputedStyle(document.documentElement).colorScheme === 'dark'
  for (const rule of [...document.styleSheets].flatMap(sheet => [...sheet.cssRules]))
    if (rule instanceof CSSMediaRule && rule.cssText.includes('color-scheme: dark'))
      rule.media.mediaText = isDark ? 'not all' : 'all'
}

function Chapter({ title, content }: { title: string; content: ReactNode }) {
  return <PageFrame title={title}>{content}</PageFrame>
}

/**
 * Throws while rendering, so an error boundary above it can catch the error.
 */
function Failing({ error }: { error: Error }): ReactNode {
  throw error
}
