/*
 * Takes a group's data in and out through the browser: tables and pasted lists with mistakes in
 * them are brought in, mended and saved, and a template, the refused rows and an archive are
 * downloaded. `pick` and `download` fit together, as the path that one answers can be handed to
 * the other. Within a test the steps build on each other: amounts entered, columns matched and
 * rows saved earlier decide what later pages show, so their order matters.
 */
import { readFileSync } from 'node:fs'
import { expect, type Page, test } from '@playwright/test'
import { createGroup, goBack, openSettings, pickFile } from './steps'

/**
 * A string is handed on as it is, such as a path from `download`; a list becomes the lines of a
 * CSV file made in memory. An empty list gives a file of no bytes.
 */
async function pick(page: Page, button: string, file: string | string[]): Promise<void> {
  await pickFile(
    page,
    button,
    typeof file === 'string'
      ? file
      : { name: 'daftar.csv', mimeType: 'text/csv', buffer: Buffer.from(file.join('\n')) },
  )
}

/** Answers where the file lies. On a busy machine the tap may be over before the file is built. */
async function download(page: Page, button: string): Promise<string> {
  // Clicks "Bagikan" whenever it stands there, which gives the browser a fresh tap to work with.
  // `exact` keeps it from clicking buttons that merely have the word in their name.
  await page.addLocatorHandler(page.getByRole('button', { name: 'Bagikan', exact: true }), offer =>
    offer.click(),
  )
  const started = page.waitForEvent('download')
  await page.getByTestId(button).click()
  // Does more than check: Playwright runs the handler above before actions and retrying
  // assertions, not while it waits for an event. Without this line the offer could stay unclicked
  // and `started` would never come.
  await expect(page.getByText('disimpan di unduhan')).toBeVisible()
  const file = await started
  // The folder belongs to this test alone. The suggested name is kept, as a test below checks it.
  const path = test.info().outputPath(file.suggestedFilename())
  await file.saveAs(path)
  return path
}

