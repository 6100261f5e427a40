/*
 * Measures what the database functions and the opening of the books cost beyond plain SQLite, in
 * three groups. The first two share one memory database and depend on their order: the reads look
 * for the rows that the last round of inserts left. The third group opens a file in temporary
 * storage.
 */
import { bench, describe } from 'vitest'
import { memoryDatabase } from '../testing/database'
import { temporaryStorage } from '../testing/storage'
import { execute, insertRow, inTransaction, queryOne } from './database'
import { openAppDatabase } from './open-database'

// In each group the first line is SQLite alone: the same rows and triggers through plain prepared statements.

const db = memoryDatabase()
execute(db, "INSERT OR REPLACE INTO sync_flags (key, value) VALUES ('enabled', '1')")
const { connection } = db

const house = (n: number) => ({
  id: `house-${n}`,
  location_id: 'location',
  kind: 'RUMAH',
  code: `A-${n}`,
  block: 'A',
  number: String(n),
  class_id: 'class',
  occupancy: 'DIHUNI',
  customer_id: `customer-${n}`,
  bill_to: 'PEMILIK',
  schedule_id: `schedule-${n}`,
  status: 'AKTIF',
  joined_on: '2025-01-10',
  left_on: null,
  track_code: `track-${n}`,
  note: null,
  sort: n,
  created_at: '2025-01-10T02:00:00.000Z',
  updated_at: '2025-01-10T02:00:00.000Z',
  version: 1,
})
/**
 * The column list and the bound values both follow the key order of house, so each value of the
 * plain insert meets its own column.
 */
const columns = Object.keys(house(0))
const plainInsert = connection.prepare(
  `INSERT INTO vivov_members (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
)

/**
 * Without values, execute hands the whole text to exec, which runs both statements. The outbox
 * comes second, so that anything the first delete adds there goes too.
 */
const empty = () => execute(db, 'DELETE FROM vivov_members; DELETE FROM sync_outbox')
const thousand = Array.from({ length: 1000 }, (_, n) => house(n))

describe('1,000 rows of 20 columns in one transaction', () => {
  bench('SQLite', () => {
    empty()
    connection.exec('BEGIN IMMEDIATE')
    for (const row of thousand) plainInsert.run(Object.values(row))
    connection.exec('COMMIT')
  })
  bench('insertRow', () => {
    empty()
    inTransaction(db, () => {
      for (const row of thousand) insertRow(db, 'vivov_members', row)
    })
  })
})

describe('5,000 reads by key', () => {
  const sql = 'SELECT id, note FROM vivov_members WHERE id = ?'
  const plainSelect = connection.prepare(sql)
  bench('SQLite', () => {
    for (let n = 0; n < 5000; n++) plainSelect.all([`house-${n % 1000}`])
  })
  bench('queryOne', () => {
    for (let n = 0; n < 5000; n++) queryOne(db, sql, [`house-${n % 1000}`])
  })
})

const storage = await temporaryStorage()
// This first opening creates the schema, so that the rounds below meet books that are already
// current.
openAppDatabase(storage.open('lumeka.db')).connection.close()

describe('opening current books', () => {
  bench('SQLite', () => {
    const plain = storage.open('lumeka.db')
    // SQLite reads a file only when it must; the count makes it load the schema.
    plain.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; SELECT COUNT(*) FROM sqlite_master')
    plain.close()
  })
  bench('openAppDatabase', () => openAppDatabase(storage.open('lumeka.db')).connection.close())
})
