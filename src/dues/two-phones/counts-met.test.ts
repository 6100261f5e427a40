/*
 * Follows the difference that a cash count leaves when its cause lies on another phone that the
 * counter hadn't heard of. Owner and treasurer earn, spend, transfer and count while apart; then
 * the phones meet, and the totals show whether a difference was taken back, kept or already put
 * right by a later count. The helper oneBox gives both the same 500,000 and moves one clock for
 * the two of them, so the order of the calls is the order of events.
 */
import { expect, test } from 'vitest'
import { closeOwnShift } from '../../cash/shift-close'
import { inBooksOf } from '../../core/device-location'
import { voidSale } from '../../sales/corrections/void'
import type { DifferenceCause } from '../../shared/cash-count'
import { syncNow } from '../../sync/run'
import { sharedRows, together, twoPhones } from '../../testing/connected'
import { aGroup, moveClock } from '../../testing/group'
import { createArisanGroup } from '../arisan/arisan-group'
import { cancelVivovExpense, recordVivovExpense } from '../cashbook/expenses'
import { transferBetweenCashAccounts } from '../cashbook/funds-and-accounts'
import { saveOpeningBalances } from '../cashbook/opening-balances'
import { recordOtherIncome } from '../cashbook/other-income'
import { publishClosing } from '../closings/closing-steps'
import { loadClosingReport } from '../closings/report/reports'
import { computeVivovBalances } from '../ledger/balances'
import { generalFundId, listBookCashAccounts } from '../ledger/funds'

test('what a count of the arisan lacked goes away with its cause, which another phone has undone', async () => {
  const group = await aGroup()
  const arisan = createArisanGroup(group.context, 'Arisan PKK')
  // Reads need it as much as writes: outside of it the totals would be those of the books the
  // phone is set to.
  const inArisan = <T>({ db }: { db: typeof group.db }, act: () => T) => inBooksOf(db, arisan, act)
  const treasurer = group.as('CASHIER')
  const earn = (officer: typeof treasurer, amount: number) => {
    // The amount doubles as the request key, so each earning in this test needs a different
    // amount.
    const income = {
      requestKey: `${amount}`,
      amount,
      fundId: generalFundId(group.db)!,
      kind: 'LAIN',
      method: 'CASH',
    }
    return recordOtherIncome(officer, income)
  }
  // The last earning is the answer, so mistaken stands for the 40,000.
  const mistaken = inArisan(group, () => {
    earn(treasurer, 50_000)
    earn(group.context, 30_000)
    return earn(group.context, 40_000)
  })
  const { a, b } = await twoPhones(group)
  moveClock('2025-01-10T10:00')
  // The books hold 120,000 and 80,000 is counted, so 40,000 is lacking. That is the income voided
  // on the other phone; with both taken off, the total would fall to 40,000.
  inArisan(b, () => closeOwnShift({ ...b.context, user: treasurer.user }, 80_000, '', 'REAL'))
  moveClock('2025-01-10T11:00')
  inArisan(a, () => voidSale(a.context, { saleId: mistaken, reason: 'salah catat' }))
  await together(a, b)
  for (const phone of [a, b]) expect(inArisan(phone, () => computeVivovBalances(phone.db).total)).toBe(80_000)
  expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
})

