/*
 * Checks that a backup can travel between phones and that backups cannot choke the storage. The
 * first test notes the balances, catches the bytes handed to a faked share sheet, writes them to
 * disk and restores them on a second phone, where the balances must read the same. The second
 * shrinks the browser's quota and makes backups until the program reports a full storage.
 */
import { rm, writeFile } from 'node:fs/promises'
import { expect, type Page } from '@playwright/test'
import { test } from './phone'
import {
  createGroup,
  downloadOf,
  issueBills,
  openSettings,
  owner,
  pickFile,
  setUpHouses,
  signIn,
  takePayment,
} from './steps'

test('a backup leaves the phone through a share sheet that takes only texts, and is restored on another with the same balances', async ({
  page,
  phone,
}, testInfo) => {
  await createGroup(page)
  await setUpHouses(page, { A: 2 })
  await issueBills(page)
  await takePayment(page, 'A1')
  const balances = await balancesOf(page)
  // Makes sure there is money to compare, as two empty cards would be equal as well.
  expect(balances).toContain('Rp85.000')

  await page.getByTestId('nav-home').click()
  await openSettings(page, 'backup')
  await page.getByTestId('backup-now').click()
  // Picks the backup made by hand; a click needs exactly one match, and automatic ones are listed
  // here too.
  await page.getByTestId('backup-file').filter({ hasNotText: 'auto' }).click()
  const download = await downloadOf(page, 'backup-share')
  expect(download.suggestedFilename()).toMatch(/^lumeka-\d{8}-\d{6}\.sqlite$/)
  await page.evaluate(shareTextsOnly)
  await page.getByTestId('backup-file').filter({ hasNotText: 'auto' }).click()
  await page.getByTestId('backup-share').click()
  await expect.poll(() => page.evaluate('window.shared?.length')).toBeGreaterThan(0)
  // The name has no ending, so the restore has to accept the file without one.
  const file = testInfo.outputPath('DOC-WA0001')
  await writeFile(file, Buffer.from(await page.evaluate<number[]>('window.shared')))

  const other = await phone.open()
  await other.goto('/')
  await other.getByTestId('welcome-restore').click()
  await pickFile(other, 'backup-from-file', file)
  await expect(other.getByText('RT 05 Melati · 2 tagihan · 1 transaksi.')).toBeVisible()
  await expect(other.getByText('Yang bisa masuk: Sari. Nama Anda belum ada?')).toBeVisible()
  await rm(file) // a phone may give a file out of a cloud only once
  await other.getByRole('button', { name: 'Pulihkan', exact: true }).click()
  await signIn(other, owner.username, owner.pin)
  expect(await balancesOf(other)).toBe(balances)
})

/** As Chrome does on a phone: `canShare` says yes to all. */
function shareTextsOnly(): void {
  navigator.canShare = () => true
  navigator.share = async content => {
    const file = content!.files![0]
    if (!file.name.endsWith('.txt') || file.type !== 'text/plain')
      throw new DOMException('Permission denied', 'NotAllowedError')
    // A plain array of numbers survives the trip from the page to the test, where Buffer.from
    // turns it back into bytes.
    Object.assign(window, { shared: [...new Uint8Array(await file.arrayBuffer())] })
  }
}

async function balancesOf(page: Page): Promise<string> {
  await page.getByTestId('nav-cash').click()
  await expect(page.getByTestId('cash-total')).toBeVisible() // behind another tab it holds the figures of before
  return page.getByTestId('cash-total').innerText()
}

test('backups that fill the storage fail, and leave room for the daily work', async ({ phone, baseURL }) => {
  const page = await phone.open()
  await createGroup(page)
  await openSettings(page, 'backup')
  const devtools = await page.context().newCDPSession(page)
  const used = async () => (await devtools.send('Storage.getUsageAndQuota', { origin: baseURL! })).usage
  // Leaves 16 MB above what is in use now, so a few backups are enough to reach the limit.
  const quotaSize = (await used()) + 16e6
  await devtools.send('Storage.overrideQuotaForOrigin', { origin: baseURL!, quotaSize })
  await expect(async () => {
    await page.getByTestId('backup-now').click()
    // Waits for the running backup to end, so that the next try does not tap a disabled button.
    await expect(page.getByTestId('backup-now')).toBeEnabled()
    await expect(page.getByText('Penyimpanan HP ini penuh')).toBeVisible({ timeout: 1000 })
  }).toPass()
  await expect(page.getByTestId('backup-file').first()).toBeVisible()
  // More than 7 of the 16 MB must stay free, so the backups may take less than 9 MB together.
  await expect.poll(async () => quotaSize - (await used())).toBeGreaterThan(7e6)
})
