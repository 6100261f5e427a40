/*
 * Runs whole paths through the cash code to check where a collector's money ends up once he is no
 * longer on duty. The collector takes cash in a shift, is then switched off or moved, and the
 * balances must hold each rupiah once. The later tests repeat this on two phones that exchange
 * rows through `together`, with something happening on one that the other has not heard of yet.
 * Those end by comparing the shared rows of both databases.
 */
import { expect, test } from 'vitest'
import type { StaffForm } from '../access/staff-editor'
import { addLocation } from '../access/testing'
import { queryAll, updateRows } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { loadCollectorsCash } from '../dues/cashbook/collectors/cash-holders'
import { handOverCash } from '../dues/cashbook/collectors/collector-cash'
import { computeVivovBalances } from '../dues/ledger/balances'
import { jobs } from '../shell/jobs'
import { sharedRows, together, twoPhones } from '../testing/connected'
import { aGroup, moveClock, type TestGroup } from '../testing/group'
import { openDuesAutoShift } from './auto-shifts'
import { changeCashMode } from './cash-mode'
import { recordCashMovement } from './shift-cash'
import { closeOwnShift } from './shift-close'
import { openShift } from './shifts'

/**
 * The shift has to come first: `recordCashMovement` throws when the officer has no open one.
 */
function takeCash(officer: ServiceContext, amount: number) {
  openDuesAutoShift(officer)
  recordCashMovement(officer, { type: 'IN', amount, reason: 'iuran' })
}

/** In the staff editor, as the owner does it. */
async function change(
  { ask }: Pick<TestGroup, 'ask'>,
  { user }: ServiceContext,
  changes: Partial<StaffForm> = { active: false },
) {
  // `cashInHand` is read before saving, so the answer is what he still carried at that moment.
  const { form, cashInHand } = await ask('access', 'staffEditor', user.id)
  await ask('access', 'saveStaff', user.id, { ...form, ...changes })
  return cashInHand
}

type Leave = (group: TestGroup, joko: ServiceContext) => unknown

test.each<[string, Leave]>([
  ['is switched off', async (group, joko) => expect(await change(group, joko)).toBe(150_000)],
  [
    'moves to another outlet',
    (group, joko) =>
      change(group, joko, { outletMode: 'SINGLE', singleOutlet: addLocation(group.db, 'Cabang Timur') }),
  ],
  [
    'was switched off by an earlier version',
    async ({ db, env }, { user }) => {
      // Writes the row directly, so nothing that `saveStaff` does runs here. Only the opening jobs
      // below are left to deal with his shift.
      updateRows(db, 'users', { active: false }, 'id = ?', [user.id])
      for (const { when, run } of jobs) if (when.includes('opening')) await run(env)
    },
  ],
])('the cash of a collector who %s is in the box: a true count books none of it again', async (_, leave) => {
  // The collector's 150_000 and the officer's own 50_000 make the count of 200_000. A larger
  // balance afterwards would mean that the closing had booked the collector's cash a second time.
  const group = await aGroup()
  const { context, db } = group
  const joko = group.as('PETUGAS', 'Joko')
  changeCashMode(context, 'SHIFT')
  for (const officer of [context, joko]) openShift(officer, 0)
  takeCash(context, 50_000)
  takeCash(joko, 150_000)
  await leave(group, joko)
  expect(loadCollectorsCash(context)).toEqual([])
  closeOwnShift(context, 200_000)
  expect(computeVivovBalances(db).total).toBe(200_000)
  // Passes by not throwing: a shift left open would keep the group from changing the mode.
  changeCashMode(context, 'NO_SHIFT')
})

test('what he took on a phone that had not heard of it is handed over too, and both phones end alike', async () => {
  const { a, b } = await twoPhones(await aGroup())
  const joko = a.as('PETUGAS', 'Joko')
  takeCash(joko, 100_000)
  await together(a, b)
  // The same user on the second phone, so both phones take cash in his name.
  const there = { ...b.context, user: joko.user }
  takeCash(there, 20_000)
  await change(a, joko)
  // Phone b learns that he was switched off only at the next `together`, so he can still take cash
  // there.
  takeCash(there, 1000)
  await together(a, b)
  takeCash(there, 3_000) // in a shift that opens by itself, as the first one is closed
  await together(a, b)
  takeCash(a.context, 7_000)
  // All that was taken on either phone: 100_000 + 20_000 + 1000 + 3_000 + 7_000 = 131_000.
  closeOwnShift(a.context, 131_000)
  await together(a, b)
  expect(queryAll(b.db, "SELECT * FROM shifts WHERE status = 'OPEN'")).toEqual([])
  expect(computeVivovBalances(b.db).total).toBe(131_000)
  expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
})

test('what was missing when he handed his cash over is missing once, though the owner switches him off meanwhile', async () => {
  const { a, b } = await twoPhones(await aGroup())
  const joko = a.as('PETUGAS', 'Joko')
  takeCash(joko, 100_000)
  await together(a, b)
  // He hands over 90_000 of the 100_000, so 10_000 is missing. Phone a does not know this when it
  // switches him off.
  handOverCash({ ...b.context, user: joko.user }, 90_000, '', 'REAL')
  moveClock('2025-01-10T11:00')
  await change(a, joko)
  await together(a, b)
  // 100_000 less the missing 10_000, taken off once; twice would leave 80_000.
  expect(computeVivovBalances(a.db).total).toBe(90_000)
  expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
})
