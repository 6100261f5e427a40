/*
 * Drives the sync loop by the clock, by leaving and entering the view and by actions, and watches
 * it through the service's hooks, the outbox and the session. The first and third tests run on
 * fake timers, so that minutes pass at once and runs fall on exact seconds; the other two use real
 * timers, with connected phones. A loop keeps setting timers until its signal is aborted, so a
 * test that starts one also aborts it.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { loadSessionUser } from '../access/session-user'
import { roleIdOf } from '../access/testing'
import { insertRow } from '../core/database'
import { pendingOutboxCount, saveSyncSettings } from '../core/sync-settings'
import { nowIso } from '../core/time'
import { createCustomer } from '../customers/customers'
import { closeAnnouncement, createAnnouncement } from '../dues/community/announcements/announcements'
import { syncAfresh } from '../sync/run'
import { together, twoPhones } from '../testing/connected'
import { aGroup } from '../testing/group'
import { aRunningPhone } from '../testing/running-phone'
import { startSyncLoop } from './sync-loop'

test('runs slow down while nothing happens, rest in the background, come at once on return, and hurry in an emergency', async () => {
  const { env, db } = await aGroup()
  saveSyncSettings(db, { enabled: true })
  // Time begins at 0, so that the hook below notes the seconds since the loop started. The timers
  // have to be faked before startSyncLoop sets its first one.
  vi.useFakeTimers({ now: 0 })
  onTestFinished(() => void vi.useRealTimers())
  const seconds: number[] = []
  env.syncService.prePushHooks.splice(0, 1, () => seconds.push(Date.now() / 1000))
  const ended = new AbortController()
  const { setInView } = startSyncLoop(env, () => {}, ended.signal)
  await vi.advanceTimersByTimeAsync(120_000)
  setInView(false)
  await vi.advanceTimersByTimeAsync(80_000)
  setInView(true)
  await vi.advanceTimersByTimeAsync(5000)
  const stamps = { created_at: nowIso(), updated_at: nowIso() }
  // Written straight to the table at 205 s, without noticeAction, so it starts no run: the one
  // already planned for 210 finds the alert and sets the new pace.
  insertRow(db, 'vivov_announcements', { id: 'fire', level: 'DARURAT', title: 'Kebakaran', ...stamps })
  await vi.advanceTimersByTimeAsync(17_000)
  ended.abort()
  await vi.advanceTimersByTimeAsync(60_000)
  // The first tick comes after 3 s, then pauses of 10 s until the sixth idle run at 53, then
  // pauses of 30 s. The run due at 143 is dropped on leaving at 120; the return at 200 runs at
  // once and counts from zero, hence 210. The alert gives 215 and 220, and the abort at 222
  // cancels 225.
  expect(seconds).toEqual([3, 13, 23, 33, 43, 53, 83, 113, 200, 210, 215, 220])
})

test('what cannot wait leaves at once: all that is left when the program leaves the view, and urgent news', async () => {
  const { a } = await twoPhones(await aGroup())
  const { db, context } = a
  const ended = new AbortController()
  onTestFinished(() => ended.abort())
  const loop = startSyncLoop(a.env, () => {}, ended.signal)
  // By default waitFor gives up after one second, well before the loop's first tick at 3 s.
  const leaves = () => vi.waitFor(() => expect(pendingOutboxCount(db)).toBe(0))

  createCustomer(context, { name: 'Ani', phone: null })
  loop.noticeAction()
  expect(a.env.syncService.running, 'in view the next run is soon enough').toBeUndefined()
  // Leaving also clears the timer, so the outbox is emptied by the run that sendWhatCannotWait
  // starts, not by a planned tick.
  loop.setInView(false)
  await leaves()
  createCustomer(context, { name: 'Budi', phone: null }) // as a payment that was held back until now
  loop.noticeAction()
  await leaves()

  loop.setInView(true)
  await a.env.syncService.running
  // In view the loop asks urgentNewsWaits instead of counting the outbox, so this goes at once
  // where the customer above had to wait.
  const id = createAnnouncement(context, { level: 'PENTING', title: 'Air mati', body: '' })
  loop.noticeAction()
  await leaves()
  closeAnnouncement(context, id)
  loop.noticeAction()
  await leaves()
})

test('a phone that was put away during a restore goes on resting', async () => {
  const { currentEnv, setInView } = await aRunningPhone()
  const env = await currentEnv()
  saveSyncSettings(env.db, { enabled: true })
  await setInView(false)
  // Faked before the reopening, so that timers set by the new environment's loop are fake too. A
  // loop starts out in view with a tick after 3 s, so the minute below would show one that wasn't
  // told the phone is put away.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  await env.reopen(() => {})
  const { syncService } = await currentEnv()
  const run = vi.fn()
  syncService.prePushHooks.push(run)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(run).not.toHaveBeenCalled()
  await setInView(true)
  await vi.advanceTimersByTimeAsync(1000)
  expect(run).toHaveBeenCalled()
})

test('an officer who is switched off on another phone is signed out as soon as it arrives, and goes on with the rights that are left', async () => {
  const { a, b, server } = await twoPhones(await aGroup())
  const { id } = a.as('CASHIER', 'Rina').user
  await together(a, b)
  b.env.session = loadSessionUser(b.db, id)
  const ended = new AbortController()
  onTestFinished(() => ended.abort())
  startSyncLoop(b.env, () => {}, ended.signal)

  const { session } = b.env
  await together(a, b)
  // Compares identity: a run that changes nothing about the user leaves the same session object in
  // place.
  expect(b.env.session).toBe(session)
  const roleId = roleIdOf(a.db, 'CASHIER')
  await a.ask('access', 'saveRole', roleId, { position: 'CASHIER', permissions: ['customers.view'] })
  await together(a, b)
  expect([...b.env.session!.permissions]).toEqual(['customers.view'])

  const { form } = await a.ask('access', 'staffEditor', id)
  await a.ask('access', 'saveStaff', id, { ...form, active: false })
  await together(a)
  // What this phone has to push will find the line gone, so that the run comes to no end.
  createCustomer(b.context, { name: 'Ani', phone: null })
  // Sets the flag anew at each call, so it is true only while the latest call is a pull.
  server.before = call => {
    server.off = call.endsWith('/pull')
  }
  await syncAfresh(b.env.syncService)
  expect(server.off).toBe(true)
  // The session ends without waiting for the run to finish, because onProgress renews it at each
  // page.
  expect(b.env.session).toBeUndefined()
})
