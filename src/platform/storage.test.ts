/*
 * Tries the whole device storage: databases, copies, files and small values, over closing and
 * opening again. Trouble with the device is played by replacing `read`, `write` or `getFileHandle`
 * on the prototypes, so it strikes beneath the engine, where a real phone would cause it. Most
 * cases then look at what is left, since a failed operation must keep the earlier data whole.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { SyncAccessHandle } from '../testing/opfs'
import { temporaryStorage } from '../testing/storage'
import type { SqliteConnection } from './sqlite'
import { type DeviceStorage, isDatabaseFile } from './storage'

function openBooks(storage: DeviceStorage, name = 'lumeka.db') {
  const db = storage.open(name)
  // Works for a new database and for one that has the table already, so a test can open the same
  // books twice.
  db.exec('PRAGMA journal_mode = WAL; CREATE TABLE IF NOT EXISTS sales (id INTEGER PRIMARY KEY, note TEXT)')
  return db
}

const sell = (db: SqliteConnection, ...notes: string[]) => {
  for (const note of notes) db.prepare('INSERT INTO sales (note) VALUES (?)').run([note])
}
const notesOf = (db: SqliteConnection) =>
  db
    .prepare('SELECT note FROM sales ORDER BY id')
    .all([])
    .map(row => row.note)

/** The next write of this many bytes or more stops half-way, as on a full device. */
function failNextWriteOf(bytes: number, afterOthers = 0) {
  const { write } = SyncAccessHandle.prototype
  // Counts down only for writes that are large enough, since the size is compared first. With 4096
  // and 20, twenty such writes pass and the next one fails.
  let others = afterOthers
  const failing = vi.spyOn(SyncAccessHandle.prototype, 'write').mockImplementation(function (
    this: SyncAccessHandle,
    source,
    options,
  ) {
    if (source.byteLength < bytes || others-- > 0) return write.call(this, source, options)
    // Restored before the failure, so it strikes once and whatever cleans up afterwards can write.
    failing.mockRestore()
    write.call(this, source.subarray(0, bytes / 2), options)
    throw new DOMException('full', 'QuotaExceededError')
  })
}
// Needed also when a test ends before its failure came, or the broken method would reach the next
// test.
afterEach(() => void vi.restoreAllMocks())

test('keeps everything when opened again, and keeps others out meanwhile', async () => {
  const storage = await temporaryStorage('kept')
  sell(openBooks(storage), 'iuran')
  expect(storage.open('demo/lumeka.db').prepare('PRAGMA journal_mode = WAL').all([])).toEqual([
    { journal_mode: 'wal' },
  ])
  storage.files.put('photos/a.jpg', new Uint8Array([1, 2]))
  storage.deviceValues.put('theme', 'dark')
  await storage.close()

  const again = await temporaryStorage('kept')
  expect(again.list()).toEqual(['demo/lumeka.db', 'lumeka.db'])
  expect(notesOf(again.open('lumeka.db'))).toEqual(['iuran'])
  expect(again.files.get('photos/a.jpg')).toEqual(new Uint8Array([1, 2]))
  expect(again.deviceValues.get('theme')).toBe('dark')
})

test('a copy and an export of an open database hold the newest commit', async () => {
  const storage = await temporaryStorage()
  const db = openBooks(storage)
  sell(db, 'lama')
  storage.copies.put('backups/satu.sqlite', db)
  sell(db, 'baru')
  // The same name again: the new copy takes the place of the old, and the list below shows just
  // one. The connection is still open, so the newest commit has to be in it without closing.
  storage.copies.put('backups/satu.sqlite', db)
  const copy = storage.copies.get('backups/satu.sqlite')!
  expect(storage.copies.list('backups/')).toEqual([{ name: 'backups/satu.sqlite', size: copy.length }])
  storage.importBytes('salinan.db', copy)
  storage.importBytes('dari-luar.db', storage.exportBytes('lumeka.db'))
  expect(storage.list()).toEqual(['dari-luar.db', 'lumeka.db', 'salinan.db'])
  for (const name of ['salinan.db', 'dari-luar.db'])
    expect(notesOf(storage.open(name))).toEqual(['lama', 'baru'])
})

test('replaces a database by another, also one with other pages', async () => {
  const storage = await temporaryStorage()
  const db = openBooks(storage)
  sell(db, 'sekarang')
  const backup = storage.open('backup.sqlite')
  // The page size can be chosen only while the database is empty and not yet in WAL mode, thus
  // before `openBooks` makes the table.
  backup.exec('PRAGMA page_size = 1024')
  // The borrowed `open` gives back the connection with the small pages, so the helper fills that
  // one.
  sell(openBooks({ ...storage, open: () => backup }), 'dulu')
  // Both are open here, and both must be closed before the replacement goes through.
  expect(() => storage.replace('lumeka.db', 'backup.sqlite')).toThrow('masih terbuka')
  db.close()
  backup.close()
  storage.replace('lumeka.db', 'backup.sqlite')
  expect(notesOf(openBooks(storage))).toEqual(['dulu'])
})

