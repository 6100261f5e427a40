/*
 * Checks who gets in, and what they may do inside: the pause after wrong PINs, then the rights of
 * a treasurer and a collector. The second test looks at the screens and also goes past them:
 * `keepWorkerAtHand` leaves the page's worker on `window`, and `askWorker` puts questions to it
 * directly. The former has to come before the page is opened, since an init script acts on later
 * documents alone.
 */
import { expect, type Page, test } from '@playwright/test'
import { addStaff, createGroup, goBack, lock, openSettings, owner, signIn, typePin } from './steps'

test('five wrong PINs lock an officer out for 30 seconds', async ({ page }) => {
  test.slow() // the worker's clock can't be moved from here
  await createGroup(page)
  await lock(page)
  await page.getByTestId(`officer-${owner.username}`).click()
  for (let attempt = 1; attempt <= 5; attempt++) {
    await typePin(page, '9999')
    await expect(page.getByText('Username atau PIN salah')).toBeVisible()
    // Waits for the emptied pad, so that the next PIN's digits don't mix with those just refused.
    await expect(page.getByRole('img', { name: 'PIN terisi 0 digit' })).toBeVisible()
  }
  // Taken once the fifth refusal is on the screen, so the pause has already begun and can't end
  // later than this. If the next check takes 2 seconds, 28 are left to wait.
  const unlocksAt = Date.now() + 30_000
  // Even the right PIN is refused during the pause.
  await typePin(page, owner.pin)
  await expect(page.getByText('Terlalu banyak percobaan. Coba lagi dalam 30 detik.')).toBeVisible()
  await page.waitForTimeout(unlocksAt - Date.now())
  await typePin(page, owner.pin)
  await expect(page.getByTestId('home')).toBeVisible()
})

test('the owner adds a treasurer and a collector, who may do what their roles allow', async ({ page }) => {
  await keepWorkerAtHand(page)
  await createGroup(page)
  await openSettings(page, 'staff')
  await addStaff(page, 'Budi', 'CASHIER', '4321')
  await addStaff(page, 'Hendra', 'PETUGAS', '4321')
  await goBack(page)
  await goBack(page)

  await lock(page)
  await signIn(page, 'budi', '4321')
  await expect(page.getByText('Halo, Budi · Bendahara')).toBeVisible()
  await openSettings(page, 'billing')
  // A treasurer can open the billing settings but not change the greeting there.
  await expect(page.getByTestId('bs-greeting-SELAMAT')).toBeDisabled()
  await goBack(page)
  await goBack(page)

  await lock(page)
  await signIn(page, 'hendra', '4321')
  await openSettings(page)
  await expect(page.getByTestId('settings')).toBeVisible()
  for (const forbidden of ['settings-staff', 'settings-profile', 'owner-account-card'])
    await expect(page.getByTestId(forbidden)).toHaveCount(0)
  const refusal = { rule: { code: 'FORBIDDEN', message: 'Anda tidak memiliki akses untuk tindakan ini' } }
  // Hidden buttons are no protection by themselves: asked directly in the collector's session, the
  // worker has to refuse as well.
  expect(await askWorker(page, 'access', 'staffEditor', 'any')).toMatchObject({ failure: refusal })
  expect(await askWorker(page, 'access', 'activity', { days: 1 })).toMatchObject({ failure: refusal })
})

/** Somebody who knows browsers can ask the worker for what no screen offers. */
async function keepWorkerAtHand(page: Page): Promise<void> {
  await page.addInitScript(() => {
    window.Worker = class extends Worker {
      constructor(...args: ConstructorParameters<typeof Worker>) {
        super(...args)
        Object.assign(window, { worker: this })
      }
    }
  })
}

/**
 * Answers to the page's own questions reach this listener too, so the id picks out the right one.
 * All questions from here share the id -1: await one before asking the next.
 */
const askWorker = (page: Page, feature: string, entry: string, ...args: unknown[]) =>
  page.evaluate(
    question => {
      const { worker } = window as unknown as { worker: Worker }
      return new Promise(resolve => {
        worker.addEventListener('message', ({ data }) => data.id === question.id && resolve(data))
        worker.postMessage({ ask: question })
      })
    },
    { id: -1, feature, entry, args },
  )