test('a treasurer brings 40 houses and the old cash book', async ({ page }) => {
  await createGroup(page)
  await page.getByTestId('nav-members').click()
  await page.getByTestId('members-empty-import').click()
  await expect(page.getByTestId('member-import')).toBeVisible()
  await pick(page, 'import-pick', [])
  await expect(page.getByText('File kosong')).toBeVisible()
  await pick(page, 'import-pick', await download(page, 'import-template'))
  await expect(page.getByText('Baris contoh dari templat dilewati')).toBeVisible()

  // Houses A-1 to A-40, with phones from 81234567100 to 81234567139. They lack the leading 0,
  // which the import has to add: row 3 shows 081234567100.
  const houses = Array.from({ length: 40 }, (_, n) => `A;${n + 1};Ibu ${n + 1};81234567${100 + n}`)
  // Rows count from the top of the file: title 1, headings 2, houses 3 to 42, so the second A-7 is
  // row 43. One double house is enough to hold back the saving of them all.
  await pick(page, 'import-pick', ['Warga RT 05', 'blok;nomor;nama;hp', ...houses, 'A;7;Pak Tujuh;0812'])
  await expect(page.getByTestId('import-row-3')).toContainText('081234567100')
  await expect(page.getByTestId('import-row-43')).toContainText('A-7 muncul dua kali di file')
  await expect(page.getByTestId('import-save')).toBeHidden()
  // Without A-1 the file is good and ready to save, which the next step needs: it checks that
  // choosing again withdraws this one.
  await pick(page, 'import-pick', ['blok;nomor;nama;hp', ...houses.slice(1)])
  await expect(page.getByTestId('import-save')).toHaveText('Simpan 39 baris')
  // Done by hand instead of with `pick`, so that the page can be looked at between the tap and the
  // arrival of the file.
  const chooser = page.waitForEvent('filechooser')
  await page.getByTestId('import-pick').click()
  await expect(page.getByTestId('import-save')).toBeHidden() // or the file before the mended one would be saved
  await (await chooser).setFiles({
    name: 'lengkap.csv',
    mimeType: 'text/csv',
    buffer: Buffer.from(['blok;nomor;nama;hp', ...houses].join('\n')),
  })
  await page.getByRole('button', { name: 'Simpan 40 baris' }).click()
  await expect(page.getByTestId('import-result')).toContainText('40 rumah tersimpan.')
  await goBack(page)
  await expect(page.getByTestId('house-A-1')).toContainText('Ibu 1')
  await page.getByTestId('members-search').fill('A-40')
  await expect(page.getByTestId('member-A-40')).toContainText('Ibu 40')

  await page.getByTestId('nav-cash').click()
  await page.getByTestId('cash-import').click()
  // The book ends at 1,000,000 - 300,000 + 800,000 = 1,500,000. Against the 770,000 entered below,
  // that is 730,000 too much.
  await pick(page, 'import-pick', [
    'tgl;uraian;masuk;keluar',
    ';Saldo awal;1.000.000;',
    '5 Juli 2024;Satpam;;300.000',
    '1 Agustus 2024;Kas;800.000;',
  ])
  await page.getByTestId('remainder-amount').fill('770000')
  await page.getByTestId('remainder-ok').click()
  await expect(page.getByTestId('import-summary')).toContainText('Rp730.000 lebih banyak')
  await page.getByTestId('import-remainder').click()
  // Now the book is 1,500,000 - 700,000 = 800,000 too high, which is just the amount of row 4.
  // Tapping that row therefore makes the two agree, and saving becomes possible.
  await page.getByTestId('remainder-amount').fill('700000')
  await page.getByTestId('remainder-ok').click()
  await expect(page.getByTestId('import-still-off')).toHaveText('Masih Rp800.000 lebih banyak')
  await page.getByTestId('import-row-4').click()
  await expect(page.getByTestId('import-save')).toBeVisible()
  // This file ends at 1,000,000 - 300,000 = 700,000, the amount entered before. That amount is
  // kept in the field but has to be confirmed anew for the new file.
  await pick(page, 'import-pick', [
    'tgl;uraian;masuk;keluar',
    ';Saldo awal;1.000.000;',
    '6 Juli 2024;Satpam;;300.000',
  ])
  await expect(page.getByTestId('remainder-amount')).toHaveValue('700.000')
  await expect(page.getByTestId('import-save')).toBeHidden() // it would save the file before this one
  await page.getByTestId('remainder-ok').click()
  await expect(page.getByTestId('import-months')).toContainText('Rp700.000')
  await page
    .getByTestId(/^import-account-/)
    .first()
    .click()
  await page.getByTestId('import-save').click()
  // The opening balance has no date and isn't counted, so the two lines of the file make one row.
  await expect(page.getByTestId('import-result')).toContainText('1 baris buku kas lama tersimpan.')
  await goBack(page)
  await expect(page.getByTestId('cash-total')).toContainText('Rp700.000')
  await expect(page.getByTestId('cash-import')).toBeHidden()
})

test('lines of a pasted list that were refused wait to be mended, and the set-up adds none to the others', async ({
  page,
}) => {
  await createGroup(page)
  await page.getByTestId('nav-members').click()
  await page.getByTestId('members-empty-add').click()
  await page.getByTestId('add-paste').click()
  const list = page.getByTestId('paste-text')
  // Entries 1 and 3 name a house and can be saved. Entry 2 names none, so it stays in the field
  // together with the title, while the saved lines and the blank one go.
  await list.fill('Daftar warga\n1. Budi C-12\n\n2. Ani\n3. Edi C-14')
  await page.getByTestId('paste-read').click()
  await page.getByRole('button', { name: 'Simpan 2 baris' }).click()
  await expect(page.getByText('2 rumah tersimpan.')).toBeVisible()
  await expect(list).toHaveValue('Daftar warga\n2. Ani')
  await list.fill('2. Ani C-13')
  await expect(page.getByTestId('paste-row-1')).toContainText('Ani')
  // Changed once more after the preview has shown the first name, without pressing read again:
  // what is saved has to be the text as it stands, not an earlier reading of it.
  await list.fill('2. Anisa C-13')
  await page.getByRole('button', { name: 'Simpan 1 baris' }).click()
  await expect(page.getByTestId('house-C-13')).toContainText('Anisa')

  await page.getByTestId('nav-home').click()
  await page.getByTestId('home-setup-go').click()
  await expect(page.getByTestId('setup-save')).toHaveText('Simpan') // and makes no houses beside those
})

