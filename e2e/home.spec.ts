/*
 * Follows a group from its first set-up to its daily use: houses are made, bills get ready, and
 * the home page and the tabs lead to them. Each test starts with a group of its own and brings it
 * into a certain state through the shared steps. Much of what is checked is what the program
 * remembers between pages, such as a search, a chosen month or bills still to be sent, and when it
 * has to let go of it.
 */
import { expect, test } from '@playwright/test'
import {
  createGroup,
  goBack,
  issueBills,
  letAMonthEnd,
  openSettings,
  recordIncome,
  savePayment,
  setInView,
  setUpHouses,
} from './steps'

test('one page sets a neighbourhood up, and its first bills are ready', async ({ page }) => {
  await createGroup(page)
  await page.getByTestId('home-setup-go').click()
  // Adds a second block, numbered 1 because blocks count from 0. Its 5 houses and the 10 of the
  // first make the 15 expected below.
  await page.getByTestId('setup-block-add').click()
  await page.getByTestId('setup-to-1').fill('5')
  await page.getByRole('group', { name: 'Mulai ditagih' }).getByRole('button').first().click()
  await page.getByTestId('setup-fee-kas').uncheck()
  await expect(page.getByTestId('setup-other-prices')).toContainText(
    '(rumah kosong Rp50.000, ruko Rp110.000, kavling Rp25.000)',
  )
  // Refused only on saving. The form has to stay as it was filled in, since the test mends this
  // one field and saves again.
  await page.getByTestId('setup-from-0').fill('0')
  await page.getByTestId('setup-save').click()
  await expect(page.getByText('Nomor rumah dari 1 sampai 9999')).toBeVisible()
  await page.getByTestId('setup-from-0').fill('1')
  await page.getByRole('button', { name: 'Simpan & buat 15 rumah' }).click()

  await expect(page.getByTestId('home-members')).toContainText('15 rumah aktif')
  await expect(page.getByTestId('home-bills-ready')).toContainText('(15)')
  await page.getByTestId('home-bills-ready').click()
  // The same 15 as on the button of the set-up and on the home page, so no house is lost on the
  // way to the bills.
  await expect(page.getByTestId('bills-issue-all')).toHaveText('Terbitkan semua yang siap (15)')
})

test('the card of the ready bills opens their month, whichever was looked at last', async ({ page }) => {
  await createGroup(page)
  await setUpHouses(page, { A: 2 })
  await page.getByTestId('nav-members').click()
  await page.getByTestId('house-A-1').click()
  await page.getByTestId('member-pay').click()
  await page.getByTestId('pay-prepay-3').click()
  await savePayment(page)
  await page.getByTestId('pay-close').click()
  await goBack(page)

  await page.getByTestId('nav-bills').click()
  await page.getByTestId('bills-period').click()
  // The pattern ends in a dash, so it finds the months in the list and not the button that opened
  // it. The hidden button then shows that the month chosen has nothing to issue; otherwise the
  // card could lead to the right month by chance.
  await page
    .getByTestId(/^bills-period-/)
    .first()
    .click()
  await expect(page.getByTestId('bills-issue-all')).toBeHidden()
  await page.getByTestId('nav-home').click()
  await page.getByTestId('home-bills-ready').click()
  await expect(page.getByTestId('bills-issue-all')).toBeVisible()
})

test('a program that slept over the first of a month goes on with the new one', async ({ page }) => {
  await createGroup(page)
  await setUpHouses(page, { A: 2 })
  await issueBills(page)
  await page.getByTestId('nav-cash').click()
  const month = page.getByTestId('cash-month')
  // There and back again, so that the month on show is one picked by hand. It still has to give
  // way to the new month.
  await page.getByTestId('cash-prev').click()
  await page.getByTestId('cash-next').click()
  // The name of the month depends on the day the test runs, so it is compared with itself and not
  // with a fixed text.
  const before = await month.innerText()
  // The month ends while the page is out of view, so the program has to notice it on coming back,
  // without a reload.
  await setInView(page, false)
  await letAMonthEnd(page)
  await setInView(page, true)
  await expect(month).not.toHaveText(before)
  await recordIncome(page, 50_000)
  await expect(page.getByTestId('cash-in')).toContainText('Rp50.000')
  await page.getByTestId('nav-bills').click()
  // The bills of the old month were issued above, so these two belong to the new one, one for each
  // house.
  await expect(page.getByTestId('bills-issue-all')).toContainText('(2)')
})

test('a tab is as it was when another one has been open', async ({ page }) => {
  await createGroup(page)
  await page.getByTestId('home-setup-go').click()
  // Saved as it is offered, which is enough to make a house A-7.
  await page.getByTestId('setup-save').click()
  await page.getByTestId('nav-members').click()
  await page.getByTestId('members-search').fill('A-7')
  await page.getByTestId('member-A-7').click()
  await expect(page.getByTestId('member-detail')).toBeVisible()
  await goBack(page)
  await page.getByTestId('nav-cash').click()
  await expect(page.getByTestId('cash-total')).toBeVisible()
  await page.getByTestId('nav-members').click()
  // The search has to outlast both the page of a member opened from it and the visit to another
  // tab.
  await expect(page.getByTestId('members-search')).toHaveValue('A-7')
  await expect(page.getByTestId('member-A-7')).toBeVisible()
})

test('the tabs follow the kind of the group, and bills that wait can be issued without a tab', async ({
  page,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 1 })
  await page.getByTestId('home-settings').click()
  await page.getByTestId('vivov-kind-IBADAH').click()
  await page.getByTestId('settings-worship-GEREJA').click()
  // Waits until the choice has been taken in before the page is left.
  await expect(page.getByTestId('settings-worship-GEREJA')).toBeChecked()
  await goBack(page)
  // The text of the whole bar, run together: Beranda, Kas, Donatur, Laporan. There is no tab for
  // bills among them, so the card on the home page has to lead there.
  await expect(page.getByTestId('home-nav')).toHaveText('BerandaKasDonaturLaporan')
  await page.getByTestId('home-bills-ready').click()
  await expect(page.getByRole('heading', { name: 'Tagihan', exact: true })).toBeVisible()
  await page.getByTestId('bills-issue-all').click()
  await page.getByTestId('bills-issue-ok').click()
  await expect(page.getByRole('heading', { name: 'Kirim tagihan' })).toBeVisible()
  // Once from the sending page to the bills, and once from the bills to the home page.
  await goBack(page)
  await goBack(page)
  await expect(page.getByTestId('home-bills-ready')).toBeHidden()
  await page.getByTestId('home-bills-open').click() // whoever was interrupted goes on sending
  await expect(page.getByTestId('bills-queue')).toBeVisible()
})

test('a message covers nothing that can be chosen from a sheet', async ({ page }) => {
  await createGroup(page)
  await openSettings(page, 'profile')
  await page.getByTestId('profile-save').click()
  await expect(page.getByText('Profil disimpan')).toBeVisible()
  await page.getByRole('button', { name: 'Kembali' }).click()
  await page.getByTestId('home-menu').click()
  // Playwright waits for whatever covers a button to go away. With its usual patience the click
  // would succeed after the message had left; 1.5 seconds is too short for that.
  await page.getByTestId('home-menu-lock').click({ timeout: 1500 }) // the message stays for four seconds
})
