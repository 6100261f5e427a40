import { chooseFile } from '../../platform/pickers'
import { AppError } from '../../shared/errors'
import { type PhotoSource, photoSourceSheet } from '../dialogs/sheets'
import { showErrorSnackbar } from '../messages/messages'
import { markUntil } from './lost-photo'
import type { PhotoBytes } from './photo-url'
import { type PhotoLimits, scalePhoto } from './scaled-photo'

export interface PickedPhoto {
  /** A JPEG without place, time and device. */
  bytes: PhotoBytes
  source: PhotoSource
}

/** Lets the person choose between camera and gallery; none when they leave it. */
export async function pickPhoto(): Promise<PickedPhoto | undefined> {
  const source = await photoSourceSheet()
  if (!source) return undefined
  const quality = source === 'CAMERA' ? 0.7 : 0.8
  return takePhoto(source, { maxWidth: 1600, maxHeight: 1600, quality })
}

/** Must be called within a tap, or the browser opens neither camera nor gallery. */
export async function takePhoto(source: PhotoSource, limits: PhotoLimits): Promise<PickedPhoto | undefined> {
  try {
    const file = await markUntil(chooseFile({ accept: 'image/*', camera: source === 'CAMERA' }))
    return file?.size ? { bytes: await markUntil(scalePhoto(file, limits)), source } : undefined
  } catch (error) {
    if (error instanceof AppError) return void showErrorSnackbar(error)
    const place = source === 'CAMERA' ? 'Kamera' : 'Galeri'
    const reason = error instanceof Error ? error.message : String(error)
    showErrorSnackbar(new AppError('CAMERA', `${place} tidak bisa dibuka: ${reason}`))
    return undefined
  }
}
