/*
 * Follows an announcement from its template to what comes of it. In the first test an emergency
 * goes to one block by way of a server, the houses' replies are written straight into the server's
 * log, and a notification's link opens the tally. The second test needs no server: a death notice
 * is filled in, sent, and turned into a collection for the family.
 */
import { expect, test as withoutServer } from '@playwright/test'
import { createGroup, goBack, owner, setUpHouses, typePin } from './steps'
import { test } from './with-server'

test('an emergency goes out, and its notification leads to who needs help', async ({ page, server }) => {
  await createGroup(page)
  await setUpHouses(page, { A: 4, B: 2 })

  await page.getByTestId('home-announce').click()
  await page.getByTestId('ann-new').click()
  // Without sync a barrier stands before the announcement. It leads to the sync settings, and must
  // be gone on the way back.
  await page.getByTestId('barrier-sync').click()
  await page.getByTestId('sync-on').click()
  await expect(page.getByTestId('sync-device')).toContainText('A1')
  await goBack(page)
  await expect(page.getByTestId('ann-barrier')).toHaveCount(0)
  await page.getByTestId('ann-tpl-BANJIR').click()
  await page.getByTestId('ann-mode-BLOK').click()
  await page.getByTestId('ann-block-A').click()
  // Block A has four of the six houses; the two in B are left out.
  await expect(page.getByTestId('ann-recipients')).toContainText('4 rumah menerima')
  await page.getByTestId('ann-send').click()
  await page.getByTestId('ann-confirm').click()
  await expect(page.getByTestId('ack-banner')).toContainText('DARURAT: Banjir')
  await goBack(page)
  await goBack(page)
  await expect(page.getByTestId(/^home-ann-/)).toContainText('4 belum menjawab')

  const rowsOf = (name: string) => server.log.versions().filter(({ table }) => table === name)
  await page.getByTestId('home-sync').click()
  // The upload comes some time after the tap, hence the polling. The replies below need the id
  // from this row.
  await expect.poll(() => rowsOf('vivov_announcements')).toHaveLength(1)
  const announcement_id = rowsOf('vivov_announcements')[0].id
  const at = new Date().toISOString()
  // Two of the four houses answer: A-1 is safe, A-3 needs help. A-2 and A-4 stay silent, which
  // gives the 1, 2 and 1 expected further down.
  for (const [code, kind] of [
    ['A-1', 'AMAN'],
    ['A-3', 'BUTUH_BANTUAN'],
  ]) {
    // A reply names its house by the member's id, which is looked up by house code among the
    // uploaded rows.
    const member_id = rowsOf('vivov_members').find(({ row }) => row?.code === code)!.id
    const reply = { id: code, announcement_id, member_id, kind, at }
    server.log.write('vivov_announcement_acks', { ...reply, created_at: at, updated_at: at, version: 1 })
  }

  // Going straight to an address that differs only after the `#` wouldn't load the page anew. By
  // way of a blank page the program starts afresh and asks for the PIN before it follows the link.
  await page.goto('about:blank')
  await page.goto(
    `/#push=${encodeURIComponent(JSON.stringify({ type: 'vivov_emergency', announcement_id }))}`,
  )
  await page.getByTestId(`officer-${owner.username}`).click()
  await typePin(page, owner.pin)
  await expect(page.getByTestId('ack-count')).toHaveText('1 butuh bantuan · 2 belum menjawab · 1 aman')
  // The order is checked as well: who needs help comes first, then the silent houses, and the safe
  // one last.
  await expect(page.getByTestId(/^ack-row-/)).toHaveText([/A-3/, /A-2/, /A-4/, /A-1/])
  await page.getByTestId('ack-call-A-3').click()
  await expect(page.getByText('Nomor HP rumah ini belum tercatat')).toBeVisible()
  await goBack(page)
  const card = page.getByTestId(/^home-ann-/)
  // The card names only what is still open; the house that is safe isn't mentioned.
  await expect(card).toContainText('1 butuh bantuan · 2 belum menjawab')
  await card.click()
  await page.getByTestId('ack-close').click()
  await expect(page.getByTestId('ack-banner')).toBeHidden()
  await goBack(page)
  await expect(page.getByTestId('home-announce')).toBeVisible()
  // Closing the announcement takes its card off the home screen, while the button for new ones
  // stays.
  await expect(card).toBeHidden()
})

withoutServer('a death notice leads to a collection for the family', async ({ page }) => {
  await createGroup(page)
  await setUpHouses(page, { A: 2 })
  // The first try to send is meant to fail: the template's name and house are still blank, and the
  // message has to say which.
  for (const step of ['home-announce', 'ann-new', 'ann-tpl-DUKA', 'ann-send'])
    await page.getByTestId(step).click()
  await expect(page.getByText('Isi dulu bagian yang masih kosong: nama, rumah')).toBeVisible()
  await page.getByTestId('ann-body').fill('Telah berpulang Pak Harun (A-1).')
  await page.getByTestId('ann-send').click()
  await page.getByTestId('ack-duka').click()
  await page.getByTestId('duka-name').fill('Pak Harun')
  await page.getByTestId('duka-ok').click()
  await expect(page.getByRole('heading', { name: 'Santunan duka keluarga Pak Harun' })).toBeVisible()
  await goBack(page)
  // Both houses received it; this kind of notice shows recipients, not a tally of replies.
  await expect(page.getByTestId('ack-count')).toHaveText('2 penerima')
})
