import { type Download, expect, type FileChooser, type Page } from '@playwright/test'

/** What `createGroup` fills in; the owner signs in with these. */
export const owner = { username: 'sari', pin: '1234' }

/** From the first start to the home of a new group, with its owner signed in. */
export async function createGroup(page: Page, name = 'RT 05 Melati'): Promise<void> {
  await page.goto('./')
  await submitNewGroup(page, name)
  await expect(page.getByTestId('home')).toBeVisible()
}

/** From the welcome to the tap that creates the group. */
export async function submitNewGroup(page: Page, name = 'RT 05 Melati'): Promise<void> {
  await page.getByTestId('welcome-create').click()
  await fillGroupForm(page, { name, ownerName: 'Sari', ...owner, pinAgain: owner.pin })
  await page.getByTestId('terms-accept-box').check()
  await page.getByTestId('setup-create').click()
}

/** Fills in fields of the form for a new group, by their names. */
export async function fillGroupForm(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [field, text] of Object.entries(fields)) await page.getByTestId(`setup-${field}`).fill(text)
}

/** Gives a new group its houses, from 1 to the number of each block, with the three usual fees from this month on. */
export async function setUpHouses(page: Page, blocks: Record<string, number>): Promise<void> {
  await page.getByTestId('home-setup-go').click()
  for (const [place, [block, last]] of Object.entries(blocks).entries()) {
    if (place > 0) await page.getByTestId('setup-block-add').click()
    await page.getByTestId(`setup-block-${place}`).fill(block)
    await page.getByTestId(`setup-to-${place}`).fill(String(last))
  }
  await page
    .getByTestId(/^setup-first-/)
    .first()
    .click()
  await page.getByTestId('setup-save').click()
  await expect(page.getByTestId('home-bills-ready')).toBeVisible()
}

/** Issues the month's bills and comes back to the home. */
export async function issueBills(page: Page): Promise<void> {
  await page.getByTestId('home-bills-ready').click()
  await page.getByTestId('bills-issue-all').click()
  await page.getByTestId('bills-issue-ok').click()
  await expect(page.getByRole('heading', { name: 'Kirim tagihan' })).toBeVisible()
  await goBack(page)
  await page.getByTestId('nav-home').click()
}

/** How much is open above the first page, and which of its tabs shows. */
export const placeOf = (page: Page): Promise<string> =>
  page.evaluate(() => {
    const openTab = document.querySelector('nav [aria-current="true"]')?.textContent
    return `${document.querySelectorAll('main > div:first-child > div').length - 1} ${openTab}`
  })

/**
 * The phone's back button: one press, and a look at what it did. Playwright's own `goBack` isn't that button. It looks
 * up an entry of the history and then goes there, so it does nothing if the program's own step back came first.
 */
export async function goBack(page: Page): Promise<void> {
  const before = await placeOf(page)
  await page.evaluate(() => setTimeout(() => history.back())) // once the program knows that what is in sight was drawn
  await expect.poll(() => placeOf(page), { message: 'back leads on', intervals: [30] }).not.toBe(before)
}

/** From the home to the payment form of a house, such as "A1". */
export async function choosePayer(page: Page, house: string): Promise<void> {
  await page.getByTestId('home-receive').click()
  await page.getByTestId(new RegExp(`^pay-room-${house}-`)).click()
}

/** From the home, a house pays its bill in cash; ends on the home. */
export async function takePayment(page: Page, house: string): Promise<void> {
  await choosePayer(page, house)
  await savePayment(page)
  await page.getByTestId('pay-close').click()
}

/** On the payment form, from the filled-in fields to the recorded payment. */
export async function savePayment(page: Page): Promise<void> {
  await page.getByTestId('pay-save').click()
  await page.getByTestId('pay-undo-skip').click()
  await expect(page.getByTestId('pay-done')).toBeVisible()
}

/** On the cash tab: other income, into the first fund. */
export async function recordIncome(page: Page, amount: number, method = 'CASH'): Promise<void> {
  await page.getByTestId('cash-income').click()
  await page.getByTestId('income-amount').fill(String(amount))
  await page
    .getByTestId(/^income-fund-/)
    .first()
    .click()
  await page.getByTestId(`income-method-${method}`).click()
  await page.getByTestId('income-save').click()
  await expect(page.getByTestId('income-form')).toBeHidden()
}

/**
 * A step back of the program's own may be on its way just then, as something has closed. It ends the reload, and people ask
 * for it once more.
 */
export const reload = (page: Page): Promise<void> => expect(() => page.reload({ timeout: 30_000 })).toPass()

/** Picks the officer on the sign-in screen and types the PIN; ends on the home. */
export async function signIn(page: Page, username: string, pin: string): Promise<void> {
  await page.getByTestId(`officer-${username}`).click()
  await typePin(page, pin)
  await expect(page.getByTestId('home-menu')).toBeVisible() // a collector's home is another one
}

