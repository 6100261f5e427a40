/*
 * Runs one house's schedule in two fresh groups and expects the same literal bill ids both times,
 * which holds only while ids are derived from their input and not drawn at random.
 */
import { expect, test } from 'vitest'
import { queryAll } from '../core/database'
import { aBilledHouse } from '../testing/billed-house'
import { aGroup } from '../testing/group'
import { listInvoiceLines } from './invoices'
import { runBillSchedule } from './schedule-runs'

const c12 = { code: 'C-12', scheduleId: 's1', startOn: '2024-03-10' }
const march = '23c911fe-083f-891c-b9ef-1c33ebad5723'
const april = '97ef4110-819a-8aca-8ed0-8fa1f6e615da'

test('every phone bills the same months with the same ids', async () => {
  for (const _phone of [1, 2]) {
    const { context, db } = await aGroup()
    aBilledHouse(context, {
      ...c12,
      fees: { keamanan: 50_000, sampah: 25_000 },
      relief: [{ code: 'sampah', mode: 'PERCENT', bps: 3333, from: '2024-04', until: '2024-04' }],
    })
    // A run plans 62 days ahead, into June, but writes only bills whose draft day has come by 5
    // April.
    expect(runBillSchedule(context, 's1', '2024-04-05')).toEqual([march, april])
    expect(
      queryAll(db, 'SELECT number, subtotal_idr, status, due_on FROM bill_invoices ORDER BY period'),
    ).toEqual([
      { number: 'C12-2403', subtotal_idr: 75_000, status: 'DRAFT', due_on: '2024-03-10' },
      { number: 'C12-2404', subtotal_idr: 66_667, status: 'DRAFT', due_on: '2024-04-10' },
    ])
    // 3333 basis points of 25,000 is 8332.5, rounded to 8,333, which leaves the April subtotal of
    // 66,667.
    expect(listInvoiceLines(db, april).map(line => [line.label, line.amount_idr])).toEqual([
      ['Vivov keamanan', 50_000],
      ['Vivov sampah', 25_000],
      ['Keringanan vivov sampah', -8333],
    ])
  }
})
