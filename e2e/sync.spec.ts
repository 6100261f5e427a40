/*
 * Runs one to three phones against a test server and checks that joining, payments and monthly
 * closings come together, even when a phone is killed or the server is off. Each further phone is
 * a page in a browser context of its own, or a separately started browser, so it shares nothing
 * with the first but the server. `joinCode`, and with it `join`, needs the first phone on the page
 * of the synchronisation, which is where `switchSyncOn` ends. The last test uses plain Playwright,
 * to see that a build without a server calls nobody.
 */
import { expect, type Page, test as withoutServer } from '@playwright/test'
import type { StandIn } from '../src/testing/server/stand-in'
import {
  choosePayer,
  createGroup,
  goBack,
  issueBills,
  letAMonthEnd,
  openSettings,
  owner,
  recordIncome,
  setInView,
  setUpHouses,
  signIn,
  switchSyncOn,
  takePayment,
} from './steps'
import { test } from './with-server'

test('a second phone joins, also when it is closed by force half-way; a third thinks better of it', async ({
  page,
  phone,
  browser,
  baseURL,
  server,
}) => {
  test.slow() // three phones, one of them started twice
  await createGroup(page)
  // Sixty houses make the books longer than the 500 entries of the first page, which `joinHalfWay`
  // needs to stop between two pages.
  await setUpHouses(page, { A: 60 })
  await switchSyncOn(page)

  await joinHalfWay(await phone.open(), await joinCode(page), server)
  await phone.kill()
  // Lifts the hold on the second page; otherwise the reopened phone could get stuck at the same
  // request.
  server.before = undefined
  const second = await phone.open()
  await second.goto('/')
  await signIn(second, owner.username, owner.pin)
  // No join code is typed this time, so the phone must have finished the join that the kill cut
  // off.
  await expect(second.getByTestId('home-bills-ready')).toContainText('60')
  await openSettings(second, 'sync')
  await expect(second.getByTestId('sync-device')).toContainText('A2')
  server.off = true
  await second.getByTestId('sync-now').click()
  await expect(second.getByTestId('sync-error')).toContainText('Server tidak bisa dihubungi')
  await phone.kill()
  server.off = false

  const third = await browser.newPage({ baseURL })
  // The new hold keeps this join unfinished, so that there is something to cancel.
  await joinHalfWay(third, await joinCode(page), server)
  await third.getByTestId('join-cancel').click()
  await third.getByTestId('confirm-ok').click()
  await expect(third.getByTestId('welcome-create')).toBeVisible()
  await createGroup(third, 'RT 07 Mawar')
  await third.close()
})

test('a payment that is still held back keeps the tab open, and leaves with whoever puts the phone away', async ({
  page,
  server,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 1 })
  await issueBills(page)
  await switchSyncOn(page)
  await expect(page.getByTestId('sync-pending')).toContainText('Tidak ada')
  await goBack(page)
  await choosePayer(page, 'A1')
  await page.getByTestId('pay-save').click()
  await expect(page.getByTestId('pay-undo-skip')).toBeVisible()
  // The wait begins before the close, as the dialog may come at once. Dismissing it keeps the tab
  // open.
  const asked = page.waitForEvent('dialog')
  await page.close({ runBeforeUnload: true })
  await (await asked).dismiss()
  // Hiding the page has to send the payment, though its undo was never skipped.
  await setInView(page, false)
  await expect.poll(() => server.log.versions().map(({ table }) => table)).toContain('bill_payments')
})

test('a payment that two phones note is asked about on the home, until one of the two is cancelled', async ({
  page,
  browser,
  baseURL,
  server,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 2 })
  await issueBills(page)
  await switchSyncOn(page)
  const second = await browser.newPage({ baseURL })
  await join(second, page)
  await goBack(page)

  server.off = true
  // With the server off, neither phone can learn of the other's payment, so the bill of A1 is paid
  // twice.
  for (const phone of [page, second]) await takePayment(phone, 'A1')
  server.off = false
  // The second phone goes first, so that its payment is on the server when the first phone syncs
  // and finds both.
  for (const phone of [second, page]) await syncFromHome(phone)
  await page.getByTestId('home-doubtful').click()
  await page.getByTestId('bill-dup-void').click()
  // Both payments are for house A1, so the A2 here is the second phone's. That payment is
  // cancelled, and the first phone's own stays.
  await page.getByTestId(/^bill-dup-KWT-A2-/).click()
  await page.getByTestId('bill-ask-text').fill('Dicatat di dua HP')
  await page.getByTestId('bill-ask-ok').click()
  await page.getByLabel('PIN Anda').fill(owner.pin)
  await page.getByRole('button', { name: 'Lanjut' }).click()
  await expect(page.getByTestId('bill-duplicate')).toHaveCount(0)
  await goBack(page)
  await expect(page.getByTestId('home-cash')).toContainText('Rp85.000')
  await expect(page.getByTestId('home-doubtful')).toHaveCount(0)
  // The first phone uploads the cancellation before the second one fetches it; the other way
  // round, the second would still show two payments.
  await syncFromHome(page)
  await syncFromHome(second)
  await expect(second.getByTestId('home-cash')).toContainText('Rp85.000')
  await expect(second.getByTestId('home-doubtful')).toHaveCount(0)
})