export async function typePin(page: Page, pin: string): Promise<void> {
  for (const digit of pin) await page.getByTestId(`pin-${digit}`).click()
  await page.getByTestId('pin-ok').click()
}

/** Hands the phone to the next officer. */
export async function lock(page: Page): Promise<void> {
  await page.getByTestId('home-menu').click()
  await page.getByTestId('home-menu-lock').click()
}

/** From the home into the settings and on to one of their pages. */
export async function openSettings(page: Page, entry?: string): Promise<void> {
  await page.getByTestId('home-menu').click()
  await page.getByTestId('home-menu-settings').click()
  if (entry) await page.getByTestId(`settings-${entry}`).click()
}

/** From the home; ends there. Cash then belongs to a shift that its officer opens. */
export async function keepShifts(page: Page): Promise<void> {
  await openSettings(page, 'billing')
  await page.getByTestId('cash-mode-SHIFT').check()
  await page.getByTestId('bs-save').click()
  await expect(page.getByTestId('settings')).toBeVisible()
  await goBack(page)
}

/** In answer to money that needs one; ends where it is to be saved once more. */
export async function openAskedShift(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Buka shift' }).click()
  await page.getByTestId('shift-open').click()
  await expect(page.getByTestId('shift-running')).toBeVisible()
  await goBack(page)
}

/** On the page of the officers. The newcomer's username is the name in lower case. */
export async function addStaff(page: Page, name: string, role: string, pin: string): Promise<void> {
  await page.getByTestId('staff-add').click()
  await page.getByTestId('staff-name').fill(name)
  await page.getByTestId('staff-username').fill(name.toLowerCase())
  await page.getByTestId(`role-${role}`).check()
  await page.getByTestId('staff-pin').fill(pin)
  await page.getByTestId('staff-repeatedPin').fill(pin)
  await page.getByTestId('staff-save').click()
  await expect(page.getByTestId(`staff-${name.toLowerCase()}`)).toBeVisible()
}

/** From the owner's home to the home of a new treasurer, who needs approvals where the owner needs none. */
export async function passToTreasurer(page: Page, name: string, pin: string): Promise<void> {
  await openSettings(page, 'staff')
  await addStaff(page, name, 'CASHIER', pin)
  await goBack(page)
  await goBack(page)
  await lock(page)
  await signIn(page, name.toLowerCase(), pin)
}

/** The books go by the worker's clock, which the page's doesn't reach. */
export const letAMonthEnd = (page: Page): Promise<void> =>
  page.workers()[0].evaluate(() => {
    const ahead = 31 * 86_400_000
    globalThis.Date = new Proxy(Date, {
      construct: (Real, args) => Reflect.construct(Real, args.length > 0 ? args : [Real.now() + ahead]),
    })
  })

/** The phone is put away, or taken up again. */
export const setInView = (page: Page, inView: boolean): Promise<void> =>
  page.evaluate(hidden => {
    Object.defineProperty(document, 'hidden', { value: hidden, configurable: true })
    document.dispatchEvent(new Event('visibilitychange'))
  }, !inView)

/** In the dialog that asks for the chair. */
export async function approveAsOwner(page: Page): Promise<void> {
  await page.getByTestId('ketua-user').fill(owner.username)
  await page.getByTestId('ketua-pin-field').fill(owner.pin)
  await page.getByTestId('ketua-ok').click()
}

/** From the home; ends on the page of the synchronisation, with this as the group's first phone. */
export async function switchSyncOn(page: Page): Promise<void> {
  await page.getByTestId('home-sync').click()
  await page.getByTestId('sync-on').click()
  await expect(page.getByTestId('sync-device')).toContainText('A1')
}

type Files = Parameters<FileChooser['setFiles']>[0]

export async function pickFile(page: Page, button: string, file: Files): Promise<void> {
  const chooser = page.waitForEvent('filechooser')
  await page.getByTestId(button).click()
  await (await chooser).setFiles(file)
}

export async function downloadOf(page: Page, button: string): Promise<Download> {
  const downloading = page.waitForEvent('download')
  await page.getByTestId(button).click()
  return downloading
}

/** Ends the network for good, once the program is on the phone. */
export async function goOffline(page: Page): Promise<void> {
  await page.goto('/')
  await page.evaluate(() => navigator.serviceWorker.ready)
  await page.context().setOffline(true)
  await page.reload()
}

/** From the first start to the home of the sample group, with its treasurer signed in. */
export async function enterSample(page: Page): Promise<void> {
  await page.goto('./')
  await page.getByTestId('vivov-sample-open').click()
  await expect(page.getByTestId('vivov-sample-ribbon')).toBeVisible()
}
