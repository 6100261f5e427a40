/*
 * Checks which later bills an amount seems meant for, in a table of ticked bills given oldest
 * first. An empty result means that the amount fits the order in which bills are paid.
 */
import { expect, test } from 'vitest'
import { meantBills } from './meant-bills'

const bill = (periodLabel: string | null, rest: number) => ({ periodLabel, rest })
const [august, september, tournament, shirts] = [
  bill(null, 130),
  bill(null, 135),
  bill('Turnamen', 30),
  bill('Kaos', 50),
]
const all = [august, september, tournament, shirts]

// 160 less August's 130 leaves 30, just what the tournament asks, so both are meant.
test.each([
  ['one later bill', all, 30, [tournament]],
  ['two later bills', all, 80, [tournament, shirts]],
  ['a later month', all, 135, [september]],
  ['one month and a later bill', all, 160, [august, tournament]],
  ['the oldest alone', all, 130, []],
  ['the oldest two', all, 265, []],
  ['what the oldest asks, and a later one too', [bill(null, 50), bill('Turnamen', 50)], 50, []],
  ['a part of the oldest', all, 100, []],
  ['an instalment of a house that owes for long', [20, 50, 50, 50].map(rest => bill(null, rest)), 100, []],
  ['all', all, 345, []],
  ['more than all', all, 400, []],
  ['nothing', all, 0, []],
  ['the only one', [tournament], 20, []],
])('money for %s', (_, ticked, amount, meant) => {
  expect(meantBills(ticked, amount)).toEqual(meant)
})
