import { expect, type Locator, type Page, test } from '@playwright/test'
import axe from 'axe-core'
import { enterSample, goBack, lock, placeOf, signIn } from './steps'

/*
 * Opens whatever the home and the settings of the sample group offer. The entries are taken from the screen, so a new
 * one is visited by itself. TOUR_PICTURES=folder keeps a picture of each page, light and dark.
 */
const pictures = process.env.TOUR_PICTURES

const officers = [
  { role: 'treasurer', username: 'sari', colorScheme: 'light' },
  { role: 'chair', username: 'hendra', colorScheme: 'dark' },
  { role: 'collector', username: 'joko', colorScheme: 'light' },
] as const

// A trace would take a copy of the page at each of some hundred steps.
test.use({ viewport: { width: 360, height: 720 }, serviceWorkers: 'block', trace: 'off' })
test.describe.configure({ mode: 'parallel' })

for (const { role, username, colorScheme } of officers) {
  test(`the ${role} opens everything, and nothing is amiss`, async ({ page }) => {
    const faults: string[] = []
    page.on('pageerror', error => faults.push(String(error)))
    page.on('console', message => message.type() === 'error' && faults.push(message.text()))
    await page.emulateMedia({ colorScheme })
    await enterSample(page)
    await lock(page)
    await signIn(page, username, '9595')
    await page.evaluate(axe.source)

    const visited: string[] = []
    async function inspect(name: string): Promise<void> {
      visited.push(name)
      faults.push(...(await faultsOnScreen(page)).map(fault => `${name}: ${fault}`))
      if (pictures) await takePictures(page, `${role}-${visited.length + 100}-${name}`, colorScheme)
    }

    const tabs = await topPage(page).getByTestId(/^nav-/).all()
    for (const tab of tabs) {
      await tab.click()
      const name = (await tab.getAttribute('data-testid'))!
      await expect(page.getByTestId(name.replace('nav-', 'tab-'))).toBeVisible()
      await inspect(name)
    }
    await tabs[0].click()
    await visitEntries(page, page.getByTestId(/^tab-/).first(), inspect)
    await visitEntries(page, topPage(page).locator('header'), inspect)
    await page.getByTestId('home-menu').click()
    await page.getByTestId('home-menu-settings').click()
    await visitEntries(page, page.getByTestId('settings').locator('[data-scroll-area]'), inspect)

    expect(faults).toEqual([])
    expect(visited).toEqual(expect.arrayContaining(['home-sync', 'settings-support']))
  })
}

const topPage = (page: Page) => page.locator('main > div:first-child > div').last()

/** Taps each button of the area, inspects the page, dialog, tab or message that it brings, and comes back. */
async function visitEntries(page: Page, area: Locator, inspect: (name: string) => Promise<void>) {
  await expect(area).toBeVisible()
  const message = page.locator('[data-message-place] p')
  const place = () => placeOf(page)
  const start = await place()
  const buttons = area.getByRole('button', { disabled: false })
  const names = await buttons.evaluateAll(all =>
    all.map(({ dataset, textContent }) => dataset.testid ?? textContent),
  )
  const kinds = names.map(name => name.replace(/\d.*/, '')) // one house stands for its block
  for (const [index, name] of names.entries()) {
    if (kinds.indexOf(kinds[index]) < index) continue
    const said = (await message.allInnerTexts()).join()
    // By the keyboard: a tap would first wait for the shield against double taps to lift.
    await buttons.nth(index).press('Enter')
    const hasAnswered = async () =>
      (await place()) !== start || (await message.allInnerTexts()).some(text => !said.includes(text))
    await expect.poll(hasAnswered, { message: `${name} does something`, intervals: [30] }).toBe(true)
    await inspect(name)
    if ((await place()) === start) continue
    await goBack(page)
    await expect.poll(place, { message: `back from ${name}`, intervals: [30] }).toBe(start)
  }
}

/** A fault page, whatever scrolls sideways without being meant to, and the serious findings of axe-core. */
function faultsOnScreen(page: Page): Promise<string[]> {
  return topPage(page).evaluate(async top => {
    const ending = top.getAnimations({ subtree: true }).filter(a => a.effect?.getTiming().iterations === 1)
    for (const animation of ending) animation.finish() // half faded in, every text lacks contrast
    const frames = [document.documentElement, ...top.querySelectorAll('[data-page], [data-scroll-area]')]
    const checker = (window as unknown as { axe: typeof axe }).axe
    const { violations } = await checker.run(top, { resultTypes: ['violations'] })
    return [
      ...[...top.querySelectorAll('[data-testid="fault-page"], [role="alert"]')].map(
        fault => `says "${fault.textContent}"`,
      ),
      ...frames.filter(frame => frame.scrollWidth > frame.clientWidth).map(() => 'scrolls sideways'),
      ...violations
        .filter(({ impact }) => impact === 'serious' || impact === 'critical')
        .map(({ id, nodes }) => `${id} in ${nodes.length} places, such as ${nodes[0].html.slice(0, 160)}`),
    ]
  })
}

async function takePictures(page: Page, name: string, usual: 'light' | 'dark'): Promise<void> {
  for (const colorScheme of [usual === 'light' ? 'dark' : 'light', usual] as const) {
    await page.emulateMedia({ colorScheme })
    const path = `${pictures}/${colorScheme}/${name.replace(/\W+/g, '-').slice(0, 50)}.png`
    await page.screenshot({ path, animations: 'disabled' })
  }
}
