/*
 * Drives startJobs with faked timers and judges it by the error log, the stored files and the
 * books. The date is not faked with the timers but set through moveClock, so a test can jump to
 * another day without letting an interval fire, or let a minute pass within one day.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { write } from '../app/door'
import type { AppEnv } from '../app/environment'
import { copyErrorEntries } from '../app/error-log'
import { openReception } from '../app/reception'
import { insertRow, queryAll } from '../core/database'
import { newId } from '../core/ids'
import { nowIso } from '../core/time'
import { listBackupFiles } from '../maintenance/backup/backups'
import { AppError } from '../shared/errors'
import { aBilledHouse } from '../testing/billed-house'
import { aGroup, aPhone, moveClock } from '../testing/group'
import { type Job, jobs, type Rhythm, startJobs } from './jobs'

/** Runs the jobs until so much time has passed; answers what the error log has of them, and how to come back. */
async function runJobs(env: AppEnv, list: readonly Job[], ms: number) {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'performance'] })
  try {
    const setInView = startJobs(
      env,
      list,
      openReception(env, {}, () => {}),
    )
    await vi.advanceTimersByTimeAsync(ms)
    return { setInView, faults: copyErrorEntries(env.errorLog) }
  } finally {
    // The intervals stop here, yet the returned setInView still works: it runs the "return" jobs
    // directly, without a timer.
    vi.useRealTimers()
  }
}

test('jobs run in their rhythm, and one that fails is noted once and stops no other', async () => {
  const { env } = await aGroup()
  const ran: Rhythm[] = []
  const counting = (...when: Rhythm[]): Job => ({ when, run: () => ran.push(when[0]) })
  const failing = (error: Error): Job => ({ when: ['hour'], run: () => Promise.reject(error) })
  const list = [
    failing(new AppError('SERVER_UNREACHABLE', 'Server tidak bisa dihubungi')),
    failing(new Error('telepon 0812-3456-7890 rusak')),
    counting('start'),
    counting('hour'),
    counting('return'),
  ]
  // One hour reaches "start" at 3 seconds and "hour" exactly once; "return" has to wait for
  // setInView.
  const { setInView, faults } = await runJobs(env, list, 3_600_000)
  expect(ran).toEqual(['start', 'hour'])
  // The unreachable server leaves no entry, and the phone number in the other message is masked.
  expect(faults).toMatchObject([{ source: 'job', message: 'Error: telepon <angka> rusak', count: 1 }])
  setInView(true)
  await vi.waitFor(() => expect(ran.at(-1)).toBe('return'))
})

test('the jobs there are do their work on an empty phone and for every officer', async () => {
  expect((await runJobs((await aPhone()).env, jobs, 3_600_000)).faults).toEqual([])
  const { env, as, files } = await aGroup()
  env.session = as('PETUGAS').user
  for (const path of ['photos/a.jpg', 'photos/arsip/a.jpg', 'vivov_photos/a.jpg'])
    files.put(path, new Uint8Array(1))
  // One day past the 180 that deleteOldPhotos keeps. The clock has to move before the jobs start,
  // because that deletion runs only on "start".
  moveClock(new Date(Date.now() + 181 * 86_400_000).toISOString())
  expect((await runJobs(env, jobs, 3_600_000)).faults).toEqual([])
  // Only a.jpg lies directly in photos/: a path with a further slash is passed over, and
  // vivov_photos/ does not begin with the folder's name.
  expect(files.list().map(({ path }) => path)).toEqual(['photos/arsip/a.jpg', 'vivov_photos/a.jpg'])
})

test('a month that began while the phone slept, or at midnight, has its bills at once; a wrong clock deletes no photo', async () => {
  const { env, context, db, files } = await aGroup()
  aBilledHouse(context, { code: 'A-1', scheduleId: 's1', startOn: '2025-02-10', fees: { keamanan: 50_000 } })
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'performance'] })
  onTestFinished(() => void vi.useRealTimers())
  const setInView = startJobs(
    env,
    jobs,
    openReception(env, {}, () => {}),
  )
  const months = () =>
    queryAll(db, 'SELECT period FROM bill_invoices ORDER BY period').map(({ period }) => period)
  setInView(false)
  moveClock('2025-02-01')
  setInView(true)
  // With no time passing, neither the minute nor the hour timer can fire, so the February bill can
  // only come from the new day that setInView noticed.
  await vi.advanceTimersByTimeAsync(0)
  expect(months()).toEqual(['2025-02'])
  moveClock('2025-03-01T00:00')
  // The minute check notices midnight; the hourly run, which would also draft bills, is still far
  // off.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(months()).toEqual(['2025-02', '2025-03'])

  // The proof may be purged from now on, but it is stored after the "start" jobs have run, at 3
  // seconds.
  const proof = { id: newId(), payment_id: '', sale_id: '', source: 'CAMERA', purge_at: nowIso() }
  insertRow(db, 'payment_proofs', { ...proof, taken_at: '', created_at: '', updated_at: '' })
  files.put(`photos/${proof.id}.jpg`, new Uint8Array(1))
  moveClock(new Date(Date.now() + 181 * 86_400_000).toISOString()) // by mistake, and for a minute
  // This brings another "day", which drafts bills but deletes no files: both photo clean-ups
  // belong to "start" alone.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(files.list('photos/')).toHaveLength(1)
})

test('the daily backup does not begin while somebody signs in or saves', async () => {
  const { env, context } = await aGroup()
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'performance'] })
  onTestFinished(() => void vi.useRealTimers())
  const slowly = write.open(() => new Promise(saved => setTimeout(saved, 20_000)))
  const reception = openReception(env, { test: { slowly } }, () => {})
  env.session = undefined
  startJobs(env, jobs, reception)
  // The backup has been waiting since second 3, and 30 seconds of silence are fewer than the 60
  // required while nobody is signed in.
  await vi.advanceTimersByTimeAsync(30_000) // the PIN is typed
  env.session = context.user
  void reception.answer({ id: 1, feature: 'test', entry: 'slowly', args: [] })
  // Second 54: the save ran from 30 to 50, and the 6 quiet seconds for a signed-in officer count
  // from its end, so the backup is not due before 56.
  await vi.advanceTimersByTimeAsync(24_000)
  expect(listBackupFiles(env)).toEqual([])
  await vi.advanceTimersByTimeAsync(4000)
  expect(listBackupFiles(env)).toMatchObject([{ name: 'lumeka-20250110-090000-auto.sqlite' }])
})
