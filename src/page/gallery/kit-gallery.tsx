import DarkModeIcon from '@mui/icons-material/DarkModeOutlined'
import IconButton from '@mui/material/IconButton'
import { useColorScheme } from '@mui/material/styles'
import { type ReactNode, useState } from 'react'
import type { Progress } from '../../app/messages'
import { AppError } from '../../shared/errors'
import { AppFrame } from '../app-frame'
import { PageFrame } from '../frame/frame'
import { offerProblemReports, showInfoSnackbar } from '../messages/messages'
import { ListRow } from '../rows/list-row'
import { RowGroup } from '../rows/row-group'
import { push } from '../stack/stack'
import { buildAppTheme } from '../theme'
import { FieldsGallery } from './fields'
import { ButtonsPage, DialogsPage, HomePage, MembersPage } from './kit-gallery-pages'
import { RowsGallery } from './rows'

const galleryTheme = buildAppTheme('data') // the button in the title bar chooses, not only the system

offerProblemReports(message => showInfoSnackbar(`Laporan: ${message}`))

/** The whole kit, for the development build. */
export function KitGallery() {
  const [progress, setProgress] = useState<Progress>()
  const work = async () => {
    for (let done = 0; done <= 1000; done += 50) {
      setProgress({ done, total: 1000 })
      await new Promise(resolve => setTimeout(resolve, 100))
    }
    setProgress(undefined)
  }
  return (
    <AppFrame pagesKey="gallery" progress={progress} theme={galleryTheme}>
      <Contents onWork={work} />
    </AppFrame>
  )
}

function Contents({ onWork }: { onWork: () => void }) {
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
    <PageFrame title="Bahan halaman" actions={<ModeButton />}>
      <RowGroup>
        {chapters.map(([title, page]) => (
          <ListRow key={title} title={title} onClick={() => push(() => page)} />
        ))}
      </RowGroup>
    </PageFrame>
  )
}

function ModeButton() {
  const { mode, systemMode, setMode } = useColorScheme()
  const isDark = (mode === 'system' ? systemMode : mode) === 'dark'
  return (
    <IconButton
      color="inherit"
      aria-label="Terang atau gelap"
      title="Terang atau gelap"
      onClick={() => setMode(isDark ? 'light' : 'dark')}
    >
      <DarkModeIcon />
    </IconButton>
  )
}

function Chapter({ title, content }: { title: string; content: ReactNode }) {
  return <PageFrame title={title}>{content}</PageFrame>
}

function Failing({ error }: { error: Error }): ReactNode {
  throw error
}
