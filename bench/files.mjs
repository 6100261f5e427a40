/*
 * Times the work with large files: exporting everything, previewing an import and saving it.
 * `reportFiles` opens the profile with the books and slows the page; `exportAndImport` signs in
 * and walks through the screens. Around each long step `watch` puts counters into the page, taps,
 * waits for the sign that the step has ended, and reads the counters. The figures go to the
 * console and are held against no limit.
 */
import { chromium } from '@playwright/test'
import { findBrowser } from '../scripts/find-browser.mjs'

/**
 * At this rate a task that takes 10 ms unslowed takes about 60, and so counts as a long task.
 */
const SLOWER = 6

/** The largest import and the export of everything: how long they take, and whether the slowed page stays alive meanwhile. */
export async function reportFiles(profile, address) {
  const context = await chromium.launchPersistentContext(profile, {
    executablePath: findBrowser(),
    viewport: { width: 390, height: 800 },
  })
  try {
    const [page] = context.pages()
    await page.goto(address)
    await (await context.newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: SLOWER })
    await exportAndImport(page)
  } finally {
    await context.close()
  }
}

async function exportAndImport(page) {
  const click = testId => page.getByTestId(testId).last().click()
  // Five minutes, as these steps may outlast Playwright's usual wait.
  const shown = locator => locator.waitFor({ timeout: 300_000 })
  for (const step of ['officer-sari', 'pin-1', 'pin-2', 'pin-3', 'pin-4', 'pin-ok']) await click(step)
  for (const step of ['home-menu', 'home-menu-settings', 'settings-backup']) await click(step)

  // The test tool's own questions count as taps, so the file may go to the downloads without being offered first.
  const offer = page.getByText('Berkas siap dibagikan')
  // Either outcome ends the step: the file is offered for sharing, or it has gone to the
  // downloads.
  await watch(page, 'export of everything', 'export-all', () =>
    shown(offer.or(page.getByText('disimpan di unduhan'))),
  )
  // An offer still open is left first, so that the import button can be reached.
  if (await offer.isVisible()) await page.goBack()

  await page.getByTestId('backup').getByTestId('settings-import').click()
  // The number grows with `n`, from 08121000000 to 08121004999, so no two customers share a phone.
  const rows = Array.from({ length: 5000 }, (_, n) => `Pelanggan ${n};0812${1_000_000 + n};50.000`)
  const buffer = Buffer.from(['nama;telepon;deposit', ...rows].join('\n'))
  // Must be set before the tap inside `watch`, which opens the chooser. Handing over the file is
  // thus part of the time measured.
  page.once('filechooser', chooser => chooser.setFiles({ name: 'data.csv', mimeType: 'text/csv', buffer }))
  await watch(page, 'preview of 5,000 customers', 'import-pick-customers', () =>
    shown(page.getByTestId('stat-new')),
  )
  await click('import-save')
  await watch(page, 'saving them', 'import-confirm', () => shown(page.getByTestId('import-result')))
}

async function watch(page, name, button, ended) {
  await page.getByTestId(button).scrollIntoViewIfNeeded()
  await page.evaluate(startWatching)
  await page.getByTestId(button).click()
  await ended()
  const { total, longestTask, steps } = await page.evaluate(() => stopWatching())
  console.log(
    `${name}: ${total} ms, ${steps} steps of progress shown, the page's longest task ${longestTask} ms`,
  )
}

/** Runs in the page. The browser tells only of tasks from 50 ms up. */
function startWatching() {
  const start = performance.now()
  const steps = new Set()
  let longestTask = 0
  const tasks = new PerformanceObserver(list => {
    longestTask = Math.max(longestTask, ...list.getEntries().map(({ duration }) => duration))
  })
  tasks.observe({ type: 'longtask' })
  const bars = new MutationObserver(() => {
    for (const bar of document.querySelectorAll('progress, [role=progressbar]'))
      steps.add(bar.parentElement.textContent.match(/[\d.]+ dari/)?.[0])
    steps.delete(undefined)
  })
  bars.observe(document, { subtree: true, childList: true, characterData: true })
  globalThis.stopWatching = () => {
    tasks.disconnect()
    bars.disconnect()
    return { total: Math.round(performance.now() - start), longestTask, steps: steps.size }
  }
}
