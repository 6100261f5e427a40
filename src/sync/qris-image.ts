import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { retryOnTokenExpired, serverToken, uploadApiBytes } from '../core/api-client'
import type { AppDatabase } from '../core/database'
import { canReachPhotoServer, type PhotoPlace } from '../core/photo-exchange'
import { getMeta, putMeta } from '../core/settings'
import { loadPaymentSettings } from '../group/payment-settings'
import { loadDuesSettings, saveDuesSettings } from '../group/settings'

/** The digest of the picture that this phone sent last. */
const SENT = 'vivov_qris_sent'
const UPLOAD_TIMEOUT_MS = 60_000

type QrisPass = 'OFF' | 'NONE' | 'SAME' | 'SENT' | 'REMOVED' | 'FAILED'

/** Keeps the picture that the residents' pages show like the one on this phone. It never throws. */
export async function syncQrisImage(place: PhotoPlace): Promise<QrisPass> {
  if (!canReachPhotoServer(place)) return 'OFF'
  const { db, files } = place
  try {
    const path = loadPaymentSettings(db).qrisImagePath
    const bytes = path ? files.get(path) : undefined
    const digest = bytes ? bytesToHex(sha256(bytes)) : ''
    if (digest === (getMeta(db, SENT) ?? '')) {
      if (bytes && loadDuesSettings(db).pagesShowQris === undefined)
        saveDuesSettings(db, { pagesShowQris: true })
      return bytes ? 'SAME' : 'NONE'
    }
    await send(place, bytes && { bytes, contentType: imageTypeOf(path!), timeoutMs: UPLOAD_TIMEOUT_MS })
    putMeta(db, SENT, digest)
    saveDuesSettings(db, { pagesShowQris: bytes !== undefined })
    return bytes ? 'SENT' : 'REMOVED'
  } catch {
    return 'FAILED'
  }
}

/** For books that came from another phone: the picture stayed there, and must not be taken off the server. */
export const forgetSentQris = (db: AppDatabase): void => putMeta(db, SENT, '')

const send = ({ apiAccess }: PhotoPlace, picture: Parameters<typeof uploadApiBytes>[5]) =>
  retryOnTokenExpired(() => {
    const { client, baseAddress } = apiAccess
    const method = picture ? 'PUT' : 'DELETE'
    return uploadApiBytes(client, baseAddress, method, '/api/v1/vivov/qris', serverToken(apiAccess), picture)
  }, apiAccess)

const imageTypeOf = (path: string): string =>
  `image/${/\.(png|webp)$/.exec(path.toLowerCase())?.[1] ?? 'jpeg'}`
