/*
 * Runs the billing of schedules against a fresh test group and reads the bills back from the
 * database. Houses are set up first, then a run plans their months and writes those whose drafting
 * day has come; later steps change terms, end dates or lines and run again to see what follows.
 * The fixed bill ids work because an id is derived from schedule and period. Dates matter
 * throughout: either the day is handed to runBillSchedule, or the clock is moved before the runs
 * that read today themselves.
 */
import { expect, test, vi } from 'vitest'
import { execute, queryAll, updateRows } from '../../core/database'
import { pendingOutboxCount, setSyncFlag } from '../../core/sync-settings'
import { nowIso } from '../../core/time'
import { aBilledHouse } from '../../testing/billed-house'
import { aGroup, moveClock } from '../../testing/group'
import { addInvoiceLine, markInvoiceChecked } from '../edit-invoice'
import { listInvoiceLines, requireBillInvoice } from '../invoices'
import { issueBillInvoice } from '../issue-invoices'
import { draftDueBillsInBackground, generateDueDuesInvoices, runBillSchedule } from './schedule-runs'
import { insertScheduleTermsVersion, type ScheduleTerms, saveBillScheduleTerms } from './schedule-terms'
import { buildScheduleInvoice } from './special-invoices'

const c12 = { code: 'C-12', scheduleId: 's1', startOn: '2024-03-10' }
/**
 * Holds for schedule 's1' and period 2024-03 alone; another scheduleId in c12 would give other
 * ids.
 */
const march = '23c911fe-083f-891c-b9ef-1c33ebad5723'
const april = '97ef4110-819a-8aca-8ed0-8fa1f6e615da'

test('every phone bills the same months with the same ids', async () => {
  // Each round starts from an empty database, so equal ids can't come from stored rows.
  for (const _phone of [1, 2]) {
    const { context, db } = await aGroup()
    aBilledHouse(context, {
      ...c12,
      fees: { keamanan: 50_000, sampah: 25_000 },
      relief: [{ code: 'sampah', mode: 'PERCENT', bps: 3333, from: '2024-04', until: '2024-04' }],
    })
    // The horizon of 62 days reaches 2024-06-06, so May is planned as well, but its drafting day
    // is still ahead and no bill is written.
    expect(runBillSchedule(context, 's1', '2024-04-05')).toEqual([march, april])
    expect(
      queryAll(db, 'SELECT number, subtotal_idr, status, due_on FROM bill_invoices ORDER BY period'),
    ).toEqual([
      { number: 'C12-2403', subtotal_idr: 75_000, status: 'DRAFT', due_on: '2024-03-10' },
      { number: 'C12-2404', subtotal_idr: 66_667, status: 'DRAFT', due_on: '2024-04-10' },
    ])
    // 3333 bps of 25,000 is 8332.5, rounded away from zero to 8333. That leaves 75,000 - 8333 =
    // 66,667 for April.
    expect(listInvoiceLines(db, april).map(line => [line.label, line.amount_idr])).toEqual([
      ['Vivov keamanan', 50_000],
      ['Vivov sampah', 25_000],
      ['Keringanan vivov sampah', -8333],
    ])
  }
})

test('a run that changes nothing sends nothing to the other phones', async () => {
  const { context, db } = await aGroup()
  aBilledHouse(context, { ...c12, fees: { keamanan: 50_000 } })
  runBillSchedule(context, 's1', '2024-04-05')
  setSyncFlag(db, 'enabled', '1')
  // Both bills are still drafts, so the run writes them again and answers their ids, but finds no
  // value that differs.
  expect(runBillSchedule(context, 's1', '2024-04-06')).toEqual([march, april])
  expect(pendingOutboxCount(db)).toBe(0)
})

test("one house's damaged terms cost the others no bill, and are reported", async () => {
  const { context, db } = await aGroup()
  for (const scheduleId of ['a', 'b', 'c'])
    aBilledHouse(context, { ...c12, code: scheduleId, scheduleId, fees: { keamanan: 50_000 } })
  // The JSON still parses, but its rent is gone, so planning fails with a TypeError instead of a
  // refusal.
  execute(
    db,
    "UPDATE bill_schedule_terms SET terms_json = replace(terms_json, 'rent', 'r?nt') WHERE schedule_id = 'b'",
  )
  // The error is kept until the last slice has been committed and thrown then, so the bills of 'a'
  // and 'c' are already stored.
  expect(() => generateDueDuesInvoices(context)).toThrow(TypeError)
  expect(queryAll(db, 'SELECT DISTINCT schedule_id AS id FROM bill_invoices ORDER BY id')).toEqual([
    { id: 'a' },
    { id: 'c' },
  ])
})

test("the month's bills come in few pieces, as the page asks everything anew after each", async () => {
  const { context, db } = await aGroup()
  for (let house = 0; house < 45; house++)
    aBilledHouse(context, { ...c12, code: `A-${house}`, scheduleId: `s${house}`, fees: { keamanan: 50_000 } })
  // Spied on after the houses are set up, so that their own commits don't count.
  const execute = vi.spyOn(db.connection, 'exec')
  moveClock('2024-03-05')
  await draftDueBillsInBackground(context)
  expect(queryAll(db, 'SELECT id FROM bill_invoices')).toHaveLength(45)
  // 45 houses at 20 per transaction make slices of 20, 20 and 5. The transaction that each
  // schedule opens inside a slice must not commit by itself.
  expect(execute.mock.calls.filter(([sql]) => sql === 'COMMIT')).toHaveLength(3)
})

