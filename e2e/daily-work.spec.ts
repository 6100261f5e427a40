/*
 * Plays the everyday work of a group: payments, a void, an expense, a collector's round, and
 * people moving in and out. The tests act through the visible screens and check money by adding it
 * up from the monthly Rp85.000 per house. expectCash is the common yardstick: it compares the
 * total and the named places, then returns to the home tab so that the next step can start there.
 * Where roles matter, the page is locked and another user signs in on it, so one user's entries
 * are seen by the other.
 */
import { expect, type Page } from '@playwright/test'
import { test } from './phone'
import {
  addStaff,
  choosePayer,
  createGroup,
  goBack,
  issueBills,
  keepShifts,
  lock,
  openAskedShift,
  openSettings,
  owner,
  pickFile,
  savePayment,
  setUpHouses,
  signIn,
} from './steps'

// Keamanan 50.000, sampah 25.000 and kas 10.000 a month.
const MONTHLY = 'Rp85.000'

test('a treasurer takes the first payments, and all of it outlives a killed browser', async ({ phone }) => {
  // Reassigned after the kill, because the old page dies with its browser.
  let page = await phone.open()
  await createGroup(page)
  await setUpHouses(page, { A: 10 })
  await issueBills(page)

  await choosePayer(page, 'A1')
  await savePayment(page)
  await expect(page.getByTestId('pay-done')).toContainText(`Lunas · ${MONTHLY}`)
  await page.getByTestId('pay-close').click()

  await choosePayer(page, 'A2')
  // Rp5.000 more than the bill of Rp85.000, to see the rest kept as the resident's balance.
  await page.getByTestId('pay-amount').fill('90000')
  await page.getByTestId('pay-method-TRANSFER').click()
  await savePayment(page)
  await expect(page.getByText('Kelebihan Rp5.000 jadi saldo warga.')).toBeVisible()
  await page.getByTestId('pay-close').click()
  // By account: 85.000 in cash and 90.000 by transfer make 175.000. By fund it is the same sum: 2
  // × 50.000 for security, 2 × (25.000 + 10.000) in the general fund, and 5.000 held for the
  // resident.
  await expectCash(page, 'Rp175.000', {
    'Tunai Bendahara': MONTHLY,
    'Rekening kelompok': 'Rp90.000',
    'Kas umum': 'Rp70.000',
    'Dana keamanan': 'Rp100.000',
    'Titipan warga': 'Rp5.000',
  })

  await page.getByTestId('nav-members').click()
  await page.getByTestId('house-A-1').click()
  await page
    .getByTestId('member-detail')
    .getByTestId(/^bill-A1/)
    .click()
  await page.getByTestId(/^bill-void-/).click()
  await page.getByTestId('bill-ask-text').fill('Salah rumah')
  const ways = page.getByRole('dialog').getByRole('button')
  // An array checks number and order too: for a paid bill the dialog may offer going back or
  // voiding the payment, and nothing else.
  await expect(ways).toHaveText(['Kembali', 'Batalkan pembayaran'])
  await page.getByTestId('bill-ask-ok').click()
  await page.getByTestId('bill-pin').fill(owner.pin)
  await page.getByTestId('bill-pin-ok').click()
  await expect(page.getByTestId('bill-pin-ok')).toBeHidden()
  await expect(page.getByTestId('bill-state')).toHaveText('Terbit, belum dikirim')
  await goBack(page)
  await goBack(page)

  await page.getByTestId('nav-home').click()
  await page.getByTestId('home-expense').click()
  await page.getByTestId('expense-amount').fill('20000')
  await page
    .getByTestId(/^expense-category-/)
    .first()
    .click()
  const expense = page.getByTestId('expense-form')
  await expense.getByRole('button', { name: 'Kas umum' }).click()
  await expense.getByRole('button', { name: 'Rekening kelompok' }).click()
  await pickFile(page, 'expense-gallery', 'public/icon-192.png')
  await expect(page.getByTestId('expense-photo')).toBeVisible()
  await page.getByTestId('expense-save').click()
  // Waits until the expense is reported as recorded; otherwise the browser could be killed before
  // it was stored.
  await expect(page.getByText('Uang keluar tercatat')).toBeVisible()

  await phone.kill()
  page = await phone.open()
  await page.goto('/')
  await signIn(page, owner.username, owner.pin)
  await expect(page.getByTestId('home-paid')).toContainText('1 dari 10 rumah lunas')
  // Voiding A1 took out its 85.000 in cash, and the expense took 20.000 from the account: 90.000 -
  // 20.000 = 70.000. The general fund falls from 70.000 by 35.000 and 20.000 to 15.000, and
  // security from 100.000 to 50.000. The 5.000 from A2 stays.
  await expectCash(page, 'Rp70.000', {
    'Tunai Bendahara': 'Rp0',
    'Rekening kelompok': 'Rp70.000',
    'Kas umum': 'Rp15.000',
    'Dana keamanan': 'Rp50.000',
    'Titipan warga': 'Rp5.000',
  })
  await page.getByTestId('nav-cash').click()
  await page
    .getByTestId(/^book-/)
    .filter({ hasText: '-Rp20.000' })
    .click()
  // A picture that fails to load has a natural width of 0, so 192 shows that the receipt photo
  // itself came through the restart.
  await expect(page.getByRole('img', { name: 'Foto nota' })).toHaveJSProperty('naturalWidth', 192)
})

