import { expect, test } from '@playwright/test'
import { createGroup, setUpHouses } from './steps'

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
  await page.goBack()
  await page.getByTestId('nav-bills').click()
  await page.getByTestId('bills-issue-all').click()
  await page.getByTestId('bills-issue-ok').click()

  const next = page.getByTestId('queue-next')
  const progress = page.getByTestId('queue-progress')
  await expect(next).toContainText('A-1')
  await page.evaluate(() => {
    const { open } = window
    window.open = () => {
      window.open = open
      return null
    }
  })
  await next.click()
  await expect(page.getByText('WhatsApp tidak bisa dibuka')).toBeVisible()
  await expect(progress).toHaveText('0 dari 3 sudah dikirim')

  const chat = page.waitForEvent('popup')
  await next.filter({ hasText: 'A-1' }).click()
  expect((await chat).url()).toMatch(/^https:\/\/wa\.me\/6281234567890\?text=.*A-1/)
  await expect(progress).toHaveText('1 dari 3 sudah dikirim')
  // Nobody knows their numbers: each lets the other pass.
  for (const house of ['A-2', 'A-3', 'A-2']) await next.filter({ hasText: house }).click()
  await expect(progress).toHaveText('1 dari 3 sudah dikirim')
})
