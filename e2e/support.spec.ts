/*
 * Follows a report from a failed action to the team's reply, and checks when an emergency push
 * becomes a notification. The tests read and answer the tickets directly on the test server, while
 * pushes go through the browser's debugging protocol to the real service worker. `deliverPush`
 * takes the origin from the page, which must therefore have the program open.
 */
import { expect, type Page } from '@playwright/test'
import { createGroup, goBack, lock, openSettings, owner } from './steps'
import { test } from './with-server'

/** Hands a message to the service worker, as the browser's push service would. */
async function deliverPush(page: Page, data: Record<string, string>): Promise<void> {
  await page.evaluate(() => navigator.serviceWorker.ready)
  const browser = await page.context().newCDPSession(page)
  // The listener comes before `ServiceWorker.enable`, since enabling is what makes the browser
  // report its registrations. An empty report is passed over until one names a registration.
  const registered = new Promise<string>(resolve =>
    browser.on(
      'ServiceWorker.workerRegistrationUpdated',
      ({ registrations: [first] }) => first && resolve(first.registrationId),
    ),
  )
  await browser.send('ServiceWorker.enable')
  const message = { origin: new URL(page.url()).origin, data: JSON.stringify({ title: 'Kabar', data }) }
  await browser.send('ServiceWorker.deliverPushMessage', { ...message, registrationId: await registered })
}

test("from an error's bar to the team's answer", async ({ page, server }) => {
  await createGroup(page)
  await page.evaluate(() => {
    const { postMessage } = Worker.prototype
    // Only a message whose `ask.entry` is `lock` fails; all others still reach the worker, so the
    // program can go on to report the failure.
    Worker.prototype.postMessage = function (message) {
      if (message.ask?.entry === 'lock') throw new Error('kunci macet')
      postMessage.call(this, message)
    }
  })
  await page.getByTestId('home-menu').click()
  await page.getByTestId('home-menu-lock').click()
  await page.getByRole('button', { name: 'Laporkan' }).click()
  await expect(page.getByTestId('support-story')).toHaveValue('Muncul pesan: Terjadi kesalahan: kunci macet')
  // The first attempt lacks a phone number and must be refused; the second goes through.
  await page.getByTestId('support-send').click()
  await expect(page.getByTestId('support-error')).toContainText('Isi nomor WhatsApp')
  await page.getByTestId('support-whatsapp').fill('0812 3456 7890')
  await page.getByTestId('support-diag').click()
  await expect(page.getByTestId('support-diag-text')).toContainText('kunci macet')
  await page.getByTestId('support-send').click()
  await expect(page.getByTestId('support-done-text')).toContainText('Laporan terkirim')
  await page.getByTestId('support-done-view').click()
  await expect(page.getByTestId('support-status')).toHaveText('Diterima')
  await goBack(page)

  // The number given by the server ties together the reply, the push and the row in the list.
  const [{ number, category }] = server.support.tickets
  expect(category).toBe('APP_ERROR')
  server.support.reply(number, 'Sudah kami perbaiki.')
  await deliverPush(page, { type: 'support_reply', number })
  await expect(page.getByText(`Tim Lumeka membalas laporan ${number}.`)).toBeVisible()
  await page.getByRole('button', { name: 'Lihat', exact: true }).click()
  await expect(page.getByTestId('support-ticket')).toContainText('Sudah kami perbaiki.')
  await page.getByTestId('support-close').click()
  await expect(page.getByTestId('support-reopen')).toBeVisible()
  await goBack(page)
  await openSettings(page, 'support')
  await expect(page.getByTestId('support-help-list')).toContainText('1 laporan')
  await page.getByTestId('support-help-list').click()
  await expect(page.getByTestId(`support-row-${number}`)).toContainText('Selesai')
})

test('an emergency shows on the phone while nobody is signed in', async ({ page, context }) => {
  // Without this permission the service worker couldn't show a notification.
  await context.grantPermissions(['notifications'])
  await createGroup(page)
  const notifications = () =>
    page.evaluate(async () => {
      const shown = await (await navigator.serviceWorker.ready).getNotifications()
      return shown.map(({ title }) => title)
    })
  // This first push comes while the owner is signed in and must leave no notification. The same
  // push after the lock must leave exactly one, so `Kabar` is expected once and not twice.
  await deliverPush(page, { type: 'vivov_emergency' })
  await lock(page)
  await expect(page.getByTestId(`officer-${owner.username}`)).toBeVisible()
  expect(await notifications()).toEqual([])
  await deliverPush(page, { type: 'vivov_emergency' })
  await expect.poll(notifications).toEqual(['Kabar'])
})
