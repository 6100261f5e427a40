/*
 * Checks what nested transactions keep or undo when something fails, how rows become statements,
 * and which prepared statements stay cached. Each test has a memory database of its own, so none
 * sees another's rows. Most write to the small table sync_flags and read its keys back in order to
 * see which writes lasted.
 */
import { expect, test } from 'vitest'
import { unlessRefused } from '../shared/errors'
import { memoryDatabase } from '../testing/database'
import {
  cachedStatement,
  execute,
  insertRow,
  inTransaction,
  queryAll,
  queryOne,
  updateRows,
} from './database'

const flag = (key: string) => ({ key, value: '1' })
const keys = (db: ReturnType<typeof memoryDatabase>) =>
  queryAll<{ key: string }>(db, 'SELECT key FROM sync_flags ORDER BY key').map(row => row.key)

test('an inner failure that the outer work catches undoes only the inner work', () => {
  const db = memoryDatabase()
  inTransaction(db, () => {
    insertRow(db, 'sync_flags', flag('A'))
    expect(() =>
      inTransaction(db, () => {
        insertRow(db, 'sync_flags', flag('B'))
        throw new Error('inner')
      }),
    ).toThrow('inner')
    // The outer transaction is still open here, because the inner failure rolled back only to
    // savepoint sp1.
    insertRow(db, 'sync_flags', flag('C'))
  })
  expect(keys(db)).toEqual(['A', 'C'])
})

test('a failure that nobody catches undoes everything', () => {
  const db = memoryDatabase()
  const work = () =>
    inTransaction(db, () => {
      insertRow(db, 'sync_flags', flag('A'))
      // The second A breaks the unique key inside the savepoint; the error then leaves both calls,
      // and the outer one rolls back the first A.
      inTransaction(db, () => insertRow(db, 'sync_flags', flag('A')))
    })
  expect(work).toThrow('UNIQUE')
  expect(keys(db)).toEqual([])
  expect(db.depth).toBe(0)
})

test('a commit that fails is rolled back and reported, and the database stays usable', () => {
  const db = memoryDatabase()
  // A deferred reference is checked only at COMMIT, so the body succeeds and the commit fails.
  // SQLite then leaves the transaction open: without the rollback the next BEGIN would fail.
  execute(db, 'CREATE TABLE child (parent TEXT REFERENCES sync_flags(key) DEFERRABLE INITIALLY DEFERRED)')
  const orphan = () => inTransaction(db, () => execute(db, 'INSERT INTO child VALUES (?)', ['nobody']))
  expect(orphan).toThrow('FOREIGN KEY')
  inTransaction(db, () => insertRow(db, 'sync_flags', flag('A')))
  expect(keys(db)).toEqual(['A'])
  expect(queryAll(db, 'SELECT * FROM child')).toEqual([])
})

test('what a full device cuts off leaves nothing behind, even when the error is caught half-way', () => {
  const db = memoryDatabase()
  // With SQLite's default pages of 4,096 bytes this is about 1.6 MB, too little for the text of 5
  // MB below.
  execute(db, 'PRAGMA max_page_count = 400')
  const full = expect.objectContaining({ code: 'STORAGE_FAILED' })
  const pay = (goOn: () => void) =>
    inTransaction(db, () => {
      insertRow(db, 'sync_flags', flag('A'))
      const fill = () => insertRow(db, 'sync_flags', { key: 'B', value: 'x'.repeat(5_000_000) })
      expect(() => unlessRefused(() => inTransaction(db, fill), undefined)).toThrow(full)
      goOn()
    })
  const write = () => insertRow(db, 'sync_flags', flag('C'))
  // A direct write, a nested transaction and a plain return must all fail: the last one still runs
  // COMMIT, which first checks that the transaction stands.
  for (const goOn of [write, () => inTransaction(db, write), () => {}]) expect(() => pay(goOn)).toThrow(full)
  expect(keys(db)).toEqual([])
  write()
  expect(keys(db)).toEqual(['C'])
})

test('rows take columns in any order, flags as booleans, and defaults for what is left out', () => {
  const db = memoryDatabase()
  const at = '2024-03-05T00:00:00.000Z'
  const unit = { name: 'Bulan', code: 'bln', created_at: at, updated_at: at }
  insertRow(db, 'units', { id: '1', fractional: true, ...unit })
  // Here fractional is absent and deleted_at is undefined: both columns take their defaults.
  insertRow(db, 'units', { ...unit, id: '2', deleted_at: undefined })
  updateRows(db, 'units', { fractional: false, version: 2 }, 'id = ?', ['1'])
  expect(queryAll(db, 'SELECT id, fractional, version, deleted_at FROM units ORDER BY id')).toEqual([
    { id: '1', fractional: 0, version: 2, deleted_at: null },
    { id: '2', fractional: 0, version: 1, deleted_at: null },
  ])
})

test('the statement that was used longest ago makes room for the 301st', () => {
  const db = memoryDatabase()
  const text = (n: number) => `SELECT ${n} AS n WHERE ?`
  const first = cachedStatement(db, text(0))
  for (let n = 1; db.statements.size < 300; n++) cachedStatement(db, text(n))
  // This use moves statement 0 to the end of the map, so the next new text pushes out another one.
  // The query at the end shows that statement 0 still runs.
  expect(cachedStatement(db, text(0))).toBe(first)
  cachedStatement(db, text(9999))
  expect(db.statements.size).toBe(300)
  expect(db.statements.get(text(0))).toBe(first)
  expect(queryOne(db, text(0), [1])).toEqual({ n: 0 })
})