test('drafts follow their terms until they are issued', async () => {
  const { context, db } = await aGroup()
  aBilledHouse(context, { ...c12, fees: { keamanan: 50_000 } })
  runBillSchedule(context, 's1', '2024-04-05')
  // An issued period is skipped by the planner, which is why March keeps its old line below.
  issueBillInvoice(context, march)
  // By the new due day, the draft of April would only be written later.
  const due = { rule: 'FIXED_DAY', day: 28, draft_days_before: 9 } as const
  saveBillScheduleTerms(context, 's1', '2024-03-01', 'Tarif baru', { ...terms({ sampah: 30_000 }), due })
  // Drafting would now begin on 2024-04-19, nine days before the 28th. April is rewritten all the
  // same, because a stored draft is brought up to date whatever its drafting day.
  expect(runBillSchedule(context, 's1', '2024-04-05')).toEqual([april])
  expect(requireBillInvoice(db, april).due_on).toBe('2024-04-28')
  expect([march, april].map(id => listInvoiceLines(db, id).map(line => line.label))).toEqual([
    ['Vivov keamanan'],
    ['Vivov sampah'],
  ])
})

test('of a draft for which nothing is owed any more, only what was charged by hand stays', async () => {
  const { context, db } = await aGroup()
  aBilledHouse(context, { ...c12, fees: { keamanan: 50_000 } })
  const lines = [{ kind: 'FEE', code: 'CAMPAIGN:hutri', label: 'HUT RI', amountIdr: 20_000 }]
  // Its period is no month, so the clean-up of unplanned drafts passes it by in each run below.
  buildScheduleInvoice(context, 's1', { period: 'X:hutri', dueOn: '2024-04-10', lines })
  runBillSchedule(context, 's1', '2024-05-05')
  const byHand = { code: 'FEE:manual', label: 'Kunci', note: '' }
  addInvoiceLine(context, march, { ...byHand, kind: 'FEE', amountIdr: 5000 })
  // A negative line by hand: without the fee, April's total falls below zero, while March keeps a
  // positive one.
  addInvoiceLine(context, april, { ...byHand, kind: 'DISCOUNT', amountIdr: -5000 })
  markInvoiceChecked(context, april)
  const bills = () =>
    queryAll<{ period: string; total: number }>(
      db,
      'SELECT period, subtotal_idr AS total FROM bill_invoices WHERE deleted_at IS NULL ORDER BY period',
    ).map(({ period, total }) => [period, total])
  const special = ['X:hutri', 20_000]

  // May would begin on 2024-05-10, after this end, so its draft loses the fee, comes to 0 and is
  // deleted. March and April began before and stay owed.
  updateRows(db, 'bill_schedules', { end_on: '2024-05-01' }, 'id = ?', ['s1'])
  runBillSchedule(context, 's1', '2024-05-05')
  const owed = [['2024-03', 55_000], ['2024-04', 45_000], special]
  expect(bills()).toEqual(owed)
  saveBillScheduleTerms(context, 's1', '2024-03-01', 'Tidak aktif', terms({}))
  runBillSchedule(context, 's1', '2024-05-05')
  // March keeps the 5000 charged by hand. April is left with -5000, and a bill of zero or less is
  // deleted.
  expect(bills()).toEqual([['2024-03', 5000], special])
  saveBillScheduleTerms(context, 's1', '2024-03-01', 'Aktif lagi', terms({ keamanan: 50_000 }))
  runBillSchedule(context, 's1', '2024-05-05')
  // April's deleted bill is found again by its id and restored. Its discount was never removed,
  // only the fee line was, so 50,000 - 5000 gives 45,000 again.
  expect(bills()).toEqual(owed)
})

test('a schedule that cannot be run does not keep the others from their bills', async () => {
  const group = await aGroup()
  const { context } = group
  moveClock('2024-03-05')
  const contract = { rent: { monthly_idr: 0, period_months: 3 }, due: { rule: 'FIXED_DAY' } } as const
  aBilledHouse(context, { ...c12, code: 'C-11', scheduleId: 's0', fees: { keamanan: 50_000 } })
  // validateScheduleTerms refuses several months on a fixed day, so the version is inserted
  // directly. The planner answers it with an error, which the run treats as a refusal: no bill for
  // 's0', and nothing thrown.
  insertScheduleTermsVersion(context, 's0', '2024-01-01', contract, null, nowIso())
  aBilledHouse(context, { ...c12, fees: { keamanan: 50_000 } })
  expect(generateDueDuesInvoices(context)).toEqual([march])
  // Without the right to operate services the run ends before it looks at a schedule, so the
  // answer is empty rather than an error.
  expect(generateDueDuesInvoices(group.as('GUDANG'))).toEqual([])
})

/**
 * With a rent of 0 the fees are the sole source of lines, so terms({}) plans no bill at all. It
 * may stand below the tests because they call it after the module has loaded.
 */
const terms = (fees: Record<string, number>): ScheduleTerms => ({
  rent: { monthly_idr: 0 },
  due: { rule: 'FIXED_DAY', day: 10, draft_days_before: 9 },
  fees: Object.entries(fees).map(([code, amount_idr]) => ({ code, label: `Vivov ${code}`, amount_idr })),
})
