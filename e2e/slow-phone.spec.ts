/*
 * Repeats what impatient people do on slow phones: tapping on, going back too early, choosing and
 * saving in one breath, losing the program below the camera. Such moments are too short for
 * Playwright's own clicks, which wait until an element is ready, so many taps are made by code
 * inside the page. Preparation mostly runs at full speed and `slowDown` comes just before the part
 * that matters. The checks then look at what was saved: one entry, the last choice, or nothing at
 * all.
 */
import { expect, type Page, test } from '@playwright/test'
import {
  addStaff,
  choosePayer,
  createGroup,
  goBack,
  issueBills,
  lock,
  openSettings,
  owner,
  pickFile,
  savePayment,
  setUpHouses,
  signIn,
  takePayment,
} from './steps'

async function slowDown(page: Page): Promise<void> {
  const browser = await page.context().newCDPSession(page)
  // Makes the processor six times slower for this page. It goes through the DevTools protocol, so
  // it needs Chromium.
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 6 })
}

test('whoever taps on until a form closes has saved it once', async ({ page }) => {
  await createGroup(page)
  await setUpHouses(page, { A: 1 })
  await page.getByTestId('nav-cash').click()
  await slowDown(page)
  const form = page.getByTestId('transfer-form')
  // What React draws first, the closed form or its button's end, goes round with each change on screen.
  for (let saved = 0; saved < 12; saved++) {
    await page.getByTestId('cash-transfer').click()
    const from = form.getByRole('button', { name: 'Tunai Bendahara' }).first()
    // Even rounds tap once and odd rounds twice, which varies the number of changes on screen
    // before the save.
    for (let taps = 0; taps <= saved % 2; taps++) await from.click()
    await page.getByTestId('transfer-amount').fill('1000')
    // Each message taps the button and posts the next one, so the taps continue without a pause
    // until the button has left the page. Messages aren't held back as repeated timers are, so
    // they fit into shorter gaps.
    await page.getByTestId('transfer-save').evaluate((button: HTMLElement) => {
      const { port1, port2 } = new MessageChannel() // between any two steps of React
      port1.onmessage = () => {
        if (!button.isConnected) return
        button.click()
        port2.postMessage(0)
      }
      port2.postMessage(0)
    })
    await expect(form).toBeHidden()
  }
  // 12 transfers of 1,000 each. A single one saved twice would already make it 13,000.
  await expect(page.getByTestId('cash-total')).toContainText('Tunai Bendahara-Rp12.000')
})

/** As long as a cheap phone needs for a photo of its camera. */
const readPhotosSlowly = (page: Page) =>
  page.evaluate(() => {
    // Keeps the real function, which still does the reading after the delay; a file that is no
    // picture therefore still fails, only later.
    const read = window.createImageBitmap.bind(window)
    const readLater = async (file: Blob) => {
      await new Promise(resolve => setTimeout(resolve, 2500))
      return read(file)
    }
    window.createImageBitmap = readLater as typeof createImageBitmap
  })

