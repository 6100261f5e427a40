/*
 * How long a person waits: in Chromium, with the page slowed 6 times, on the books of 1,000 houses with three years
 * of payments. The slow-down doesn't reach the worker, whose share is told apart: a phone takes six times as long.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { gzipSync } from 'node:zlib'
import { chromium } from '@playwright/test'
import { build, createServer, preview } from 'vite'
import { findBrowser } from '../scripts/find-browser.mjs'
import { watchPage } from './watch-page.mjs'

const SLOWER = 6
const ROUNDS = 9
const outDir = fileURLToPath(new URL('../node_modules/.bench', import.meta.url))

await build({
  logLevel: 'error',
  build: { outDir, emptyOutDir: true, rolldownOptions: { input: ['index.html', 'bench/import-books.html'] } },
})
writeFileSync(join(outDir, 'books.db'), await makeBooks())
const server = await preview({ logLevel: 'error', build: { outDir }, preview: { port: 4283 } })
const profile = mkdtempSync(join(tmpdir(), 'lumeka-bench-'))
const page = await openInstalledProgram(server.resolvedUrls.local[0])

await report('opening the installed program', '[data-testid^=officer-]', () => page.reload())
await tap('officer-sari')()
for (const digit of '1234') await tap(`pin-${digit}`)()
await report('home after sign-in', '[data-testid=home]', tap('pin-ok'))
await tap('nav-members')()
await report('members board', '[data-testid^=house-]', tap('nav-members'), tap('nav-home'))
await tap('nav-members')()
await report("a member's page", '[data-testid=member-detail]', tap('house-A-1'), () => page.goBack())
console.log(`first download, compressed: ${downloadSizes()}`)

await page.context().close()
await server.close()
rmSync(profile, { recursive: true })

/** Makes the books under Node, with the program's own services. */
async function makeBooks() {
  const sqlite = fileURLToPath(
    new URL('../node_modules/@sqlite.org/sqlite-wasm/dist/index.mjs', import.meta.url),
  )
  const vite = await createServer({
    logLevel: 'error',
    server: { middlewareMode: true, hmr: false },
    resolve: { alias: { '@sqlite.org/sqlite-wasm': sqlite } },
  })
  const { neighbourhoodImage } = await vite.ssrLoadModule('/src/testing/neighbourhood.ts')
  const bytes = await neighbourhoodImage()
  await vite.close()
  return bytes
}

async function openInstalledProgram(address) {
  // Without a profile the browser keeps files in another process, from which each page of the books comes slowly.
  const context = await chromium.launchPersistentContext(profile, {
    executablePath: findBrowser(),
    viewport: { width: 390, height: 800 },
    locale: 'id-ID',
    hasTouch: true,
    isMobile: true,
  })
  const [page] = context.pages()
  await page.goto(`${address}bench/import-books.html`)
  await page.evaluate(() => importBooks('/books.db'))
  await page.addInitScript(watchPage)
  await page.goto(address)
  await page.evaluate(() => navigator.serviceWorker.ready)
  const devtools = await context.newCDPSession(page)
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOWER })
  return page
}

function tap(testId) {
  return () => page.getByTestId(testId).tap()
}

/** Tells the median of the time until the selector is painted. Without a way back it can be measured only once. */
async function report(name, selector, act, goBack) {
  const rounds = []
  do {
    await act()
    rounds.push(await page.evaluate(selector => painted(selector), selector))
    await goBack?.()
  } while (goBack && rounds.length < ROUNDS)
  const median = key => Math.round(rounds.map(round => round[key]).sort((a, b) => a - b)[rounds.length >> 1])
  console.log(`${name}: ${median('total')} ms, of which the worker ${median('worker')} ms`)
}

function downloadSizes() {
  const folder = join(outDir, 'assets')
  const kB = name => Math.round(gzipSync(readFileSync(join(folder, name))).length / 1000)
  return readdirSync(folder)
    .filter(name => /\.(js|wasm)$/.test(name) && !/proxy|import/.test(name))
    .map(name => `${name} ${kB(name)} kB`)
    .join(', ')
}