test('refuses what is no database and leaves what was there', async () => {
  const storage = await temporaryStorage()
  sell(openBooks(storage, 'a.db'), 'ada')
  storage.importBytes('b.db', storage.exportBytes('a.db'))
  // 5 × 512 = 2560 bytes, a length that a database could have, so the content must give it away.
  expect(() => storage.importBytes('b.db', new TextEncoder().encode('bukan'.repeat(512)))).toThrow(
    expect.objectContaining({ resultCode: 26, message: 'file is not a database' }),
  )
  expect(notesOf(storage.open('b.db'))).toEqual(['ada'])
  expect(() => storage.exportBytes('c.db')).toThrow('tidak ada')
  // One climbs out of the folder, one carries a query, one has a space.
  for (const name of ['../a.db', 'a.db?mode=ro', 'a b.db'])
    expect(() => storage.open(name)).toThrow('tidak sah')
})

test('opens to be read on a device that has no room for a new file', async () => {
  const storage = await temporaryStorage('full')
  sell(openBooks(storage), 'ada')
  await storage.close()
  const { getFileHandle } = FileSystemDirectoryHandle.prototype
  vi.spyOn(FileSystemDirectoryHandle.prototype, 'getFileHandle').mockImplementation(function (
    this: FileSystemDirectoryHandle,
    name,
    options,
  ) {
    // Only making a file fails; those that exist still open, as on a full device.
    if (options?.create) throw new DOMException('full', 'QuotaExceededError')
    return getFileHandle.call(this, name, options)
  })
  const again = await temporaryStorage('full')
  expect(notesOf(again.open('lumeka.db'))).toEqual(['ada'])
})

test('tells when the phone has closed its files, and takes no full phone for one that did', async () => {
  const storage = await temporaryStorage()
  const { write } = SyncAccessHandle.prototype
  let isFull = false
  vi.spyOn(SyncAccessHandle.prototype, 'write').mockImplementation(function (
    this: SyncAccessHandle,
    ...args
  ) {
    if (isFull) throw new DOMException('full', 'QuotaExceededError')
    // The package's header takes the first 4096 bytes of a file, so this is the write of a
    // database's beginning. It still passes, and every later one fails.
    isFull = args[1]?.at === 4096 && isDatabaseFile(args[0]) // in the middle of a change, which stays half done
    return write.apply(this, args)
  })
  expect(() => storage.files.put('foto', new Uint8Array(9000))).toThrow('penuh')
  // A full device has failed writes too, but its files can still be read, so it mustn't count as
  // closed.
  expect(storage.closedByPhone()).toBeUndefined()
  vi.spyOn(SyncAccessHandle.prototype, 'read').mockImplementation(() => {
    throw new DOMException('closed', 'InvalidStateError')
  })
  expect(storage.closedByPhone()).toMatchObject({ code: 'STORAGE_CLOSED' })
})

test('has room for as many backups as there are', async () => {
  const storage = await temporaryStorage('roomy')
  const db = openBooks(storage)
  // 40 copies, more than the 24 files that the pool starts with, so files have to be added on the
  // way.
  for (let i = 10; i < 50; i++) {
    storage.copies.put(`backups/${i}.sqlite`, db)
    // `put` doesn't wait, while files are added asynchronously; the pause lets that work go on.
    await new Promise(resolve => setTimeout(resolve))
  }
  await storage.close()
  expect((await temporaryStorage('roomy')).copies.list('backups/')).toHaveLength(40)
})

test('what a full device cut off leaves no trace', async () => {
  const storage = await temporaryStorage()
  const db = openBooks(storage)
  // 200,000 characters, enough for more than the twenty large writes that are let through below.
  sell(db, ...Array.from({ length: 50 }, () => 'lama'.repeat(1000)))
  const image = storage.exportBytes('lumeka.db')
  const old = notesOf(db)

  // Only a write as long as the whole image counts, so the import is cut off with half of it
  // written.
  failNextWriteOf(image.length)
  expect(() => storage.importBytes('a.db', image)).toThrow('penuh')
  storage.copies.put('salinan', db)
  failNextWriteOf(4096, 20)
  expect(() => storage.copies.put('salinan', db)).toThrow('penuh')
  // The good copy from before must still be there in full, not the one that was cut off.
  expect(storage.copies.get('salinan')).toHaveLength(image.length)
  expect(storage.list()).toEqual(['lumeka.db'])
  const fresh = openBooks(storage, 'a.db')
  // More notes than the other database holds, so the replacement differs from it in length as well
  // as in content.
  sell(fresh, ...Array.from({ length: 60 }, () => 'baru'.repeat(1000)))

  db.close()
  fresh.close()
  failNextWriteOf(4096, 20)
  expect(() => storage.replace('lumeka.db', 'a.db')).toThrow('penuh')
  // The replacement broke off after twenty large writes, yet the old notes must all be back.
  expect(notesOf(storage.open('lumeka.db'))).toEqual(old)
})
