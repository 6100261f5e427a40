import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, test as base, chromium, type Page } from '@playwright/test'

interface Phone {
  /** Starts the browser. What it stored before is there again. */
  open(): Promise<Page>
  /** Ends it as the system does when it needs the memory. */
  kill(): Promise<void>
}

/** For tests in which the browser itself ends and comes back. */
export const test = base.extend<{ phone: Phone }>({
  phone: async ({ baseURL, viewport, locale, timezoneId, launchOptions }, use) => {
    const profile = mkdtempSync(join(tmpdir(), 'lumeka-profile-'))
    const options = { ...launchOptions, baseURL, viewport, locale, timezoneId }
    let context: BrowserContext | undefined
    await use({
      async open() {
        context = await chromium.launchPersistentContext(profile, options)
        return context.pages()[0]
      },
      kill: () => kill(context!),
    })
    await context?.close()
    rmSync(profile, { recursive: true, force: true })
  },
})

async function kill(context: BrowserContext): Promise<void> {
  const cdp = await context.browser()!.newBrowserCDPSession()
  const { processInfo } = await cdp.send('SystemInfo.getProcessInfo')
  const closed = context.waitForEvent('close')
  process.kill(processInfo.find(({ type }) => type === 'browser')!.id, 'SIGKILL')
  await closed
}
