/*
 * Runs the connection against a real engine with databases in memory. The cases go for the
 * borders: values that take different ways through binding and reading, errors after which a
 * statement must still work, and use after closing.
 */
import { expect, test } from 'vitest'
import { sqlite } from '../testing/database'
import { connect } from './sqlite'

test('gives back what it was given', () => {
  const db = connect(sqlite, ':memory:')
  // 9019 characters ask for 27058 bytes of scratch memory, more than its first 4096, so it has to
  // grow.
  const text = `Bu Sri — Rp1.000 ✓ ${'x'.repeat(9000)}`
  const values = [
    0,
    -7,
    2 ** 31,
    Number.MAX_SAFE_INTEGER,
    1.5,
    '',
    'Blok A',
    text,
    'é',
    new Uint8Array([1, 0, 255]),
    null,
  ]
  const statement = db.prepare(`SELECT ${values.map((_, i) => `? AS c${i}`).join(', ')}`)
  expect(Object.values(statement.all(values)[0])).toEqual(values)
})

test('refuses whole numbers that a double cannot hold', () => {
  const db = connect(sqlite, ':memory:')
  // This number is refused while binding; the one in the next line arises in the engine and is
  // refused while reading.
  expect(() => db.prepare('SELECT ?').all([2 ** 60])).toThrow('terlalu besar')
  expect(() => db.prepare('SELECT 1 << 60 WHERE ?').all([1])).toThrow('terlalu besar')
})

test('an error keeps the message and the extended code, and the statement stays usable', () => {
  const db = connect(sqlite, ':memory:')
  db.exec('CREATE TABLE t (id TEXT PRIMARY KEY); INSERT INTO t VALUES (1)')
  const insert = db.prepare('INSERT INTO t VALUES (?)')
  // The TEXT column made '1' of the number 1, so this is a duplicate. 1555 % 256 is 19, no storage
  // code, hence a plain SqliteError.
  expect(() => insert.run(['1'])).toThrow(
    expect.objectContaining({ resultCode: 1555, message: 'UNIQUE constraint failed: t.id' }),
  )
  insert.run(['2'])
  expect(db.totalChanges()).toBe(2)
})

test('a full device is told to the person, and the database goes on', () => {
  const db = connect(sqlite, ':memory:')
  db.exec('CREATE TABLE t (a); PRAGMA max_page_count = 4')
  const insert = db.prepare('INSERT INTO t VALUES (?)')
  expect(() => insert.run(['x'.repeat(50_000)])).toThrow(expect.objectContaining({ code: 'STORAGE_FAILED' }))
  insert.run(['y'])
  expect(db.prepare('SELECT a FROM t').all([])).toEqual([{ a: 'y' }])
})

test('a text for which there is no memory is refused, and harms nothing', () => {
  const db = connect(sqlite, ':memory:')
  const echo = db.prepare('SELECT ? AS text')
  // This asks for about 3 GB. The old scratch memory must survive the failure, or the texts below
  // would be damaged.
  expect(() => echo.all(['x'.repeat(500_000_000)])).toThrow()
  const texts = ['a', 'b', 'c'].map(letter => letter.repeat(1_000_000))
  expect(texts.map(text => echo.all([text])[0].text === text)).toEqual([true, true, true])
})

test('closing ends the statements too', () => {
  const db = connect(sqlite, ':memory:')
  const statement = db.prepare('SELECT 1')
  db.close()
  db.close()
  statement.finalize()
  expect(() => statement.all([])).toThrow('sudah ditutup')
  expect(() => db.exec('SELECT 1')).toThrow('closed')
})
