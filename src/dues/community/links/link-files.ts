import { type ApiAccess, downloadApiImage, retryOnTokenExpired, serverToken } from '../../../core/api-client'
import { newNotFoundError } from '../../../shared/errors'
import { ensureServerToken } from '../../../sync/credential'

/** A picture that a resident sent. The id comes from outside, and must not lead this phone's token to another address. */
export async function fetchLinkFile(access: ApiAccess, fileId: string): Promise<Uint8Array> {
  if (['', '.', '..'].includes(fileId)) throw newNotFoundError('Foto')
  const path = `/api/v1/vivov/link-files/${encodeURIComponent(fileId)}`
  await ensureServerToken(access)
  const download = () => downloadApiImage(access.client, access.baseAddress, path, serverToken(access))
  return (await retryOnTokenExpired(download, access)).bytes
}