test('a closing that stands open on one phone keeps the count that another saves, but for what was typed on it', async ({
  page,
  browser,
  baseURL,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 1 })
  await page.getByTestId('nav-cash').click()
  await recordIncome(page, 200_000)
  await page.getByTestId('nav-home').click()
  await switchSyncOn(page)
  const second = await browser.newPage({ baseURL })
  await join(second, page)
  await goBack(page)
  for (const phone of [page, second]) {
    // Each phone has a worker, and so a clock, of its own: both must be moved ahead. Only then is
    // the return to view announced, after which the home must offer the closing.
    await letAMonthEnd(phone)
    await setInView(phone, true)
    await phone.getByTestId('home-close-due').click()
  }

  const counted = (phone: Page, place = 0) => phone.getByTestId(/^close-actual-/).nth(place)
  // The first phone types in its second field only. When the other phone's count of 195.000
  // arrives, the untouched first field must take it and the typed 0 must stay.
  await counted(page, 1).fill('0')
  await counted(second).fill('195000')
  await second.getByTestId('close-reason').fill('Uang kembalian kurang')
  await second.getByTestId('close-save-actual').click()
  await expect(counted(page)).toHaveValue('195.000')
  await expect(counted(page, 1)).toHaveValue('0')
  await page.getByTestId('close-publish').click()
  await page.getByTestId('close-no-opening').click()
  await page.getByTestId('close-publish-ok').click()
  await expect(page.getByTestId('close-status')).toContainText('Terbit, terkunci')
  await goBack(page)
  await expect(page.getByTestId('home-cash')).toContainText('Rp195.000')
})

withoutServer('a build without a server says so, and sends nothing', async ({ page, baseURL }) => {
  const sentence = 'Aplikasi versi ini belum punya server. Data tetap tersimpan di HP ini.'
  const calls: string[] = []
  page.context().on('request', request => {
    // Notes a call to `/api/` on the program's own host as well as whatever goes to another host.
    if (request.url().includes('/api/') || !request.url().includes(baseURL!)) calls.push(request.url())
  })
  await page.goto('/')
  await page.getByTestId('welcome-join').click()
  await expect(page.getByText(sentence)).toBeVisible()
  await expect(page.getByTestId('join-go')).toHaveCount(0)
  await goBack(page)
  await createGroup(page)
  await page.getByTestId('home-sync').click()
  await expect(page.getByText(sentence)).toBeVisible()
  await expect(page.getByTestId('sync-on')).toHaveCount(0)
  await goBack(page)

  await page.getByTestId('home-announce').click()
  await page.getByTestId('ann-new').click()
  await expect(page.getByTestId('ann-barrier')).toContainText(sentence)
  await page.getByTestId('ann-tpl-BANJIR').click()
  await expect(page.getByTestId('ann-body')).toHaveValue(/masuk rumah\.$/)
  await page.getByTestId('ann-send').click()
  await expect(page.getByText('Aplikasi tidak mengabari siapa pun')).toBeVisible()
  await page.getByTestId('ann-confirm').click()
  await expect(page.getByTestId('ack-barrier')).toContainText('lewat WhatsApp')
  await goBack(page)
  await goBack(page)

  await openSettings(page)
  await expect(page.getByTestId('settings-support')).toBeVisible()
  await expect(page.getByTestId('owner-account-card')).toHaveCount(0)
  await page.getByTestId('settings-link').click()
  await expect(page.getByTestId('link-settings')).toContainText(sentence)
  await expect(page.getByTestId('link-save')).toHaveCount(0)
  await goBack(page)
  await page.getByTestId('settings-profile').click()
  const tile = page.getByTestId(/^public-profile-tile-/)
  await expect(tile).toContainText(sentence)
  await tile.click()
  await expect(page.getByTestId('pp-list')).toContainText(sentence)
  await expect(page.getByTestId('pp-save')).toHaveCount(0)
  await goBack(page)
  await goBack(page)
  await page.getByTestId('settings-support').click()
  await expect(page.getByTestId('support-team-hours')).toHaveCount(0)
  await page.getByTestId('support-help-report').click()
  await expect(page.getByTestId('support-copy')).toBeVisible()
  expect(calls).toEqual([])
})

/**
 * Starts and ends on the home. Waiting for the message means that one phone's sync is over before
 * the next begins.
 */
async function syncFromHome(page: Page): Promise<void> {
  await page.getByTestId('home-sync').click()
  await page.getByTestId('sync-now').click()
  await expect(page.getByText('Data sudah sama dengan server')).toBeVisible()
  await goBack(page)
}

/** Brings a new phone into the group of the one that shows the page of the synchronisation, and signs in there. */
async function join(phone: Page, member: Page): Promise<void> {
  await phone.goto('/')
  await phone.getByTestId('welcome-join').click()
  await phone.getByLabel('Kode dari HP lain').fill(await joinCode(member))
  await phone.getByTestId('join-go').click()
  await signIn(phone, owner.username, owner.pin)
}

/**
 * Reads the code before its dialog is closed; the page of the synchronisation is then back, ready
 * to give another code.
 */
async function joinCode(page: Page): Promise<string> {
  await page.getByTestId('sync-add').click()
  const code = await page.getByTestId('sync-join-code').innerText()
  await page.getByRole('button', { name: 'Selesai' }).click()
  return code
}

/** The first page of the books arrives; the answer to the second never comes. */
async function joinHalfWay(page: Page, code: string, server: StandIn): Promise<void> {
  await page.goto('/')
  await page.getByTestId('welcome-join').click()
  await page.getByLabel('Kode dari HP lain').fill(code)
  // Set before the join starts, so that the second request can't slip through. Its promise never
  // settles; for all other addresses the hook gives `false`.
  server.before = (_, { url }) => url.endsWith('/pull?cursor=500') && new Promise(() => {})
  await page.getByTestId('join-go').click()
  await expect(page.getByTestId('join-progress')).toContainText('500 dari')
}
