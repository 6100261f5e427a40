/*
 * Checks the pure planning of bills, without a database: terms, a start, an optional end and a
 * horizon go in, and planned periods, numbers and lines come out. The plan helper wraps one set of
 * terms as a single version and calls planScheduleInvoices, and the rent tests reduce its answer
 * to labels and amounts. Reliefs are tested on periodFeeLines directly, as they need no periods.
 */
import { describe, expect, test } from 'vitest'
import { periodFeeLines } from './fee-lines'
import { type BillSchedulePlanner, planScheduleInvoices } from './schedule-planner'
import type { ScheduleTerms } from './schedule-terms'

const fixedDay = (day: number): ScheduleTerms['due'] => ({ rule: 'FIXED_DAY', day })
/**
 * One monthly fee and no rent: each period has a line and therefore a bill.
 */
const dues: ScheduleTerms = {
  rent: { monthly_idr: 0 },
  due: fixedDay(10),
  fees: [{ code: 'kas', amount_idr: 10_000 }],
}

function plan(terms: ScheduleTerms, planner: Partial<BillSchedulePlanner>, horizon: string) {
  // In force before the earliest start used here, 2024-01-30; planning throws for a start that no
  // version covers.
  const versions = [{ effectiveOn: '2024-01-01', terms }]
  return planScheduleInvoices(
    { numberBase: 'C-12', startOn: '2024-03-10', endOn: null, ...planner },
    versions,
    horizon,
  )
}

// FOLLOW_START takes the 30 from the start and ignores the day of 31. Each due day is counted from
// the first month, not from the one before, so 29 February doesn't pull March down to the 29th.
test.each([
  [{ rule: 'FIXED_DAY', day: 31 }, '2024-01-31', ['2024-01-31', '2024-02-29', '2024-03-31', '2024-04-30']],
  [{ rule: 'FOLLOW_START', day: 31 }, '2024-01-30', ['2024-01-30', '2024-02-29', '2024-03-30', '2024-04-30']],
] as const)('%o: a day that a month lacks becomes its last', (due, startOn, days) => {
  const { invoices } = plan({ ...dues, due }, { startOn }, '2024-05-15')
  expect(invoices.map(({ dueOn }) => dueOn)).toEqual(days)
})

// Starting on the 15th, after the due day, makes a shorter first period up to 9 April. Starting on
// the 1st puts nine days in front of the period that begins on the 10th.
test.each([
  ['2024-03-15', ['2024-03 2024-03-15 2024-04-09', '2024-04 2024-04-10 2024-05-09']],
  ['2024-03-01', ['2024-03 2024-03-01 2024-04-09', '2024-04 2024-04-10 2024-05-09']],
])(
  'a schedule that starts beside the due day, on %s, bills those days with its first month',
  (startOn, periods) => {
    const { invoices } = plan(dues, { startOn }, '2024-05-01')
    expect(invoices.map(({ period, periodFrom, periodTo }) => `${period} ${periodFrom} ${periodTo}`)).toEqual(
      periods,
    )
  },
)

test('the last period ends with the schedule', () => {
  const { invoices } = plan(dues, { endOn: '2024-04-20' }, '2025-01-01')
  // April's period would run to 2024-05-09 and is cut at the end date; the one of 10 May begins
  // after it and isn't planned.
  expect(invoices.map(({ periodTo }) => periodTo)).toEqual(['2024-04-09', '2024-04-20'])
})

test('a month without lines has no bill, and its number tells house and month', () => {
  // The cycle counts from the schedule's first month, here March.
  const quarterly = { ...dues, fees: [{ code: 'kas', amount_idr: 10_000, cycle: { every_months: 3 } }] }
  const { invoices } = plan(quarterly, {}, '2024-09-30')
  expect(invoices.map(({ number }) => number)).toEqual(['C12-2403', 'C12-2406', 'C12-2409'])
})

describe('rent', () => {
  const rent = (terms: Partial<ScheduleTerms>, planner: Partial<BillSchedulePlanner>) =>
    plan({ ...dues, fees: [], ...terms }, planner, '2024-05-31').invoices.map(({ lines }) =>
      lines.map(({ label, amountIdr }) => `${label} ${amountIdr}`),
    )

  test('parts of a month are charged by the day, where the terms say so', () => {
    const monthly = { rent: { monthly_idr: 310_000, prorate_in: true, prorate_out: true } }
    // 31 March to 9 April is 10 days, charged by the 31 days of March: 310,000 * 10 / 31 =
    // 100,000. The end leaves 10 and 11 May, 2 of 31 days.
    expect(rent(monthly, { startOn: '2024-03-31', endOn: '2024-05-11' })).toEqual([
      ['Sewa kamar (10 hari) 100000'],
      ['Sewa kamar 310000'],
      ['Sewa kamar (2 hari) 20000'],
    ])
    // 8 and 9 May come before the due day and share a bill with the whole month that follows.
    expect(rent(monthly, { startOn: '2024-05-08' })).toEqual([
      ['Sewa kamar (2 hari) 20000', 'Sewa kamar 310000'],
    ])
    // Without the prorate flags both broken periods cost a full month.
    expect(rent({ rent: { monthly_idr: 310_000 } }, { startOn: '2024-04-30', endOn: '2024-05-11' })).toEqual([
      ['Sewa kamar 310000'],
      ['Sewa kamar 310000'],
    ])
  })

  test('a contract of several months is paid when it begins, never on a day for everybody', () => {
    const contract = { monthly_idr: 0, period_months: 2, period_price_idr: 500_000 }
    // The periods begin in March, April and May. The contract is charged in the first and third;
    // April has no lines and so no bill.
    expect(rent({ rent: contract, due: { rule: 'FOLLOW_START' } }, {})).toEqual([
      ['Sewa 2 bulan 500000'],
      ['Sewa 2 bulan 500000'],
    ])
    expect(plan({ ...dues, rent: contract }, {}, '2024-05-31').error).toBe('FIXED_DAY_MULTI')
  })
})

// An amount above the fee is capped at 25,000, and 8332.5 rounds to 8333. The last two reliefs
// don't cover March 2024.
test.each([
  [{ mode: 'FREE' }, -25_000],
  [{ mode: 'AMOUNT', amount_idr: 70_000 }, -25_000],
  [{ mode: 'PERCENT', bps: 3333 }, -8333],
  [{ mode: 'PERCENT', bps: 3333, until: '2024-02' }, undefined],
  [{ mode: 'FREE', from: '2024-04' }, undefined],
])('a relief %o takes off %s', (relief, amount) => {
  const fees = [{ code: 'sampah', label: 'Vivov sampah', amount_idr: 25_000 }]
  // The first relief of a code decides alone. Even where its months don't match, this one doesn't
  // step in.
  const ignored = { code: 'sampah', mode: 'FREE' }
  const terms = { ...dues, fees, relief: [{ code: 'sampah', ...relief }, ignored] }
  expect(periodFeeLines(terms, '2024-03', '2024-03')[1]?.amountIdr).toBe(amount)
})
