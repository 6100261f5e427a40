import { expect, test } from 'vitest'
import { closeOwnShift } from '../../cash/shift-close'
import { inBooksOf } from '../../core/device-location'
import { voidSale } from '../../sales/corrections/void'
import { sharedRows, together, twoPhones } from '../../testing/connected'
import { aGroup, moveClock } from '../../testing/group'
import { createArisanGroup } from '../arisan/arisan-group'
import { recordOtherIncome } from '../cashbook/other-income'
import { computeVivovBalances } from '../ledger/balances'
import { generalFundId } from '../ledger/funds'

test('what a count of the arisan lacked goes away with its cause, which another phone has undone', async () => {
  const group = await aGroup()
  const arisan = createArisanGroup(group.context, 'Arisan PKK')
  const inArisan = <T>({ db }: { db: typeof group.db }, act: () => T) => inBooksOf(db, arisan, act)
  const treasurer = group.as('CASHIER')
  const earn = (officer: typeof treasurer, amount: number) => {
    const income = {
      requestKey: `${amount}`,
      amount,
      fundId: generalFundId(group.db)!,
      kind: 'LAIN',
      method: 'CASH',
    }
    return recordOtherIncome(officer, income)
  }
  const mistaken = inArisan(group, () => {
    earn(treasurer, 50_000)
    earn(group.context, 30_000)
    return earn(group.context, 40_000)
  })
  const { a, b } = await twoPhones(group)
  moveClock('2025-01-10T10:00')
  inArisan(b, () => closeOwnShift({ ...b.context, user: treasurer.user }, 80_000, '', 'REAL'))
  moveClock('2025-01-10T11:00')
  inArisan(a, () => voidSale(a.context, { saleId: mistaken, reason: 'salah catat' }))
  await together(a, b)
  for (const phone of [a, b]) expect(inArisan(phone, () => computeVivovBalances(phone.db).total)).toBe(80_000)
  expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
})
