/*
 * Kills a writing process in mid-work, then opens its storage here and compares what is there with
 * the last commit it printed.
 */
import { expect, test } from 'vitest'
import { startInOwnProcess } from '../testing/own-process'
import { privateFolder, temporaryStorage } from '../testing/storage'

/** Kills the writer after so many commits; answers the last one that it told of. */
function killWriterAfter(commits: number, storageName: string): Promise<number> {
  const writer = startInOwnProcess('restless-writer.ts', privateFolder, storageName)
  let told = ''
  writer.stdout!.on('data', text => {
    told += text
    // Twenty finished lines split into 21 parts, so the kill waits for the whole last line.
    if (told.split('\n').length > commits) writer.kill('SIGKILL')
  })
  // Unlike exit, close waits until the output is read to its end.
  return new Promise(resolve => writer.on('close', () => resolve(Number(told.trim().split('\n').at(-1)))))
}

async function checkWriterKilledAfter(commits: number) {
  const last = await killWriterAfter(commits, `cut-off-${commits}`)
  const storage = await temporaryStorage(`cut-off-${commits}`)
  const db = storage.open('lumeka.db')
  expect(db.prepare('PRAGMA integrity_check').all([])).toEqual([{ integrity_check: 'ok' }])
  const sales = db.prepare('SELECT id FROM sales ORDER BY id').all([])
  const ids = sales.map(row => Number(row.id))
  expect(last).toBeGreaterThanOrEqual(commits)
  // More may be stored than told: the kill can fall between a commit and its line.
  expect(ids.length).toBeGreaterThanOrEqual(last)
  expect(ids.at(-1)).toBe(ids.length)
  // Sale 300 needs a photo beginning with byte 44; a missing file fails too.
  expect(ids.filter(id => storage.files.get(`photos/${id}.jpg`)?.[0] !== id % 256)).toEqual([])
}

test('a writer killed at any moment loses no commit that it told of', async () => {
  await Promise.all([20, 150, 333].map(checkWriterKilledAfter))
}, 30_000)
