/*
 * Takes an installed page from build A to build B in a real browser. Each test gets a static host
 * of its own that starts with A. Setting `host.build` swaps the whole site, and an entry in
 * `host.files` replaces one answer by its path. The usual course is to install A, change the host,
 * reload, take the update and then check which build's script the page holds.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { test as base, expect, type Page } from '@playwright/test'
import { buildWithoutServer as buildA, buildWithServer as buildB } from './builds'
import { startStaticHost } from './static-host'
import { createGroup, downloadOf, goBack, openSettings, owner, reload, signIn } from './steps'

// B is built after A, and so has the higher build number.
const test = base.extend<{ host: Awaited<ReturnType<typeof startStaticHost>> }>({
  // biome-ignore lint/correctness/noEmptyPattern: the test tool reads from the pattern what a fixture needs
  host: async ({}, use) => {
    // One host for each test, so that a changed build or file can't reach the next test.
    const host = await startStaticHost(buildA)
    await use(host)
    host.close()
  },
  // Takes the place of the configured address, so relative addresses lead to this test's host.
  baseURL: ({ host }, use) => use(host.address),
})

/**
 * The first script that the build's page names, such as `assets/x.js`. It identifies the build, so
 * the two builds need differently named scripts.
 */
const mainScriptOf = (build: string) =>
  readFileSync(`${build}/index.html`, 'utf8').match(/assets\/[^"]+\.js/)![0]

/**
 * Compares only the end of `src`, and waits until the page has exactly one such script.
 */
const runs = (page: Page, build: string) =>
  expect(page.locator(`script[src$="${mainScriptOf(build)}"]`)).toHaveCount(1)

async function install(page: Page): Promise<void> {
  await createGroup(page)
  // On a first visit nothing controls the page until the service worker takes over. Without this
  // wait, the host could change before A is installed.
  await page.waitForFunction(() => navigator.serviceWorker.controller)
}

/** As the first versions did when the host answered so: they looked at none of their files. */
async function keepAPageForADatabase(name: string): Promise<void> {
  // This function runs inside the page, so it can use nothing of this file but its argument. The
  // cache's name ends with the folder of the page's address.
  const files = await caches.open(`workbox-precache-v2-${new URL('.', location.href)}`)
  await files.put(
    `assets/${name}`,
    new Response('<!doctype html>', { headers: { 'content-type': 'text/html' } }),
  )
}

test('a new version is offered, comes with one tap, and has the books and a backup of them, whatever the host adds to pages', async ({
  page,
  host,
  context,
}) => {
  await install(page)
  await page.evaluate(
    keepAPageForADatabase,
    readdirSync(`${buildB}/assets`).find(name => name.endsWith('.wasm'))!,
  )
  host.build = buildB
  const ownAddition = '<script src="assets/statistik.js"></script>'
  host.files['index.html'] = readFileSync(`${buildB}/index.html`, 'utf8').replace(
    '</head>',
    `${ownAddition}</head>`,
  )
  await reload(page)
  // The reload alone must not change the version: A runs until the button is tapped.
  await runs(page, buildA)
  await signIn(page, owner.username, owner.pin)
  await page.getByRole('button', { name: 'Perbarui' }).click()
  await runs(page, buildB)
  // The version before must leave no second cache behind.
  expect(await page.evaluate(() => caches.keys())).toHaveLength(1)

  // With no network and no host, whatever loads now comes from what the update stored, the
  // database's program included.
  await context.setOffline(true)
  host.close()
  await reload(page)
  await signIn(page, owner.username, owner.pin)
  await expect(page.getByRole('heading', { name: 'RT 05 Melati' })).toBeVisible()
  await openSettings(page, 'backup')
  await expect(page.getByText(/-sebelum-pembaruan\.sqlite$/)).toBeVisible()
})

/**
 * A function, as are the entries below: the builds are read when a test runs, not when the tests
 * are collected.
 */
const scriptOfB = () => mainScriptOf(buildB)
/**
 * Each row spoils one file of B: which path, and what the host answers there instead.
 */
const halfUploaded: [what: string, file: () => string, content: () => string][] = [
  ['the page of the version before', () => 'index.html', () => readFileSync(`${buildA}/index.html`, 'utf8')],
  ['its page for a missing script', scriptOfB, () => readFileSync(`${buildB}/index.html`, 'utf8')],
  ['half a script', scriptOfB, () => readFileSync(`${buildB}/${scriptOfB()}`, 'utf8').slice(0, 50_000)],
]
for (const [what, file, content] of halfUploaded)
  test(`while the host gives ${what}, the version before goes on; then the new one comes`, async ({
    page,
    host,
  }) => {
    await install(page)
    host.build = buildB
    host.files[file()] = content()
    await reload(page)
    await signIn(page, owner.username, owner.pin)
    await page.getByRole('button', { name: 'Perbarui' }).click()
    await expect(page.getByText('Pembaruan gagal dipasang.')).toBeVisible()
    // Signing in after the failure shows that the installed version still opens its books.
    await reload(page)
    await signIn(page, owner.username, owner.pin)

    // Without the replacement the host gives B's own file again, as when the upload is complete.
    delete host.files[file()]
    await openSettings(page, 'update')
    await page.getByTestId('update-start').click()
    await runs(page, buildB)
    await signIn(page, owner.username, owner.pin)
  })

test('a version that is too old blocks, lets only the owner take the books, and tells of a failed install', async ({
  page,
  host,
}) => {
  await install(page)
  // The feed announces B, but the site still has A.
  const feed = JSON.parse(readFileSync(`${buildB}/stable/latest.json`, 'utf8'))
  // The feed names its package file without the channel's folder, so the folder is put before it.
  const description = `stable/${feed.files[0].name}`
  // Version 99 as the lowest allowed puts the running version below the limit, which brings up the
  // blocking screen.
  host.files['stable/latest.json'] = JSON.stringify({ ...feed, version: '99', minVersion: '99' })
  host.files[description] = readFileSync(`${buildB}/${description}`, 'utf8')
  await reload(page)
  await expect(page.getByText('Aplikasi perlu diperbarui')).toBeVisible()

  await page.getByTestId('update-backup').click()
  await page.getByTestId('backup-now').click()
  await page.getByTestId('backup-file').click()
  await page.getByTestId('backup-share').click()
  await page.getByTestId('backup-user').fill(owner.username)
  // A wrong PIN must be refused before the right one brings the download.
  await page.getByTestId('backup-pin-field').fill('9999')
  await page.getByTestId('backup-pin-ok').click()
  await expect(page.getByText('Username atau PIN salah')).toBeVisible()
  await page.getByTestId('backup-pin-field').fill(owner.pin)
  await downloadOf(page, 'backup-pin-ok')
  await goBack(page)

  // The install can't succeed, because the host still serves A's files. The button must then offer
  // another try.
  await page.getByTestId('update-now').click()
  await expect(page.getByText('Pembaruan gagal dipasang.')).toBeVisible()
  await expect(page.getByTestId('update-start')).toHaveText('Pasang')
})
