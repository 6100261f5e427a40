import { AppError } from '../../shared/errors'
import { stripPhotoMetadata } from '../../shared/photo-metadata'
import type { PhotoBytes } from './photo-url'

export interface PhotoLimits {
  maxWidth: number
  /** Without it only the width counts, so that a long receipt stays readable. */
  maxHeight?: number
  /** How well the JPEG keeps the picture, from 0 to 1. */
  quality: number
}

/** The size within the limits; a small picture is never blown up. */
export function fitWithin(width: number, height: number, { maxWidth, maxHeight }: PhotoLimits) {
  const scale = Math.min(1, maxWidth / width, (maxHeight ?? height) / height)
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}

/** Any picture that the browser can show as a JPEG within the limits, without place, time and device. */
export async function scalePhoto(file: Blob, limits: PhotoLimits): Promise<PhotoBytes> {
  const picture = await createImageBitmap(file).catch(() => {
    // Such as an iPhone's own format on Android.
    throw new AppError('PHOTO_UNREADABLE', 'Gambar ini tidak terbaca. Pilih foto JPG, atau ambil foto baru.')
  })
  const { width, height } = fitWithin(picture.width, picture.height, limits)
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d')!
  context.fillStyle = 'white' // behind the clear parts of a PNG, which a JPEG would turn black
  context.fillRect(0, 0, width, height)
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, width, height)
  picture.close() // some 50 MB, which a cheap phone can't spare until the next clean-up
  const jpeg = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/jpeg', limits.quality))
  if (!jpeg) throw new Error('gambar ini tidak bisa disimpan')
  // Some browsers write a block of their own into it.
  return stripPhotoMetadata(new Uint8Array(await jpeg.arrayBuffer()))
}