test('a collector sees only the own block, takes cash there and hands it over', async ({ page }) => {
  await createGroup(page)
  await setUpHouses(page, { A: 2, B: 3 })
  await issueBills(page)
  await openSettings(page, 'staff')
  await addStaff(page, 'Hendra', 'PETUGAS', '4321')
  await goBack(page)
  await page.getByTestId('settings-collectors').click()
  await page.getByTestId(/^collector-.*-B$/).click()
  await expect(page.getByTestId(/^collector-note-/)).toHaveText('Blok B')
  await goBack(page)
  await goBack(page)

  await lock(page)
  await signIn(page, 'hendra', '4321')
  // Three houses of block B at Rp85.000 each; the two of block A must not be counted.
  await expect(page.getByTestId('collect-summary')).toHaveText('3 rumah belum lunas · Rp255.000')
  // The pattern would match houses of block A as well, so one that slipped in would break the list
  // of exactly three.
  await expect(page.getByTestId(/^collect-[AB]-/)).toHaveText([/^B-1/, /^B-2/, /^B-3/])
  await page.getByTestId('collect-B-2').click()
  await savePayment(page)
  await page.getByTestId('pay-close').click()
  await page.getByTestId('nav-deposit').click()
  await expect(page.getByTestId('my-cash-amount')).toContainText(MONTHLY)
  await page.getByTestId('my-cash-handover').click()
  // A zero too many: Rp850.000 typed where Rp85.000 is held, which has to bring up a question
  // before anything is handed over.
  await page.getByTestId('handover-counted').fill('850000')
  // Both clicks fire within one script call, faster than separate taps could. If they opened two
  // dialogs, the next line would fail, since it needs a single match.
  await page.getByTestId('handover-ok').evaluate((button: HTMLElement) => {
    for (const _ of ['a tap', 'and one too many']) button.click()
  })
  await page.getByRole('dialog', { name: 'Setor Rp850.000?' }).getByRole('button', { name: 'Batal' }).click()
  await page.getByTestId('handover-counted').fill('50000')
  // Names the cause of the gap between 50.000 counted and 85.000 held. The missing 35.000 stays
  // with the collector and is handed over in a second go.
  await page.getByTestId('difference-cause-ELSEWHERE').click()
  await page.getByTestId('handover-ok').click()
  await expect(page.getByTestId('my-cash-amount')).toContainText('Rp35.000')
  await page.getByTestId('my-cash-handover').click()
  await page.getByTestId('handover-counted').fill('35000')
  await page.getByTestId('handover-ok').click()
  await expect(page.getByTestId('my-cash-amount')).toContainText('Rp0')

  await lock(page)
  await signIn(page, owner.username, owner.pin)
  // Both handovers, 50.000 and 35.000, must have arrived with the treasurer as one monthly amount.
  await expectCash(page, MONTHLY, { 'Tunai Bendahara': MONTHLY })
})

test('a collector raises an alarm in his own words, and closes a shift in which he took nothing', async ({
  page,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 1 })
  await issueBills(page)
  await keepShifts(page)
  await openSettings(page)
  // Switched on by the owner beforehand, as the collector is to send an emergency notice without
  // help.
  await page.getByTestId('settings-collector-emergency').click()
  await page.getByTestId('settings-staff').click()
  await addStaff(page, 'Hendra', 'PETUGAS', '4321')
  await goBack(page)
  await goBack(page)
  await lock(page)
  await signIn(page, 'hendra', '4321')

  await page.getByTestId('home-announce').click()
  await page.getByTestId('ann-new').click()
  await page.getByTestId('ann-title').fill('Api di pos ronda')
  await page.getByTestId('ann-send').click()
  await page.getByTestId('ann-confirm').click()
  await expect(page.getByTestId('ack-banner')).toContainText('DARURAT: Api di pos ronda')
  await goBack(page)
  await goBack(page)

  await page.getByTestId('collect-A-1').click()
  // Tapped directly because this tap brings up the question about opening a shift. The payment
  // form is then left, so the shift begins without any money in it.
  await page.getByTestId('pay-save').click()
  await openAskedShift(page)
  await goBack(page)
  await page.getByTestId('nav-deposit').click()
  await page.getByTestId('my-cash-close').click()
  await expect(page.getByTestId('my-cash-handover')).toBeDisabled()
})

