/*
 * Follows one collector who notes cash on two phones, hands it over and sometimes has a payment
 * cancelled, with syncs in between. Beside the books the test keeps a list of where each payment's
 * cash really is and which phone has heard of it. Each step picks a phone and an act at random and
 * updates both the books and that list. At the end the phones must agree with each other and with
 * the list on what is in his pocket and what is in the box.
 */
import { expect, test } from 'vitest'
import { cancelBillPayment } from '../../billing/cancel-payment'
import { generateDueDuesInvoices } from '../../billing/schedules/schedule-runs'
import { totalOf } from '../../shared/numbers'
import { sharedRows, together, twoPhones } from '../../testing/connected'
import { aGroup, moveClock } from '../../testing/group'
import { setUpPricedHouses } from '../../testing/priced-houses'
import { randomNumbers } from '../../testing/random'
import { issueReadyBills } from '../bills/issue-bills'
import { payMemberInvoices } from '../bills/pay-member-invoices'
import { cashInHand, handOverCash } from '../cashbook/collectors/collector-cash'
import { computeVivovBalances } from '../ledger/balances'

const STEPS = 40

/** What the collector took, where it really is, and which phones have heard that he took it or no longer has it. */
interface Cash {
  paymentId: string
  amount: number
  isIn: 'his pocket' | 'the box' | "the payer's hand"
  takenOn: Set<number>
  goneOn: Set<number>
}

const sumOf = (cash: readonly Cash[]) => totalOf(cash.map(({ amount }) => amount))

test.each([21, 31, 54, 63])(
  'a collector has one pocket, on whichever phone he notes what he takes and hands over (%i)',
  async seed => {
    const group = await aGroup()
    // One house for each step, so there is a bill left to pop even if each step were a payment.
    setUpPricedHouses(group.context, [{ block: 'A', first: 1, last: STEPS }])
    const bills = issueReadyBills(group.context, generateDueDuesInvoices(group.context))
    const { user } = group.as('PETUGAS', 'Joko')
    const { a, b } = await twoPhones(group)
    // Each phone is used by two people on the same database: the collector takes and hands over,
    // the owner cancels.
    const phones = [a, b].map(({ context }) => ({ owner: context, joko: { ...context, user } }))
    const random = randomNumbers(seed)
    const taken: Cash[] = []
    const cashIn = (place: Cash['isIn']) => taken.filter(({ isIn }) => isIn === place)

    for (let step = 0; step < STEPS; step++) {
      // Ten steps make a day, an hour apart: step 23 falls on 12 January at 13:00.
      moveClock(`2025-01-${10 + Math.floor(step / 10)}T${10 + (step % 10)}:00`)
      const phone = random() < 0.5 ? 0 : 1
      const { joko, owner } = phones[phone]
      // What this phone believes is still in his pocket. It can include cash that has already left
      // it through the other phone.
      const listed = taken.filter(({ takenOn, goneOn }) => takenOn.has(phone) && !goneOn.has(phone))
      const act = random()
      if (act < 0.5) {
        // Adding the step makes each amount unique, such as 30,007 in step 7, so a wrong sum hints
        // at the payment behind it.
        const amount = 10_000 * (1 + Math.floor(random() * 6)) + step
        const payment = { invoiceIds: [bills.pop()!], amount, method: 'CASH', key: `k${step}` }
        const [{ paymentId }] = payMemberInvoices(joko, payment)
        taken.push({ paymentId, amount, isIn: 'his pocket', takenOn: new Set([phone]), goneOn: new Set() })
      } else if (act < 0.7 && cashInHand(joko)) {
        // What this phone knows. Of that, some may have gone already with what he did on the other.
        handOverCash(joko, sumOf(listed))
        // This phone now regards the whole list as gone, but only cash that was really in the
        // pocket moves to the box. What the payer got back through the other phone stays with the
        // payer.
        for (const cash of listed) {
          cash.goneOn.add(phone)
          if (cash.isIn === 'his pocket') cash.isIn = 'the box'
        }
      } else if (act < 0.8) {
        // Cash that is already in the box or given back cannot be returned from the pocket, so
        // such a step does nothing.
        const returned = listed.find(({ isIn }) => isIn === 'his pocket')
        if (!returned) continue
        cancelBillPayment(owner, returned.paymentId, 'dikembalikan')
        returned.isIn = "the payer's hand"
        returned.goneOn.add(phone)
      } else if (act > 0.9) {
        await together(a, b)
        // After the exchange both phones know of each payment, and whatever had gone on one is
        // gone on both.
        for (const cash of taken) {
          cash.takenOn = new Set([0, 1])
          if (cash.goneOn.size > 0) cash.goneOn = new Set([0, 1])
        }
      }
    }

    // Odd and even seeds finish in opposite order, so the result may not depend on which phone
    // comes first.
    await together(...(seed % 2 ? [a, b] : [b, a]))
    expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
    const pocket = sumOf(cashIn('his pocket'))
    expect(phones.map(({ joko }) => cashInHand(joko)?.amountIdr ?? 0)).toEqual([pocket, pocket])
    // Cash given back has left the total, so what remains outside the pocket must be in the box.
    expect(computeVivovBalances(a.db).total - pocket).toBe(sumOf(cashIn('the box')))
  },
)
