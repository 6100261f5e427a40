/*
 * Follows proofs of transfer from a resident's request to the cash balance, with a server that the
 * test can write to. The group is synced first, so that its invoice and member have ids there;
 * requests that carry these ids are then put into the server's log, and the next sync brings them
 * to the officer. One is accepted and the other rejected, and at the end the address of the shared
 * page is changed.
 */
import { expect } from '@playwright/test'
import { aLinkRequest } from '../src/testing/link-requests'
import {
  createGroup,
  goBack,
  issueBills,
  keepShifts,
  openAskedShift,
  setUpHouses,
  switchSyncOn,
} from './steps'
import { test } from './with-server'

test("a resident's proof arrives with its picture and is accepted; another is rejected", async ({
  page,
  server,
}) => {
  // Undefined until a sync has brought something of that table to the server.
  const idOf = (name: string) => server.log.versions().find(({ table }) => table === name)?.id
  await createGroup(page)
  await setUpHouses(page, { A: 1 })
  await issueBills(page)
  await keepShifts(page)
  await switchSyncOn(page)
  // Waits for both ids, as the requests below are built from them.
  await expect.poll(() => idOf('bill_invoices') && idOf('vivov_members')).toBeDefined()

  const sender = { member_id: idOf('vivov_members'), typed_name: 'Pak Budi' }
  const invoiceIds = [idOf('bill_invoices')]
  // Only "photo" is stored, while the request also names "lost". The page thus has to show one
  // picture and say that another can't be fetched.
  server.files.addLinkFile('photo', await page.screenshot())
  const file_ids_json = '["photo","lost"]'
  server.log.write(
    'vivov_link_requests',
    aLinkRequest(
      'a',
      { invoiceIds, amount: 900_000, note: 'Lewat bank istri' },
      { ...sender, file_ids_json },
    ),
  )
  // For the same invoice as the first, so once that one is accepted this one meets a bill already
  // paid.
  server.log.write('vivov_link_requests', aLinkRequest('b', { invoiceIds, amount: 5000 }, sender))
  await page.getByTestId('sync-now').click()
  await goBack(page)

  await expect(page.getByTestId('home-proofs')).toContainText('Cek bukti transfer (2)')
  await page.getByTestId('home-proofs').click()
  await page.getByTestId('proof-a').click()
  await expect(page.getByTestId('proof-photo').locator('img')).toBeVisible()
  await expect(page.getByText('Foto belum bisa diunduh')).toBeVisible()
  await expect(page.getByTestId('proof-amount')).toHaveValue('900.000')
  // The request claims 900,000, but what the officer enters is what counts: 200,000 is confirmed
  // and reaches the cash.
  await page.getByTestId('proof-amount').fill('200000')
  await page.getByTestId('proof-accept').click()
  // The first tap only leads to the opening of a shift, since shifts are kept here; accepting has
  // to be tapped again afterwards.
  await openAskedShift(page)
  await page.getByTestId('proof-accept').click()
  await expect(page.getByText('Catat transfer Rp200.000 dari A-1.')).toBeVisible()
  await page.getByTestId('confirm-ok').click()

  await page.getByTestId('proof-b').click()
  await expect(page.getByTestId('proof-problem')).toContainText('sudah lunas')
  await page.getByTestId('proof-reject').click()
  await page.getByLabel('Alasan (tampil di tautan warga)').fill('Belum masuk')
  await page.getByTestId('prompt-ok').click()
  await expect(page.getByText('Tidak ada bukti yang menunggu')).toBeVisible()
  await goBack(page)
  await expect(page.getByTestId('home-cash')).toContainText('Rp200.000')
  await expect(page.getByTestId('home-proofs')).toHaveCount(0)

  await page.getByTestId('home-link-settings').click()
  const address = page.getByTestId('kas-url')
  await expect(address).toContainText('/kas/')
  const before = await address.innerText()
  await page.getByTestId('kas-rotate').click()
  await page.getByTestId('confirm-ok').click()
  await expect(address).not.toHaveText(before)
})
