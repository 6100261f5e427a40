/*
 * Drives the arisan screens in a browser, from a new group to the money handed to a winner. One
 * test follows a single round in order: paste the members, bill, collect, draw, pay out. The other
 * builds an arisan from houses by tapping slots, then moves between two groups on the same phone.
 * Each test gets a fresh page, so nothing carries over between them, and later expectations rest
 * on what earlier taps stored.
 */
import { expect, test } from '@playwright/test'
import { createGroup, fillGroupForm, owner, setUpHouses } from './steps'

const names = ['Ani', 'Bunga', 'Citra', 'Dewi', 'Endang', 'Fitri', 'Gita', 'Hesti', 'Indah', 'Juwita']

test('a circle that only wants an arisan pastes its members, and holds its first round', async ({ page }) => {
  await page.goto('/')
  await page.getByText('Saya hanya mau arisan').click()
  await fillGroupForm(page, { name: 'Arisan Melati', ownerName: 'Sari', ...owner, pinAgain: owner.pin })
  await page.getByTestId('terms-accept-box').check()
  await page.getByTestId('setup-create').click()

  await page.getByTestId('home-arisan-quick').click()
  // Builds a numbered list, `1. Ani` to `10. Juwita`. The numbers follow the order of `names`,
  // which the check of the winner relies on.
  await page.getByTestId('paste-text').fill(names.map((name, place) => `${place + 1}. ${name}`).join('\n'))
  await page.getByTestId('paste-read').click()
  await page.getByTestId('arisan-disclaimerAccepted').check()
  await page.getByTestId('arisan-save').click()
  await expect(page.getByTestId('arisan-next-round')).toBeVisible()
  await page.getByTestId('arisan-next-round').click()
  await page.getByTestId('round-bill').click()

  await page.getByTestId('round-tick-all').click()
  await page.getByTestId('round-cash').click()
  await page.getByTestId('round-cash-ok').click()
  await expect(page.getByTestId('round-collected')).toContainText('10 dari 10 peserta lunas')

  await page.getByTestId('round-draw').click()
  await page.getByTestId('round-draw-ok').click()
  await expect(page.getByText('Ikut kocok: 10 nomor')).toBeVisible()
  // The name stands before Nomor and exactly two digits, so a number below ten needs a leading
  // zero. Were 07 drawn, Number makes it 7 and index 6 is Gita: the draw can be checked whoever
  // wins.
  const [, winner, number] = /(\D+)Nomor (\d\d)/.exec((await page.getByTestId('draw-winner').textContent())!)!
  expect(winner).toBe(names[Number(number) - 1])
  await page.getByTestId('draw-done').click()

  await page.getByTestId('round-payout').click()
  await expect(page.getByTestId('round-envelope')).toContainText('Rp1.000.000')
  await page.getByTestId('round-payout-ok').click()
  await expect(page.getByTestId('round-winner')).toContainText(`Sudah diserahkan kepada${winner}`)
  await expect(page.getByTestId('round-payout-ok')).toBeHidden()
  await page.goBack()
  await page.goBack()
  // Rp1.000.000 came in and went out again, so nothing of the pot may be left in the cash on the
  // home screen.
  await expect(page.getByTestId('home-cash')).toContainText('Rp0')
  await page.getByTestId('nav-rounds').click()
  await expect(page.getByTestId('tab-rounds')).toContainText('1 dari 10 putaran diserahkan')
})

test('a neighbourhood makes an arisan of its houses, and an arisan group beside itself', async ({ page }) => {
  await createGroup(page)
  await setUpHouses(page, { C: 3 })
  await page.getByTestId('home-arisan').click()
  await page.getByTestId('arisan-add').click()
  await page.getByTestId('arisan-name').fill('Arisan Blok C')
  await page.getByTestId('arisan-add-slots').click()
  for (const house of ['C-1', 'C-2']) await page.getByRole('checkbox', { name: house }).check()
  await page.getByTestId('arisan-pick-ok').click()
  await page.getByTestId('arisan-slot-2').click()
  await page.getByTestId('arisan-slot-share').click()
  await page.getByTestId('arisan-partner').getByText('C-3').click()
  // C-2 and C-3 now share slot 2. Moving it above C-1 makes the saved list begin with 1 and both
  // names.
  await page.getByTestId('arisan-slot-2').click()
  await page.getByTestId('arisan-slot-up').click()
  await page.getByTestId('arisan-disclaimerAccepted').check()
  await page.getByTestId('arisan-save').click()
  await expect(page.getByTestId('arisan-detail')).toContainText('1Warga C-2 & Warga C-3')
  await page.goBack()
  await page.goBack()

  await page.getByTestId('home-add-arisan-group').click()
  await page.getByTestId('bill-ask-text').fill('Arisan Keluarga')
  await page.getByTestId('arisan-group-ok').click()
  await expect(page.getByRole('heading', { name: 'Arisan Keluarga' })).toBeVisible()
  await expect(page.getByTestId('home-setup-go')).toBeDisabled()
  await page.getByTestId('home-other-group').click()
  await expect(page.getByTestId('home-members')).toContainText('3 rumah aktif')
})
