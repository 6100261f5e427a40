import CloseIcon from '@mui/icons-material/Close'
import Dialog from '@mui/material/Dialog'
import IconButton from '@mui/material/IconButton'
import { styled } from '@mui/material/styles'
import { type MouseEvent, useId, useState } from 'react'
import { flushSync } from 'react-dom'
import { useModalPlace } from '../dialogs/dialog-frame'
import { push } from '../stack/stack'
import { type Photo, usePhotoUrl } from './photo-url'

/** The whole photo on the whole screen; a tap brings the place that was tapped closer. */
export function showPhoto(title: string, photo: Photo) {
  return push(close => <PhotoView title={title} photo={photo} onClose={close} />)
}

interface PhotoViewProps {
  title: string
  photo: Photo
  onClose: () => void
}

function PhotoView({ title, photo, onClose }: PhotoViewProps) {
  const titleId = useId()
  const url = usePhotoUrl(photo)
  return (
    <Dialog
      open
      fullScreen
      {...useModalPlace()}
      onClose={() => onClose()}
      aria-labelledby={titleId}
      slotProps={{
        paper: { sx: { m: 0, width: '100%', borderRadius: 0, bgcolor: 'black', color: 'white' } },
      }}
    >
      <Bar>
        <Title id={titleId}>{title}</Title>
        <IconButton onClick={() => onClose()} color="inherit" aria-label="Tutup" title="Tutup">
          <CloseIcon />
        </IconButton>
      </Bar>
      {url && <ZoomablePhoto url={url} />}
    </Dialog>
  )
}

const zoom = 2.5

function ZoomablePhoto({ url }: { url: string }) {
  const [near, setNear] = useState(false)
  const toggle = ({ currentTarget, clientX, clientY, detail }: MouseEvent<HTMLElement>) => {
    const window = currentTarget.parentElement!
    const area = window.getBoundingClientRect()
    const byKey = detail === 0
    const x = byKey ? area.width / 2 : clientX - area.left
    const y = byKey ? area.height / 2 : clientY - area.top
    flushSync(() => setNear(!near))
    window.scrollTo(x * (zoom - 1), y * (zoom - 1)) // the tapped place stays under the finger
  }
  return (
    <Window>
      <Enlarger onClick={toggle} aria-label={near ? 'Perkecil' : 'Perbesar'} data-near={near}>
        <img src={url} alt="" />
      </Enlarger>
    </Window>
  )
}

const Bar = styled('div')({ display: 'flex', alignItems: 'center', padding: '4px 4px 4px 16px' })

const Title = styled('h1')(({ theme }) => ({ ...theme.typography.h6, flex: 1, margin: 0 }))

const Window = styled('div')({ flex: 1, minHeight: 0, overflow: 'auto' })

const Enlarger = styled('button')({
  display: 'block',
  width: '100%',
  height: '100%',
  padding: 0,
  border: 0,
  background: 'none',
  cursor: 'zoom-in',
  '&[data-near=true]': { width: `${zoom * 100}%`, height: `${zoom * 100}%`, cursor: 'zoom-out' },
  '& > img': { width: '100%', height: '100%', objectFit: 'contain' },
})
