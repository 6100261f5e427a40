/*
 * Runs the sample on a simulated phone, with the clock set to chosen days. One half checks the
 * books that the seeding writes: balances, closings, arrears, links and receipt images. The other
 * half checks the way in and out: a restart, a failure while filling, a failure while deleting,
 * and the remains of a sample that was cut off. The expected sums follow from the seed's houses,
 * fees and expenses, so a change there must be carried over here.
 */
import { crc32, inflateSync } from 'node:zlib'
import { describe, expect, test, vi } from 'vitest'
import { requireServiceContext } from '../app/environment'
import { queryAll } from '../core/database'
import { appClock } from '../core/time'
import { loadBillsOfMonth } from '../dues/bills/answers/bills-of-month'
import { loadCollectorsCash } from '../dues/cashbook/collectors/cash-holders'
import { loadClosingPage } from '../dues/closings/answers/closing-page'
import { listVivovClosings } from '../dues/closings/closings'
import { computeVivovBalances } from '../dues/ledger/balances'
import { backupDatabase, readBackupFile } from '../maintenance/backup/backups'
import { backup } from '../maintenance/backup/door'
import { readAccount } from '../shared/cash-count'
import { firstScreen } from '../shell/first-screen'
import { MAIN_DATABASE } from '../shell/start-up'
import { aGroup, moveClock } from '../testing/group'
import { aRunningPhone } from '../testing/running-phone'
import { demoModeActive, enterDemoMode, leaveDemoMode, SAMPLE_DATABASE } from './demo-mode'
import { sampleReceiptImage } from './seed/receipt-image'

type Phone = Awaited<ReturnType<typeof aRunningPhone>>

async function enter(phone: Phone, progress: (done: number) => void = () => {}) {
  // Entering reopens the books, so the environment from before is out of date afterwards and is
  // asked for again.
  await enterDemoMode({ env: await phone.currentEnv(), progress })
  return phone.currentEnv()
}

async function aSampleOn(day: string) {
  // The clock moves before the sample is entered, because the seeding counts its months back from
  // the day it finds.
  moveClock(day)
  const env = await enter(await aRunningPhone())
  const rows = (sql: string) => queryAll(env.db, sql).map(row => Object.values(row as object).join(' '))
  return { env, rows }
}

describe('the sample group', () => {
  test('on 16 December it has its history, and its work of the day', async () => {
    const { env, rows } = await aSampleOn('2026-12-16T14:00')
    expect(rows('SELECT count(*) FROM vivov_members')).toEqual(['46'])
    const reports = listVivovClosings(env.db).map(({ snapshot }) => snapshot!)
    // The books open with 7,420,000. September takes in 3,790,000 and spends 2,485,000, which
    // gives 8,725,000. October takes in 85,000 less, as C-11 doesn't pay, and spends 500,000 more
    // on the condolence: 3,705,000 less 2,985,000 adds 720,000.
    expect(reports.map(({ period, closing, diff }) => [period, closing.total, diff]).sort()).toEqual([
      ['2026-09', 8_725_000, null],
      ['2026-10', 9_445_000, null],
    ])
    const context = requireServiceContext(env)
    expect(loadCollectorsCash(context)).toMatchObject([{ amountIdr: 135_000 }])
    // Who types what the books hold today closes November without a difference.
    const { accountsToCount } = loadClosingPage(context, '2026-11').shown!
    const balances = new Map(computeVivovBalances(env.db).accounts.map(({ id, balance }) => [id, balance]))
    const gaps = accountsToCount.map(account => readAccount(account, balances.get(account.id)!).gap)
    expect(gaps).toEqual([0, 0])
    // What is still owed from before December. The full bill is 50,000 + 25,000 + 10,000 = 85,000;
    // D-1 paid half of it in November, so 42,500 is left.
    expect(
      rows(`SELECT i.period, m.code, i.subtotal_idr - i.paid_idr FROM bill_invoices i
        JOIN vivov_members m ON m.schedule_id = i.schedule_id
        WHERE i.period < '2026-12' AND i.paid_idr < i.subtotal_idr ORDER BY 1, 2`),
    ).toEqual([
      '2026-10 C-11 85000',
      '2026-11 A-9 85000',
      '2026-11 C-11 85000',
      '2026-11 D-1 42500',
      '2026-11 D-4 85000',
    ])
    expect(loadBillsOfMonth(requireServiceContext(env)).month, 'B-5 has paid until February').toBe('2026-12')
    expect(rows('SELECT kind FROM vivov_link_requests ORDER BY at')).toEqual(['BUKTI', 'SUMBANG'])
  })

  // The days lie at the edges: the first half hour and the last minutes of a month, an early
  // morning, a history that reaches back over the new year (from January to October), and one that
  // includes February.
  test.each(['2026-12-01T00:30', '2026-12-16T06:00', '2026-12-31T23:50', '2027-01-10', '2027-04-02'])(
    'entered on %s, funds and accounts agree, and nothing is dated later',
    async day => {
      const { env, rows } = await aSampleOn(day)
      const { total, funds } = computeVivovBalances(env.db)
      expect(funds.reduce((sum, { balance }) => sum + balance, 0)).toBe(total)
      expect(listVivovClosings(env.db).map(({ status }) => status)).toEqual(['TERBIT', 'TERBIT'])
      // The times are compared as text, which for ISO strings in UTC is also their order in time.
      expect(rows(`SELECT action FROM audit_logs WHERE at > '${appClock().toISOString()}'`)).toEqual([])
    },
  )

  test('its receipts are PNG files', () => {
    const png = Buffer.from(sampleReceiptImage(1_800_000))
    // The signature takes 8 bytes and the IHDR chunk 25 (length 4, type 4, data 13, checksum 4),
    // so the length of IDAT stands at 33, its type at 37 and its data at 41. `end` is where its
    // checksum begins, which covers type and data.
    const end = 41 + png.readUint32BE(33)
    expect(png.readUint32BE(end)).toBe(crc32(png.subarray(37, end)))
    // A row is 289 bytes: one for the filter and three for each of 96 pixels. In row 18 the grey
    // line ends before ((1800 + 7 * 18) % 50) + 38 = 64, so it covers the pixels 9 to 63. The last
    // 150 is the third byte of its pixel, hence the 2 taken off.
    const line18 = inflateSync(png.subarray(41, end)).subarray(18 * 289 + 1, 19 * 289)
    expect([line18.indexOf(150) / 3, (line18.lastIndexOf(150) - 2) / 3]).toEqual([9, 63])
  })
})

