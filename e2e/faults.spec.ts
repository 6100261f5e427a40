/*
 * Checks what a person still sees and can do when the worker behind the page fails, refuses,
 * answers nonsense or answers too late. Each test first puts a subclass in place of
 * `window.Worker`, so the real worker goes on running and only the messages between it and the
 * page are altered. Most tests do so through `openSpoilt`, which also opens the page, because the
 * subclass has to be there before the program makes its worker. What was said and the `spoilt`
 * mark live on `window`, where a test can read the one and take away or put back the other
 * halfway.
 */
import { expect, type Page, test } from '@playwright/test'
import { createGroup, goBack } from './steps'
import { test as withServer } from './with-server'

interface Spoilt {
  /** Feature and entry: "setup.preset". */
  question: string
  /** What the page hears in place of the answer, each time with the notice that something changed. */
  reply: { answer: unknown } | { failure: { fault: string } | { rule: { code: string; message: string } } }
  /** Without that notice. */
  quietly?: boolean
}

/** Spoils one question until `window.spoilt` is taken away, and writes down what the page says to the worker. */
async function openSpoilt(page: Page, spoilt: Spoilt): Promise<void> {
  // Runs inside the page before the page's own scripts, and again at each load, so a reload
  // empties `said` and puts `spoilt` back. It can't see this file's variables, hence the argument.
  await page.addInitScript(spoilt => {
    const said: string[] = []
    // Settled when the question is sent, not when the answer comes: a question asked while
    // `window.spoilt` was there gets the spoilt answer even if the mark is gone by then.
    const spoiltIds = new Set<number>()
    Object.assign(window, { said, spoilt })
    window.Worker = class extends Worker {
      override postMessage(message: Record<string, { [key: string]: unknown }>) {
        const { ask, fault } = message
        // A message without `ask` is written down as a fault, so `{ fault: { source: 'page' } }`
        // becomes "fault: page".
        const text = ask ? `${ask.feature}.${ask.entry}` : `fault: ${fault?.source}`
        said.push(text)
        // Only the presence of `window.spoilt` counts, not its value; the question is compared
        // with the argument.
        if ('spoilt' in window && text === spoilt.question) spoiltIds.add(ask.id as number)
        // The worker still gets the question and does its work; only its answer is replaced.
        super.postMessage(message)
      }
      override set onmessage(hear: (event: MessageEvent) => void) {
        super.onmessage = event => {
          if (!spoiltIds.has(event.data.id)) return hear(event)
          // The notice goes ahead of the answer, so a page that asks again whenever something
          // changed, even after a failure, would go round in circles and show up in `said`.
          const notices = spoilt.quietly ? [] : [{ changed: true }]
          for (const data of [...notices, { id: event.data.id, ...spoilt.reply }])
            hear(new MessageEvent('message', { data }))
        }
      }
    }
  }, spoilt)
  await page.goto('/')
}

/**
 * Gives a copy of the list as it is now, so it has to be read again after further steps.
 */
const saidBy = (page: Page) => page.evaluate(() => (window as unknown as { said: string[] }).said)

test('a question that fails is asked once, and again when the person wants', async ({ page }) => {
  await openSpoilt(page, { question: 'setup.preset', reply: { failure: { fault: 'Error: rusak' } } })
  await page.getByTestId('welcome-create').click()
  await expect(page.getByText('Terjadi kesalahan: Error: rusak')).toBeVisible()
  // Gives a second question the time to be sent; counted at once, the list would hold one entry in
  // either case.
  await page.waitForTimeout(300)
  expect((await saidBy(page)).filter(text => text === 'setup.preset')).toHaveLength(1)
  // Taken away before the button is pressed, so that the next question gets the worker's own
  // answer.
  await page.evaluate(() => Reflect.deleteProperty(window, 'spoilt'))
  await page.getByRole('button', { name: 'Coba lagi' }).click()
  await expect(page.getByTestId('setup-name')).toBeVisible()
})

test('where the storage fails, another try loads the program anew', async ({ page }) => {
  const failure = { rule: { code: 'STORAGE_FAILED', message: 'Penyimpanan HP ini penuh atau bermasalah.' } }
  await openSpoilt(page, { question: 'setup.preset', reply: { failure } })
  await page.getByTestId('welcome-create').click()
  await expect(page.getByText(failure.rule.message)).toBeVisible()
  // Waiting starts before the click, or a quick load could be over before anyone listens. The new
  // load spoils `setup.preset` again, which the welcome page does without.
  const loaded = page.waitForEvent('load')
  await page.getByRole('button', { name: 'Coba lagi' }).click()
  await loaded
  await expect(page.getByTestId('welcome-create')).toBeVisible()
})

test('a page that breaks is noted once, and the one below it goes on', async ({ page }) => {
  // The question succeeds here, but its answer is empty, so it is showing the page that breaks and
  // not the asking. Comparing the whole list of faults also catches a second note of the same one.
  await openSpoilt(page, { question: 'setup.preset', reply: { answer: {} } })
  await page.getByTestId('welcome-create').click()
  await expect(page.getByText('Ada yang tidak beres')).toBeVisible()
  expect((await saidBy(page)).filter(text => text.startsWith('fault'))).toEqual(['fault: screen'])
  await page.getByRole('button', { name: 'Kembali' }).click()
  await expect(page.getByTestId('welcome-create')).toBeVisible()
})

