import { createHash } from 'node:crypto'
import { gzipSync } from 'node:zlib'
import type { Plugin } from 'vite'
import project from '../package.json' with { type: 'json' }

const { version } = project
const PACKAGE_ID = 'com.lumeka.vivov'
/** Whoever chose "Beta" must not miss a version, so both channels get the same feed. */
export const channels = ['stable', 'beta']

const address = /^(https:\/\/|http:\/\/(localhost|127\.0\.0\.1)\b|$)/

/** A phone takes a wrong one without a word, and then offers no update for ever, or leads nowhere. */
const rules: [setting: string, holds: RegExp, says: string][] = [
  ['VITE_BUILD_NUMBER', /^[1-9]\d{0,14}$/, 'a whole number from 1'],
  ['VITE_MIN_VERSION', /^(\d+(\.\d+){0,3})?$/, 'a version such as 1.2.3'],
  ['VITE_DOWNLOAD_BASE_ADDRESS', address, 'an address with https://'],
  ['VITE_WEBSITE_ADDRESS', address, 'an address with https://'],
  ['VITE_API_BASE_ADDRESS', new RegExp(`${address.source}|^/$`), 'an address with https://, or "/"'],
  ['VITE_SUPPORT_WHATSAPP', /^([1-9]\d{7,14})?$/, 'digits with the country code, without "+"'],
]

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
      for (const [setting, holds, says] of rules)
        if (!holds.test(env[setting] ?? ''))
          throw new Error(`${setting} must be ${says}, not "${env[setting]}"`)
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
      for (const channel of channels)
        for (const [fileName, source] of [
          [name, description],
          ['latest.json', JSON.stringify(feed, null, 2)],
        ])
          this.emitFile({ type: 'asset', fileName: `${channel}/${fileName}`, source })
    },
  }
}