/** Looks into the cash tab: what is there in all, and where it is. */
async function expectCash(page: Page, total: string, places: Record<string, string>): Promise<void> {
  await page.getByTestId('nav-cash').click()
  const card = page.getByTestId('cash-total')
  await expect(card).toContainText(`Saldo kas${total}`)
  // Finds each place by its exact name and compares the whole text of the row around it, name and
  // balance run together, so `Rp0` cannot pass for part of a larger amount. Places that are not
  // named are not checked.
  for (const [place, balance] of Object.entries(places))
    await expect(card.getByText(place, { exact: true }).locator('..')).toHaveText(`${place}${balance}`)
  await page.getByTestId('nav-home').click()
}

test('a form that is asked about twice is saved with both answers, and with none when left', async ({
  page,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 1 })
  await issueBills(page)
  await page.getByTestId('nav-members').click()
  await page.getByTestId('house-A-1').click()
  // Fills in and saves the form but does not wait for the result, because a save may end in the
  // member's page or in a question.
  const rename = async (name: string, note: string) => {
    await page.getByTestId('member-edit').click()
    await page.getByTestId('mf-name').fill(name)
    await page.getByTestId('mf-note').fill(note)
    await page.getByTestId('mf-save').click()
  }
  await rename('Budi', '')
  await expect(page.getByRole('heading', { name: 'Budi' })).toBeVisible()
  await rename('Ani', 'KTP 3201 2345 6789 0123 istri')
  await page.getByTestId('nik-remove').click()
  await expect(page.getByTestId('person-yes')).toBeVisible()
  // Leaves at the second question. The form must still be open, with the number already cut from
  // the note, so the next save goes straight to the question about the person.
  await goBack(page)
  await expect(page.getByTestId('mf-note')).toHaveValue('KTP istri')
  await page.getByTestId('mf-save').click()
  await page.getByTestId('person-no').click()
  await expect(page.getByRole('heading', { name: 'Ani' })).toBeVisible()
  await expect(page.getByTestId('member-detail')).toContainText('KTP istri')
  // Answering no makes Ani someone else, not a new name for Budi, so both have to appear at the
  // house.
  await expect(page.getByTestId('member-detail')).toContainText('Budi')
})

test('a family leaves a house and pays its last month later, the next one moves away, and others come', async ({
  page,
}) => {
  await createGroup(page)
  await setUpHouses(page, { A: 2 })
  await issueBills(page)
  const house = page.getByTestId('member-detail')
  // Serves for a house that is lived in and for an empty one. It ends once the heading shows the
  // new name, so the caller can go on from the updated page.
  const moveIn = async (name: string) => {
    await house.getByRole('button', { name: 'Warga baru' }).click()
    const dialog = page.getByRole('dialog', { name: 'Warga baru di A-1' })
    await expect(dialog).toContainText(`Rumah dihuni, ${MONTHLY}.`)
    await dialog.getByTestId('contact-name').fill(name)
    await dialog.getByTestId('contact-ok').click()
    await expect(house.getByRole('heading', { name })).toBeVisible()
  }
  await page.getByTestId('nav-members').click()
  await page.getByTestId('house-A-1').click()
  await page.getByTestId('member-edit').click()
  await page.getByTestId('mf-name').fill('Budi')
  await page.getByTestId('mf-save').click()
  await expect(page.getByTestId('member-pay')).toHaveText(`Terima bayar ${MONTHLY}`)
  await moveIn('Ani')
  // The button no longer names an amount: the open Rp85.000 stays with Budi and is not passed on
  // to Ani.
  await expect(page.getByTestId('member-pay')).toHaveText('Terima bayar / bayar di muka')
  await goBack(page)

  await page.getByTestId('nav-home').click()
  await choosePayer(page, 'A1')
  // The old bill is picked by hand here, and the receipt must carry the name of Budi, who owed it,
  // though Ani now lives there.
  await page.getByTestId(/^pay-bill-A1-/).click()
  await savePayment(page)
  await expect(page.getByTestId('pay-done')).toContainText('Budi')
  await page.getByTestId('pay-close').click()

  await page.getByTestId('nav-members').click()
  await page.getByTestId('house-A-1').click()
  await house.getByRole('button', { name: 'Rumah pindah / kosong' }).click()
  await page.getByRole('dialog', { name: 'Rumah pindah' }).getByRole('button', { name: 'Simpan' }).click()
  await expect(house.getByRole('button', { name: 'Aktif lagi' })).toBeVisible()
  await goBack(page)
  // Waits for the list to be drawn first; on a page still empty, the check that A-1 is hidden
  // would pass without proving anything.
  await expect(page.getByTestId('house-A-2')).toBeVisible()
  await expect(page.getByTestId('house-A-1')).toBeHidden()

  await page.getByTestId('members-all').click()
  await page.getByTestId('house-A-1').click()
  await moveIn('Dedi')
  await goBack(page)
  // Back in the list, the full view has to be chosen again before A-1 is looked up.
  await page.getByTestId('members-all').click()
  await expect(page.getByTestId('house-A-1')).toContainText('Dedi')
})
