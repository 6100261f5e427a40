import ImageNotSupportedIcon from '@mui/icons-material/ImageNotSupportedOutlined'
import ButtonBase from '@mui/material/ButtonBase'
import { styled } from '@mui/material/styles'
import { type CSSProperties, useState } from 'react'
import { usePhotoUrl } from './photo-url'
import { showPhoto } from './photo-view'

interface PhotoProps {
  /** Missing while it is on its way, or when this phone doesn't have it. */
  photo: Blob | undefined
  /** What the photo is: "Foto nota". */
  label: string
  testId?: string
}

interface PhotoThumbnailProps extends PhotoProps {
  size?: number
  /** Leave it out inside a row that is tapped itself. */
  opens?: boolean
}

/** A square cut from the photo. */
export function PhotoThumbnail({ photo, label, size = 48, opens, testId }: PhotoThumbnailProps) {
  const style = { width: size, height: size }
  const picture = <Picture photo={photo} label={label} />
  if (!opens || !photo)
    return (
      <Square style={style} data-testid={testId}>
        {picture}
      </Square>
    )
  return (
    <Square as={ButtonBase} style={style} onClick={() => showPhoto(label, photo)} data-testid={testId}>
      {picture}
    </Square>
  )
}

/** The uncut photo in the page's column; a tap shows it on the whole screen. */
export function PagePhoto({ photo, label, maxHeight = 320, testId }: PhotoProps & { maxHeight?: number }) {
  return (
    <Whole
      style={{ '--max-height': `${maxHeight}px` } as CSSProperties}
      disabled={!photo}
      onClick={() => photo && showPhoto(label, photo)}
      data-testid={testId}
    >
      <Picture photo={photo} label={label} />
    </Whole>
  )
}

function Picture({ photo, label }: PhotoProps) {
  const url = usePhotoUrl(photo)
  const [brokenUrl, setBrokenUrl] = useState<string>()
  if (photo && !url) return null
  if (url && url !== brokenUrl) return <img src={url} alt={label} onError={() => setBrokenUrl(url)} />
  return <ImageNotSupportedIcon titleAccess={`${label} tidak bisa ditampilkan`} />
}

const Square = styled('span')(({ theme }) => ({
  display: 'inline-flex',
  flex: 'none',
  alignItems: 'center',
  justifyContent: 'center',
  overflow: 'hidden',
  borderRadius: 8,
  backgroundColor: theme.vars!.palette.background.raised,
  color: theme.vars!.palette.text.secondary,
  '& > img': { width: '100%', height: '100%', objectFit: 'cover' },
}))

const Whole = styled(ButtonBase)(({ theme }) => ({
  display: 'flex',
  alignSelf: 'flex-start',
  minWidth: 120,
  minHeight: 120,
  maxWidth: '100%',
  overflow: 'hidden',
  borderRadius: 12,
  backgroundColor: theme.vars!.palette.background.raised,
  color: theme.vars!.palette.text.secondary,
  '& > img': { display: 'block', maxWidth: '100%', maxHeight: 'var(--max-height)' },
}))
