import { expect, type Page, test as withoutServer } from '@playwright/test'
import type { StandIn } from '../src/testing/server/stand-in'
import { createGroup, openSettings, owner, setUpHouses, signIn, switchSyncOn } from './steps'
import { test } from './with-server'

test('a second phone joins, also when it is closed by force half-way; a third thinks better of it', async ({
  page,
  phone,
  browser,
  baseURL,
  server,
}) => {
  test.slow() // three phones, one of them started twice
  await createGroup(page)
  await setUpHouses(page, { A: 60 })
  await switchSyncOn(page)

  await joinHalfWay(await phone.open(), await joinCode(page), server)
  await phone.kill()
  server.before = undefined
  const second = await phone.open()
  await second.goto('/')
  await signIn(second, owner.username, owner.pin)
  await expect(second.getByTestId('home-bills-ready')).toContainText('60')
  await openSettings(second, 'sync')
  await expect(second.getByTestId('sync-device')).toContainText('A2')
  server.off = true
  await second.getByTestId('sync-now').click()
  await expect(second.getByTestId('sync-error')).toContainText('Server tidak bisa dihubungi')
  await phone.kill()
  server.off = false

  const third = await browser.newPage({ baseURL })
  await joinHalfWay(third, await joinCode(page), server)
  await third.getByTestId('join-cancel').click()
  await third.getByTestId('confirm-ok').click()
  await expect(third.getByTestId('welcome-create')).toBeVisible()
  await createGroup(third, 'RT 07 Mawar')
  await third.close()
})

withoutServer('a build without a server says so, and sends nothing', async ({ page, baseURL }) => {
  const sentence = 'Aplikasi versi ini belum punya server. Data tetap tersimpan di HP ini.'
  const calls: string[] = []
  page.context().on('request', request => {
    if (request.url().includes('/api/') || !request.url().includes(baseURL!)) calls.push(request.url())
  })
  await page.goto('/')
  await page.getByTestId('welcome-join').click()
  await expect(page.getByText(sentence)).toBeVisible()
  await expect(page.getByTestId('join-go')).toHaveCount(0)
  await page.goBack()
  await createGroup(page)
  await page.getByTestId('home-sync').click()
  await expect(page.getByText(sentence)).toBeVisible()
  await expect(page.getByTestId('sync-on')).toHaveCount(0)
  expect(calls).toEqual([])
})

async function joinCode(page: Page): Promise<string> {
  await page.getByTestId('sync-add').click()
  const code = await page.getByTestId('sync-join-code').innerText()
  await page.getByRole('button', { name: 'Selesai' }).click()
  return code
}

/** The first page of the books arrives; the answer to the second never comes. */
async function joinHalfWay(page: Page, code: string, server: StandIn): Promise<void> {
  await page.goto('/')
  await page.getByTestId('welcome-join').click()
  await page.getByLabel('Kode dari HP lain').fill(code)
  server.before = (_, { url }) => url.endsWith('/pull?cursor=500') && new Promise(() => {})
  await page.getByTestId('join-go').click()
  await expect(page.getByTestId('join-progress')).toContainText('500 dari')
}
