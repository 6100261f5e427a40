import { expect, type Page } from '@playwright/test'

/** What `createGroup` fills in; the owner signs in with these. */
export const owner = { username: 'sari', pin: '1234' }

/** From the first start to the home of a new group, with its owner signed in. */
export async function createGroup(page: Page, name = 'RT 05 Melati'): Promise<void> {
  await page.goto('/')
  await page.getByTestId('welcome-create').click()
  await fillGroupForm(page, { name, ownerName: 'Sari', ...owner, pinAgain: owner.pin })
  await page.getByTestId('terms-accept-box').check()
  await page.getByTestId('setup-create').click()
  await expect(page.getByTestId('home')).toBeVisible()
}

/** Fills in fields of the form for a new group, by their names. */
export async function fillGroupForm(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [field, text] of Object.entries(fields)) await page.getByTestId(`setup-${field}`).fill(text)
}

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

/** Ends the network for good, once the program is on the phone. */
export async function goOffline(page: Page): Promise<void> {
  await page.goto('/')
  await page.evaluate(() => navigator.serviceWorker.ready)
  await page.context().setOffline(true)
  await page.reload()
}