test('a tab that cannot be shown leaves the others within reach', async ({ page }) => {
  await openSpoilt(page, { question: 'members.tab', reply: { failure: { fault: 'Error: rusak' } } })
  await createGroup(page)
  await page.getByTestId('nav-members').click()
  await expect(page.getByText('Terjadi kesalahan: Error: rusak')).toBeVisible()
  await page.getByTestId('nav-home').click()
  await expect(page.getByTestId('home-setup')).toBeVisible()
})

test('when not even the first page can be shown, the program says how to go on', async ({ page }) => {
  // Nothing is clicked, since this question is already spoilt as the program starts.
  await openSpoilt(page, { question: 'shell.firstScreen', reply: { failure: { fault: 'Error: rusak' } } })
  await expect(page.getByText('Aplikasi berhenti')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Buka lagi' })).toBeVisible()
})

test('what nobody caught in the worker is not noted again by the page', async ({ page }) => {
  // No message is ever written down as "none", so nothing is spoilt and the subclass only listens.
  await openSpoilt(page, { question: 'none', reply: { answer: null } })
  await expect(page.getByTestId('welcome-create')).toBeVisible()
  // Thrown from a timer, the error belongs to no promise that could catch it. `thrown()` has to
  // come first, as nothing after the `throw` would run and `evaluate` would wait for good. The
  // click that follows needs an answer from the worker, which leaves time for a wrong note to turn
  // up.
  await page.workers()[0].evaluate(
    () =>
      new Promise<void>(thrown =>
        setTimeout(() => {
          thrown()
          throw new Error('rusak')
        }),
      ),
  )
  await page.getByTestId('welcome-create').click()
  await expect(page.getByTestId('setup-name')).toBeVisible()
  expect((await saidBy(page)).filter(text => text.startsWith('fault'))).toEqual([])
})

test('what nobody caught on the page is noted, but not a measurement that was put off', async ({ page }) => {
  await openSpoilt(page, { question: 'none', reply: { answer: null } })
  await page.getByTestId('welcome-create').evaluate(async button => {
    const nextError = () => new Promise(heard => addEventListener('error', heard, { once: true }))
    // Changing the height inside the callback leaves a size the browser can't report in the same
    // frame, which it announces as an error event on the window. The second callback sets the same
    // 99px, so it ends there.
    new ResizeObserver(() => Object.assign(button.style, { height: '99px' })).observe(button)
    await nextError()
    // A real error, thrown where nothing catches it; of the two events only this one may be noted.
    setTimeout(() => JSON.parse('rusak'))
    await nextError()
  })
  expect((await saidBy(page)).filter(text => text.startsWith('fault'))).toEqual(['fault: page'])
})

test('a question that is refused when asked again shows that, and not its old answer', async ({ page }) => {
  const failure = { rule: { code: 'FORBIDDEN', message: 'Tidak boleh lagi' } }
  // Quiet, so that what appears comes from the refused answer alone and not from a notice beside
  // it.
  await openSpoilt(page, { question: 'home.settings', reply: { failure }, quietly: true })
  await createGroup(page)
  // Lifted so that the settings open with a good answer, then put back below, so that the question
  // asked after the change of kind is refused.
  await page.evaluate(() => Reflect.deleteProperty(window, 'spoilt'))
  await page.getByTestId('home-settings').click()
  await expect(page.getByTestId('settings')).toBeVisible()
  await page.evaluate(() => void Object.assign(window, { spoilt: true }))
  await page.getByTestId('vivov-kind-KOMUNITAS').click()
  await expect(page.getByText('Tidak boleh lagi')).toBeVisible()
  // A list of texts also fixes the number of buttons: with "Kembali" as the only one, nothing of
  // the old settings is left to press.
  await expect(page.getByRole('button')).toHaveText(['Kembali'])
})

withServer('a slow sign-in whose page was left replaces no other page', async ({ page }) => {
  await page.addInitScript(() => {
    window.Worker = class extends Worker {
      override postMessage(message: { ask?: { id: number; feature: string; entry: string } }) {
        const { ask } = message
        if (ask?.feature !== 'ownerAccount' || ask.entry !== 'signIn') return super.postMessage(message)
        const data = { id: ask.id, answer: { emailConfirmed: false } }
        // The question never reaches the worker. Its answer is held back until the test sends
        // `late`, and is then dispatched on the worker object, as a real message would be.
        addEventListener('late', () => this.dispatchEvent(new MessageEvent('message', { data })))
      }
    }
  })
  await createGroup(page)
  await page.getByTestId('home-settings').click()
  await page.getByTestId('owner-sign-in').click()
  await page.getByTestId('owner-login-submit').click()
  await goBack(page)
  await page.getByTestId('settings-profile').click()
  await page.getByTestId('profile-name').fill('RT 05 Kenanga')
  // By now the sign-in page is left and another form is filled in. If the late answer opened a
  // page of its own, `profile-save` would not be there to click.
  await page.evaluate(() => dispatchEvent(new Event('late')))
  await page.getByTestId('profile-save').click()
  await expect(page.getByText('Profil disimpan')).toBeVisible()
})