test('what was chosen right before "Simpan" is saved with it: the fund, and a photo that is still being read; if that fails, or the person goes on filling in, nothing is', async ({
  page,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 1 })
  await page.getByTestId('home-expense').click()
  const form = page.getByTestId('expense-form')
  await page.getByTestId('expense-amount').fill('20000')
  await page.getByTestId('expense-category-LAIN').click()
  await page.getByTestId('expense-otherPurpose').fill('Sapu')
  await form.getByRole('button', { name: 'Kas umum' }).click()
  await form.getByRole('button', { name: 'Tunai Bendahara' }).click()
  await readPhotosSlowly(page)
  // Not a picture, and that comes out only after 2.5 seconds. The save tapped in the meantime has
  // to be given up with the error, leaving the form open and its button usable.
  await pickFile(page, 'expense-gallery', 'package.json')
  await page.getByTestId('expense-save').click()
  await expect(
    page.getByText('Gambar ini tidak terbaca. Pilih foto JPG, atau ambil foto baru.'),
  ).toBeVisible()
  await expect(page.getByTestId('expense-save')).toBeEnabled()
  await pickFile(page, 'expense-gallery', 'public/icon-512.png')
  await page.getByTestId('expense-save').click()
  // Goes back while the save still waits for the photo. Choosing to go on filling in must cancel
  // that save, or the form would close under the person's hands.
  await goBack(page)
  await page.getByRole('button', { name: 'Lanjut isi' }).click()
  await expect(page.getByTestId('expense-photo')).toBeVisible()

  await slowDown(page)
  // 192 pixels wide where the photo before it had 512, so the width at the end tells which of the
  // two was saved.
  await pickFile(page, 'expense-gallery', 'public/icon-192.png')
  const { takesText, behind } = await form.evaluate(async element => {
    // Lets one timer pass, so that the page can react between two steps but gets no more time than
    // that.
    const drawn = () => new Promise(resolve => setTimeout(resolve))
    const find = (testId: string) => element.querySelector<HTMLElement>(`[data-testid=${testId}]`)!
    const fund = [...element.querySelectorAll('button')].find(
      ({ textContent }) => textContent === 'Dana keamanan',
    )
    // Replaces the fund chosen earlier right before the save, which has to take the new one.
    fund!.click()
    await drawn()
    const { x, y } = find('expense-save').getBoundingClientRect()
    // `detail: 1` marks a click by mouse or finger; one made by `click()` or the keyboard carries
    // 0. The point lies 20 pixels inside the button's corner and is used again below.
    const finger = { bubbles: true, detail: 1, clientX: x + 20, clientY: y + 20 }
    find('expense-save').dispatchEvent(new MouseEvent('click', finger))
    await drawn()
    // While the save is under way the form must take no more typing: the focus is tried, and has
    // to fail.
    find('expense-note').focus()
    const takesText = document.activeElement === find('expense-note')
    while (element.isConnected) await drawn()
    // Looks at the same point as soon as the form is gone, before another tap could land. `null`
    // means that no button lies there.
    return { takesText, behind: document.elementFromPoint(finger.clientX, finger.clientY)!.closest('button') }
  })
  await page.getByTestId('nav-cash').click()
  await page
    .getByTestId(/^book-/)
    .filter({ hasText: 'Sapu' })
    .click()
  await expect(page.getByText('Dana keamanan · dari Tunai Bendahara')).toBeVisible()
  await expect(page.getByRole('img', { name: 'Foto nota' })).toHaveJSProperty('naturalWidth', 192)
  expect(takesText).toBe(false)
  expect(behind, 'what the next tap of an impatient finger meets').toBeNull()
})

test('whoever taps on after opening the payment saves none; the board two pages below learns of the one that is saved', async ({
  page,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 1 })
  await issueBills(page)
  await page.getByTestId('nav-members').click()
  await page.getByTestId('house-A-1').click()
  const { x, y, width, height } = (await page.getByTestId('member-pay').boundingBox())!
  const place = [x + width / 2, y + height / 2] as const
  // Not awaited here: the loop must already be waiting in the page when the mouse opens the
  // payment.
  const tappingOn = page.evaluate(async place => {
    const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
    while (!document.querySelector('[data-testid=pay-save]')) await wait(5) // it stands in the same place
    // Four taps, 200 ms apart, starting when the save button appears. All of them must be ignored
    // although they hit its place.
    for (let again = 0; again < 4; again++) {
      const hit = document.elementFromPoint(...place) as HTMLElement
      // `click()` alone sends no pointer events, which a finger would, so the press is sent first.
      hit.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
      hit.click()
      await wait(200)
    }
  }, place)
  await page.mouse.click(...place)
  await tappingOn
  await page.getByTestId('pay-amount').fill('50000')
  await savePayment(page)
  await expect(page.getByTestId('pay-done')).toContainText('Rp50.000')
  await page.getByTestId('pay-close').click()
  await expect(page.getByTestId('pay-done')).toBeHidden()
  await goBack(page)
  // Only 50,000 of the bill is paid, so the house is partly paid. The board was open below the
  // whole time and has to learn of it without a reload.
  await expect(page.getByTestId('house-A-1')).toHaveAttribute('data-state', 'SEBAGIAN')
})

test('ways to pay that are tapped right after one another are all switched', async ({ page }) => {
  await createGroup(page)
  await openSettings(page, 'payments')
  const switches = page.getByTestId(/^pay-method-(TRANSFER|QRIS_STATIC)$/)
  await expect(switches).toHaveCount(2)
  // Both taps fall into one task, with no drawing or saving in between. If the second started from
  // the settings of before, it would switch the first one back.
  await switches.evaluateAll((both: HTMLElement[]) => {
    for (const one of both) one.click()
  })
  for (const one of await switches.all()) await expect(one).not.toBeChecked()
})

