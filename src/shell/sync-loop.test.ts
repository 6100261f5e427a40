import { expect, onTestFinished, test, vi } from 'vitest'
import { insertRow } from '../core/database'
import { saveSyncSettings } from '../core/sync-settings'
import { nowIso } from '../core/time'
import { aGroup } from '../testing/group'
import { startSyncLoop } from './sync-loop'

test('runs slow down while nothing happens, rest in the background, come at once on return, and hurry in an emergency', async () => {
  const { env, db } = await aGroup()
  saveSyncSettings(db, { enabled: true })
  vi.useFakeTimers({ now: 0 })
  onTestFinished(() => void vi.useRealTimers())
  const seconds: number[] = []
  env.syncService.prePushHooks.splice(0, 1, () => seconds.push(Date.now() / 1000))
  const ended = new AbortController()
  const setInView = startSyncLoop(env, () => {}, ended.signal)
  await vi.advanceTimersByTimeAsync(120_000)
  setInView(false)
  await vi.advanceTimersByTimeAsync(80_000)
  setInView(true)
  await vi.advanceTimersByTimeAsync(5000)
  const stamps = { created_at: nowIso(), updated_at: nowIso() }
  insertRow(db, 'vivov_announcements', { id: 'fire', level: 'DARURAT', title: 'Kebakaran', ...stamps })
  await vi.advanceTimersByTimeAsync(17_000)
  ended.abort()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(seconds).toEqual([3, 13, 23, 33, 43, 53, 83, 113, 200, 210, 215, 220])
})
