/*
 * Makes and cancels the same dues payment in two new groups, once with the sale hooks and once
 * without, and compares the row counts of all contract tables.
 */
import { expect, test } from 'vitest'
import { cancelBillPayment } from '../../billing/cancel-payment'
import { queryOne } from '../../core/database'
import { aGroup, type TestGroup } from '../../testing/group'
import { fillWithKnownThings } from '../../testing/rights/known'
import { saleHookRegistry } from '../sale-hooks'

function rowsAfterPaymentAndCancellation(group: TestGroup) {
  const { db, context } = group
  cancelBillPayment(context, fillWithKnownThings(group).paymentId, 'Salah rumah')
  return db.contract.tables.map(({ name }) =>
    queryOne(db, `SELECT '${name}' AS name, count(*) AS n FROM "${name}"`),
  )
}

test('no hook adds a row to a payment of dues or to its cancellation', async () => {
  const withHooks = rowsAfterPaymentAndCancellation(await aGroup())
  const group = await aGroup()
  // With an empty registry both runs would be alike and the comparison would prove nothing.
  expect(saleHookRegistry.size).toBeGreaterThan(0)
  // Nothing here fills the registry again afterwards.
  saleHookRegistry.clear()
  expect(rowsAfterPaymentAndCancellation(group)).toEqual(withHooks)
})
