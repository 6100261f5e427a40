import { expect, test } from '@playwright/test'
import { createGroup, goBack, setUpHouses } from './steps'

test('bills go out one chat at a time, and only what was sent counts as sent', async ({ page, context }) => {
  await context.route(/^https:\/\/wa\.me/, route => route.fulfill({ body: 'chat' }))
  await createGroup(page)
  await setUpHouses(page, { A: 3 })
  await page.getByTestId('nav-members').click()
  await page.getByTestId('house-A-1').click()
  await page.getByTestId('member-edit').click()
  await page.getByTestId('mf-phone').fill('0812 3456 7890')
  await page.getByTestId('mf-save').click()
  await expect(page.getByTestId('member-form')).toBeHidden()
  await goBack(page)
  await page.getByTestId('nav-bills').click()
  await page.getByTestId('bills-issue-all').click()
  await page.getByTestId('bills-issue-ok').click()

  const next = page.getByTestId('queue-next')
  const progress = page.getByTestId('queue-progress')
  await expect(next).toContainText('A-1')
  // Some browsers take the tap for over while the message is still being written.
  await page.evaluate(() => {
    const { open } = window
    window.open = () => {
      window.open = open
      return null
    }
    navigator.clipboard.writeText = () => {
      navigator.clipboard.writeText = async () => {}
      return Promise.reject(new DOMException('No tap', 'NotAllowedError'))
    }
  })
  await next.click()
  await expect(page.getByText('Pesan siap dikirim')).toBeVisible()
  await expect(progress).toHaveText('0 dari 3 sudah dikirim')

  const chat = page.waitForEvent('popup')
  await page.getByRole('button', { name: 'Buka WhatsApp' }).click()
  expect((await chat).url()).toMatch(/^https:\/\/wa\.me\/6281234567890\?text=.*A-1/)
  await expect(progress).toHaveText('1 dari 3 sudah dikirim')
  // Nobody knows their numbers: each text is copied for want of a share sheet, and lets the other pass.
  await next.filter({ hasText: 'A-2' }).click()
  await page.getByRole('button', { name: 'Salin', exact: true }).click()
  await expect(page.getByText('Teks tersalin')).toBeVisible()
  for (const house of ['A-3', 'A-2']) await next.filter({ hasText: house }).click()
  await expect(progress).toHaveText('1 dari 3 sudah dikirim')
})
