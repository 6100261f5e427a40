import { openStorage } from '../platform/storage'
import { sqlite } from './database'
import { installPrivateFileSystem } from './opfs'

// Commits a row with its photo, says so, and goes on until somebody kills it.
const [, folder, name] = process.argv
installPrivateFileSystem(folder)
const storage = await openStorage(sqlite, name)
const db = storage.open('lumeka.db')
db.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL')
db.exec('CREATE TABLE sales (id INTEGER PRIMARY KEY, note TEXT)')
const insert = db.prepare('INSERT INTO sales VALUES (?, ?)')
for (let id = 1; ; id++) {
  storage.files.put(`photos/${id}.jpg`, new Uint8Array(20_000).fill(id))
  db.exec('BEGIN')
  insert.run([id, 'x'.repeat(9000)])
  db.exec('COMMIT')
  await new Promise(told => process.stdout.write(`${id}\n`, told))
}
