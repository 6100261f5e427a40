/*
 * Checks what pages have in common rather than one feature: what is in sight on a small screen,
 * where the focus goes, how messages and dialogs behave, and what happens to input that isn't
 * saved or isn't finished. Each test makes a group with houses through the shared steps and then
 * uses ordinary pages for the trial. The results are read from the browser itself, such as its
 * viewport, focus, styles and history, so many checks depend on the moment at which they are made.
 */
import { expect, test } from '@playwright/test'
import {
  choosePayer,
  createGroup,
  goBack,
  issueBills,
  lock,
  openSettings,
  owner,
  passToTreasurer,
  recordIncome,
  savePayment,
  setUpHouses,
} from './steps'

test('on a small phone lists and warnings are in sight, and back leads to the first tab', async ({
  page,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 4 })
  await issueBills(page)
  await page.getByTestId('nav-bills').click()
  // `toBeInViewport` doesn't scroll, whereas a click does, so each of these checks comes before
  // anything that would bring the element into view by itself. 0.99 stands for the whole of it,
  // with room for rounding.
  await expect(page.getByTestId(/^bill-A3-/)).toBeInViewport({ ratio: 0.99 })

  await page.setViewportSize({ width: 360, height: 640 })
  await expect(page.getByTestId(/^bill-A1-/)).toBeInViewport({ ratio: 0.5 })
  await page.getByTestId('nav-members').click()
  await expect(page.getByTestId('house-A-1')).toBeInViewport({ ratio: 0.99 })
  await goBack(page)
  await choosePayer(page, 'A1')
  await page.getByTestId('pay-prepay-1').click()
  await expect(page.getByTestId('pay-prepay-note')).toBeInViewport({ ratio: 0.99 })
  // An amount this large brings up the hint, which has to be in sight without scrolling, like the
  // note before it.
  await page.getByTestId('pay-amount').fill('850000')
  await expect(page.getByTestId('pay-hint')).toBeInViewport({ ratio: 0.99 })
  await savePayment(page)
  await page.getByTestId('pay-close').click()
  await page.getByTestId('nav-cash').click()
  await expect(page.getByTestId(/^book-/).first()).toBeInViewport({ ratio: 0.5 })
})

test("a wrong PIN leaves the chair's dialog open, and no message is left for the next officer", async ({
  page,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 1 })
  // From here on the treasurer is at work, so moving money between funds asks for the chair's
  // username and PIN.
  await passToTreasurer(page, 'Budi', '4321')

  await page.getByTestId('nav-cash').click()
  await page.getByTestId('cash-move').click()
  // The last fund for one side and the first for the other, so that the two differ whatever the
  // funds are called.
  await page.getByTestId('move-from').getByRole('button').last().click()
  await page.getByTestId('move-to').getByRole('button').first().click()
  await page.getByTestId('move-amount').fill('1000')
  await page.getByTestId('move-reason').fill('Santunan duka')
  await page.getByTestId('move-save').click()
  const pin = page.getByTestId('ketua-pin-field')
  await expect(pin).toHaveJSProperty('type', 'text') // or the browser would offer to keep it
  // As a field of type text would show the digits, the dots have to come from the style.
  await expect(pin).toHaveCSS('-webkit-text-security', 'disc')
  await page.getByTestId('ketua-user').fill(owner.username)
  await pin.fill('9999')
  await pin.press('Enter')
  await expect(page.getByRole('dialog')).toContainText('Username atau PIN Ketua salah')
  // Types after whatever is in the field, where `fill` would replace it. The right PIN therefore
  // gets through only if the wrong one was cleared.
  await pin.pressSequentially(owner.pin)
  await pin.press('Enter')

  const message = page.getByText('Pos dana dipindah')
  await expect(message).toBeVisible()
  await lock(page)
  await expect(page.getByTestId('officer-budi')).toBeVisible()
  // Counted once, without waiting. An assertion that retries would pass as soon as the message
  // went away by itself, even if the next officer had seen it.
  expect(await message.count()).toBe(0)
})

test('the tab key goes through a long list to its end, past its headings', async ({ page }) => {
  await createGroup(page)
  // 24 houses under 8 headings, to make a list longer than the screen.
  await setUpHouses(page, { A: 3, B: 3, C: 3, D: 3, E: 3, F: 3, G: 3, H: 3 })
  await page.getByTestId('nav-members').click()
  await page.getByTestId('house-A-1').focus()
  const houses = [...'ABCDEFGH'].flatMap(block => [1, 2, 3].map(number => `house-${block}-${number}`))
  for (const next of houses.slice(1).map(testId => page.getByTestId(testId))) {
    // The Tab key can only reach what is in the document. A list that adds its rows as they are
    // needed must have the next one there before the key is pressed. From A-3 the focus goes to
    // B-1, past the heading between them.
    await expect(next).toBeAttached()
    await page.keyboard.press('Tab')
    await expect(next).toBeFocused()
  }
})