/** The owner and the treasurer keep 500,000 in one box, each with a phone that is offline. */
async function oneBox() {
  const group = await aGroup()
  const treasurer = group.as('CASHIER').user
  const fundId = generalFundId(group.db)!
  const [box, bank] = listBookCashAccounts(group.db).map(({ id }) => id)
  // Saved before the phones are made, so both know the 500,000 and no beginning is in dispute.
  saveOpeningBalances(group.context, { [box]: 500_000 }, { [fundId]: 500_000 })
  const { a, b } = await twoPhones(group)
  const officers = { owner: a.context, treasurer: { ...b.context, user: treasurer } }
  let hour = 10
  // One hour for both officers, so no two acts share a time. It starts at 10 and must stay below
  // 24.
  const next = (day = '2025-01-10') => moveClock(`${day}T${hour++}:00`)
  return {
    phones: [a, b],
    earn(who: keyof typeof officers, amount: number, day?: string) {
      next(day)
      // next has just moved the hour on, which makes the key unique within the test.
      const income = { requestKey: `${hour}`, amount, fundId, kind: 'LAIN', method: 'CASH' }
      recordOtherIncome(officers[who], income)
    },
    /** Answers how to cancel it. */
    spend(who: keyof typeof officers, amount: number) {
      next()
      const lamp = { amount, purpose: 'Lampu', fundId, accountId: box, noReceiptReason: 'hilang' }
      const expense = recordVivovExpense(officers[who], lamp)
      // Doesn't move the clock, so a cancellation happens at whatever time the test has reached.
      return () => cancelVivovExpense(officers[who], expense, 'salah catat')
    },
    toBank(who: keyof typeof officers, amount: number) {
      next()
      const transfer = { fromAccountId: box, toAccountId: bank, amount, note: '' }
      transferBetweenCashAccounts(officers[who], transfer)
    },
    count(who: keyof typeof officers, counted: number) {
      next()
      // Answers the counted amount less what this phone's books expect, which leaves out what it
      // hasn't heard of.
      return closeOwnShift(officers[who], counted, '', 'REAL').cash_diff
    },
    publish(who: keyof typeof officers, counted: number, cause: DifferenceCause = 'REAL') {
      // January can be closed once it's over. The hour is left alone, so a later next would go
      // back to 10 January.
      moveClock('2025-02-02')
      const count = { actual: { [box]: counted }, reason: 'belum ketemu', causes: { [box]: cause } }
      publishClosing(officers[who], '2025-01', { count, skipReason: 'Ketua pergi' })
    },
    // In the order of the phones: the owner's first, the treasurer's second.
    totals: () => [a, b].map(({ db }) => computeVivovBalances(db).total),
  }
}

test('what a count had not heard of, and the next one has put right, stays as it is', async () => {
  const { phones, earn, count, totals } = await oneBox()
  earn('owner', 30_000)
  earn('treasurer', 20_000)
  expect(count('treasurer', 550_000)).toBe(30_000)
  // Until somebody is signed in, nothing is taken back, as with an older version.
  const sessions = phones.map(({ env }) => env.session)
  for (const { env } of phones) env.session = undefined
  await together(...phones)
  // 500,000 + 30,000 + 20,000, and the difference of 30,000 still on top.
  expect(totals()).toEqual([580_000, 580_000])
  earn('treasurer', 10_000)
  // 590,000 is expected and 555,000 found, so this count has already removed the surplus of the
  // first. Taking back the 30,000 as well would leave 525,000.
  expect(count('treasurer', 555_000)).toBe(-35_000)
  await together(...phones)
  phones.forEach(({ env }, place) => {
    env.session = sessions[place]
  })
  await together(...phones)
  expect(totals()).toEqual([555_000, 555_000])
})

test('two officers count one box, and neither has heard of the other: the books hold what lies there', async () => {
  const { phones, earn, count, totals } = await oneBox()
  earn('owner', 30_000)
  earn('treasurer', 20_000)
  // Each finds just what the other took in. If both differences stayed, the books would hold
  // 600,000.
  expect([count('treasurer', 550_000), count('owner', 550_000)]).toEqual([30_000, 20_000])
  await together(...phones)
  expect(totals()).toEqual([550_000, 550_000])
  expect(sharedRows(phones[1].db)).toEqual(sharedRows(phones[0].db))
})

test('a count that had not heard of a transfer is put right as soon as its phone hears of it', async () => {
  const { phones, earn, toBank, count, totals } = await oneBox()
  earn('treasurer', 20_000)
  toBank('owner', 100_000)
  expect(count('treasurer', 420_000)).toBe(-100_000)
  // One run each, the owner first, so the treasurer's phone hears of the transfer and corrects
  // itself in the same run. The owner can't know of that yet, hence only her total is checked.
  for (const { env } of phones) await syncNow(env.syncService)
  expect(totals()[1]).toBe(520_000)
})

