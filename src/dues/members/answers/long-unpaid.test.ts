/*
 * Runs four months of billing for ten houses, rewrites some bills in the database, and checks who
 * is listed as long unpaid and what an officer and a collector each get to see.
 */
import { expect, test } from 'vitest'
import { issueReadyInvoices } from '../../../billing/issue-invoices'
import { generateDueDuesInvoices } from '../../../billing/schedules/schedule-runs'
import { execute } from '../../../core/database'
// Loading every feature takes long on a busy machine: it must not count as a test's time.
import '../../../doors'
import { aGroup, moveClock } from '../../../testing/group'
import { setUpPricedHouses } from '../../../testing/priced-houses'

test('officers, not collectors, find who has owed for three months and the page of a member', async () => {
  const { db, context, as, ask, env } = await aGroup()
  setUpPricedHouses(context, [{ block: 'C', first: 1, last: 10 }])
  for (const month of ['2025-01', '2025-02', '2025-03', '2025-04']) {
    moveClock(`${month}-11`)
    issueReadyInvoices(context, generateDueDuesInvoices(context))
  }
  // The changes and periods become part of the SQL text, so periods need their own quotes; only
  // the code is bound.
  const setBills = (code: string, changes: string, periods: string) =>
    execute(
      db,
      `UPDATE bill_invoices SET ${changes} WHERE period IN (${periods})
         AND schedule_id = (SELECT schedule_id FROM vivov_members WHERE code = ?)`,
      [code],
    )
  const paid = "status = 'PAID', paid_idr = subtotal_idr"
  for (let number = 4; number <= 10; number++) setBills(`C-${number}`, paid, "'2025-01', '2025-02'")
  // C-3 is left alone and owes all four months, while the loop left C-4 to C-10 with two, too few
  // for the list.
  setBills('C-1', paid, "'2025-01'")
  setBills('C-2', "status = 'PART', paid_idr = 10000", "'2025-02'")
  // Three months and something for a campaign.
  setBills('C-10', "status = 'ISSUED', paid_idr = 0", "'2025-02'")
  // C-9 now has three open bills but only two of them for months, so it must stay off the list.
  setBills('C-9', "period = 'X:hutri', status = 'ISSUED', paid_idr = 0", "'2025-01'")

  // C-2 owes 4 × 50,000 less the 10,000 paid, so at four months each the larger total puts C-3
  // first. C-1 and C-10 tie on both, and the code decides.
  const found = await ask('members', 'longUnpaid')
  expect(found.map(({ code, months, earliest, total }) => [code, months, earliest, total])).toEqual([
    ['C-3', 4, '2025-01', 200_000],
    ['C-2', 4, '2025-01', 190_000],
    ['C-1', 3, '2025-02', 150_000],
    ['C-10', 3, '2025-02', 150_000],
  ])
  expect(found[0].name).toBe('Nama belum diisi')

  // Bills come latest first, so this one is April's. The session changes only after the officer's
  // answers are in.
  const [{ memberId }] = found
  const [bill] = (await ask('members', 'detail', memberId)).bills
  const house = { title: 'Rumah C-3', periodLabel: 'April 2025' }
  expect(await ask('members', 'billHouse', bill.id)).toEqual({ ...house, memberId })
  env.session = as('PETUGAS').user
  expect(await ask('members', 'longUnpaid')).toEqual([])
  expect(await ask('members', 'billHouse', bill.id)).toEqual(house)
})
