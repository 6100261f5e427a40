/*
 * Runs real Vite builds with the release plugin, to check the feed that it writes and the settings
 * that it refuses.
 */
import { build, type InlineConfig, resolveConfig } from 'vite'
import { afterEach, expect, test, vi } from 'vitest'
import { parseUpdateFeed } from '../src/maintenance/update/feed'
import { release } from './release'

const usable = {
  VITE_BUILD_NUMBER: '7',
  VITE_MIN_VERSION: '0.2',
  VITE_SUPPORT_WHATSAPP: '6281234567890',
  VITE_API_BASE_ADDRESS: '/',
  VITE_WEBSITE_ADDRESS: '',
}

/**
 * Starts from settings that pass and replaces those given. They go into the environment, where
 * Vite reads them, so this must run before the config is resolved. The program is virtual and
 * nothing is written to disk.
 */
function buildWith(settings: Record<string, string>): InlineConfig {
  for (const [name, value] of Object.entries({ ...usable, ...settings })) vi.stubEnv(name, value)
  const program = { name: 'program', resolveId: (id: string) => id, load: () => 'document.title = ""' }
  return {
    configFile: false,
    logLevel: 'silent',
    plugins: [program, release()],
    build: { write: false, rolldownOptions: { input: 'program' } },
  }
}

// Otherwise one case's bad setting would stay for the next.
afterEach(() => vi.unstubAllEnvs())

test('whichever channel a phone listens to, it hears of the version', async () => {
  const { output } = (await build(buildWith({}))) as { output: { fileName: string; source?: string }[] }
  // The app's own parser reads the feed, and the size it announces must fit the package beside it.
  for (const channel of ['stable', 'beta']) {
    const textOf = (name: string) => output.find(({ fileName }) => fileName === `${channel}/${name}`)!.source!
    const feed = parseUpdateFeed(textOf('latest.json'), 'com.lumeka.vivov')
    expect(feed).toMatchObject({ build: 7, minVersion: '0.2' })
    expect(textOf(feed.files[0].name)).toHaveLength(feed.files[0].size)
  }
})

test.each([
  ['VITE_BUILD_NUMBER', ''],
  ['VITE_BUILD_NUMBER', '1.5'],
  ['VITE_MIN_VERSION', 'v9'],
  ['VITE_DOWNLOAD_BASE_ADDRESS', 'http://rt.example'],
  ['VITE_API_BASE_ADDRESS', 'rt.example'],
  ['VITE_SUPPORT_WHATSAPP', '081234567890'],
])('a build refuses %s=%s', async (name, value) => {
  // Resolving the config is enough, because the rules are checked there. The error must name the
  // setting.
  await expect(resolveConfig(buildWith({ [name]: value }), 'build')).rejects.toThrow(name)
})
