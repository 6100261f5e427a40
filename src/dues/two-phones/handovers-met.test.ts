/*
 * Follows the cash of one collector who works on several phones at once, and checks that they
 * agree on what he still carries after a sync. Which phone knows of what depends on where the
 * syncs stand between the acts, so moving one changes the case under test. Money comes in as plain
 * movements or as a bill payment, and goes out by a handover or a cancellation.
 */
import { expect, test } from 'vitest'
import { cancelBillPayment } from '../../billing/cancel-payment'
import { openDuesAutoShift } from '../../cash/auto-shifts'
import { loadOwnShift } from '../../cash/own-shift'
import { recordCashMovement } from '../../cash/shift-cash'
import { queryAll } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { syncNow } from '../../sync/run'
import { oneMorePhone, sharedRows, together, twoPhones } from '../../testing/connected'
import { aGroup } from '../../testing/group'
import { anIssuedBill } from '../../testing/issued-bill'
import { setUpPricedHouses } from '../../testing/priced-houses'
import { payMemberInvoices } from '../bills/pay-member-invoices'
import { cashInHand, handOverCash } from '../cashbook/collectors/collector-cash'
import { computeVivovBalances } from '../ledger/balances'

/**
 * Opens the shift first, since the movement needs one to land in. It is called again while a shift
 * is open, which must do no harm.
 */
function takeCash(officer: ServiceContext, amount: number) {
  openDuesAutoShift(officer)
  recordCashMovement(officer, { type: 'IN', amount, reason: 'iuran' })
}

// He takes 127,000 in all: 100,000 known to both phones, then 7000 and 20,000 on the second.
// Handing over 100,000 leaves him 27,000. Handing over 107,000 includes the 7000 that the first
// phone hasn't heard of, and leaves 20,000.
test.each(
  ['one', 'other'].flatMap(first => [
    { first, given: 100_000, what: 'what this phone knows', carried: 27_000 },
    { first, given: 107_000, what: 'all that he has', carried: 20_000 },
  ]),
)(
  'a collector hands over $what, and goes on collecting on a phone that has not heard of it (the $first syncs first)',
  async ({ first, given, carried }) => {
    const { a, b } = await twoPhones(await aGroup())
    const joko = a.as('PETUGAS', 'Joko')
    // The same collector on the second phone: its own context with his user.
    const there = { ...b.context, user: joko.user }
    takeCash(joko, 100_000)
    await together(a, b)
    takeCash(there, 7000)
    handOverCash(joko, given)
    takeCash(there, 20_000)
    await together(...(first === 'one' ? [a, b] : [b, a]))

    // Opens a shift before reading, because the sum is taken from the own shift without a check
    // for null.
    const inBox = ({ context }: typeof b) => {
      openDuesAutoShift(context)
      return loadOwnShift(context)!.booked.sum
    }
    expect([joko, there].map(phone => cashInHand(phone)?.amountIdr)).toEqual([carried, carried])
    expect([a, b].map(inBox)).toEqual([given, given])
    handOverCash(there, carried)
    await together(a, b)
    // With nothing left to carry, the collector's cash is undefined, not an amount of zero.
    expect([cashInHand(joko), inBox(a)]).toEqual([undefined, 127_000])
    expect(computeVivovBalances(a.db).total).toBe(127_000)
  },
)

test('what a collector took on two phones that hear of his handover in turn is handed over once', async () => {
  const { a, b, server } = await twoPhones(await aGroup())
  const c = await oneMorePhone(a, server)
  const joko = a.as('PETUGAS', 'Joko')
  takeCash(joko, 100_000)
  await together(a, b, c)
  const [onB, onC] = [b, c].map(({ context }) => ({ ...context, user: joko.user }))
  handOverCash(joko, 100_000)
  takeCash(onB, 10_000)
  takeCash(onC, 20_000)
  // The shift that B opens for it is on its way only with the next run.
  for (const { env } of [a, b, c]) await syncNow(env.syncService)
  // By now C has heard of the first handover and of B's 10,000, so 30,000 is that and its own
  // 20,000. B has not heard of this one when it takes 500, which therefore stays with him.
  handOverCash(onC, 30_000)
  takeCash(onB, 500)
  await together(b, c, a)
  expect([joko, onB, onC].map(phone => cashInHand(phone)?.amountIdr)).toEqual([500, 500, 500])
  expect(sharedRows(b.db)).toEqual(sharedRows(c.db))
})

test('what is cancelled on one phone leaves the cash that another has moved meanwhile', async () => {
  const group = await aGroup()
  setUpPricedHouses(group.context, [{ block: 'A', first: 1, last: 1 }])
  const [{ id: memberId }] = queryAll<{ id: string }>(group.db, 'SELECT id FROM vivov_members')
  const bill = anIssuedBill(group.context, memberId, { period: 'X:1', amount: 20_000 })
  const { a, b } = await twoPhones(group)
  const joko = a.as('PETUGAS', 'Joko')
  const there = { ...b.context, user: joko.user }
  takeCash(joko, 100_000)
  await together(a, b)
  handOverCash(joko, 100_000)
  const payment = { invoiceIds: [bill], amount: 20_000, method: 'CASH', key: bill }
  const [{ paymentId }] = payMemberInvoices(there, payment)
  // B sends its payment while A's handover is still unsent. In the last sync A comes first, so it
  // meets the payment before it hears of the cancellation. Of what B took, only the 7000 may
  // remain.
  await together(b)
  takeCash(there, 7000)
  cancelBillPayment(b.context, paymentId, 'salah catat')
  await together(a, b)
  expect([joko, there].map(phone => cashInHand(phone)?.amountIdr)).toEqual([7000, 7000])
})
