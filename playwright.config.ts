/*
 * Makes both builds, serves the one without a server, and runs the journeys in a phone-sized
 * Chromium with Indonesian settings.
 */
import { availableParallelism } from 'node:os'
import { defineConfig } from '@playwright/test'
import { buildWithoutServer, buildWithServer, port } from './e2e/builds'
import { findBrowser } from './scripts/find-browser.mjs'

/**
 * An empty address gives the build without a server; `/` means the host that serves the page.
 */
const build = (outDir: string, serverAddress: string) =>
  `VITE_API_BASE_ADDRESS=${serverAddress} npx vite build --outDir ${outDir} --emptyOutDir --logLevel error --bypass-lock`

/**
 * With 8 processors there are 4 workers. Nine at most take the ports from `port + 1` to `port +
 * 9`.
 */
export default defineConfig({
  testDir: 'e2e',
  timeout: 240_000, // a busy machine isn't a fault
  expect: { timeout: 60_000 },
  forbidOnly: Boolean(process.env.CI),
  workers: Math.min(9, Math.ceil(availableParallelism() / 2)), // each needs a port for its stand-in server
  reporter: 'list',
  use: {
    baseURL: `http://localhost:${port}`,
    viewport: { width: 390, height: 800 },
    locale: 'id-ID',
    timezoneId: 'Asia/Jakarta',
    trace: 'retain-on-failure',
    launchOptions: { executablePath: findBrowser() },
  },
  webServer: {
    command: [
      build(buildWithoutServer, ''),
      build(buildWithServer, '/'),
      `npx vite preview --outDir ${buildWithoutServer} --port ${port} --strictPort --bypass-lock`,
    ].join(' && '),
    port,
    timeout: 120_000,
  },
})
