/*
 * Tries the program where something is lacking or refused: a secure context, a newer browser,
 * storage, the network, news of a file picker that was left, or downloads inside another app. Each
 * case is staged in the ordinary test browser, by an init script, a rerouted request or another
 * user agent, and has to be in place before the page is opened. The tests then look for the
 * sentence or the way out that a person is given.
 */
import { expect, test } from '@playwright/test'
import {
  createGroup,
  goBack,
  openSettings,
  owner,
  pickFile,
  setUpHouses,
  signIn,
  submitNewGroup,
} from './steps'

// Requests that a service worker handles would also pass by `page.route`, on which some of these
// tests rest.
test.use({ serviceWorkers: 'block' }) // a first visit, on which nothing has been kept yet

for (const [where, spoil, sentence] of [
  [
    'over plain http',
    "Object.defineProperty(window, 'isSecureContext', { value: false })",
    'diawali https://',
  ],
  ['in an old browser', 'delete window.MathMLElement', 'Peramban ini terlalu lama'],
])
  test(`${where} the program says why it can't run`, async ({ page }) => {
    await page.addInitScript(spoil)
    await page.goto('/')
    await expect(page.getByText(sentence)).toBeVisible()
    // The reason has to be given before any worker is started.
    expect(page.workers()).toEqual([])
  })

for (const [refusal, sentence] of [
  ['SecurityError', 'Peramban ini tidak bisa menyimpan data.'],
  ['QuotaExceededError', 'Penyimpanan HP ini penuh'],
])
  test(`a storage that answers with a ${refusal} is explained in Indonesian`, async ({ page }) => {
    // Init scripts run in pages, not in workers, so the refusal is written into the worker's file
    // as it is delivered. It stands before the worker's own code, to be there at the first call.
    await page.route(/assets\/worker-/, async route => {
      const response = await route.fetch()
      const refuse = `navigator.storage.getDirectory = () => Promise.reject(new DOMException('No.', '${refusal}'));`
      await route.fulfill({ response, body: refuse + (await response.text()) })
    })
    // In this case the page's locks refuse too; with a full storage they work as usual.
    if (refusal === 'SecurityError')
      await page.addInitScript(() => {
        LockManager.prototype.request = () => Promise.reject(new DOMException('No.', 'SecurityError'))
      })
    await page.goto('/')
    await expect(page.getByText(sentence)).toBeVisible()
  })

test('pages that the network kept back come with another try, which loads the program anew', async ({
  page,
}) => {
  // Only the home screen's files are held back. The program starts and the group is made, and the
  // failure shows when the home screen is wanted.
  const homePages = /dues-home-screen/
  await page.route(homePages, route => route.abort())
  await page.goto('/')
  await submitNewGroup(page)
  await expect(page.getByText('Ada yang tidak beres')).toBeVisible()
  await page.unroute(homePages)
  await page.getByRole('button', { name: 'Coba lagi' }).click()
  // The new start asks for a PIN again. That it is accepted shows that the group made before the
  // failure was kept.
  await signIn(page, owner.username, owner.pin)
})

test("a browser that doesn't tell that the picker was left still takes a photo afterwards", async ({
  page,
}) => {
  await page.addInitScript('delete HTMLElement.prototype.popover') // what tells such a browser
  await createGroup(page)
  await setUpHouses(page, { A: 1 })
  await page.getByTestId('home-expense').click()
  const camera = page.getByTestId('expense-camera')
  const picker = page.waitForEvent('filechooser')
  await camera.click()
  await picker
  // The first picker was left without a file, and the returning focus is the only sign the page
  // gets of it.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  // `force` taps without Playwright's wait for the button to be ready, which could hold up the
  // test if the page still took the picker for open.
  await camera.click({ force: true })
  await pickFile(page, 'expense-camera', 'public/icon-192.png')
  await expect(page.getByTestId('expense-photo')).toBeVisible()
})

test('Telegram gives itself out for Chrome; from there a backup leaves through its share sheet', async ({
  page,
}) => {
  // Takes the place of the share sheet: `canShare` agrees to everything, and `share` merely notes
  // the name of the first file in `window.shared`.
  await page.addInitScript(() => {
    const shared: string[] = []
    Object.assign(window, { TelegramWebview: {}, shared })
    navigator.canShare = () => true
    navigator.share = async content => void shared.push(content!.files![0].name)
  })
  await page.goto('/')
  await expect(page.getByTestId('open-in-browser')).toBeVisible()
  await submitNewGroup(page)
  await openSettings(page, 'backup')
  await page.getByTestId('backup-now').click()
  await page.getByTestId('backup-file').first().click()
  await page.getByTestId('backup-share').click()
  // The list must hold exactly this one name, so the export that follows is found at index 1. The
  // backup is shared with `.txt` after `.sqlite`.
  await expect.poll(() => page.evaluate('window.shared')).toEqual([expect.stringMatching(/\.sqlite\.txt$/)])
  await page.getByTestId('export-all').click()
  await expect.poll(() => page.evaluate('window.shared[1]')).toMatch(/\.zip$/)
})

test.describe('opened from a link in Facebook', () => {
  // The `wv` in this user agent is the mark of an Android WebView, and the only sign the program
  // gets here.
  test.use({
    userAgent:
      'Mozilla/5.0 (Linux; Android 13; SM-A045F; wv) AppleWebKit/537.36 Version/4.0 Chrome/125.0.0.0 Mobile Safari/537.36',
  })
  test('the program sends on to the browser, and promises no file', async ({ page }) => {
    await page.goto('/')
    await expect(page.getByTestId('open-in-browser')).toBeVisible()
    await submitNewGroup(page)
    await page.getByTestId('nav-members').click()
    await page.getByTestId('members-empty-import').click()
    await page.getByTestId('import-template').click()
    // A template can be neither downloaded nor shared here, so the tap has to bring an explanation
    // instead of nothing.
    await expect(page.getByText('berkas tidak bisa dibagikan')).toBeVisible()
    await goBack(page)
    await page.getByTestId('nav-home').click()
    await openSettings(page, 'backup')
    await expect(page.getByTestId('open-in-browser')).toBeVisible()
    // On the backup screen the way to a real browser takes the place of a button that couldn't
    // deliver its file.
    await expect(page.getByTestId('backup-now')).toBeHidden()
  })
})
