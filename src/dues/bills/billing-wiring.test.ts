/*
 * Checks how bills connect to the general billing code: the names given to a period and to the
 * sale of its payment, the refusal of an unknown application, and which payment methods a role may
 * take. Names are read from real rows, since campaigns and arisans are looked up in the database.
 */
import { expect, test } from 'vitest'
import { requireBillingApp } from '../../billing/bill-apps'
import { requireBillInvoice } from '../../billing/invoices'
import { allowedBillPaymentMethods } from '../../billing/payment-methods'
import { buildScheduleInvoice } from '../../billing/schedules/special-invoices'
import { insertRow } from '../../core/database'
import { saveDuesSettings } from '../../group/settings'
import { aBilledHouse } from '../../testing/billed-house'
import { aGroup } from '../../testing/group'
import { describeBillPeriod } from '../ledger/period-labels'
import { duesBillingApp } from './billing-wiring'

const stamps = { created_at: 'now', updated_at: 'now' }

test('a bill and the sale of its payment say what they are for', async () => {
  const { context, db } = await aGroup()
  aBilledHouse(context, { code: 'C-12', scheduleId: 's1', startOn: '2024-03-10', fees: {} })
  insertRow(db, 'vivov_campaigns', { id: 'c', code: 'lomba', name: 'Vivov khusus Lomba 17an', ...stamps })
  insertRow(db, 'vivov_arisans', { id: 'a', name: 'Arisan PKK', schedule_json: '{"code":"K-1"}', ...stamps })
  const lines = [{ kind: 'FEE', code: 'X', label: 'X', amountIdr: 1 }]
  // Builds an actual bill for the period, because the sale name is derived from a stored invoice.
  const saleName = (period: string) => {
    const id = buildScheduleInvoice(context, 's1', { period, dueOn: '2024-08-10', lines })!
    return duesBillingApp.saleLineName(db, requireBillInvoice(db, id))
  }
  // A code without a campaign is shown as it stands. In K-1-5 the arisan's code has a hyphen
  // itself, so only the last part is the round, 5.
  expect(
    ['X:lomba', 'X:gone', 'A:K-1-5', 'O:awal'].map(code => [describeBillPeriod(db, code), saleName(code)]),
  ).toEqual([
    ['Vivov khusus Lomba 17an', 'Vivov khusus: Lomba 17an'],
    ['gone', 'Vivov khusus: gone'],
    ['Setoran Arisan PKK putaran 5', 'Setoran arisan: Arisan PKK'],
    ['Tunggakan sebelum aplikasi', undefined],
  ])
  // There is no month 13, so that code comes back unchanged instead of failing.
  expect(['2025-12', '2025-13'].map(code => describeBillPeriod(db, code))).toEqual([
    'Desember 2025',
    '2025-13',
  ])
})

test('bills of another application are left alone', () => {
  expect(() => requireBillingApp('KOS')).toThrow('Aplikasi tagihan KOS belum terpasang')
})

test('a collector takes QRIS only when the group says so', async () => {
  const group = await aGroup()
  const methods = () => [
    allowedBillPaymentMethods(group.as('PETUGAS')),
    allowedBillPaymentMethods(group.context),
  ]
  const all = ['CASH', 'TRANSFER', 'QRIS', 'SALDO']
  expect(methods()).toEqual([['CASH'], all])
  // Adds QRIS for the collector but not TRANSFER or SALDO, and leaves the other user's methods as
  // they were.
  saveDuesSettings(group.db, { collectorQris: true })
  expect(methods()).toEqual([['CASH', 'QRIS'], all])
})