test('a count that lacked income of another phone, and an expense noted by mistake, is put right with both', async () => {
  const { phones, earn, spend, count, totals } = await oneBox()
  earn('owner', 30_000)
  const cancel = spend('treasurer', 20_000)
  // 480,000 is expected. The surplus has two causes: 30,000 from the owner and the 20,000 that was
  // never spent.
  expect(count('treasurer', 530_000)).toBe(50_000)
  await together(...phones)
  moveClock('2025-01-11')
  cancel()
  await together(...phones)
  // Each cause takes its own part of the 50,000 with it, though they come to light at different
  // times.
  expect(totals()).toEqual([530_000, 530_000])
})

test('a report that had not heard of a transfer stands, and the next one tells its correction', async () => {
  const { phones, earn, toBank, publish, totals } = await oneBox()
  earn('treasurer', 20_000)
  toBank('owner', 100_000)
  publish('treasurer', 420_000)
  const reportOf = (month: string) => loadClosingReport(phones[1].context, month)
  // Read before the meeting, to show that a published report keeps its figures afterwards.
  const published = reportOf('2025-01')
  expect(published.diff?.amount).toBe(-100_000)
  await together(...phones)
  expect(totals()).toEqual([520_000, 520_000])
  expect(reportOf('2025-01')).toEqual(published)
  // The 100,000 missing in January comes back as income of February, under a label that names the
  // corrected month.
  expect(reportOf('2025-02').in.groups.map(({ label, amount }) => [label, amount])).toEqual([
    ['Koreksi Januari 2025', 100_000],
  ])
  expect(sharedRows(phones[1].db)).toEqual(sharedRows(phones[0].db))
})

test('what she counted too much is put right by her next count, though that had not heard what the owner took', async () => {
  const { phones, earn, count, totals } = await oneBox()
  earn('treasurer', 10_000)
  expect(count('treasurer', 530_000)).toBe(20_000)
  earn('owner', 30_000)
  earn('treasurer', 5000)
  // 535,000 is expected, with the surplus of the first count in it. The income adds up to 545,000
  // with the owner's 30,000, so both differences, 20,000 and 10,000, have to go.
  expect(count('treasurer', 545_000)).toBe(10_000)
  await together(...phones)
  expect(totals()).toEqual([545_000, 545_000])
})

test('what the owner took and keeps with him is no reason to take back what an earlier count found', async () => {
  const { phones, earn, count, totals } = await oneBox()
  earn('treasurer', 10_000)
  // The surplus equals what the owner takes in next, but it was found before that, so his income
  // can't be its cause.
  expect(count('treasurer', 540_000)).toBe(30_000)
  earn('owner', 30_000)
  earn('treasurer', 10_000)
  // Nothing is missing or over without the owner's 30,000, so that money isn't in the box. It's
  // added to the 550,000.
  expect(count('treasurer', 550_000)).toBe(0)
  await together(...phones)
  expect(totals()).toEqual([580_000, 580_000])
})

test('a count of the last evening that had not heard what the owner took is put right once it is', async () => {
  const { phones, earn, publish, totals } = await oneBox()
  earn('owner', 30_000)
  earn('treasurer', 20_000)
  earn('treasurer', 10_000, '2025-02-01')
  // The count is for the evening of 31 January, so the 10,000 of 1 February is outside it. 520,000
  // is expected and the surplus is the owner's 30,000.
  publish('treasurer', 550_000, 'LAST_DAY')
  await together(...phones)
  expect(totals()).toEqual([560_000, 560_000])
})

test('a report that gives way to the one of another phone leaves nothing of its difference, nor of what undid that', async () => {
  const { phones, spend, publish, totals } = await oneBox()
  const cancel = spend('treasurer', 20_000)
  publish('treasurer', 500_000)
  // The report found 20,000 too much because of this expense, so cancelling it undoes that
  // difference.
  cancel()
  publish('owner', 500_000)
  await together(...phones)
  // The owner's report stands. A leftover difference would give 520,000, and its correction left
  // alone 480,000.
  expect(totals()).toEqual([500_000, 500_000])
})
