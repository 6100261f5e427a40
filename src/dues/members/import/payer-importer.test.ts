/*
 * Checks that balances which two phones import separately, before they exchange their rows, are
 * counted once on both.
 */
import { expect, test } from 'vitest'
import { queryAll } from '../../../core/database'
import { findCustomerByPhone } from '../../../customers/customers'
import { applyImport } from '../../../documents/imports/run'
import { sharedRows, together, twoPhones } from '../../../testing/connected'
import { aTable } from '../../../testing/files'
import { aGroup, type TestGroup } from '../../../testing/group'
import { computeVivovBalances } from '../../ledger/balances'
import { TITIPAN } from '../../ledger/funds'
import { payerImporter } from './payer-importer'

type Phone = Pick<TestGroup, 'db' | 'context'>

/**
 * If the entries of both phones were kept, it would show here: a credit of 30000 instead of 15000,
 * or two debts of 75000.
 */
function balancesOf({ db, context }: Phone) {
  const { points, credit } = findCustomerByPhone(context, '0812345678')!
  return {
    points,
    credit,
    setApart: computeVivovBalances(db).funds.find(({ id }) => id === TITIPAN)?.balance,
    debts: queryAll(db, "SELECT amount FROM receivables WHERE status = 'OPEN'").flatMap(Object.values),
  }
}

test('two phones that take the same customers before they meet count their balances once', async () => {
  const { a, b } = await twoPhones(await aGroup())
  // Back and forth: the same amount comes a second time, and must count again.
  for (const [points, credit, debt] of [
    [80, 15_000, 75_000],
    [0, 0, 0],
    [80, 15_000, 75_000],
  ]) {
    const file = aTable('nama;telepon;poin;deposit;piutang', `Ani;0812345678;${points};${credit};${debt}`)
    // Both import before they meet; otherwise the second would already know the balances of the
    // first.
    for (const { context } of [a, b]) applyImport(context, payerImporter, file)
    await together(a, b)
    // Without credit the fund is expected to have no balance at all, rather than 0, and a debt of
    // 0 leaves no open receivable.
    expect(balancesOf(a)).toEqual({
      points,
      credit,
      setApart: credit || undefined,
      debts: debt ? [debt] : [],
    })
    expect(balancesOf(b)).toEqual(balancesOf(a))
  }
  expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
})
