/*
 * Runs campaign rows through requireCampaign, campaignProgress and listVivovCampaigns on a test
 * group whose clock stands at 2025-08-10. One campaign collects gifts, one collects by bills and
 * one is finished. All share one database, so the order of the steps matters: the list at the end
 * expects exactly the campaigns added before it.
 */
import { expect, test } from 'vitest'
import { insertRow } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import type { NewRow } from '../../../core/schema/rows'
import { aBilledHouse } from '../../../testing/billed-house'
import { aGroup, moveClock } from '../../../testing/group'
import { listVivovCampaigns, requireCampaign } from './campaigns'
import { campaignProgress } from './progress'

const stamps = { created_at: '', updated_at: '' }

test('a campaign tells how far it has come', async () => {
  const { db, context } = await aGroup()
  moveClock('2025-08-10')
  // Block 'a' in lower case must still match the target block "A", which makes two houses of
  // three.
  for (const [code, block] of [
    ['A-1', 'a'],
    ['A-2', 'A'],
    ['B-1', 'B'],
  ])
    aBilledHouse(context, { code, block, scheduleId: code, startOn: '2025-08-01', fees: {} })
  // The id comes after the spread, so a row can't replace it; code equals id, which is why the
  // bills below carry the period X:hutri.
  const addCampaign = (id: string, row: Partial<NewRow<'vivov_campaigns'>>) =>
    insertRow(db, 'vivov_campaigns', {
      code: id,
      name: id,
      location_id: requireStoreLocationId(db),
      ...stamps,
      ...row,
      id,
    })
  const progress = (id: string) => campaignProgress(context, requireCampaign(db, id))

  addCampaign('duka', { target_json: '{"mode":"BLOK","blocks":["A"]}', due_on: '2025-08-10' })
  expect(progress('duka')).toMatchObject({
    text: 'Terkumpul Rp0 · 0 dari 2 rumah',
    percent: null,
    overdue: false,
  })
  for (const [id, member_id, anonymous] of [
    ['1', 'm', 0],
    ['2', 'm', 0],
    ['3', 'n', 1],
    ['4', null, 0],
  ] as const)
    insertRow(db, 'vivov_contributions', {
      id,
      campaign_id: 'duka',
      member_id,
      anonymous,
      amount_idr: 5,
      at: '',
      ...stamps,
    })
  // Four gifts of 5 make 20. The two by m count as one payer; the anonymous gift and the one
  // without a member add none.
  expect(progress('duka')).toMatchObject({ collected: 20, payers: 1, base: 2 })

  addCampaign('hutri', { mandatory: 1, target_idr: 300, due_on: '2025-08-09', created_at: '2' })
  for (const [id, status, paid_idr] of [
    ['1', 'PAID', 100],
    ['2', 'PART', 99],
    ['3', 'DRAFT', 0],
    ['4', 'VOID', 7],
  ] as const)
    insertRow(db, 'bill_invoices', {
      id,
      number: id,
      schedule_id: id,
      customer_id: id,
      app: 'VIVOV',
      period: 'X:hutri',
      period_from: '',
      period_to: '',
      due_on: '',
      status,
      paid_idr,
      ...stamps,
    })
  // 100 + 99 = 199, without the 7 on the void bill; 199 of 300 is 66.3, shown as 66. Due on the
  // 9th is overdue on the 10th, while duka, due on the 10th itself, was not.
  expect(progress('hutri')).toMatchObject({
    text: 'Terkumpul Rp199 dari Rp300 · 1 dari 2 rumah',
    percent: 66,
    overdue: true,
    targetReached: false,
  })

  addCampaign('lama', { status: 'SELESAI', created_at: '3' })
  // lama has the latest created_at of the three, yet comes last because it no longer runs.
  expect(listVivovCampaigns(db).map(({ id }) => id)).toEqual(['hutri', 'duka', 'lama'])
  expect(listVivovCampaigns(db, { activeOnly: true })).toHaveLength(2)
  expect(() => requireCampaign(db, 'x')).toThrow('Vivov khusus tidak ditemukan')
})
