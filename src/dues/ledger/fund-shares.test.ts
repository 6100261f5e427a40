/*
 * Checks how the money of a bill payment is shared out among funds. The table feeds planFundShares
 * plain lines and needs no database; the two tests after it issue and pay real invoices and read
 * the stored shares, so they also cover how cancelling and an invoice's period reach the share
 * rows.
 */
import { expect, test } from 'vitest'
import { cancelBillPayment } from '../../billing/cancel-payment'
import { issueReadyInvoices } from '../../billing/issue-invoices'
import { runBillSchedule } from '../../billing/schedules/schedule-runs'
import { buildScheduleInvoice } from '../../billing/schedules/special-invoices'
import { insertRow, queryAll } from '../../core/database'
import { aBilledHouse } from '../../testing/billed-house'
import { aGroup, moveClock } from '../../testing/group'
import { payMemberInvoices } from '../bills/pay-member-invoices'
import { type FundShareRequest, planFundShares } from './fund-shares'

/**
 * The late fee has no fund in either map of the plan below, so its share goes to the default fund
 * U.
 */
const late = { kind: 'LATE_FEE', code: 'LATE', amount: 5000 }
const fee = { kind: 'FEE', code: 'FEE:jaga', amount: 20_000 }
const campaign = { kind: 'FEE', code: 'CAMPAIGN:hutri', amount: 10_000 }
const relief = { kind: 'DISCOUNT', code: 'RELIEF:jaga', amount: -5000 }
const discount = { kind: 'CORRECTION', code: 'MANUAL', amount: -12_000 }

// Each row holds the lines, the amount paid, what earlier payments gave by fee code, and the
// shares expected in order. In the second, jaga has 10000 of its 20000, so 15000 fills the other
// 10000 and leaves 5000 for the late fee. In the third, relief lowers 20000 to 15000, and the
// remaining 5000 gets no share. In the fourth, the discount of 12000 leaves 8000 of the fee and
// the campaign whole.
test.each<[string, FundShareRequest['lines'], number, Record<string, number>, string[]]>([
  ['the late fee is paid last', [late, fee], 25_000, {}, ['jaga F 20000', 'LATE U 5000']],
  [
    'a second part goes on where the first ended',
    [late, fee],
    15_000,
    { jaga: 10_000 },
    ['jaga F 10000', 'LATE U 5000'],
  ],
  ['what no line needs is nobody’s', [fee, relief], 20_000, {}, ['jaga F 15000']],
  [
    'a discount lowers the first lines',
    [fee, campaign, discount],
    18_000,
    {},
    ['jaga F 8000', 'X:hutri C 10000'],
  ],
  ['lines of one purpose make one share', [fee, fee], 30_000, {}, ['jaga F 30000']],
])('%s', (_, lines, amount, givenBefore, shares) => {
  const plan = planFundShares({
    lines,
    amount,
    givenBefore: new Map(Object.entries(givenBefore)),
    defaultFund: 'U',
    feeFunds: new Map([['jaga', 'F']]),
    campaignFunds: new Map([['hutri', 'C']]),
  })
  expect(plan.map(({ feeCode, fundId, amount }) => `${feeCode} ${fundId} ${amount}`)).toEqual(shares)
})

// The house owes 100000 and each payment covers half. Once the first is cancelled, the third must
// fill the fee that lost its share, not the one the second has paid.
test('a fee whose payment was cancelled gets its share from the next one', async () => {
  const { db, context } = await aGroup()
  moveClock('2025-01-10')
  aBilledHouse(context, {
    code: 'C-1',
    scheduleId: 's1',
    startOn: '2025-01-10',
    fees: { keamanan: 50_000, sampah: 50_000 },
  })
  const invoiceIds = issueReadyInvoices(context, runBillSchedule(context, 's1', '2025-01-10'))
  const pay = (key: string) =>
    payMemberInvoices(context, { invoiceIds, amount: 50_000, method: 'CASH', key })[0]
  const mistake = pay('a')
  pay('b')
  cancelBillPayment(context, mistake.paymentId, 'salah catat')
  pay('c')
  // Summing nets the reversal: the fee hit by the cancelling has 50000, -50000 and 50000 again,
  // which makes 50000.
  const shares = 'SELECT fee_code AS fee, sum(amount_idr) AS amount FROM vivov_cash_links GROUP BY fee_code'
  expect(queryAll(db, shares)).toEqual([
    { fee: 'keamanan', amount: 50_000 },
    { fee: 'sampah', amount: 50_000 },
  ])
})

test('what members pay for an arisan belongs to its fund', async () => {
  const { db, context } = await aGroup()
  moveClock('2025-01-10')
  aBilledHouse(context, { code: 'C-1', scheduleId: 's1', startOn: '2025-01-10', fees: {} })
  // The code in schedule_json must match the K-1 of the line's ARISAN:K-1, and fund_id names the
  // fund expected to get the money.
  const arisan = { id: 'arisan', name: 'PKK', fund_id: 'pot', schedule_json: '{"code":"K-1"}' }
  insertRow(db, 'vivov_arisans', { ...arisan, created_at: '', updated_at: '' })
  const line = { kind: 'FEE', code: 'ARISAN:K-1', label: 'Setoran', amountIdr: 20_000 } as const
  const id = buildScheduleInvoice(context, 's1', { period: 'A:K-1-2', dueOn: '2025-01-20', lines: [line] })!
  issueReadyInvoices(context, [id])
  payMemberInvoices(context, { invoiceIds: [id], amount: 20_000, method: 'CASH', key: 'k' })
  // The period is the invoice's own, not the present month that insertCashLink falls back to when
  // none is given.
  expect(queryAll(db, 'SELECT fund_id, fee_code, period, amount_idr FROM vivov_cash_links')).toEqual([
    { fund_id: 'pot', fee_code: 'ARISAN:K-1', period: 'A:K-1-2', amount_idr: 20_000 },
  ])
})
