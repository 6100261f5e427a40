import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium, expect, type Page, test } from '@playwright/test'
import { createGroup, owner, signIn } from './steps'

test('only one tab has the books, and another can take them over', async ({ page, context }) => {
  await createGroup(page)
  const second = await context.newPage()
  await second.goto('/')
  await second.getByRole('button', { name: 'Pakai di sini' }).click()
  await signIn(second, owner.username, owner.pin)
  await expect(page.getByText('Aplikasi sudah terbuka di tab lain')).toBeVisible()
})

test('a browser killed right after a save has it when it opens again', async ({ baseURL, launchOptions }) => {
  const profile = mkdtempSync(join(tmpdir(), 'lumeka-profile-'))
  const open = async () => {
    const context = await chromium.launchPersistentContext(profile, { ...launchOptions, baseURL })
    return { context, page: context.pages()[0] }
  }
  let { context, page } = await open()
  await createGroup(page)
  for (const name of ['RT 06 Anggrek', 'RT 07 Mawar']) {
    await rename(page, name)
    await kill(context)
    ;({ context, page } = await open())
    await page.goto('/')
    await signIn(page, owner.username, owner.pin)
    await expect(page.getByRole('heading', { name })).toBeVisible()
  }
  await context.close()
  rmSync(profile, { recursive: true, force: true })
})

async function rename(page: Page, name: string): Promise<void> {
  await page.getByTestId('home-settings').click()
  await page.getByTestId('settings-profile').click()
  await page.getByTestId('profile-name').fill(name)
  await page.getByTestId('profile-save').click()
  await expect(page.getByText('Profil disimpan')).toBeVisible()
}

/** As the system does it when it needs the memory. */
async function kill(context: BrowserContext): Promise<void> {
  const cdp = await context.browser()!.newBrowserCDPSession()
  const { processInfo } = await cdp.send('SystemInfo.getProcessInfo')
  const closed = context.waitForEvent('close')
  process.kill(processInfo.find(({ type }) => type === 'browser')!.id, 'SIGKILL')
  await closed
}
