import { createHash } from 'node:crypto'
import { gzipSync } from 'node:zlib'
import type { Plugin } from 'vite'
import project from '../package.json' with { type: 'json' }

const { version } = project
const PACKAGE_ID = 'com.lumeka.vivov'
const FOLDER = 'stable'

/** Counts up with every build, so that a rebuild of the same version reaches the phones too. */
export const nextBuildNumber = (): string => String(Math.floor((Date.now() - Date.UTC(2025, 0)) / 1000))

/** Writes the update feed and its package beside the program: any static host then delivers updates. */
export function release(): Plugin {
  let settings: Record<string, string | undefined>
  return {
    name: 'release',
    apply: 'build',
    enforce: 'post',
    configResolved({ env }) {
      settings = env
    },
    generateBundle(_, bundle) {
      const versionCode = Number(settings.VITE_BUILD_NUMBER)
      const name = `vivov-${version}-${versionCode}.json`
      const description = JSON.stringify({ package: PACKAGE_ID, version, versionCode })
      const sizes = Object.values(bundle).map(
        out => gzipSync(out.type === 'chunk' ? out.code : out.source).length,
      )
      const file = {
        abi: 'web',
        name,
        size: Buffer.byteLength(description),
        sha256: createHash('sha256').update(description).digest('hex'),
        versionCode,
        programSize: sizes.reduce((sum, size) => sum + size, 0),
      }
      const feed = {
        app: PACKAGE_ID,
        version,
        build: versionCode,
        minVersion: settings.VITE_MIN_VERSION ?? '',
        releaseDate: new Date().toISOString(),
        notes: settings.VITE_RELEASE_NOTES ?? '',
        files: [file],
      }
      this.emitFile({ type: 'asset', fileName: `${FOLDER}/${name}`, source: description })
      this.emitFile({
        type: 'asset',
        fileName: `${FOLDER}/latest.json`,
        source: JSON.stringify(feed, null, 2),
      })
    },
  }
}
