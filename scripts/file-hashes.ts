import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { ManifestTransform } from 'workbox-build'

/** Hosts add to pages, and shrink pictures. */
const mayDiffer = /\.(html|png|svg|webmanifest)$/

/** Gives the service worker's list of files their hashes, by which it knows each one as it was built. */
export const withHashes =
  (folder: string): ManifestTransform =>
  async entries => ({
    manifest: await Promise.all(
      entries.map(async entry =>
        mayDiffer.test(entry.url) ? entry : { ...entry, integrity: await hashOf(join(folder, entry.url)) },
      ),
    ),
  })

const hashOf = async (path: string) =>
  `sha256-${createHash('sha256')
    .update(await readFile(path))
    .digest('base64')}`
