/*
 * Takes a group from its first form to daily settings: creating it with faults and then correctly,
 * changing its profile and payment picture, growing it by blocks and handing those to a collector.
 * Tests of their own cover a small screen with the keyboard open, and locking. What matters is
 * often that something is still there later, so pages are closed or left and opened again before
 * the check.
 */
import { expect, test } from '@playwright/test'
import {
  addStaff,
  createGroup,
  fillGroupForm,
  goBack,
  goOffline,
  lock,
  openSettings,
  owner,
  pickFile,
  setUpHouses,
  signIn,
} from './steps'

test('a treasurer sets up the group and comes back to it, without a network', async ({
  page: first,
  context,
}) => {
  await goOffline(first)
  await first.getByTestId('welcome-create').click()
  const create = first.getByTestId('setup-create')
  // The button wakes only when the terms are accepted. Faults in the fields don't disable it; they
  // show after the tap.
  await expect(create).toBeDisabled()
  await first.getByTestId('terms-accept-box').check()

  // One row per field: a wrong value, the message it must bring, and the value that mends it. A
  // single space counts as an empty name, '321' is wrong because it differs from the '123' above
  // it, and the phone number may stay empty but not be nonsense.
  const faults = [
    { field: 'name', wrong: ' ', fault: 'Wajib diisi', right: 'RT 05 Melati' },
    { field: 'ownerName', wrong: '', fault: 'Wajib diisi', right: 'Sari' },
    {
      field: 'username',
      wrong: 'sari!',
      fault: 'Username 3–32 karakter (huruf kecil, angka, . _ -)',
      right: owner.username,
    },
    { field: 'pin', wrong: '123', fault: 'PIN harus 4–8 digit angka', right: owner.pin },
    { field: 'pinAgain', wrong: '321', fault: 'PIN tidak sama', right: owner.pin },
    { field: 'ownerPhone', wrong: '7', fault: 'No. HP tidak valid (contoh: 0812-3456-7890)', right: '' },
  ]
  // Turns the rows into one object for the form, such as `{ name: ' ', ownerName: '', username:
  // 'sari!', … }` for `wrong`.
  const fill = (which: 'wrong' | 'right') =>
    fillGroupForm(first, Object.fromEntries(faults.map(fault => [fault.field, fault[which]])))
  await fill('wrong')
  await create.click()
  // The accessible description proves that the message is tied to its field, so a screen reader
  // announces it there, and not merely that it is on the page.
  for (const { field, fault } of faults)
    await expect(first.getByTestId(`setup-${field}`)).toHaveAccessibleDescription(fault)
  // The first field with a fault gets the focus, so the person can start mending at the top.
  await expect(first.getByTestId('setup-name')).toBeFocused()
  await fill('right')
  await create.click()
  await expect(first.getByRole('heading', { name: 'RT 05 Melati' })).toBeVisible()
  await first.close()

  // A new page in the same context shares the storage but nothing in memory, so the sign-in works
  // only if the group was really stored.
  const page = await context.newPage()
  await page.goto('/')
  await signIn(page, owner.username, owner.pin)

  await openSettings(page, 'profile')
  await page.getByTestId('profile-name').fill('RT 05 Kenanga')
  await page.getByTestId('profile-save').click()
  await expect(page.getByText('Profil disimpan')).toBeVisible()

  await page.getByTestId('settings-payments').click()
  await pickFile(page, 'pay-qris-pick', 'public/icon-192.png')
  const picture = page.getByRole('img', { name: 'Gambar QRIS' })
  // The width of the file itself. It would be 0 for a picture that failed to load, even though its
  // element is there.
  await expect(picture).toHaveJSProperty('naturalWidth', 192)
  await goBack(page)
  await goBack(page)
  await expect(page.getByRole('heading', { name: 'RT 05 Kenanga' })).toBeVisible()
  await openSettings(page, 'payments')
  await expect(picture).toHaveJSProperty('naturalWidth', 192)
})

test('on a small phone the keyboard never hides the field in use', async ({ page }) => {
  // The test browser has no keyboard on screen: taking 300 of the 640 pixels of height away has
  // the same effect on the page.
  const openKeyboard = () => page.setViewportSize({ width: 360, height: 340 })
  const closeKeyboard = () => page.setViewportSize({ width: 360, height: 640 })
  await page.goto('/')
  await page.getByTestId('welcome-create').click()
  for (const field of ['name', 'phone', 'username', 'pinAgain', 'ownerPhone']) {
    // Each field starts from the full height again, so the scrolling it needs isn't already done
    // by the one before.
    await closeKeyboard()
    const input = page.getByTestId(`setup-${field}`)
    await input.click()
    await openKeyboard()
    await expect(input).toBeInViewport({ ratio: 1 })
  }
})

test('locking hands the phone to the next officer', async ({ page }) => {
  await createGroup(page)
  await lock(page)
  await signIn(page, owner.username, owner.pin)
})

test('a group that grows is asked from when a new fee counts, and gives its collector blocks', async ({
  page,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 1, B: 1, C: 1 })
  await openSettings(page, 'setup')
  await expect(page.getByTestId('setup-month')).toBeInViewport()
  await expect(page.getByTestId('setup-count')).toContainText('Rumah yang sudah ada tetap')
  await page.getByTestId('group-setup').getByRole('checkbox').first().check()
  await page.getByTestId('setup-save').click()
  await page.getByTestId('apply-ok').click()

  await page.getByTestId('settings-staff').click()
  await addStaff(page, 'Joko', 'PETUGAS', '4321')
  await goBack(page)
  await page.getByTestId('settings-collectors').click()
  const chips = page.getByTestId(/^collector-.*-[ABC]$/)
  await expect(chips).toHaveCount(3)
  // Faster than any answer comes back.
  await chips.evaluateAll(async all => {
    // Taps inside the page with only a timer between them, enough to draw but hardly to save. Each
    // tap has to build on the one before: if it started from what was last stored, a block would
    // be missing from the note.
    for (const chip of all) {
      ;(chip as HTMLElement).click()
      await new Promise(drawn => setTimeout(drawn))
    }
  })
  await expect(page.getByTestId(/^collector-note-/)).toHaveText('Blok A, B, C')
})