describe('entering and leaving', () => {
  test('a new start stays in the sample; leaving finds the real group as it was, and no file of the sample', async () => {
    const books = (await aGroup()).env.storage.exportBytes(MAIN_DATABASE)
    const first = await aRunningPhone({ books, name: 'with-sample' })
    first.storage.files.put('photos/real.jpg', Uint8Array.of(1))
    const stateOf = ({ storage }: Phone) => ({
      books: Buffer.from(storage.exportBytes(MAIN_DATABASE)).toString('base64'),
      databases: storage.list(),
      copies: storage.copies.list(),
      photos: storage.files.list(),
    })
    const before = stateOf(first)
    const { session } = await enter(first)
    await first.storage.close()

    // The same name finds the storage that the first phone closed, as a restart would.
    const phone = await aRunningPhone({ name: 'with-sample' })
    // The sample is open already, so this entry returns at once; the equal session id shows that
    // nothing was filled anew.
    const sample = await enter(phone)
    expect(sample.session?.id).toBe(session!.id)
    expect(requireServiceContext(sample).barrierTo('sync')?.kind).toBe('SAMPLE')
    expect(sample.files.exists('photos/real.jpg')).toBe(false)
    const own = new Blob([readBackupFile(sample, backupDatabase(sample)) as BlobPart])
    // Real books would be deleted with the sample.
    const restoring = backup.restore.service({ env: sample, progress() {} } as never, own)
    await expect(restoring).rejects.toThrow('Keluar dulu dari contoh')

    await leaveDemoMode(sample)
    expect(firstScreen(await phone.currentEnv())).toBe('signIn')
    expect(stateOf(phone)).toEqual(before)
  })

  test('a sample that fails half-way is deleted, and the next try begins anew', async () => {
    moveClock('2026-12-16')
    const phone = await aRunningPhone()
    // Progress is reported before each step, so the error at 3 strikes when two months are written
    // and the third is about to begin.
    const failing = enter(phone, done => {
      if (done === 3) throw new Error('full')
    })
    await expect(failing).rejects.toThrow('full')
    // The seeding had moved the clock back by months; its `finally` must have undone that in spite
    // of the error.
    expect(appClock().toISOString()).toMatch(/^2026-12-16/)
    expect(phone.storage.list()).toEqual([MAIN_DATABASE])
    expect(firstScreen(await phone.currentEnv())).toBe('welcome')
    expect(firstScreen(await enter(phone))).toBe('home')
  })

  test('a sample that is only half deleted lets its treasurer into no other books', async () => {
    const books = (await aGroup()).env.storage.exportBytes(MAIN_DATABASE)
    const phone = await aRunningPhone({ books })
    const sample = await enter(phone)
    // Breaks the removal once. The books that open next are the group's own, and the sample's
    // session must not carry over into them.
    vi.spyOn(sample.storage.copies, 'list').mockImplementationOnce(() => {
      throw new Error('I/O')
    })
    await expect(leaveDemoMode(sample)).rejects.toThrow('I/O')
    const env = await phone.currentEnv()
    expect([demoModeActive(env), env.session, firstScreen(env)]).toEqual([false, undefined, 'signIn'])
  })

  test('one that was cut off is deleted at the next start', async () => {
    const first = await aRunningPhone({ name: 'cut-off' })
    await first.currentEnv()
    // A database at the sample's path with no owner's id beside it stands for a filling that was
    // cut short.
    first.storage.importBytes(SAMPLE_DATABASE, (await aGroup()).env.storage.exportBytes(MAIN_DATABASE))
    await first.storage.close()
    const phone = await aRunningPhone({ name: 'cut-off' })
    expect(demoModeActive(await phone.currentEnv())).toBe(false)
    expect(phone.storage.list()).toEqual([MAIN_DATABASE])
  })
})
