/*
 * Runs the close of a month and the other bookkeeping around it. Two tests record income, let the
 * month end while the group is locked, then count the cash and publish the report: one through a
 * treasurer and the chair's PIN, the other as owner with opening balances to fill in. The
 * remaining tests follow a mosque's collection box into the year's totals, and a handover between
 * treasurers seen by two users. Amounts are chosen so that each later figure can be worked out
 * from the earlier entries.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from '@playwright/test'
import {
  addStaff,
  approveAsOwner,
  createGroup,
  downloadOf,
  goBack,
  letAMonthEnd,
  lock,
  openSettings,
  owner,
  passToTreasurer,
  recordIncome,
  reload,
  setUpHouses,
  signIn,
} from './steps'

test('the treasurer counts and explains, the chair checks by PIN, and the report goes out', async ({
  page,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 2 })
  await passToTreasurer(page, 'Budi', '4321')
  await page.getByTestId('nav-cash').click()
  // Recorded before the month ends, so that it belongs to the month that is closed below.
  await recordIncome(page, 200_000)
  await expect(page.getByTestId('cash-total')).toContainText('Rp200.000')

  await lock(page)
  await letAMonthEnd(page)
  await signIn(page, 'budi', '4321')
  await page.getByTestId('home-close-due').click()
  // Counts Rp195.000 where the books hold Rp200.000, which leaves Rp5.000 short and makes a reason
  // necessary.
  await page
    .getByTestId(/^close-actual-/)
    .first()
    .fill('195000')
  await expect(page.getByText(/^Selisih .*: kurang Rp5\.000$/)).toBeVisible()
  await page.getByTestId('close-send').click()
  await expect(page.getByText('Minta pemilik atau admin mengisinya dulu.')).toBeVisible()
  await page.getByTestId('close-no-opening').click()
  await expect(page.getByText('Ada selisih kas. Tulis alasannya')).toBeVisible()
  await page.getByTestId('close-reason').fill('Uang kembalian kurang')
  // Sending starts the checks afresh, so the question about opening balances comes up a second
  // time and needs its answer again.
  await page.getByTestId('close-send').click()
  await page.getByTestId('close-no-opening').click()
  await expect(page.getByTestId('close-status')).toHaveText('Menunggu diperiksa Ketua')
  await page.getByTestId('close-approve-pin').click()
  await approveAsOwner(page)
  await page.getByTestId('close-publish').click()
  await page.getByTestId('close-publish-ok').click()
  await expect(page.getByTestId('close-status')).toContainText('Terbit, terkunci')

  const pdf = await downloadOf(page, 'close-pdf')
  expect(pdf.suggestedFilename()).toMatch(/^laporan-kas-\d{4}-\d{2}\.pdf$/)
  const fingerprint = (await page.getByTestId('close-status').innerText()).match(/sidik \w{8}/)![0]
  // Reading as latin1 turns each byte into one character, so a binary file can be searched for
  // text. This works as long as the PDF holds the fingerprint uncompressed.
  expect(readFileSync(await pdf.path(), 'latin1')).toContain(fingerprint)
  await goBack(page)
  // The books now follow the count: the missing Rp5.000 has been taken off the Rp200.000.
  await expect(page.getByTestId('home-cash')).toContainText('Rp195.000')
  await expect(page.getByTestId('home-close-due')).toHaveCount(0)
})

test('the question before the first report leads to what the group held before the program', async ({
  page,
}) => {
  await createGroup(page, 'Masjid Al-Ikhlas')
  await setUpHouses(page, { A: 1 })
  await openSettings(page)
  await page.getByTestId('vivov-kind-IBADAH').click()
  // This setting shows up once the kind is chosen; waiting for it keeps the test from leaving the
  // page before the choice has taken hold.
  await expect(page.getByTestId('settings-worship-GEREJA')).toBeVisible()
  await goBack(page)
  await page.getByTestId('nav-cash').click()
  await recordIncome(page, 200_000)
  await expect(page.getByTestId('cash-total')).toContainText('Rp200.000')
  await lock(page)
  await letAMonthEnd(page)
  await signIn(page, owner.username, owner.pin)
  await page.getByTestId('home-close-due').click()
  // A locator looks the field up anew at each use, so it still works after the detour to the
  // opening balances.
  const count = page.getByTestId(/^close-actual-/).first()
  await count.fill('700000')
  await page.getByTestId('close-publish').click()
  await page.getByTestId('close-enter-opening').click()
  // The opening money is entered twice, by where it lies and by which fund it belongs to. With
  // Rp500.000 before and Rp200.000 recorded, the books reach the counted Rp700.000 and the
  // difference disappears.
  for (const places of [/^open-acct-/, /^open-fund-/]) await page.getByTestId(places).first().fill('500000')
  await page.getByTestId('open-save').click()
  // The count must outlast the detour, and comes back with its thousands dot.
  await expect(count).toHaveValue('700.000')
  await expect(page.getByText(/^Selisih .*: /)).toHaveCount(0)
  await page.getByTestId('close-publish').click()
  await page.getByTestId('close-publish-ok').click()
  await expect(page.getByTestId('close-status')).toContainText('Terbit, terkunci')
})

test('a mosque counts its box, corrects the count and finds it in the year', async ({ page }) => {
  await createGroup(page, 'Masjid Al-Ikhlas')
  await setUpHouses(page, { A: 1 })
  await openSettings(page)
  await page.getByTestId('vivov-kind-IBADAH').click()
  await expect(page.getByTestId('settings-worship-GEREJA')).toBeVisible()
  await goBack(page)
  await page.getByTestId('home-box').click()
  // One note of 100.000 and one of 50.000 make Rp150.000. The correction to Rp140.000 further down
  // therefore shows as -Rp10.000, and the year ends on Rp140.000.
  await page.getByTestId('denom-plus-100000').click()
  await page.getByTestId('denom-plus-50000').click()
  await goBack(page) // a count that was only tapped is asked about too
  await page.getByRole('button', { name: 'Lanjut isi' }).click()
  await page.getByTestId('box-counter').fill('Pak Budi')
  await page.getByTestId('box-witness').fill('Bu Sri')
  await page.getByTestId('box-save').click()
  await page.getByTestId('home-box-list').click()
  await page.getByTestId(/^box-fix-/).click()
  await page.getByTestId('box-correction-amount').fill('140000')
  await page.getByTestId('box-correction-reason').fill('Salah hitung')
  await page.getByTestId('box-correction-ok').click()
  await expect(page.getByTestId('box-correction-ok')).toBeHidden()
  await expect(page.getByText('Koreksi -Rp10.000: Salah hitung')).toBeVisible()
  await goBack(page)
  await page.getByTestId('nav-reports').click()
  await expect(page.getByTestId('year-totals')).toContainText('Saldo akhir Rp140.000')
  expect((await downloadOf(page, 'cash-export')).suggestedFilename()).toMatch(/^buku-kas-\d{4}\.xlsx$/)
})

test('a treasurer hands the books to the next, who is told that the owner sets the ticks', async ({
  page,
}) => {
  await createGroup(page)
  await openSettings(page, 'staff')
  await addStaff(page, 'Dedi', 'CASHIER', '4321')
  await goBack(page)
  await page.getByTestId('settings-officers').click()
  await page.getByTestId('officer-add').click()
  await page.getByTestId('officer-name').fill('Bu Ani')
  await page.getByTestId('officer-pos-BENDAHARA').click()
  await page.getByTestId('officer-save').click()
  await page.getByText('Bu Ani').click()
  await page.getByTestId('officer-handover').click()
  await page.getByTestId('handover-to-name').fill('Pak Dedi')
  await page.getByTestId('handover-start').click()
  await page.getByTestId('handover-agree-old').click()
  // One consent is not enough: finishing stays blocked until the new treasurer's tick is there
  // too.
  await expect(page.getByTestId('handover-finish')).toBeDisabled()

  // Reloads to drop the current session, signs in as someone else and opens the same handover, so
  // that both users are tested against one stored state.
  const readAs = async (username: string, pin: string) => {
    await reload(page)
    await signIn(page, username, pin)
    await openSettings(page, 'officers')
    await page.getByText('Bendahara: Bu Ani ke Pak Dedi').click()
  }
  await readAs('dedi', '4321')
  await expect(page.getByText('Persetujuan dicentang oleh pemilik akun')).toBeVisible()
  await expect(page.getByTestId('handover-agree-new')).toBeDisabled()
  // One pattern covers both buttons, so neither finishing nor cancelling may be offered to Dedi.
  await expect(page.getByTestId(/^handover-(finish|cancel)$/)).toHaveCount(0)

  await readAs(owner.username, owner.pin)
  await page.getByTestId('handover-agree-new').click()
  await page.getByTestId('handover-finish').click()
  await expect(page.getByText('Bendahara baru: Pak Dedi. Riwayat')).toBeVisible()
  await expect(page.getByTestId('handover-left-to-do')).toContainText('Periksa akun Pak Dedi')
  await goBack(page)
  await expect(page.getByTestId(/^officer-old-/)).toContainText('Bu Ani')
})