test('a tab that opens again never shows the money of before', async ({ page }) => {
  await createGroup(page)
  await setUpHouses(page, { A: 1 })
  await issueBills(page)
  await page.getByTestId('nav-cash').click()
  const total = page.getByTestId('cash-total')
  // The tab has to be opened once before the payment: only then does it hold an old amount, Rp0,
  // that could show up again.
  await expect(total).toContainText('Saldo kasRp0')
  await page.getByTestId('nav-home').click()
  await takePayment(page, 'A1')
  await slowDown(page)
  // Looks at the card in each frame and keeps its text from the first one in which it is visible.
  // The title isn't written again after that, so an old amount can't be corrected before the
  // check.
  await total.evaluate(card => {
    function watch() {
      if (card.checkVisibility()) document.title = card.textContent
      else requestAnimationFrame(watch)
    }
    watch()
  })
  await page.getByTestId('nav-cash').click()
  await expect(page).toHaveTitle(/^Saldo kasRp85.000/)
})

test('back during a payment that can still be undone asks first; pressed as a form closes, it leaves the program open', async ({
  page,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 1 })
  await issueBills(page)
  await choosePayer(page, 'A1')
  await page.getByTestId('pay-save').click()
  // The save was tapped, but the payment can still be undone. Going back now must ask, and take
  // the undo away, so that nothing is settled while the question is open.
  await goBack(page)
  await expect(page.getByText('Buang isian ini?')).toBeVisible()
  await expect(page.getByTestId('pay-undo')).toBeHidden()
  await page.getByRole('button', { name: 'Lanjut isi' }).click()
  await savePayment(page)
  await page.getByTestId('pay-close').click()

  await slowDown(page)
  await page.getByTestId('home-expense').click()
  await page.getByTestId('expense-amount').fill('20000')
  await page.getByTestId('expense-category-LAIN').click()
  await page.getByTestId('expense-otherPurpose').fill('Sapu')
  const form = page.getByTestId('expense-form')
  await form.getByRole('button', { name: 'Kas umum' }).click()
  await form.getByRole('button', { name: 'Tunai Bendahara' }).click()
  // Started before the save and awaited after it. It goes back the moment the form leaves the
  // page, when the program may be taking its own step back in the history.
  const pressing = form.evaluate(async element => {
    while (element.isConnected) await new Promise(resolve => setTimeout(resolve))
    history.back()
  })
  await page.getByTestId('expense-save').click()
  await pressing
  await expect(page.getByTestId('home-expense')).toBeVisible()
  // A step that came late could close the form opened below, so the history has to settle first.
  await page.waitForTimeout(1000) // until the program has taken its own steps back
  await page.getByTestId('home-expense').click()
  await expect(form).toBeVisible()
})

test('whose form was lost as the phone ended the program below its camera is told so once, and nobody else', async ({
  page,
  context,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 1 })
  await openSettings(page, 'staff')
  await addStaff(page, 'Budi', 'CASHIER', '4321')
  await goBack(page)
  await goBack(page)

  const openCamera = async (page: Page) => {
    await page.getByTestId('home-expense').click()
    // Waits for the picker and never answers it, so the page stays as it is while a camera is
    // open.
    const picker = page.waitForEvent('filechooser')
    await page.getByTestId('expense-camera').click()
    await picker
  }
  const endProgram = async (page: Page) => {
    const ended = page.waitForEvent('crash')
    // The command ends the process that should answer it, so its reply isn't awaited and its error
    // is dropped. The `crash` event tells when it is done.
    void (await context.newCDPSession(page)).send('Page.crash').catch(() => {})
    await ended
    await page.close()
    // Same context, so what was stored before the end is there again, while the form is lost.
    const next = await context.newPage()
    await next.goto('/')
    return next
  }
  const told = (page: Page) => page.getByTestId('photo-lost')

  await openCamera(page)
  let next = await endProgram(page)
  // Someone else signs in first. He must not be told, and his visit must not use up the message
  // meant for the owner.
  await signIn(next, 'budi', '4321')
  // `toBeHidden` would pass at once, before a message had time to appear.
  await next.waitForTimeout(500)
  await expect(told(next)).toBeHidden()
  await lock(next)
  await signIn(next, owner.username, owner.pin)
  await expect(told(next)).toContainText('Foto tadi, dan isian yang belum disimpan, hilang.')
  await next.getByRole('button', { name: 'Tutup' }).click()

  // Back from the camera without a photo; ended later.
  await openCamera(next)
  // What the browser sends when a picker is closed without a file. From then on no photo is
  // awaited, so a later end of the program is no reason for the message.
  await next.locator('input[type=file]').dispatchEvent('cancel')
  next = await endProgram(next)
  await signIn(next, owner.username, owner.pin)
  await next.waitForTimeout(500)
  await expect(told(next)).toBeHidden()
})
