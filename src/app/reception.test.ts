/*
 * Puts questions to a reception and checks the messages that it sends, their order and the rows of
 * the error log. `visit` opens a reception on a group's environment with one made-up feature,
 * `desk`, whose services stand for the possible outcomes: an answer, a write, a refusal, a crash,
 * a full storage or a value that can't be sent. Each test builds its own group, so changes and log
 * rows don't carry over to the next.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { execute, inTransaction } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { putMeta } from '../core/settings'
import { newStorageError } from '../platform/sqlite'
import { AppError } from '../shared/errors'
import { aGroup, type TestGroup } from '../testing/group'
import { type Door, read, write } from './door'
import type { AppEnv } from './environment'
import { setSessionUser } from './environment'
import { copyErrorEntries } from './error-log'
import type { FromWorker } from './messages'
import { openReception } from './reception'

// `recordFault` also prints to the console, which would fill the test output. `void` keeps the
// hook from returning the spy: Vitest calls a function that a `beforeEach` returns as its
// clean-up.
beforeEach(() => void vi.spyOn(console, 'error').mockReturnValue())

const note = ({ db }: Pick<ServiceContext, 'db'>) => putMeta(db, 'note', String(Math.random()))

const desk = {
  whoAmI: read(({ user }) => user.name),
  whoIsThere: read.open(env => env.session?.name ?? 'nobody'),
  countsVisitors: read(note),
  note: write(note),
  lock: write.open((env: AppEnv) => setSessionUser(env, undefined)),
  refuses: write((context): void => {
    // Written before the refusal, so that the test sees a notice of change go out ahead of a
    // failure too.
    note(context)
    throw new AppError('INVALID', 'Nomor 081234567890 sudah dipakai', 'baris 7', { phone: 'dipakai' })
  }),
  breaks: read(({ db }): void => {
    // Rolling back doesn't lower SQLite's count of changes, so the state differs after this failed
    // read as well, and `run` has to take it over in its `finally`.
    inTransaction(db, () => {
      note({ db })
      throw new TypeError('nomor 0812-3456-7890 "Budi" eyJhbGci.eyJzdWIi rusak')
    })
  }),
  findsNoRoom: write((): void => {
    throw newStorageError('disk is full')
  }),
  givesWhatCannotCross: read(() => () => {}),
}

/** Everything that the worker says until the question is answered. */
function visit({ env }: TestGroup) {
  let said: FromWorker[] = []
  // Cloning does what the crossing from worker to page does: a function makes it throw
  // DataCloneError before anything is pushed.
  const send = (message: FromWorker) => said.push(structuredClone(message))
  const reception = openReception(env, { desk: desk as Door }, send)
  const ask = async (entry: string, feature = 'desk') => {
    said = []
    await reception.answer({ id: 7, feature, entry, args: [] })
    return said
  }
  return { ask, reception }
}

const changed = { changed: true }
const logged = ({ env }: TestGroup) =>
  copyErrorEntries(env.errorLog).map(({ source, message, count }) => [source, message, count])

test('whoever is not signed in reaches only what is open', async () => {
  const group = await aGroup()
  const { ask } = visit(group)
  expect(await ask('whoAmI')).toEqual([{ id: 7, answer: 'Sari' }])
  expect(await ask('lock')).toEqual([changed, { id: 7, answer: undefined }])
  expect(await ask('whoIsThere')).toEqual([{ id: 7, answer: 'nobody' }])
  const rule = { code: 'UNAUTHENTICATED', message: 'Silakan login terlebih dahulu' }
  expect(await ask('whoAmI')).toMatchObject([{ id: 7, failure: { rule } }])
  const noSuchDoor = { fault: expect.stringContaining('pintu tidak ada') }
  // Plain objects inherit `constructor` and `toString`, so a lookup that didn't ask for own
  // properties would find a door here.
  expect(await ask('constructor')).toEqual([{ id: 7, failure: noSuchDoor }])
  expect(await ask('whoAmI', 'toString')).toEqual([{ id: 7, failure: noSuchDoor }])
})

test('what changed is told before the answer, and only once', async () => {
  const group = await aGroup()
  const { ask, reception } = visit(group)
  expect(await ask('note')).toEqual([changed, { id: 7, answer: undefined }])
  expect(await ask('whoIsThere')).toEqual([{ id: 7, answer: 'Sari' }])
  execute(group.db, 'DELETE FROM mobile_meta WHERE key = ?', ['note'])
  // The row was deleted without the reception; a read compares the state before it runs, so the
  // notice precedes the answer.
  expect(await ask('whoIsThere')).toEqual([changed, { id: 7, answer: 'Sari' }])
  reception.noticeChanges()
  expect(await ask('whoIsThere')).toHaveLength(1)
})

test('the group’s rules saying no arrive whole, and are no fault', async () => {
  const group = await aGroup()
  const rule = {
    code: 'INVALID',
    message: 'Nomor 081234567890 sudah dipakai',
    detail: 'baris 7',
    data: { phone: 'dipakai' },
  }
  expect(await visit(group).ask('refuses')).toEqual([changed, { id: 7, failure: { rule } }])
  expect(logged(group)).toEqual([])
})

test('a question never makes the page ask it again, whether it writes or breaks', async () => {
  const group = await aGroup()
  const { ask, reception } = visit(group)
  expect(await ask('countsVisitors')).toEqual([{ id: 7, answer: undefined }])
  for (let time = 1; time <= 2; time++)
    expect(await ask('breaks')).toEqual([{ id: 7, failure: { fault: expect.stringContaining('rusak') } }])
  // The same fault twice makes one row with count 2, and the digits, the quoted name and the token
  // are masked in the log.
  expect(logged(group)).toEqual([['worker', 'TypeError: nomor <angka> "…" <token> rusak', 2]])
  reception.recordPageFault({ source: 'screen', text: 'Error: halaman rusak' })
  expect(await ask('whoIsThere')).toHaveLength(1)
  expect(logged(group)[0]).toEqual(['screen', 'Error: halaman rusak', 1])
})

test('an answer that can’t cross is a fault, not a silence', async () => {
  const group = await aGroup()
  const [reply] = await visit(group).ask('givesWhatCannotCross')
  expect(reply).toMatchObject({ id: 7, failure: { fault: expect.stringContaining('DataCloneError') } })
  expect(logged(group)).toHaveLength(1)
})

test('a full storage is told in its own words, and reaches the error log', async () => {
  const group = await aGroup()
  const said = await visit(group).ask('findsNoRoom')
  // STORAGE_FAILED is the one rule code that `answer` also records as a fault.
  expect(said.at(-1)).toMatchObject({ failure: { rule: { code: 'STORAGE_FAILED' } } })
  expect(copyErrorEntries(group.env.errorLog)).toMatchObject([
    { message: expect.stringContaining('disk is full'), count: 1 },
  ])
})
