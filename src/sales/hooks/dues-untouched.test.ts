import { expect, onTestFinished, test } from 'vitest'
import { cancelBillPayment } from '../../billing/cancel-payment'
import { queryOne } from '../../core/database'
import { aGroup } from '../../testing/group'
import { fillWithKnownThings } from '../../testing/rights/known'
import { saleHookRegistry } from '../sale-hooks'

async function rowsAfterPaymentAndCancellation() {
  const group = await aGroup()
  const { db, context } = group
  cancelBillPayment(context, fillWithKnownThings(group).paymentId, 'Salah rumah')
  return db.contract.tables.map(({ name }) =>
    queryOne(db, `SELECT '${name}' AS name, count(*) AS n FROM "${name}"`),
  )
}

test('no hook adds a row to a payment of dues or to its cancellation', async () => {
  const withHooks = await rowsAfterPaymentAndCancellation()
  const hooks = [...saleHookRegistry]
  onTestFinished(() => {
    for (const [key, hook] of hooks) saleHookRegistry.set(key, hook)
  })
  saleHookRegistry.clear()
  expect(await rowsAfterPaymentAndCancellation()).toEqual(withHooks)
})
