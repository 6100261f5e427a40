import { expect, test } from 'vitest'
import { sqlite } from '../testing/sqlite'
import { connect } from './sqlite'

test('gives back what it was given', () => {
  const db = connect(sqlite, ':memory:')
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
  expect(() => db.prepare('SELECT ?').all([2 ** 60])).toThrow('terlalu besar')
  expect(() => db.prepare('SELECT 1 << 60 WHERE ?').all([1])).toThrow('terlalu besar')
})

test('an error keeps the message and the extended code, and the statement stays usable', () => {
  const db = connect(sqlite, ':memory:')
  db.exec('CREATE TABLE t (id TEXT PRIMARY KEY); INSERT INTO t VALUES (1)')
  const insert = db.prepare('INSERT INTO t VALUES (?)')
  expect(() => insert.run(['1'])).toThrow(
    expect.objectContaining({ resultCode: 1555, message: 'UNIQUE constraint failed: t.id' }),
  )
  insert.run(['2'])
  expect(db.totalChanges()).toBe(2)
})
