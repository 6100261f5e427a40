/*
 * Checks that two closings which end on the same day, a month and a week, don't both book the same
 * missing cash. The scenario runs in both orders.
 */
import { expect, test } from 'vitest'
import { moveClock } from '../../testing/group'
import { computeVivovBalances } from '../ledger/balances'
import { APRIL, aGroupAfterApril, skipping } from './testing'

const JUNE = '2024-06'
/**
 * Monday 24 to Sunday 30 June 2024, so this week and the month share their last day.
 */
const ITS_LAST_WEEK = '2024-W26'

test.each([
  [JUNE, ITS_LAST_WEEK],
  [ITS_LAST_WEEK, JUNE],
])('what is missing when %s and %s end on one day is booked once', async (first, second) => {
  const g = await aGroupAfterApril()
  const as = ({ user }: typeof g.chair) => {
    g.env.session = user
  }
  as(g.treasurer)
  moveClock('2024-06-24')
  for (const period of [APRIL, '2024-05', '2024-W25']) await g.ask('closings', 'publish', period, skipping)
  moveClock('2024-07-01')
  const count = { actual: { [g.bank]: 995_000 }, reason: 'biaya admin' }
  await g.ask('closings', 'send', first, count)
  await expect(g.ask('closings', 'send', second, count)).rejects.toThrow('sudah dibuat')
  as(g.chair)
  await g.ask('closings', 'approve', first)
  as(g.treasurer)
  await g.ask('closings', 'publish', first)
  // The same count comes in again with the second closing. If the shortage were booked twice, the
  // bank would fall below 995,000.
  await g.ask('closings', 'publish', second, { count, ...skipping })
  expect(computeVivovBalances(g.db).accounts.find(({ id }) => id === g.bank)?.balance).toBe(995_000)
})
