/*
 * Checks how the error log counts, limits, stores and gives back errors, using an in-memory
 * database. Loading a second log from the same database stands for a restart: it sees what was
 * written, not what the first log holds in memory.
 */
import { expect, test } from 'vitest'
import { inTransaction } from '../core/database'
import { getMeta, putMeta } from '../core/settings'
import { memoryDatabase } from '../testing/database'
import {
  copyErrorEntries,
  loadErrorLog,
  persistErrorLog,
  recordAppError,
  restorePendingErrors,
  takePendingErrors,
} from './error-log'

const stack = 'Error: x\n  at bayar (kas.ts:1)\n  at tutup (kas.ts:2)'

test('repeats of one error are counted, and outlive a restart', () => {
  const db = memoryDatabase()
  const log = loadErrorLog(db)
  recordAppError(log, 'Error: baris 12 rusak', stack, 'worker')
  recordAppError(log, 'Error: lain', stack, 'worker')
  // Differs from the first message in its number alone, so it counts as a repeat. The first
  // wording is kept, and the entry moves to the front of the recent ones.
  recordAppError(log, 'Error: baris 13 rusak', stack, 'worker')
  const again = loadErrorLog(db)
  expect([...again.pending.values()].map(({ message, count }) => [message, count])).toEqual([
    ['Error: baris 12 rusak', 2],
    ['Error: lain', 1],
  ])
  expect(copyErrorEntries(again).map(entry => entry.message)).toEqual([
    'Error: baris 12 rusak',
    'Error: lain',
  ])
})

test('what is recorded inside a transaction is written after it, whatever becomes of the transaction', () => {
  const db = memoryDatabase()
  const log = loadErrorLog(db)
  expect(() =>
    inTransaction(db, () => {
      recordAppError(log, 'Error: rusak', stack, 'worker')
      throw new Error('batal')
    }),
  ).toThrow('batal')
  // Recording inside the transaction wrote nothing, but the entry is still in memory and marked as
  // changed, so the next persist stores it.
  expect(getMeta(db, 'pending_errors')).toBeUndefined()
  persistErrorLog(log)
  expect(loadErrorLog(db).pending.size).toBe(1)
})

test('a hundred kinds of errors are kept; what a failed report gives back joins them', () => {
  const log = loadErrorLog(memoryDatabase())
  // Letters, because messages that differ in a number count as one: 0 gives AA, 26 gives AB, 100
  // gives WD.
  const name = (n: number) => String.fromCharCode(65 + (n % 26), 65 + Math.floor(n / 26))
  for (let n = 0; n < 101; n++) recordAppError(log, `Error: ${name(n)}`, undefined, 'page')
  expect(log.pending.size).toBe(100)
  expect(log.recent).toHaveLength(10)
  const taken = takePendingErrors(log)
  // Recorded again while the report is out, so restoring adds 1 to 1 and the other 99 fill up to a
  // hundred.
  recordAppError(log, `Error: ${name(0)}`, undefined, 'page')
  restorePendingErrors(log, taken)
  expect(log.pending.size).toBe(100)
  expect(log.pending.get(taken[0].hash)?.count).toBe(2)
})

test('what was stored and is damaged is left behind', () => {
  const db = memoryDatabase()
  putMeta(db, 'pending_errors', '{')
  putMeta(db, 'recent_errors', JSON.stringify([{ hash: 1 }, 'x', { hash: 'h', message: 'm', count: 2.9 }]))
  const log = loadErrorLog(db)
  expect(log.pending.size).toBe(0)
  expect(copyErrorEntries(log)).toMatchObject([{ hash: 'h', source: 'app', count: 2 }])
})