test('a form asks before it is left filled in: by the title bar, the back button and a reload', async ({
  page,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 1 })
  await page.getByTestId('nav-cash').click()
  const form = page.getByTestId('income-form')
  const amount = page.getByTestId('income-amount')
  const question = page.getByText('Yang sudah diisi belum disimpan.')
  const openForm = () => page.getByTestId('cash-income').click()

  // What isn't saved has an entry of its own in the browser's history, which comes and goes a moment later.
  const entries = () => page.evaluate(() => history.state.layers)

  await openForm()
  // The count with the form open and empty. Filling it in adds one entry and emptying it takes
  // that one away, so a single step back is enough to leave an empty form.
  const entriesOfForm = await entries()
  await amount.fill('50000')
  await expect.poll(entries).toBe(entriesOfForm + 1)
  await amount.fill('')
  await expect.poll(entries).toBe(entriesOfForm)
  await goBack(page)
  await expect(form).toBeHidden()

  await openForm()
  await amount.fill('50000')
  // The first of the three ways out. Each has to ask and, when the answer is to stay, leave the
  // amount as it was for the next.
  await form.getByRole('button', { name: 'Kembali' }).click()
  await page.getByRole('button', { name: 'Lanjut isi' }).click()
  await goBack(page)
  await expect(question).toBeVisible()
  await goBack(page) // closes the question only
  await expect(question).toBeHidden()
  await expect(amount).toHaveValue('50.000')

  // Listened for before the reload begins. The reload can't be awaited here, as it hangs until the
  // dialog is answered, which happens only further down.
  const asked = page.waitForEvent('dialog')
  const reload = page.reload().catch(() => {}) // it doesn't come to that
  const dialog = await asked
  expect(dialog.type()).toBe('beforeunload')
  // Stays on the page with the form still filled in, so the step back after it asks once more and
  // the input can be thrown away on purpose.
  await dialog.dismiss()
  void reload
  await goBack(page)
  await page.getByTestId('discard-ok').click()
  await expect(form).toBeHidden()

  await recordIncome(page, 50_000)
  // After saving, one step back leads from the cash page to the first one. An entry left over in
  // the history would use up that step.
  await goBack(page)
  await expect(page.getByTestId('home-receive')).toBeVisible()
})

test('a fee that rises later says from when, also as it is saved again; the month of a yearly one comes into view', async ({
  page,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 1 })
  await openSettings(page, 'fees')
  const fee = page.getByTestId('fee-keamanan')
  // The third month on offer. Its name depends on the day of the test, so the text to look for is
  // read from the button.
  const month = page.getByTestId('apply-month').getByRole('button').nth(2)
  await fee.click()
  await page.getByTestId('ff-price-Rumah dihuni').fill('75000')
  await page.getByTestId('ff-save').click()
  await month.click()
  const begins = `mulai ${await month.textContent()}`
  await page.getByTestId('apply-ok').click()
  await expect(fee).toContainText(begins)

  await fee.click()
  await expect(page.getByTestId('fee-editor')).toContainText(begins)
  // Choosing once a year brings up the months, and the last of them has to scroll into sight by
  // itself.
  await page.getByTestId('ff-every-12').click()
  await expect(page.getByTestId('ff-month-12')).toBeInViewport({ ratio: 0.99 })
  // Back to monthly before saving, so that the question of the month comes again. It must start
  // from the month already chosen, or saving twice would move the rise.
  await page.getByTestId('ff-every-1').click()
  await page.getByTestId('ff-save').click()
  await expect(month).toHaveAttribute('aria-pressed', 'true')
})

test('a keyboard that composes digits as it does words writes them once, also when "Simpan" is tapped before it is done', async ({
  page,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 1 })
  await page.getByTestId('nav-cash').click()
  await page.getByTestId('cash-income').click()
  await page
    .getByTestId(/^income-fund-/)
    .first()
    .click()
  await page.getByTestId('income-method-CASH').click()
  await page.getByTestId('income-amount').focus()
  // Playwright's own keyboard doesn't compose, so the browser is spoken to directly, which only
  // Chromium allows.
  const keyboard = await page.context().newCDPSession(page)
  const compose = async (...texts: string[]) => {
    for (const text of texts) {
      const caret = { selectionStart: text.length, selectionEnd: text.length }
      // Each message carries the whole text composed so far and replaces the one before, with the
      // caret at its end: "1", then "10", not "1", then "0".
      await keyboard.send('Input.imeSetComposition', { text, ...caret })
    }
  }
  await compose('1', '10', '100', '1000', '10000')
  // After the Backspace the keyboard again sends the whole number, not just the digits added. A
  // field that put it behind what it already shows would hold digits twice instead of 100050.
  await page.keyboard.press('Backspace')
  await compose('10005', '100050')
  // Nothing has ended the composing yet; the tap does that, and the last digits have to be in the
  // saved amount all the same.
  await page.getByTestId('income-save').click()
  await expect(page.getByTestId('income-form')).toBeHidden()
  await expect(page.getByTestId('cash-total')).toContainText('Saldo kasRp100.050')
})
