/*
 * Checks with small amounts how payments are spread over a bill's lines, and which payments look
 * like doubles. The table of cases compares just the two totals, while the test after it follows
 * every share and leftover.
 */
import { expect, test } from 'vitest'
import { allocatePaymentsOverLines, findDuplicatePayments } from './allocation'

const payment = (amountIdr: number, at = '2024-03-10T02:00:00.000Z', id = at) => ({ id, amountIdr, at })

type Case = [
  name: string,
  lines: [kind: string, amount: number][],
  payments: number[],
  due: number,
  paid: number,
]

/**
 * In the last case but one, 100 and 100 fill the line of 150 and leave 50 over; the correction of
 * 150 takes those 50 first and then 100 from the line, so 50 stays paid.
 */
const cases: Case[] = [
  [
    'the higher rank is paid first',
    [
      ['LATE_FEE', 50],
      ['RENT', 1000],
    ],
    [1020],
    1050,
    1020,
  ],
  [
    'a discount comes off the highest rank',
    [
      ['RENT', 1000],
      ['LATE_FEE', 50],
      ['DISCOUNT', -100],
    ],
    [920],
    950,
    920,
  ],
  [
    'a discount can leave nothing to pay',
    [
      ['FEE', 50],
      ['DISCOUNT', -70],
    ],
    [],
    0,
    0,
  ],
  [
    'no payment goes to a donation',
    [
      ['DONATION', 20],
      ['FEE', 30],
    ],
    [50],
    30,
    30,
  ],
  ['a correction takes back what lay over first', [['FEE', 150]], [100, 100, -150], 150, 50],
  ['a correction never takes more than was paid', [['FEE', 150]], [100, -300], 150, 0],
]

test.each(cases)('%s', (_, lines, amounts, dueIdr, paidIdr) => {
  const allocation = allocatePaymentsOverLines(
    lines.map(([kind, amountIdr]) => ({ kind, amountIdr })),
    amounts.map(amount => payment(amount)),
  )
  expect(allocation).toMatchObject({ dueIdr, paidIdr })
})

test('a payment says which lines it covers and what is left over', () => {
  const lines = [
    { kind: 'LATE_FEE', amountIdr: 50 },
    { kind: 'FEE', amountIdr: 100 },
  ]
  // FEE is paid before LATE_FEE although it stands second: 120 gives it 100 and the late fee 20,
  // 40 fills the missing 30 and leaves 10, and -40 takes back that 10 before 30 of the late fee.
  const { payments } = allocatePaymentsOverLines(lines, [payment(120), payment(40), payment(-40)])
  expect(payments).toEqual([
    {
      shares: [
        { amountIdr: 100, lineIndex: 1 },
        { amountIdr: 20, lineIndex: 0 },
      ],
      leftoverIdr: 0,
    },
    { shares: [{ amountIdr: 30, lineIndex: 0 }], leftoverIdr: 10 },
    { shares: [{ amountIdr: -30, lineIndex: 0 }], leftoverIdr: -10 },
  ])
})

test('equal payments less than a day apart look recorded twice', () => {
  // The gaps are 23 hours and 1 hour, but p0 and p2 lie exactly 24 hours apart, which no longer
  // counts.
  const at = ['2024-03-10T02:00:00.000Z', '2024-03-11T01:00:00.000Z', '2024-03-11T02:00:00.000Z']
  const payments = at.map((time, index) => payment(20, time, `p${index}`))
  expect(findDuplicatePayments([...payments, payment(30, at[1]), payment(-20, at[1])])).toEqual([
    ['p0', 'p1'],
    ['p1', 'p2'],
  ])
})
