/*
 * Makes backups and restores on simulated phones with real SQLite files, and checks which books
 * are open afterwards. Most tests start from aPaymentAfterABackup, whose backup holds an unpaid
 * bill while the live books hold its payment, so a payment count of 0 means the backup and 1 the
 * live books. A restore closes and reopens the books, so the tests ask currentEnv() for the new
 * env instead of reading the old one. Refusals are provoked by functions that turn good backup
 * bytes into bad ones, failures of the storage by spies set just before or during the switch.
 */
import { cpSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { afterEach, expect, test, vi } from 'vitest'
import { saveOwnerSession } from '../../access/owner-account/session'
import type { AppEnv, OwnerSession } from '../../app/environment'
import { requireServiceContext } from '../../app/environment'
import { issueReadyInvoices } from '../../billing/issue-invoices'
import { generateDueDuesInvoices } from '../../billing/schedules/schedule-runs'
import { openDuesAutoShift } from '../../cash/auto-shifts'
import { execute, queryAll, queryOne } from '../../core/database'
import { nextDocumentNumber } from '../../core/document-numbers'
import { saveSyncSettings } from '../../core/sync-settings'
import { payMemberInvoices } from '../../dues/bills/pay-member-invoices'
import { newStorageError } from '../../platform/sqlite'
import { tryOpening } from '../../shell/answers/opening-trial'
import { aBilledHouse } from '../../testing/billed-house'
import { leaveRoomFor } from '../../testing/full-device'
import { aGroup, aPhone, moveClock, PIN } from '../../testing/group'
import { SyncAccessHandle } from '../../testing/opfs'
import { aRunningPhone } from '../../testing/running-phone'
import { privateFolder, temporaryStorage } from '../../testing/storage'
import { backupDatabase, lastBackupAt, listBackupFiles, readBackupFile } from './backups'
import { validateBackupFile } from './check'
import { backup } from './door'
import { type BackupSource, inspectBackup as inspect, restoreBackup as restore } from './restore'

/**
 * Both wrappers pass the shell's own opening trial, not a stub, so a refusal seen here comes from
 * what a start really does with the books.
 */
const inspectBackup = (env: AppEnv, source: BackupSource) =>
  inspect({ env, progress() {} }, source, tryOpening)
const restoreBackup = (env: AppEnv, source: BackupSource) =>
  restore({ env, progress() {} }, source, tryOpening)

// Some tests put spies on a shared prototype. Left in place after a failed test, they would act on
// the storage of the next one.
afterEach(() => void vi.restoreAllMocks())

/** A phone with one bill, a backup from before it was paid, and its payment. */
async function aPaymentAfterABackup(name?: string) {
  const { env: first, context, as } = await aGroup()
  as('PETUGAS', 'Andi') // first by name, with a home that shows little
  aBilledHouse(context, { code: 'A-1', scheduleId: 's', startOn: '2025-01-10', fees: { kas: 15_000 } })
  // Inside out: the schedule first generates the invoices that are due, then these are issued.
  // Their ids are needed for the payment below.
  const invoiceIds = issueReadyInvoices(context, generateDueDuesInvoices(context))
  openDuesAutoShift(context)
  // The books travel as exported bytes and are opened by a start of the app. A session does not
  // travel with them, so it is set by hand below.
  const phone = await aRunningPhone({ books: first.storage.exportBytes(first.databasePath), name })
  const env = await phone.currentEnv()
  env.session = context.user
  // Must come before the payment: this file is what "unpaid" stands for in the tests.
  const unpaid = backupDatabase(env)
  payMemberInvoices(requireServiceContext(env), { invoiceIds, amount: 15_000, method: 'CASH', key: 'k' })
  // What follows falls on another day than the backup, which shows in document numbers such as
  // 20250111.
  moveClock('2025-01-11')
  return { ...phone, env, unpaid }
}

/**
 * 1 in the books after the payment, 0 in those from the backup.
 */
const paymentsOf = ({ db }: AppEnv) =>
  queryOne<{ n: number }>(db, 'SELECT count(*) AS n FROM bill_payments')!.n

test('a restore takes the payment away and keeps it in a copy, even when that deletes the chosen backup', async () => {
  const { env, unpaid, currentEnv, storage } = await aPaymentAfterABackup()
  // Twenty-nine younger backups make the chosen one the oldest, so it is the first to go when the
  // restore adds its safety copy. The restore succeeds because it takes in the content before
  // that.
  for (let day = 1; day <= 29; day++) {
    moveClock(`2025-03-${String(day).padStart(2, '0')}`)
    backupDatabase(env, 'sebelum-pembaruan')
    await new Promise(resolve => setTimeout(resolve, 5)) // the storage adds files
  }
  // Fixes the time that the name of the safety copy must show.
  moveClock('2025-04-01')
  const content = { businessName: 'RT 05 Griya Melati', documentCount: 1 }
  const madeAt = expect.stringMatching('^2025-01-10')
  expect(await inspectBackup(env, unpaid)).toMatchObject({ ...content, salesCount: 0, madeAt })
  await restoreBackup(env, unpaid)

  const restored = await currentEnv()
  // The payment is gone, and so is the session: its user need not exist in the restored books.
  expect([paymentsOf(restored), restored.session]).toEqual([0, undefined])
  // The newest backup comes first in the list, here the copy made by the restore itself.
  const [safetyCopy] = listBackupFiles(restored)
  expect(safetyCopy.name).toBe('lumeka-20250401-090000-sebelum-pulihkan.sqlite')
  // One sale, where the restored backup has none: the payment can still be brought back from here.
  expect(await inspectBackup(restored, safetyCopy.name)).toMatchObject({ ...content, salesCount: 1 })
  // Only the books are left among the databases. The working copy that the restore checked is
  // removed.
  expect(storage.list()).toEqual(['lumeka.db'])
})

test("a restore signs the owner's account out: the books may have another owner", async () => {
  const { env, unpaid, currentEnv } = await aPaymentAfterABackup()
  await saveOwnerSession(env, { token: 'secret' } as OwnerSession)
  await restoreBackup(env, unpaid)
  expect((await currentEnv()).ownerSession).toBeUndefined()
})

// What was recorded after the backup comes back from the group's other phones, with its numbers.
test.each([
  { backup: { group: 'ours', deviceCode: 'A2' }, next: /-A2-20250111-0002$/ },
  { backup: { group: 'ours', deviceCode: 'A1' }, next: /-A2-20250111-0002$/ },
  { backup: { group: 'theirs', deviceCode: 'A1' }, next: /^[A-Z]+-20250111-0001$/ },
])('phone A2 of shared books gives no number twice after restoring $backup', async ({ backup, next }) => {
  const { env, currentEnv } = await aPaymentAfterABackup()
  saveSyncSettings(env.db, { enabled: true, ...backup })
  // Made between the two settings, so the file carries the group and code of the table row, while
  // the phone itself goes on as A2 of "ours".
  const file = backupDatabase(env)
  saveSyncSettings(env.db, { group: 'ours', deviceCode: 'A2' })
  // Takes EXP number 0001 after the backup, so the restored books know nothing of it. Within the
  // same group the phone must go on with 0002 under its own code A2, even if the file names A1.
  // Books of another group start at 0001, without that code.
  nextDocumentNumber(env.db, 'EXP')
  await restoreBackup(env, file)
  expect(nextDocumentNumber((await currentEnv()).db, 'EXP')).toMatch(next)
})

/**
 * Makes a spoiler from SQL: the bytes are opened as a phone's books, changed and exported again,
 * so the file remains a readable database.
 */
const changed = (sql: string) => async (bytes: Uint8Array) => {
  const { env, db } = await aPhone(bytes)
  execute(db, sql)
  return env.storage.exportBytes(env.databasePath)
}

/**
 * A sound SQLite file without any of the app's tables, so that only its content can give it away.
 */
async function ofAnotherProgram() {
  const storage = await temporaryStorage()
  const db = storage.open('notes.db')
  db.exec('CREATE TABLE notes (text TEXT)')
  db.close()
  return storage.exportBytes('notes.db')
}

/** Gives a table another rule, as only other programs can. */
const withRule = (table: string, rule: string) =>
  changed(`PRAGMA writable_schema = ON;
    UPDATE sqlite_master SET sql = substr(sql, 1, length(sql) - 1) || ', ${rule})' WHERE name = '${table}'`)

/** Pages fill up from their end. */
const flipInEveryTenthPage = (bytes: Uint8Array) => {
  // An SQLite header holds the page size as a big-endian number at offset 16, which is how
  // getUint16 reads by default.
  const pageSize = new DataView(bytes.buffer).getUint16(16)
  // With pages of 4096 bytes this changes the bytes at 40940, 81900 and so on, 20 before the end
  // of pages 10, 20 and further. The header stays whole, so the damage shows only when the content
  // is read.
  return bytes.map((byte, at) => (at % (10 * pageSize) === 10 * pageSize - 20 ? byte ^ 0xff : byte))
}

// Each spoil turns the bytes of a good backup into a bad file, and reason is the end of its
// refusal. The endless view would keep a check busy for ever, but views are dropped before the
// check, which then misses the table sales. 9007199254740993 is 2 ** 53 + 1, which a JavaScript
// number can't hold exactly. The two bytes 1f 8b begin any gzip file, so alone they count as an
// incomplete backup and not as a foreign file.
test.each([
  { spoil: changed("DELETE FROM mobile_meta WHERE key = 'contract'"), reason: 'bukan backup aplikasi vivov' },
  {
    spoil: changed("DELETE FROM mobile_meta WHERE key = 'app'"),
    reason: 'ini backup aplikasi Lumeka Laundry, bukan vivov',
  },
  {
    spoil: changed("UPDATE mobile_meta SET value = 'kos' WHERE key = 'app'"),
    reason: 'ini backup aplikasi kos, bukan vivov',
  },
  {
    spoil: changed("UPDATE mobile_meta SET value = '9000_x' WHERE key = 'contract'"),
    reason: 'backup dari versi aplikasi yang lebih baru — perbarui aplikasi dulu',
  },
  { spoil: () => new TextEncoder().encode('catatan kas'), reason: 'bukan backup aplikasi vivov' },
  { spoil: () => new Uint8Array(), reason: 'bukan backup aplikasi vivov' },
  { spoil: ofAnotherProgram, reason: 'bukan backup aplikasi vivov' },
  { spoil: (bytes: Uint8Array) => bytes.slice(0, 65_536), reason: 'isinya rusak atau tidak lengkap' },
  {
    // Takes away the end of the packed data together with the gzip checksum and length.
    spoil: (bytes: Uint8Array) => gzipSync(bytes).subarray(0, -9000),
    reason: 'isinya rusak atau tidak lengkap',
  },
  { spoil: () => gzipSync('catatan kas'), reason: 'bukan backup aplikasi vivov' },
  { spoil: () => Uint8Array.of(0x1f, 0x8b), reason: 'isinya rusak atau tidak lengkap' },
  { spoil: flipInEveryTenthPage, reason: 'isinya rusak atau tidak lengkap' },
  { spoil: withRule('users', 'CHECK (version < 2)'), reason: 'file ini diubah program lain' },
  { spoil: changed('UPDATE users SET active = 0'), reason: 'tidak ada pengurus yang bisa masuk' },
  { spoil: changed('DELETE FROM business_profile'), reason: 'belum ada data kelompok di dalamnya' },
  {
    spoil: changed(`DROP TABLE sales; CREATE VIEW sales AS
      WITH RECURSIVE endless (n) AS (SELECT 1 UNION ALL SELECT 1 FROM endless) SELECT n FROM endless`),
    reason: 'bukan backup aplikasi vivov',
  },
  {
    spoil: changed('UPDATE bill_invoices SET subtotal_idr = 9007199254740993'),
    reason: 'isinya rusak atau tidak lengkap',
  },
])('a wrong file changes nothing: $reason', async ({ spoil, reason }) => {
  const { env, unpaid, storage } = await aPaymentAfterABackup()
  const file = new Blob([(await spoil(readBackupFile(env, unpaid))) as BlobPart])
  // The same file goes through both entries, since a restore must refuse by itself, without an
  // inspection before it.
  for (const use of [inspectBackup, restoreBackup])
    await expect(use(env, file)).rejects.toThrow(`Backup tidak bisa dipulihkan: ${reason}`)
  // Still paid, no safety copy beside the first backup, and no working copy left behind.
  expect([paymentsOf(env), listBackupFiles(env).length, storage.list()]).toEqual([1, 1, ['lumeka.db']])
})

test.each([2 ** 32 - 1, 4096])(
  'a packed file that lies about its size (%i bytes) is given up on the way',
  async told => {
    const { env, unpaid } = await aPaymentAfterABackup()
    const bomb = gzipSync(readBackupFile(env, unpaid))
    // A gzip file ends with its unpacked length as four little-endian bytes. Here they claim
    // 4,294,967,295 bytes or only 4096, far from the truth in both directions, and both lies must
    // end in the ordinary refusal.
    bomb.writeUInt32LE(told, bomb.length - 4)
    await expect(inspectBackup(env, new Blob([bomb]))).rejects.toMatchObject({
      message: 'Backup tidak bisa dipulihkan: isinya rusak atau tidak lengkap',
      detail: expect.stringContaining('RangeError'),
    })
  },
)

/**
 * The fixed order makes the lists of two databases comparable, down to the SQL text of each
 * object.
 */
const schemaOf = ({ db }: AppEnv) =>
  queryAll(db, 'SELECT type, name, sql FROM sqlite_master ORDER BY type, name')

test('a backup brings rows, and nothing that acts on them', async () => {
  const { env, unpaid, currentEnv } = await aPaymentAfterABackup()
  const own = schemaOf(env)
  // Covers foreign triggers, one with a quote in its name that must be escaped to drop it, an own
  // trigger with another body, an own trigger that is missing, and a foreign index, view and
  // table.
  const spoil = changed(`
    CREATE TRIGGER thief AFTER INSERT ON sales BEGIN DELETE FROM sales WHERE id = NEW.id; END;
    CREATE TRIGGER "a ""b" BEFORE UPDATE ON users BEGIN SELECT RAISE(ABORT, 'no'); END;
    DROP TRIGGER sync_sales_ai;
    CREATE TRIGGER sync_sales_ai AFTER INSERT ON sales BEGIN DELETE FROM sales; END;
    DROP TRIGGER kvat_stock_pull_ai;
    CREATE UNIQUE INDEX one_only ON users (name);
    CREATE VIEW report AS SELECT * FROM users;
    CREATE TABLE notes (text TEXT)`)
  await restoreBackup(env, new Blob([(await spoil(readBackupFile(env, unpaid))) as BlobPart]))
  const restored = await currentEnv()
  // Equal to the list from before the restore: foreign objects are gone, and the changed and the
  // missing trigger are back in their own form.
  expect(schemaOf(restored)).toEqual(own)
  expect(queryAll(restored.db, 'SELECT name FROM users ORDER BY name')).toEqual([
    { name: 'Andi' },
    { name: 'Sari' },
  ])
})

test('a file that names another encoding of its texts is restored, and can be backed up again', async () => {
  const { env, unpaid, currentEnv } = await aPaymentAfterABackup()
  const bytes = readBackupFile(env, unpaid)
  // The four bytes from offset 56 of an SQLite header name the text encoding, and 2 means
  // UTF-16le. Only this label changes, the texts stay as they were.
  bytes[59] = 2
  await restoreBackup(env, new Blob([bytes as BlobPart]))
  backupDatabase(await currentEnv())
})

test('damaged terms are named before the restore, which may be the only way back', async () => {
  const { env } = await aPaymentAfterABackup()
  // Makes a new backup at each call, so that the second one includes the damage done in between.
  const inspect = async () => (await inspectBackup(env, backupDatabase(env))).unbillable
  expect(await inspect()).toBe(0)
  // Without its opening braces the text is no longer JSON. The inspection counts the payer instead
  // of refusing the file.
  execute(env.db, "UPDATE bill_schedule_terms SET terms_json = replace(terms_json, '{', char(1))")
  expect(await inspect()).toBe(1)
})

test('who has no account in a backup hears beforehand who can sign in', async () => {
  const { env } = await aPaymentAfterABackup()
  execute(env.db, "UPDATE users SET active = 0 WHERE name = 'Andi'")
  const file = new Blob([readBackupFile(env, backupDatabase(env)) as BlobPart])
  const emptyPhone = await (await aRunningPhone()).currentEnv()
  const { env: otherGroup, context } = await aGroup()
  // Keeps the rest of the user and changes only the id, which is what decides whether somebody is
  // in the backup.
  otherGroup.session = { ...context.user, id: 'of another group' }
  const phones = [env, emptyPhone, otherGroup]
  const told = await Promise.all(phones.map(async phone => (await inspectBackup(phone, file)).officerNames))
  // Sari is signed in on the first phone and can sign in afterwards, so nothing needs saying. The
  // empty phone and the stranger are told of Sari alone, as Andi is inactive in the file.
  expect(told).toEqual([[], ['Sari'], ['Sari']])
})

test('when the phone fills up during the switch, the old books are open again, without a copy of them', async () => {
  const { env, unpaid, storage, currentEnv } = await aPaymentAfterABackup()
  const { replace } = storage
  // The room runs out only at the switch, when the working copy and the safety copy are already
  // written.
  vi.spyOn(storage, 'replace').mockImplementation((...names) => {
    leaveRoomFor(0)
    replace(...names)
  })
  const before = { files: listBackupFiles(env), at: lastBackupAt(env) }
  await expect(restoreBackup(env, unpaid)).rejects.toThrow(
    'Data di HP ini tidak berubah. Penyimpanan HP ini penuh',
  )
  const reopened = await currentEnv()
  expect([paymentsOf(reopened), reopened.session?.name]).toEqual([1, 'Sari'])
  // The safety copy is deleted again and the time of the last backup is the old one, since the
  // books never changed.
  expect({ files: listBackupFiles(reopened), at: lastBackupAt(reopened) }).toEqual(before)
})

test('when the restored books do not open all the same, the old ones come back', async () => {
  const { env, unpaid, storage, currentEnv } = await aPaymentAfterABackup()
  const { replace } = storage
  // The real switch succeeds, then the new books are spoiled, so they fail at opening although
  // they passed the trial. Only once, because putting the safety copy back goes through replace
  // too.
  vi.spyOn(storage, 'replace').mockImplementationOnce((name, source) => {
    replace(name, source)
    const spoiled = storage.open(name)
    spoiled.exec("UPDATE mobile_meta SET value = 'kos' WHERE key = 'app'")
    spoiled.close()
  })
  await expect(restoreBackup(env, unpaid)).rejects.toThrow('Data di HP ini tidak berubah.')
  const reopened = await currentEnv()
  expect([paymentsOf(reopened), reopened.session?.name]).toEqual([1, 'Sari'])
})

test('when the old books find no room to come back, the restored ones stay, and so does the copy', async () => {
  const { env, unpaid, storage, currentEnv } = await aPaymentAfterABackup()
  const { replace } = storage
  const fail = () => {
    throw newStorageError('full')
  }
  // The spies are set after the switch, so they miss the restore's own preparations and hit the
  // first opening of the new books and then the import of the safety copy. Later openings work
  // again.
  vi.spyOn(storage, 'replace').mockImplementationOnce((name, source) => {
    replace(name, source)
    vi.spyOn(storage, 'open').mockImplementationOnce(fail)
    vi.spyOn(storage, 'importBytes').mockImplementationOnce(fail)
  })
  await restoreBackup(env, unpaid)
  const restored = await currentEnv()
  expect(paymentsOf(restored)).toBe(0)
  const [safetyCopy] = listBackupFiles(restored)
  // The copy must survive here: the payment exists nowhere else.
  expect(await inspectBackup(restored, safetyCopy.name)).toMatchObject({ salesCount: 1 })
})

/** What a kill would leave of the storage: before each flush and truncation, and amid the writes. */
function keepStatesOf(name: string): string[] {
  const states: string[] = []
  // Flushes and truncations are all recorded, but only every 97th write, as each record copies the
  // whole folder.
  for (const [step, every] of [
    ['flush', 1],
    ['truncate', 1],
    ['write', 97],
  ] as const) {
    const original = SyncAccessHandle.prototype[step] as (...args: unknown[]) => never
    let calls = 0
    // A function and not an arrow, because the call must be passed on to the handle it was made
    // on.
    vi.spyOn(SyncAccessHandle.prototype, step).mockImplementation(function (
      this: SyncAccessHandle,
      ...args: unknown[]
    ) {
      if (++calls % every === 0) {
        states.push(`${name}-${states.length}`)
        // Copied before the step itself runs, so the state is what a kill at this moment would
        // leave.
        cpSync(join(privateFolder, `.${name}`), join(privateFolder, `.${states.at(-1)}`), { recursive: true })
      }
      return original.apply(this, args)
    })
  }
  // Still empty at this point. It fills while the storage is used, so read it only after the work.
  return states
}

test('killed at any step of a restore and its backup, the phone has the old or the new books', {
  timeout: 300_000,
}, async () => {
  const { env, unpaid } = await aPaymentAfterABackup('killed')
  const states = keepStatesOf('killed')
  await restoreBackup(env, unpaid)
  // Otherwise opening the recorded states below would record further ones, and the loop would grow
  // its own list.
  vi.restoreAllMocks()

  const seen: string[] = []
  for (const name of states) {
    const { currentEnv, storage } = await aRunningPhone({ name })
    const after = await currentEnv()
    expect(validateBackupFile(after.db.connection), name).toMatchObject({ ok: true, documentCount: 1 })
    const backups = listBackupFiles(after)
    // A backup that is listed must also be whole, whenever the kill came.
    for (const file of backups) await inspectBackup(after, file.name)
    seen.push(`${paymentsOf(after)} paid, ${backups.length} backups`)
    await storage.close()
  }
  // Drops repeats of the state before, so hundreds of equal entries would shrink to one. The first
  // stays, as nothing precedes it.
  const changes = seen.filter((state, i) => state !== seen[i - 1])
  // The copy appears before the payment goes. "0 paid, 1 backups" would mean a payment lost
  // without a copy.
  expect(changes).toEqual(['1 paid, 1 backups', '1 paid, 2 backups', '0 paid, 2 backups'])
})

test('sharing and restoring need the right or the PIN of somebody who has it; making a backup does not', async () => {
  const { env, as, ask } = await aGroup()
  const admin = as('ADMIN').user
  for (const session of [undefined, admin]) {
    env.session = session
    const name = await ask('backup', 'make')
    for (const entry of ['file', 'inspect', 'restore'] as const) {
      await expect(ask('backup', entry, name)).rejects.toMatchObject({ code: 'FORBIDDEN' })
      // The PIN is right, but its owner lacks the right to manage backups.
      await expect(ask('backup', entry, name, { username: 'admin', pin: PIN })).rejects.toThrow(
        'tidak memiliki hak',
      )
    }
    expect(await ask('backup', 'file', name, { username: 'Sari', pin: PIN })).toMatchObject({
      plain: { name },
    })
    // An approval counts for one call and signs nobody in.
    expect(env.session).toBe(session)
  }
  const guess = (pin: string) =>
    ask('backup', 'file', listBackupFiles(env)[0].name, { username: 'sari', pin })
  for (const pin of ['1', '2', '3', '4', '5']) await expect(guess(pin)).rejects.toThrow('PIN salah')
  // After five wrong guesses even the right PIN is refused, as at the sign-in.
  await expect(guess(PIN)).rejects.toMatchObject({ code: 'LOGIN_LOCKED' })
})

test('anybody may restore a shared backup on a phone that holds no group', async () => {
  const { env } = await aPaymentAfterABackup()
  const { plain, packed } = await backup.file.service({ env, progress() {} } as never, backupDatabase(env))
  const file = packed.content
  expect(file.size).toBeLessThan(plain.content.size / 4)
  const { currentEnv } = await aRunningPhone()
  // Nobody is signed in and no approval is passed.
  await backup.restore.service({ env: await currentEnv(), progress() {} } as never, file)
  const restored = await currentEnv()
  // The payment is there, as this backup was made after it, and no safety copy, as there was no
  // group to keep.
  expect([paymentsOf(restored), listBackupFiles(restored)]).toEqual([1, []])
})
