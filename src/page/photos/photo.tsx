import ImageNotSupportedIcon from 'icon:hide_image'
import { type CSSProperties, useState } from 'react'
import styles from './photo.module.css'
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
      <span className={styles.square} style={style} data-testid={testId}>
        {picture}
      </span>
    )
  return (
    <button
      type="button"
      className={styles.square}
      style={style}
      onClick={() => showPhoto(label, photo)}
      data-testid={testId}
    >
      {picture}
    </button>
  )
}

interface PagePhotoProps extends PhotoProps {
  maxHeight?: number
  /** All that its page shows: in the middle, and no higher than the room between the title and the buttons. */
  alone?: boolean
}

/** The uncut photo in the page's column; a tap shows it on the whole screen. */
export function PagePhoto({ photo, label, maxHeight = 320, alone, testId }: PagePhotoProps) {
  const url = usePhotoUrl(photo)
  return (
    <button
      type="button"
      className={styles.whole}
      style={{ '--max-height': `${maxHeight}px` } as CSSProperties}
      data-alone={alone}
      disabled={!url}
      onClick={() => showPhoto(label, photo)}
      data-testid={testId}
    >
      <Picture url={url} label={label} />
    </button>
  )
}

function Picture({ url, label }: { url: string | null | undefined; label: string }) {
  const [brokenUrl, setBrokenUrl] = useState<string>()
  if (url === undefined) return null // on its way
  if (url && url !== brokenUrl) return <img src={url} alt={label} onError={() => setBrokenUrl(url)} />
  return (
    <span role="img" aria-label={`${label} tidak bisa ditampilkan`}>
      <ImageNotSupportedIcon />
    </span>
  )
}
