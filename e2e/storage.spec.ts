/*
 * Checks that the books survive what a browser or phone does to them: a second tab that takes
 * over, a slow answer about locks, a killed browser, and storage closed in the background. Most of
 * these faults are simulated by replacing built-ins in the page or its worker, and such a
 * replacement must be in place before the step that meets it. The outcome is then read from the
 * screen, as a user would see it.
 */
import { expect, type Page } from '@playwright/test'
import { test } from './phone'
import {
  choosePayer,
  createGroup,
  issueBills,
  openSettings,
  owner,
  setInView,
  setUpHouses,
  signIn,
} from './steps'

test('only one tab has the books, and another can take them over', async ({ page, context }) => {
  await createGroup(page)
  const second = await context.newPage()
  await second.goto('/')
  await second.getByRole('button', { name: 'Pakai di sini' }).click()
  await signIn(second, owner.username, owner.pin)
  await expect(page.getByText('Aplikasi sudah terbuka di tab atau aplikasi lain')).toBeVisible()
})

test('long work that another tab cut off is over when the first one takes the books back', async ({
  page,
  context,
}) => {
  await page.goto('/')
  await expect(page.getByTestId('vivov-sample-open')).toBeVisible()
  const second = await context.newPage()
  await second.goto('/')
  const takeOver = (tab: Page) => tab.getByRole('button', { name: 'Pakai di sini' }).click()
  await expect(second.getByRole('button', { name: 'Pakai di sini' })).toBeVisible()
  // The worker has to be slowed before the sample is opened, so that the work is still running
  // when the second tab takes over.
  await page.workers()[0].evaluate(workSlowly)
  await page.getByTestId('vivov-sample-open').click()
  await expect(page.getByRole('dialog', { name: 'Sedang dikerjakan' })).toBeVisible()
  await takeOver(second)
  await expect(second.getByTestId('vivov-sample-open')).toBeVisible()
  await takeOver(page)
  await page.getByTestId('vivov-sample-open').click()
  await expect(page.getByTestId('vivov-sample-ribbon')).toBeVisible()
})

/** A browser lets a worker that it ends go on for two seconds: on a fast machine, long work is done by then. */
function workSlowly(): void {
  const { postMessage } = self
  self.postMessage = (message: object) => {
    // The loop blocks the worker's thread for half a second before each message with a `progress`
    // field, so ten of them take at least five seconds, past the two that the browser grants.
    if ('progress' in message) for (const end = performance.now() + 500; performance.now() < end; );
    postMessage(message)
  }
}

test('a phone that is slow to answer whether another tab has the books opens them', async ({ page }) => {
  await page.addInitScript(() => {
    const { request } = LockManager.prototype
    LockManager.prototype.request = function (...args: unknown[]) {
      const answer = Reflect.apply(request, this, args)
      // The request is already made when the page's thread stands still for 1.5 seconds, so no
      // answer can be handled before then.
      for (const end = performance.now() + 1500; performance.now() < end; );
      return answer
    }
  })
  await page.goto('/')
  await expect(page.getByTestId('welcome-create')).toBeVisible()
})

test('a browser killed right after a save has it when it opens again', async ({ phone }) => {
  let page = await phone.open()
  await createGroup(page)
  // The second round saves into books that have themselves survived a kill.
  for (const name of ['RT 06 Anggrek', 'RT 07 Mawar']) {
    await rename(page, name)
    await phone.kill()
    page = await phone.open()
    await page.goto('/')
    await signIn(page, owner.username, owner.pin)
    await expect(page.getByRole('heading', { name })).toBeVisible()
  }
})

test('who comes back after the phone has closed the files can go on, and learns that a payment may be missing', async ({
  page,
  context,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 1 })
  await issueBills(page)
  const reason = page.getByText('HP menutup penyimpanan selagi aplikasi di latar belakang.')
  const warning = page.getByText('Catatan terakhir mungkin belum tersimpan')

  await choosePayer(page, 'A1')
  // Typed but not saved, so the warning about a missing payment has to stay away.
  await page.getByTestId('pay-amount').fill('1000')
  await putAwayUntilFilesAreClosed(page)
  await expect(reason).toBeVisible()
  await expect(warning).toBeHidden()
  await page.getByRole('button', { name: 'Buka lagi' }).click()
  await signIn(page, owner.username, owner.pin)

  await choosePayer(page, 'A1')
  await page.getByTestId('pay-save').click()
  // The payment has been saved by a tap but can still be undone when the files close; this time
  // the warning must appear.
  await expect(page.getByTestId('pay-undo-skip')).toBeVisible()
  await context.setOffline(true)
  await putAwayUntilFilesAreClosed(page)
  await expect(reason).toBeVisible()
  await expect(warning).toBeVisible()
  await page.getByRole('button', { name: 'Buka lagi' }).click()
  await signIn(page, owner.username, owner.pin)
  await choosePayer(page, 'A1')
  await expect(page.getByTestId('pay-save')).toBeVisible()
})

/** What an iPhone that is short of memory does to a program in the background. */
async function putAwayUntilFilesAreClosed(page: Page): Promise<void> {
  await page.workers()[0].evaluate(() => {
    const { prototype } = Reflect.get(self, 'FileSystemSyncAccessHandle')
    // Changing the prototype reaches handles that are already open, yet only in this worker; a new
    // one starts with working methods.
    for (const method of ['read', 'write', 'truncate', 'flush', 'getSize'])
      prototype[method] = () => {
        throw new DOMException('closed', 'InvalidStateError')
      }
  })
  await setInView(page, false)
  await setInView(page, true)
}

/**
 * Starts on the home. The confirmation is awaited, so a kill after this follows a save that the
 * program has already reported.
 */
async function rename(page: Page, name: string): Promise<void> {
  await openSettings(page, 'profile')
  await page.getByTestId('profile-name').fill(name)
  await page.getByTestId('profile-save').click()
  await expect(page.getByText('Profil disimpan')).toBeVisible()
}
