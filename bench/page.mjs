/*
 * How fast the program is for a person: in Chromium, with the page slowed 6 times, on the books of 1,000 houses
 * with three years of payments. The slow-down doesn't reach the worker, whose share is told apart: on a phone it
 * takes about six times as long as here.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { gzipSync } from 'node:zlib'
import { chromium } from '@playwright/test'
import { build, createServer, preview } from 'vite'
import { findBrowser } from '../scripts/find-browser.mjs'

const SLOWER = 6
const ROUNDS = 7
const outDir = fileURLToPath(new URL('../node_modules/.bench', import.meta.url))

await build({
  logLevel: 'error',
  build: { outDir, emptyOutDir: true, rolldownOptions: { input: ['index.html', 'bench/import-books.html'] } },
})
await writeBooks(join(outDir, 'books.db'))
const server = await preview({ logLevel: 'error', build: { outDir }, preview: { port: 4283 } })
const origin = server.resolvedUrls.local[0]

console.log(`first download: ${firstDownload()} kB compressed, on top of SQLite's own ${sqliteDownload()} kB`)

const browser = await chromium.launch({ executablePath: findBrowser() })
const context = await browser.newContext({ viewport: { width: 390, height: 800 }, locale: 'id-ID' })
await context.addInitScript(watchPage)
const page = await context.newPage()
await page.goto(`${origin}bench/import-books.html`)
await page.evaluate(() => importBooks('/books.db'))
await page.goto(origin)
await page.evaluate(() => navigator.serviceWorker.ready)
const devtools = await context.newCDPSession(page)
await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOWER })
