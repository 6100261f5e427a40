import type { FileStore } from '../../platform/files'
import { AppError } from '../../shared/errors'
import { AppIdentity } from '../../shared/identity'
import { parseJsonObject } from '../../shared/json'
import type { UpdateFeedFile } from './feed'

/*
 * In a browser the package only describes a release; the build writes it (scripts/release.ts). The program itself
 * is fetched by the service worker, and only from the site that it came from: so nothing needs a signature.
 */

export interface InstalledPackage {
  versionName: string
  versionCode: number
  /** The most preferred first. */
  abis: readonly string[]
}

export function queryInstalledPackage(): InstalledPackage {
  const { version, versionCode } = AppIdentity.current
  return { versionName: version, versionCode, abis: ['web'] }
}

/** Refuses a downloaded package that is not what the feed announced. */
export function verifyUpdateApk(files: FileStore, path: string, announced: UpdateFeedFile): void {
  const { androidPackage, displayName } = AppIdentity.current
  const info = parseJsonObject<Record<string, unknown> | null>(new TextDecoder().decode(files.get(path)))
  if (typeof info?.package !== 'string') {
    files.delete(path)
    throw new AppError('UPDATE_APK', 'File pembaruan tidak bisa dibaca. Silakan unduh ulang.')
  }
  if (info.package !== androidPackage)
    throw new AppError('UPDATE_APK', `File ini bukan pembaruan ${displayName}.`)
  if (info.versionCode !== announced.versionCode)
    throw new AppError('UPDATE_APK', 'Isi file tidak sesuai info pembaruan. Hubungi penjual.')
}
