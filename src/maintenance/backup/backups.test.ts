/*
 * Makes backups on test phones whose clock and free space are set by hand, then judges them by the
 * list of names, the recorded time and the opened copy. Names carry the local time and decide the
 * order, so most cases move the clock first and compare names afterwards.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { execute, queryAll } from '../../core/database'
import { openAppDatabase } from '../../core/open-database'
import { getMeta, putMeta } from '../../core/settings'
import { loadSyncSettings } from '../../core/sync-settings'
import { leaveRoomFor } from '../../testing/full-device'
import { aGroup, aPhone, moveClock, PIN } from '../../testing/group'
import {
  type Books,
  backupDatabase,
  lastBackupAt,
  listBackupFiles,
  readBackupFile,
  runAutoBackupIfDue,
} from './backups'

afterEach(() => void vi.restoreAllMocks())

const namesOf = (books: Books) => listBackupFiles(books).map(({ name }) => name)

function openBackup(books: Books, name: string) {
  books.storage.importBytes('opened.db', readBackupFile(books, name))
  return books.storage.open('opened.db')
}

test("a backup is named by the phone's clock, and leaves out what belongs to this phone alone", async () => {
  const { env, db, ask } = await aGroup()
  const sync = JSON.stringify({ cursor: 7, ownMark: { id: 'm', upTo: 3 } })
  execute(db, "INSERT OR REPLACE INTO settings (key, value_json, updated_at) VALUES ('sync', ?, '')", [sync])
  moveClock('2026-03-05T01:07:09') // in Jakarta; it is still the 4th in London
  // Both are made within the same second and so get the same name; the second replaces the first,
  // and the page lists one file.
  await ask('backup', 'make')
  const name = await ask('backup', 'make')
  expect(name).toBe('lumeka-20260305-010709.sqlite')
  expect(await ask('backup', 'page')).toMatchObject({
    files: [{ name, size: readBackupFile(env, name).length }],
    lastBackupAt: expect.stringMatching(/^2026-03-04T18:07:09/),
  })
  // The mark is taken out of the copy alone: the cursor beside it survives there, and the live
  // books keep both.
  expect(loadSyncSettings(openAppDatabase(openBackup(env, name)))).toMatchObject({ cursor: 7, ownMark: null })
  expect(loadSyncSettings(db).ownMark).not.toBeNull()
})

test('fourteen are kept, thirty after a safety copy, and always the new one', async () => {
  const { env } = await aGroup()
  async function backUpOn(day: number, tag?: 'sebelum-pulihkan') {
    moveClock(`2025-01-${String(day).padStart(2, '0')}`)
    backupDatabase(env, tag)
    await new Promise(resolve => setTimeout(resolve, 5)) // the storage adds files
  }
  // The 31st copy finds 30 others and keeps the newest 29 of them, so day 1 goes.
  for (let day = 1; day <= 31; day++) await backUpOn(day, 'sebelum-pulihkan')
  expect(namesOf(env)).toHaveLength(30)
  // With the clock at day 1, days 2 to 31 all count as future and sort behind the new file. An
  // untagged backup keeps 14: itself and the first 13 others, days 31 to 19.
  await backUpOn(1) // the clock was set back
  expect(namesOf(env).map(name => Number(name.slice(13, 15)))).toEqual([
    1, 31, 30, 29, 28, 27, 26, 25, 24, 23, 22, 21, 20, 19,
  ])
})

// The clock stands at 09:00 in Jakarta, 02:00 UTC, on 10 January. A last backup at 02:00 UTC the
// day before is exactly 24 hours old and due; one at 03:00 is 23 hours old and not. A time that
// can't be read counts as due.
test.each([
  { last: undefined, due: true },
  { last: 'kemarin', due: true },
  { last: '2025-01-09T02:00:00.000Z', due: true },
  { last: '2025-01-09T03:00:00.000Z', due: false },
  { last: '2025-02-01T00:00:00.000Z', due: true }, // the clock ran ahead
])('the daily backup after one at $last: $due', async ({ last, due }) => {
  const { env, db } = await aGroup()
  if (last) putMeta(db, 'lastBackupAt', last)
  runAutoBackupIfDue(env)
  expect(namesOf(env)).toEqual(due ? ['lumeka-20250110-090000-auto.sqlite'] : [])
})

test.each([
  { room: 0.5, why: "doesn't fit" },
  { room: 1.1, why: 'would leave no room for the next payment' },
])('a backup that $why fails alone', async ({ room }) => {
  const { env, db, files, ask } = await aGroup()
  const name = backupDatabase(env)
  const before = { files: listBackupFiles(env), at: lastBackupAt(env) }
  const { size } = before.files[0]
  // At 1.1 the copy itself would fit with a tenth of its size to spare, and is still refused.
  leaveRoomFor(size * room)
  await expect(ask('backup', 'make')).rejects.toThrow('Penyimpanan HP ini penuh')
  // lastBackupAt is written after the copy has succeeded and old files are deleted, so a failure
  // changes neither.
  expect({ files: listBackupFiles(env), at: lastBackupAt(env) }).toEqual(before)
  expect((await ask('backup', 'file', name)).plain.content.size).toBe(size)
  // Ordinary writes must still go through after the failed copy: a photo of a quarter of its size,
  // and a row in the books.
  files.put('photos/bukti.jpg', new Uint8Array(size / 4))
  putMeta(db, 'goes', 'on')
})

test('on a full phone old backups make room, the officer hears of it, and the next try goes well', async () => {
  const { env, ask } = await aGroup()
  for (let day = 10; day <= 23; day++) {
    moveClock(day === 10 ? '2031-01-01' : `2025-01-${day}`) // the clock once ran ahead
    backupDatabase(env)
    await new Promise(resolve => setTimeout(resolve, 5)) // the storage adds files
  }
  vi.spyOn(console, 'error').mockReturnValue()
  leaveRoomFor(0)
  const all = namesOf(env)
  // The last of the 14 is the one from 2031, first in line to be deleted. Inspecting turns
  // STORAGE_FAILED into NO_ROOM_FOR_BACKUP, which makeRoomOnFullPhone passes over, so nothing
  // goes.
  await expect(ask('backup', 'inspect', all[13])).rejects.toThrow('Penyimpanan HP ini penuh')
  expect(namesOf(env), 'the one that is wanted stays').toEqual(all)
  const signIn = () => ask('access', 'signIn', 'sari', PIN)
  // Signing in keeps the code STORAGE_FAILED, so backups beyond the first three in the list are
  // offered for deletion, oldest first.
  await expect(signIn()).rejects.toThrow(/^Penyimpanan HP ini penuh.* backup lama di HP ini dihapus/)
  const left = namesOf(env)
  expect(left[0]).toBe('lumeka-20250123-090000.sqlite')
  expect(left.length).toBeLessThan(14)
  expect(left).not.toContain('lumeka-20310101-090000.sqlite')
  await signIn()
  expect(namesOf(env)).toEqual(left)
})

test('a backup from the future counts as the oldest, but not the one of a traveller', async () => {
  const { env } = await aGroup()
  // At 07:00 the limit is 19:00 the same day, twelve hours on. The backup of 09:00 lies within it
  // and stays the newest, while the one from 2031 goes last.
  for (const at of ['2031-01-01', '2025-01-10T09:00', '2025-01-10T07:00']) {
    moveClock(at)
    backupDatabase(env)
  }
  expect(namesOf(env)).toEqual([
    'lumeka-20250110-090000.sqlite',
    'lumeka-20250110-070000.sqlite',
    'lumeka-20310101-090000.sqlite',
  ])
})

test('a phone without a group makes no backup', async () => {
  const { env, ask } = await aPhone()
  await expect(ask('backup', 'make')).rejects.toThrow('Belum ada data kelompok')
  expect(namesOf(env)).toEqual([])
})

test('damaged books give no backup', async () => {
  const { env, db } = await aGroup()
  // Without this marker the check refuses the copy while it is being stored, so no file remains.
  execute(db, "DELETE FROM mobile_meta WHERE key = 'contract'")
  expect(() => backupDatabase(env)).toThrow('File backup rusak: bukan backup aplikasi vivov')
  expect(namesOf(env)).toEqual([])
})

test('a new version backs the books up at its first start, before it changes the tables', async () => {
  const old = await aGroup()
  // Makes the books look like an older version's: a column is gone and the contract marker is set
  // back.
  execute(old.db, 'ALTER TABLE vivov_members DROP COLUMN note')
  putMeta(old.db, 'contract', '0001_first_books')
  const { env, db } = await aPhone(old.env.storage.exportBytes(old.env.databasePath))
  expect(namesOf(env)).toEqual(['lumeka-20250110-090000-sebelum-pembaruan.sqlite'])
  // The copy still lacks the column that the live books have by now, which proves that it was made
  // before the tables changed.
  expect(() => openBackup(env, namesOf(env)[0]).exec('SELECT note FROM vivov_members')).toThrow(
    'no such column',
  )
  expect(queryAll(db, 'SELECT note FROM vivov_members')).toEqual([])
  expect(getMeta(db, 'contract')).toBe(db.contract.version)

  // Started again from books already at the current version, a phone has nothing to update and
  // makes no backup.
  const current = await aPhone(env.storage.exportBytes(env.databasePath))
  expect(namesOf(current.env)).toEqual([])
})
