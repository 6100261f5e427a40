/*
 * Sends bills through WhatsApp chats and checks that the progress counts only those whose chat was
 * really opened. Both tests start from the same three bills, of which one has a phone number, and
 * answer the chat's address themselves, so nothing leaves the browser. The first runs where a chat
 * opens in a window of its own, the second where it replaces the page and a receipt goes through
 * the share sheet.
 */
import { expect, type Page, test } from '@playwright/test'
import { choosePayer, createGroup, goBack, savePayment, setUpHouses } from './steps'

/** Ends where the bills of three houses are sent; only the first has a phone number. */
async function issueThreeBills(page: Page): Promise<void> {
  await createGroup(page)
  await setUpHouses(page, { A: 3 })
  await page.getByTestId('nav-members').click()
  await page.getByTestId('house-A-1').click()
  await page.getByTestId('member-edit').click()
  await page.getByTestId('mf-phone').fill('0812 3456 7890')
  await page.getByTestId('mf-save').click()
  // The form must be closed first, so that the step back leaves the house and not the form.
  await expect(page.getByTestId('member-form')).toBeHidden()
  await goBack(page)
  await page.getByTestId('nav-bills').click()
  await page.getByTestId('bills-issue-all').click()
  await page.getByTestId('bills-issue-ok').click()
}

test('bills go out one chat at a time, and only what was sent counts as sent', async ({ page, context }) => {
  // Set on the context, because the chat opens as a second page that a route on `page` would not
  // cover.
  await context.route(/^https:\/\/wa\.me/, route => route.fulfill({ body: 'chat' }))
  await issueThreeBills(page)
  const next = page.getByTestId('queue-next')
  const progress = page.getByTestId('queue-progress')
  await expect(next).toContainText('A-1')
  // Some browsers take the tap for over while the message is still being written.
  await page.evaluate(() => {
    const { open } = window
    // Fails once, with the `null` of a blocked window, and puts the real function back for the
    // next tap.
    window.open = () => {
      window.open = open
      return null
    }
    // Also refuses once. From then on it succeeds without touching the clipboard, which the
    // copying below relies on.
    navigator.clipboard.writeText = () => {
      navigator.clipboard.writeText = async () => {}
      return Promise.reject(new DOMException('No tap', 'NotAllowedError'))
    }
  })
  await next.click()
  await expect(page.getByText('Pesan siap dikirim')).toBeVisible()
  await expect(progress).toHaveText('0 dari 3 sudah dikirim')

  // Listens before the tap, as the window could otherwise open unnoticed. The number typed as 0812
  // 3456 7890 arrives as 6281234567890: 62 takes the place of the leading 0.
  const chat = page.waitForEvent('popup')
  await page.getByRole('button', { name: 'Buka WhatsApp' }).click()
  expect((await chat).url()).toMatch(/^https:\/\/wa\.me\/6281234567890\?text=.*A-1/)
  await expect(progress).toHaveText('1 dari 3 sudah dikirim')
  // Nobody knows their numbers: each text is copied for want of a share sheet, and lets the other pass.
  await next.filter({ hasText: 'A-2' }).click()
  await page.getByRole('button', { name: 'Salin', exact: true }).click()
  await expect(page.getByText('Teks tersalin')).toBeVisible()
  // The filter makes each tap wait until the button names that house, so this also checks that A-3
  // and A-2 take turns. Copying or passing leaves the count at 1.
  for (const house of ['A-3', 'A-2']) await next.filter({ hasText: house }).click()
  await expect(progress).toHaveText('1 dari 3 sudah dikirim')
})

test('from the home screen of an iPhone chats open in place, and a receipt goes out without a text beside it', async ({
  page,
}) => {
  await page.route(/^https:\/\/wa\.me/, route => route.fulfill({ status: 204 })) // the page stays, as there
  await page.addInitScript(() => {
    Object.assign(navigator, {
      standalone: true,
      canShare: () => true,
      share: async (content: ShareData) => void Object.assign(window, { shared: content }),
    })
    // A getter without a setter, so `Object.assign` would throw on it; a property on `navigator`
    // itself hides it.
    Object.defineProperty(navigator, 'userAgentData', { value: undefined })
    window.open = () => null
  })
  await issueThreeBills(page)
  const chat = page.waitForRequest(/^https:\/\/wa\.me\/6281234567890/)
  await page.getByTestId('queue-next').click()
  // A navigation of this same page, not a request in the background: with `window.open` giving
  // nothing, the chat has to open in place.
  expect((await chat).isNavigationRequest()).toBe(true)
  await expect(page.getByTestId('queue-progress')).toHaveText('1 dari 3 sudah dikirim')

  await goBack(page)
  await page.getByTestId('nav-home').click()
  await choosePayer(page, 'A1')
  await savePayment(page)
  await page.getByTestId(/^receipt-print-/).click()
  // Gives an empty list until something is shared. The exact match then rules out a `text` or
  // `title` beside the files.
  await expect.poll(() => page.evaluate('Object.keys(window.shared ?? {})')).toEqual(['files'])
})
