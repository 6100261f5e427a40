/*
 * Takes campaigns and reliefs through the screens of a group with three houses in block A. The
 * voluntary campaign goes from invitations to a gift and the use of what is left; the mandatory
 * one turns into bills that meet the monthly ones at payment. The last test has a treasurer ask
 * for a relief and the owner approve it on the same page. The setup before each test creates the
 * houses that the counts out of 3 refer to.
 */
import { expect, test } from '@playwright/test'
import {
  approveAsOwner,
  choosePayer,
  createGroup,
  goBack,
  issueBills,
  passToTreasurer,
  setUpHouses,
} from './steps'

test.beforeEach(async ({ page }) => {
  await createGroup(page)
  await setUpHouses(page, { A: 3 })
})

test('a voluntary campaign, from its template to its leftover', async ({ page }) => {
  await page.getByTestId('home-campaigns-open').click()
  await page.getByTestId('campaign-add').click()
  await page.getByTestId('campaign-template-hutri').click()
  await page.getByTestId('campaign-target').fill('100000')
  await page.getByTestId('campaign-save').click()

  await page.getByTestId('campaign-invite').click()
  // No share sheet opens here, so the text is only copied: that is not sent.
  await page.context().grantPermissions(['clipboard-write'])
  await page.getByTestId('invite-next').click()
  await expect(page.getByText('Teks tersalin')).toBeVisible()
  // Copying moves the pointer on to the next house but does not count as sent. That is why the
  // progress below reads 1 of 3 after two houses were handled, not 2.
  await expect(page.getByTestId('invite-next')).toHaveText('Berikutnya: A-2')
  // Replaces the share functions in the loaded page, so a reload before the next tap would bring
  // the browser's own ones back.
  await page.evaluate(() => {
    navigator.canShare = () => true
    navigator.share = () => Promise.resolve()
  })
  await page.getByTestId('invite-A-2').click()
  await expect(page.getByTestId('invite-progress')).toContainText('1 dari 3 sudah dikirim')
  await expect(page.getByTestId('invite-next')).toHaveText('Berikutnya: A-3')
  await goBack(page)

  await page.getByTestId('campaign-gift').click()
  await page.getByTestId('gift-amount').fill('40000')
  // Saved without a giver on purpose: the form must refuse and keep the amount, which is not typed
  // again before the second save.
  await page.getByTestId('gift-save').click()
  await expect(page.getByText('Pilih rumah atau anggota')).toBeVisible()
  await page.getByTestId('gift-search').fill('A')
  await page.getByTestId('gift-member-A-2').check()
  await page.getByTestId('gift-save').click()
  await expect(page.getByTestId('campaign-summary')).toContainText(
    'Terkumpul Rp40.000 dari Rp100.000 · 1 dari 3 rumah',
  )

  await page.getByTestId('campaign-leftover').click()
  await page
    .getByTestId(/^leftover-/)
    .first()
    .click()
  await expect(page.getByTestId('campaign-summary')).toContainText('Sukarela · Selesai')
  await expect(page.getByTestId('campaign-leftover')).toBeHidden()
  await goBack(page)
  // Using up the leftover ends the campaign but does not lower what it collected, so the list
  // still says Rp40.000.
  await expect(page.getByTestId('campaign-hutri')).toContainText('Sukarela · Selesai · Terkumpul Rp40.000')
})

test("a mandatory campaign's bills go into the send queue, and can be paid alone", async ({ page }) => {
  // The monthly bills have to exist first, or the payment at the end would have a single bill and
  // nothing to untick.
  await issueBills(page)
  await page.getByTestId('nav-bills').click()
  await page.getByTestId('campaigns-open').click()
  await page.getByTestId('campaign-add').click()
  await page.getByTestId('campaign-template-posronda').click()
  await page
    .getByTestId(/^campaign-price-/)
    .first()
    .fill('25000')
  await page.getByTestId('campaign-target').fill('100000')
  await page.getByTestId('campaign-mode-BLOK').click()
  await page.getByTestId('campaign-blocks-A').click()
  await page.getByTestId('campaign-due').click()
  await page.getByRole('button', { name: 'Hari ini' }).click()
  await page.getByTestId('campaign-save').click()
  await page.getByTestId('campaign-issue').click()
  await expect(page.getByTestId('queue-progress')).toHaveText('0 dari 3 sudah dikirim')
  await goBack(page)
  await expect(page.getByTestId('campaign-queue')).toHaveText('Kirim WA tagihan (3)')
  await goBack(page)
  await goBack(page)
  await page.getByTestId('nav-home').click()
  await expect(page.getByTestId('home-campaigns')).toContainText('0 dari 3 rumah')

  await choosePayer(page, 'A1')
  const bills = page.getByTestId(/^pay-bill-/)
  // Reads what is still open on the last bill from the row around its checkbox. `Sisa Rp25.000`
  // would give `25.000`, with the dot kept, so the same text serves for typing and for comparing
  // with the field.
  const ofLater = (await bills.last().locator('..').innerText()).match(/Sisa Rp([\d.]+)/)![1]
  await page.getByTestId('pay-amount').fill(ofLater)
  await expect(page.getByTestId('pay-meant')).toContainText('Hapus centang yang lain.')
  // With the other bill unticked, the amount fits what is ticked and the hint goes. The typed
  // amount must survive this, not be replaced by a new sum.
  await bills.first().uncheck()
  await expect(page.getByTestId('pay-meant')).toBeHidden()
  await expect(page.getByTestId('pay-amount')).toHaveValue(ofLater)
})

test("the treasurer asks for a relief, and the chair's PIN grants it", async ({ page }) => {
  await passToTreasurer(page, 'Rina', '2468')

  await page.getByTestId('nav-members').click()
  await page.getByTestId('members-search').fill('A-2')
  await page.getByTestId('member-A-2').click()
  await page.getByTestId('member-relief-add').click()
  await page.getByTestId('rf-reason-Musibah').click()
  await page.getByTestId('rf-save').click()
  await expect(page.getByTestId('relief-form')).toBeHidden()
  // The relief is listed with the member while it still waits for approval, as the count below
  // shows.
  await expect(page.getByTestId('member-detail')).toContainText('Potongan 50%')
  await goBack(page)
  await expect(page.getByTestId('members-reliefs')).toHaveText('Keringanan (1 menunggu)')

  await page.getByTestId('nav-home').click()
  await page.getByTestId('home-reliefs-waiting').click()
  await page.getByTestId(/^relief-approve-/).click()
  await approveAsOwner(page)
  // The list opens on waiting requests, so approving the one request empties it; the approved
  // relief is found under another filter.
  await expect(page.getByTestId('reliefs-empty')).toBeVisible()
  await page.getByTestId('reliefs-filter-DISETUJUI').click()
  await expect(page.getByTestId('reliefs')).toContainText('Disetujui')
})