test('columns are matched by hand once, and everything leaves again in one archive', async ({ page }) => {
  await createGroup(page)
  await openSettings(page, 'backup')
  await page.getByTestId('backup').getByTestId('settings-import').click()
  await expect(page.getByTestId('import-page')).toBeVisible()
  await page.getByTestId('import-guide-products').click()
  await expect(page.getByTestId('guide-col-harga_jual')).toContainText('Wajib')
  await goBack(page)
  await page.getByTestId('import-migration').click()

  // Columns count from 0. The first is guessed, but "Kontak" isn't recognised, so going on stays
  // barred until column 1 is matched by hand.
  const titles = 'Nama lengkap warga;Kontak;Titip'
  await pick(page, 'migration-pick-customers', [titles, 'Ani;0812345678;5.000', 'Budi;12;'])
  await expect(page.getByTestId('mapping-col-0')).toContainText('Tebakan, mohon dicek')
  await expect(page.getByTestId('mapping-continue')).toBeDisabled()
  await match(page, 1, 'telepon')
  await page.getByTestId('mapping-continue').click()
  // The headings are row 1, so the second customer, with the phone "12", is row 3.
  await expect(page.getByTestId('import-row-3')).toContainText('Baris 3: nomor HP tidak valid')
  await expect(page.getByTestId('import-save')).toBeDisabled()
  expect(await download(page, 'import-error-rows')).toContain('baris-salah-pelanggan.xlsx')
  await goBack(page)

  // The same titles bring back the earlier match and skip that page; it is opened again only to
  // add column 2. One customer has 5.000 there and the other nothing, so two customers give one
  // opening balance.
  await pick(page, 'migration-pick-customers', [titles, 'Ani;0812345678;5.000', 'Budi;0813345678;'])
  await expect(page.getByText('Memakai pasangan kolom yang sama')).toBeVisible()
  await page.getByTestId('import-change-mapping').click()
  await match(page, 2, 'saldo_deposit')
  await page.getByTestId('mapping-continue').click()
  await expect(page.getByTestId('import-row-2')).toContainText('deposit +Rp5.000')
  await page.getByTestId('import-save').click()
  await page.getByTestId('import-confirm').click()
  await expect(page.getByTestId('import-result')).toContainText('1 saldo awal dicatat')
  await page.getByTestId('import-done').click()
  await expect(page.getByTestId('migration-done-customers')).toHaveText('Sudah diimpor: 2 pelanggan.')
  await expect(page.getByTestId('import-preview')).toBeHidden()

  // The two pages lie on top of each other, so the upper one is closed first.
  for (const open of ['migration-list', 'import-page']) {
    await page.getByTestId(open).getByRole('button', { name: 'Kembali' }).click()
  }
  // `download` takes this very text as its sign. Were the old message still there, the check would
  // pass at once and the handler might never get its turn.
  await expect(page.getByText('disimpan di unduhan')).toBeHidden()
  // Searched as plain text, which works as long as the archive holds this entry uncompressed. The
  // phone 0813345678 leaves in its international form.
  expect(readFileSync(await download(page, 'export-all'), 'utf8')).toContain('Budi,+62813345678')
})

/**
 * `column` counts from 0, and `field` is the name used in the option's test id. The list has to be
 * opened before its option can be clicked.
 */
async function match(page: Page, column: number, field: string): Promise<void> {
  await page.getByTestId(`mapping-pick-${column}`).click()
  await page.getByTestId(`mapping-pick-${column}-${field}`).click()
}
