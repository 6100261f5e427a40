/*
 * Builds the group that the closing tests start from, with a month of books behind it and the
 * clock in the next. It also hands out earn and spend, which book at whatever time the clock then
 * shows.
 */
import { execute } from '../../core/database'
import { newId } from '../../core/ids'
import { aGroup, moveClock } from '../../testing/group'
import { recordVivovExpense } from '../cashbook/expenses'
import { saveOpeningBalances } from '../cashbook/opening-balances'
import { recordOtherIncome } from '../cashbook/other-income'
import { listActiveFunds, listBookCashAccounts } from '../ledger/funds'

export const APRIL = '2024-04'

/**
 * "RT 05" on 2 May 2024. It began with 500,000 in cash and 1,000,000 at the bank; in April 200,000 came in and 50,000
 * went out, both in cash. Citra is the chair; the treasurer hasn't her right.
 */
export async function aGroupAfterApril() {
  const group = await aGroup()
  const { db, context: owner, as } = group
  // Relies on the order of the lists: the first account is the cash box and the first fund the
  // general one.
  const [cash, bank] = listBookCashAccounts(db).map(({ id }) => id)
  const [general, other] = listActiveFunds(db).map(({ id }) => id)
  execute(db, "UPDATE business_profile SET name = 'RT 05'")
  execute(db, "UPDATE cash_accounts SET name = iif(id = ?, 'Kas Bendahara', 'BRI')", [cash])
  // Runs over all funds: every one but the first is renamed "Dana sosial", and those beyond the
  // first two become inactive.
  execute(
    db,
    "UPDATE vivov_funds SET name = iif(id = ?1, 'Kas umum', 'Dana sosial'), active = id IN (?1, ?2)",
    [general, other],
  )
  const treasurer = as('CASHIER')
  const earn = (amount: number, kind = 'SUMBANGAN') =>
    recordOtherIncome(treasurer, {
      requestKey: newId(),
      amount,
      fundId: general,
      kind,
      method: 'CASH',
    })
  const spend = (amount: number, purpose = 'Fotokopi', note?: string) =>
    recordVivovExpense(treasurer, {
      amount,
      purpose,
      note,
      fundId: general,
      accountId: cash,
      noReceiptReason: 'hilang',
    })
  // The clock must stand in April before anything is booked, or the entries would fall into May.
  // The accounts' 500,000 and 1,000,000 equal the fund's 1,500,000.
  moveClock('2024-04-07')
  saveOpeningBalances(owner, { [cash]: 500_000, [bank]: 1_000_000 }, { [general]: 1_500_000 })
  earn(200_000)
  const copies = spend(50_000)
  moveClock('2024-05-02')
  // The books have 500,000 + 200,000 - 50,000 = 650,000 in cash, so this count is 5,000 short.
  const shortCount = { actual: { [cash]: 645_000 }, reason: 'Uang kembalian kurang' }
  return {
    ...group,
    treasurer,
    chair: as('SUPERVISOR', 'Citra'),
    cash,
    bank,
    general,
    other,
    copies,
    earn,
    spend,
    shortCount,
  }
}

/**
 * Spread into a publish call that skips the chair's check.
 */
export const skipping = { skipReason: 'Ketua ke luar kota' }
