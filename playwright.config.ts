import { defineConfig } from '@playwright/test'
import { findBrowser } from './scripts/find-browser.mjs'

const port = Number(process.env.E2E_PORT ?? 4273)
const outDir = 'node_modules/.e2e'

export default defineConfig({
  testDir: 'e2e',
  timeout: 60_000,
  expect: { timeout: 15_000 }, // starting the program takes its time on a busy machine
  forbidOnly: Boolean(process.env.CI),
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
    command: `npx vite build --outDir ${outDir} --emptyOutDir --logLevel error --bypass-lock && npx vite preview --outDir ${outDir} --port ${port} --strictPort --bypass-lock`,
    port,
    timeout: 120_000,
  },
})
