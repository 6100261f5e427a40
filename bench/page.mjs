/*
 * What a treasurer's taps cost: the CPU time of page and worker from the tap to the frame that shows its result, as
 * multiples of what a bare page needs in the same run. The books hold 1,000 houses and three years. Each round starts
 * a new browser on the installed program. The limits hold for a machine that does nothing else.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { loadavg, tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { gzipSync } from 'node:zlib'
import { build, createServer, preview } from 'vite'
import { openBrowser } from './browser.mjs'
import { reportFiles } from './files.mjs'
import { readStamps, stampPage, stampWorker } from './stamps.mjs'

const ROUNDS = 7
/** The browser writes its cache of compiled code at the second and third load. */
const UNCOUNTED_ROUNDS = 2
const bareTaps = ['bare1', 'bare2', 'bare3', 'bare4', 'bare5']

const limits = {
  page: {
    start: 20,
    home: 10,
    board: 5.3,
    member: 3.3,
    'payment-form': 3.3,
    'save-to-done': 5.3,
    'cash-tab': 3.8,
  },
  worker: { home: 11, 'save-to-done': 13, 'cash-tab': 3 },
}

const outDir = fileURLToPath(new URL('../node_modules/.bench', import.meta.url))
await buildProgram()
writeFileSync(join(outDir, 'books.db'), await makeBooks())
const server = await preview({ logLevel: 'error', build: { outDir }, preview: { port: 4283 } })
const [address] = server.resolvedUrls.local
const barePage = `${address}bench/bare-page.html`
const profile = mkdtempSync(join(tmpdir(), 'lumeka-bench-'))
export const taps = []
try {
  await inNewBrowser(install)
  const rounds = []
  while (rounds.length < UNCOUNTED_ROUNDS + ROUNDS)
    rounds.push(
      readStamps(await inNewBrowser(page => page.trace(() => takePayment(page, 2 * rounds.length)))),
    )
  taps.push(...report(rounds.slice(UNCOUNTED_ROUNDS)))
  console.log(`the larger files, compressed: ${downloadSizes()}`)
  await reportFiles(profile, address)
} finally {
  await server.close()
  rmSync(profile, { recursive: true })
}

/** The bare page has a build of its own, or it would share its scripts with the program. */
async function buildProgram() {
  const common = {
    logLevel: 'error',
    worker: { format: 'es', rolldownOptions: { output: { postBanner: `(${stampWorker})();` } } },
  }
  await build({
    ...common,
    configFile: false,
    build: { outDir, emptyOutDir: true, rolldownOptions: { input: 'bench/bare-page.html' } },
  })
  await build({ ...common, build: { outDir, emptyOutDir: false } })
}

/** Makes the books under Node, with the program's own services. */
async function makeBooks() {
  const sqlite = fileURLToPath(
    new URL('../node_modules/@sqlite.org/sqlite-wasm/dist/index.mjs', import.meta.url),
  )
  const vite = await createServer({
    logLevel: 'error',
    server: { middlewareMode: true, hmr: false, ws: false },
    resolve: { alias: { '@sqlite.org/sqlite-wasm': sqlite } },
  })
  const { neighbourhoodImage } = await vite.ssrLoadModule('/src/testing/neighbourhood.ts')
  const bytes = await neighbourhoodImage(new Date().toISOString().slice(0, 7))
  await vite.close()
  return bytes
}

async function inNewBrowser(work) {
  const page = await openBrowser(profile, stampPage)
  try {
    await sleep(400) // until the browser itself has started
    return await work(page)
  } finally {
    await page.close()
  }
}

async function install(page) {
  await page.goto(barePage)
  await page.evaluate(() => importBooks('/books.db'))
  await page.goto(address)
  await page.evaluate(async () => void (await navigator.serviceWorker.ready))
  await sleep(1000)
}

/** From the start to a payment and the cash book; then the bare page. */
async function takePayment(page, house) {
  const tap = async testId => page.tap(await page.evaluate(middleOf, testId))
  async function settle() {
    await page.evaluate(() => painted())
    await page.evaluate(() => quiet())
    await sleep(300) // the place of the last tap takes none for a moment
  }
  async function step(name, testId, brings) {
    await page.evaluate((...args) => measureNextTap(...args), name, brings)
    await tap(testId)
    await settle()
  }

  await page.goto(address)
  await settle()
  await step('pin-pad', 'officer-sari', '[data-testid=pin-1]')
  for (const digit of '1234') await tap(`pin-${digit}`)
  await settle()
  await step('home', 'pin-ok', '[data-testid=home-cash]')
  await step('board', 'nav-members', '[data-testid^=house-]')
  await step('member', `house-A-${house % 12}`, '[data-testid=member-detail]')
  await step('payment-form', 'member-pay', '[data-testid=pay-save]')
  await page.evaluate(() => document.querySelector('[data-testid=pay-amount]').select())
  await page.type('1000') // a part, so that the bill stays open for later rounds
  await step('undo-bar', 'pay-save', '[data-testid=pay-undo-skip]')
  await step('save-to-done', 'pay-undo-skip', '[data-testid=pay-done]')
  await tap('pay-close')
  await settle()
  await page.evaluate(() => history.back())
  await settle()
  await step('cash-tab', 'nav-cash', '[data-testid=cash-total]')

  await page.goto(barePage)
  await page.evaluate(() => importBooks())
  for (const name of bareTaps) {
    await page.evaluate(name => measureNextTap(name, '#list li'), name)
    await tap('open')
    await page.evaluate(() => painted())
    await tap('close')
    await sleep(60)
  }
}

/** Runs in the page. */
function middleOf(testId) {
  const element = [...document.querySelectorAll(`[data-testid="${testId}"]`)].find(
    one => !one.closest('[inert]') && one.checkVisibility(),
  )
  if (!element) throw new Error(`${testId} isn't there`)
  element.scrollIntoView({ block: 'nearest' })
  const { x, y, width, height } = element.getBoundingClientRect()
  return { x: x + width / 2, y: y + height / 2 }
}

function report(rounds) {
  const median = values => values.toSorted((a, b) => a - b)[values.length >> 1]
  const bare = median(rounds.map(costs => median(bareTaps.map(name => costs[name].page))))
  const lines = Object.entries(limits).flatMap(([thread, steps]) =>
    Object.entries(steps).map(([step, limit]) => {
      const ms = median(rounds.map(costs => costs[step][thread]))
      const times = Number((ms / bare).toFixed(1))
      return { thread, step, ms: Math.round(ms), times, limit, holds: times <= limit }
    }),
  )
  console.log(`the bare page: ${bare.toFixed(1)} ms; the machine's load: ${loadavg()[0].toFixed(1)}`)
  console.table(lines)
  if (lines.some(({ holds }) => !holds)) process.exitCode = 1
  return lines
}

function downloadSizes() {
  const folder = join(outDir, 'assets')
  const kB = name => Math.round(gzipSync(readFileSync(join(folder, name))).length / 1000)
  return readdirSync(folder)
    .filter(name => /\.(js|css|wasm)$/.test(name) && !/proxy|bare/.test(name) && kB(name) >= 5)
    .map(name => `${name} ${kB(name)} kB`)
    .join(', ')
}
