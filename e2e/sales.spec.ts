/*
 * Corrects income that was recorded wrongly, by refund and by void, and checks what lists and
 * totals say afterwards. The first test works as the owner on three sales, and its closing sums
 * follow from each earlier step. The second signs in a treasurer, for whom a void asks for a
 * supervisor; once the shift is closed only the refund is left, approved with the owner's username
 * and PIN.
 */
import { expect, test } from '@playwright/test'
import {
  createGroup,
  goBack,
  owner,
  passToTreasurer,
  pickFile,
  recordIncome,
  reload,
  setUpHouses,
  signIn,
} from './steps'

test('income that was typed wrongly is returned or voided, and a transfer gets its proof', async ({
  page,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 2 })
  await page.getByTestId('nav-cash').click()
  await recordIncome(page, 50_000)
  await recordIncome(page, 30_000, 'TRANSFER')
  await recordIncome(page, 20_000)
  await page.getByTestId('nav-home').click()
  await page.getByTestId('home-sales').click()
  // The newest sale comes first: row 0 is the 20,000, row 1 the transfer of 30,000 and row 2 the
  // first 50,000. Refunding or voiding a sale leaves it in its place, so the numbers stay valid
  // throughout the test.
  const rows = page.getByTestId('sales-list').getByRole('listitem')

  await rows.nth(2).click()
  await page.getByTestId('sale-refund').click()
  // With no quantity chosen there is nothing to give back. One tap on plus makes it one piece,
  // worth the whole 50,000.
  await expect(page.getByTestId('refund-save')).toBeDisabled()
  await page.getByTestId('refund-qty-plus').click()
  await expect(page.getByTestId('refund-total')).toContainText('Rp50.000')
  await page.getByTestId('refund-reason').fill('Salah ketik')
  await page.getByTestId('refund-save').click()
  await expect(page.getByTestId('refund-saved')).toContainText('Dikembalikan (Tunai)Rp50.000')
  await page.getByTestId('refund-done').click()
  // A sale with a refund can't be voided any more, or its money would go back twice.
  await expect(page.getByTestId('sale-block')).toContainText('Sudah ada retur')
  await goBack(page)

  await rows.nth(0).click()
  await page.getByTestId('sale-void').click()
  await page.getByTestId('void-reason').fill('Tercatat dua kali')
  await page.getByTestId('void-confirm').click()
  await expect(page.getByTestId('sale-voided')).toContainText('Alasan: Tercatat dua kali')
  await expect(page.getByTestId('void-dialog')).toBeHidden()
  await goBack(page)

  // The voided 20,000 still counts as a transaction but not in the sum: 50,000 + 30,000 = 80,000.
  // The refund isn't subtracted there; it has its own line.
  await expect(page.getByTestId('sales-summary')).toHaveText('3 transaksiRp80.000Diretur-Rp50.000')
  await expect(rows).toHaveText([
    /Sari · Tunai · dibatalkan$/,
    /Sari · Transfer · perlu cek$/,
    /Sari · Tunai · diretur Rp50\.000$/,
  ])

  await rows.nth(1).click()
  await page.getByTestId(/^proof-add-/).click()
  // A screenshot gives the bytes of a genuine PNG, so the program can decode the proof and no
  // picture has to be kept for the test.
  const photo = { name: 'bukti.png', mimeType: 'image/png', buffer: await page.screenshot() }
  await pickFile(page, 'proof-gallery', photo)
  await expect(page.getByTestId(/^proof-row-/)).toContainText('Hanya di HP ini · sampai')
  // Without `exact` the name would also match longer labels that contain it.
  await page.getByRole('button', { name: 'Lihat', exact: true }).click()
  await page.getByTestId('proof-view-replace').click()
  await pickFile(page, 'proof-gallery', photo)
  await expect(page.getByTestId('proof-view')).toBeHidden()
  // Replacing the photo closes the view, so it is opened again to see that a picture is still
  // there.
  await page.getByRole('button', { name: 'Lihat', exact: true }).click()
  await expect(page.getByTestId('proof-photo').getByRole('img', { name: /bayar$/ })).toBeVisible()
  await page.getByTestId('proof-view-delete').click()
  await page.getByTestId('proof-delete-ok').click()
  await expect(page.getByTestId('proof-view')).toBeHidden()
  await expect(page.getByTestId(/^proof-row-/)).toContainText('Belum ada foto bukti.')
  await goBack(page)
  await expect(page.getByTestId('sale-detail')).toBeHidden()
  await goBack(page)

  await page.getByTestId('nav-cash').click()
  // 50,000 came in and went out again, and the 20,000 was voided: what remains is the transfer of
  // 30,000.
  await expect(page.getByTestId('cash-total')).toContainText('Rp30.000')
})

test('a treasurer needs a supervisor to void, and to give cash back after the shift', async ({ page }) => {
  await createGroup(page)
  await setUpHouses(page, { A: 2 })
  await passToTreasurer(page, 'Hendra', '5678')
  await page.getByTestId('nav-cash').click()
  await recordIncome(page, 50_000)
  await page.getByTestId('nav-home').click()
  const openSale = async () => {
    await page.getByTestId('home-sales').click()
    // Names no row: the click works only while the list holds exactly one sale, as it does in this
    // test.
    await page.getByTestId('sales-list').getByRole('listitem').click()
  }

  await openSale()
  await page.getByTestId('sale-void').click()
  await page.getByTestId('void-reason').fill('Salah ketik')
  await page.getByTestId('void-confirm').click()
  await expect(page.getByText('Isi username dan PIN supervisor')).toBeVisible()
  // Without a server the owner would never hear of it.
  await expect(page.getByTestId('void-request')).toBeHidden()
  // Leaves the unfinished void behind. The sale is still there to be refunded later, so asking for
  // a supervisor has changed nothing.
  await reload(page)
  await signIn(page, 'hendra', '5678')

  await page.getByTestId('home-shift').click()
  await page.getByTestId('shift-close').click()
  await page.getByTestId('shift-counted').fill('50000')
  await page.getByTestId('shift-close-ok').click()
  // The shift must be closed before the page reloads, or the reload could cut the saving short.
  await expect(page.getByTestId('shift-close-ok')).toBeHidden()
  await reload(page)
  await signIn(page, 'hendra', '5678')
  await openSale()
  await expect(page.getByTestId('sale-block')).toHaveText(
    'Batalkan tidak tersedia: Shift transaksi sudah ditutup — gunakan retur.',
  )
  await expect(page.getByTestId('sale-void')).toBeHidden()
  await page.getByTestId('sale-refund').click()
  await page.getByTestId('refund-qty-plus').click()
  await page.getByTestId('refund-reason').fill('Salah ketik')
  // The treasurer stays signed in; the owner only approves this one refund.
  await page.getByLabel('Username supervisor').fill(owner.username)
  await page.getByLabel('PIN supervisor').fill(owner.pin)
  await page.getByTestId('refund-save').click()
  await expect(page.getByTestId('refund-saved')).toContainText('Dikembalikan (Tunai)Rp50.000')
})
