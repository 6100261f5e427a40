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
import { reportFiles } from './files.mjs'
import { watchPage } from './watch-page.mjs'

const SLOWER = 6
const ROUNDS = 9
const outDir = fileURLToPath(new URL('../node_modules/.bench', import.meta.url))

await build({
  logLevel: 'error',
  build: { outDir, emptyOutDir: true, rolldownOptions: { input: ['index.html', 'bench/bare-page.html'] } },
})
writeFileSync(join(outDir, 'books.db'), await makeBooks())
const server = await preview({ logLevel: 'error', build: { outDir }, preview: { port: 4283 } })
const profile = mkdtempSync(join(tmpdir(), 'lumeka-bench-'))
const page = await openBrowser(server.resolvedUrls.local[0])

await report('a bare page', '#list li', tap('open'), tap('close'))
await page.goto(server.resolvedUrls.local[0])
await page.evaluate(() => navigator.serviceWorker.ready)
await report('opening the installed program', '[data-testid^=officer-]', () => page.reload())
await typePin()
await report('home after sign-in', '[data-testid=home]', tap('pin-ok'))
await lockAndTypePin()
await report('home after signing in again', '[data-testid=home]', tap('pin-ok'), lockAndTypePin)
await tap('pin-ok')()
await report('members board', '[data-testid^=house-]', tap('nav-members'), tap('nav-home'))
await tap('nav-members')()
await report("a member's page", '[data-testid=member-detail]', tap('house-A-1'), () => page.goBack())
await reportFiles(page)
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

/** Opens the bare page, which puts the books into the browser. */
async function openBrowser(address) {
  // Without a profile the browser keeps files in another process, from which each page of the books comes slowly.
  const context = await chromium.launchPersistentContext(profile, {
    executablePath: findBrowser(),
    viewport: { width: 390, height: 800 },
    locale: 'id-ID',
    hasTouch: true,
    isMobile: true,
  })
  const [page] = context.pages()
  await page.addInitScript(watchPage)
  await page.goto(`${address}bench/bare-page.html`)
  await page.evaluate(() => importBooks('/books.db'))
  const devtools = await context.newCDPSession(page)
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOWER })
  return page
}

/** By its place: to tap an element, the test tool would run scripts of its own on the slowed page. */
function tap(testId) {
  return async () => {
    const element = page.getByTestId(testId)
    await element.scrollIntoViewIfNeeded()
    const { x, y, width, height } = await element.boundingBox()
    await page.touchscreen.tap(x + width / 2, y + height / 2)
  }
}

async function typePin() {
  await tap('officer-sari')()
  for (const digit of '1234') await tap(`pin-${digit}`)()
}

async function lockAndTypePin() {
  await tap('home-menu')()
  await tap('home-menu-lock')()
  await typePin()
}

/** Tells the median of the time until the selector is painted. Without a way back it can be measured only once. */
async function report(name, selector, act, goBack) {
  const rounds = []
  do {
    await page.evaluate(selector => expectPainted(selector), selector)
    await act()
    rounds.push(await page.evaluate(() => painted()))
    await goBack?.()
  } while (goBack && rounds.length < ROUNDS)
  const median = key => Math.round(rounds.map(round => round[key]).sort((a, b) => a - b)[rounds.length >> 1])
  console.log(`${name}: ${median('total')} ms, of which the worker ${median('worker')} ms`)
}

function downloadSizes() {
  const folder = join(outDir, 'assets')
  const kB = name => Math.round(gzipSync(readFileSync(join(folder, name))).length / 1000)
  return readdirSync(folder)
    .filter(name => /\.(js|wasm)$/.test(name) && !/proxy|bare/.test(name))
    .map(name => `${name} ${kB(name)} kB`)
    .join(', ')
}
