/*
 * Puts a photo on the page stack as a dark modal and lets a tap switch it between fitted and
 * enlarged. The close function from the stack serves both the modal's own leaving and the button
 * in the title bar. Until the photo has a URL, only the title bar stands there.
 */
import CloseIcon from 'icon:close'
import { type MouseEvent, useState } from 'react'
import { flushSync } from 'react-dom'
import { IconButton } from '../buttons/button'
import { Modal } from '../dialogs/modal'
import { TitleBar } from '../frame/title-bar'
import { push } from '../stack/stack'
import styles from './photo.module.css'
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
  const url = usePhotoUrl(photo)
  return (
    <Modal kind="dark" label={title} onLeave={onClose}>
      <TitleBar title={title} actions={<IconButton icon={<CloseIcon />} label="Tutup" onClick={onClose} />} />
      {url && <ZoomablePhoto url={url} />}
    </Modal>
  )
}

const zoom = 2.5

function ZoomablePhoto({ url }: { url: string }) {
  const [near, setNear] = useState(false)
  const toggle = ({ currentTarget, clientX, clientY, detail }: MouseEvent<HTMLElement>) => {
    const window = currentTarget.parentElement!
    const area = window.getBoundingClientRect()
    // A click made with the keyboard has detail 0 and no useful pointer position, so the middle is
    // enlarged.
    const byKey = detail === 0
    const x = byKey ? area.width / 2 : clientX - area.left
    const y = byKey ? area.height / 2 : clientY - area.top
    // The new size must be in the DOM before scrolling, or scrollTo would be held to the old
    // scroll range. A tap at x = 100 lands at 250 once enlarged; scrolling by 150 brings it back
    // to 100.
    flushSync(() => setNear(!near))
    window.scrollTo(x * (zoom - 1), y * (zoom - 1)) // the tapped place stays under the finger
  }
  return (
    <div className={styles.window}>
      <button
        type="button"
        className={styles.enlarger}
        style={near ? { width: `${zoom * 100}%`, height: `${zoom * 100}%` } : undefined}
        onClick={toggle}
        aria-label={near ? 'Perkecil' : 'Perbesar'}
        data-near={near}
      >
        <img src={url} alt="" />
      </button>
    </div>
  )
}
