import ImageNotSupportedIcon from '@mui/icons-material/ImageNotSupportedOutlined'
import ButtonBase from '@mui/material/ButtonBase'
import { styled } from '@mui/material/styles'
import { type CSSProperties, useState } from 'react'
import { type Photo, usePhotoUrl } from './photo-url'
import { showPhoto } from './photo-view'

interface PhotoProps {
  photo: Photo
  /** What the photo is: "Foto nota". */
  label: string
  testId?: string
}

interface PhotoThumbnailProps extends PhotoProps {
  size?: number
  /** A tap shows the whole photo. Leave it out inside a row that is tapped itself. */
  opens?: boolean
}

/** A square cut from the photo. */
export function PhotoThumbnail({ photo, label, size = 48, opens, testId }: PhotoThumbnailProps) {
  const url = usePhotoUrl(photo)
  const style = { width: size, height: size }
  const picture = <Picture url={url} label={label} />
  if (!opens || !url)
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
  const url = usePhotoUrl(photo)
  return (
    <Whole
      style={{ '--max-height': `${maxHeight}px` } as CSSProperties}
      disabled={!url}
      onClick={() => showPhoto(label, photo)}
      data-testid={testId}
    >
      <Picture url={url} label={label} />
    </Whole>
  )
}

function Picture({ url, label }: { url: string | null | undefined; label: string }) {
  const [brokenUrl, setBrokenUrl] = useState<string>()
  if (url === undefined) return null // on its way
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
