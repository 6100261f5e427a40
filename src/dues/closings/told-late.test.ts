/*
 * Tests how a count for April is reconciled when money is booked after the month has ended. Each
 * test starts with 650,000 in cash, bills three houses or books income and expenses in May, and
 * publishes April with a count and a cause. It then checks the book balance of the cash box, which
 * shows whether a difference was booked once, twice or not at all.
 */
import { expect, test } from 'vitest'
import { generateDueDuesInvoices } from '../../billing/schedules/schedule-runs'
import { accountBalance } from '../../cash/accounts'
import { queryAll } from '../../core/database'
import { newId } from '../../core/ids'
import { runVivovSetup } from '../../setup/first-setup'
import type { DifferenceCause } from '../../shared/cash-count'
import { together, twoPhones } from '../../testing/connected'
import { moveClock, PIN } from '../../testing/group'
import { issueReadyBills } from '../bills/issue-bills'
import { payMemberInvoices } from '../bills/pay-member-invoices'
import {
  checkClosingReport,
  publishClosing,
  recordClosingActualCash,
  requestClosingFix,
  sendClosingForReview,
} from './closing-steps'
import { APRIL, aGroupAfterApril, skipping } from './testing'

/*
 * What people remember or count late, beside what really lay in the box.
 */

type Group = Awaited<ReturnType<typeof aGroupAfterApril>>

/**
 * Without a cause the key is there but undefined, so the question about the difference stays open.
 */
const countOf = ({ cash }: Group, amount: number, cause?: DifferenceCause) => ({
  actual: { [cash]: amount },
  reason: 'belum ketemu',
  causes: { [cash]: cause },
})

/**
 * This is the balance in the books, not the counted amount, so it moves with payments and booked
 * differences alike.
 */
const inBox = ({ db, cash }: Group) => accountBalance(db, cash)

/** Three houses were billed 50,000 for April, mostly in April, and for May on 1 May. Answers their bills of a month. */
function billThreeHouses({ context }: Group, isLate = false): (month: string) => string[] {
  // The clock goes back from 2 May to 8 April for the setup and is left on 1 May, so a test must
  // move it on before it books anything later.
  moveClock('2024-04-08')
  const fees = [{ code: 'keamanan', prices: { DIHUNI: 50_000 } }]
  runVivovSetup(context, {
    address: '',
    area: '',
    fees,
    houses: [{ block: 'A', first: 1, last: 3 }],
    startMonth: APRIL,
  })
  // Without this run the April bills are issued only together with those of May, which makes them
  // late.
  if (!isLate) issueReadyBills(context, generateDueDuesInvoices(context))
  moveClock('2024-05-01')
  issueReadyBills(context, generateDueDuesInvoices(context))
  return month =>
    queryAll<{ id: string }>(context.db, 'SELECT id FROM bill_invoices WHERE period = ? ORDER BY number', [
      month,
    ]).map(({ id }) => id)
}

/**
 * Each bill gets a payment of its own, so two bills add 100,000 in two entries.
 */
const pay = ({ treasurer }: Group, bills: readonly string[]) =>
  bills.map(id =>
    payMemberInvoices(treasurer, { invoiceIds: [id], amount: 50_000, method: 'CASH', key: newId() }),
  )

test.each<[string, string, number]>([
  ['alone', '', 800_000],
  ['beside a collector whose phone was heard since', '2024-05-03', 800_000],
  ['beside a collector whose phone may still tell where it came from', '2024-04-30', 750_000],
])('money of April that nobody noted, %s, is no payment of May', async (_, heardOn, booked) => {
  // April ends at 650,000, and two May bills bring 100,000. The count of 700,000 has 50,000 more
  // than April's books, so 800,000 results if that is booked at once. With the collector last
  // heard on 30 April it isn't yet, which leaves 750,000 until May's count of 800,000 settles it.
  const g = await aGroupAfterApril()
  const bills = billThreeHouses(g)
  if (heardOn) {
    // Joko must exist before the second phone is set up, because he signs in on it.
    g.as('PETUGAS', 'Joko')
    const { a, b } = await twoPhones(g)
    moveClock(heardOn)
    await b.ask('access', 'signIn', 'joko', PIN)
    await together(a, b)
  }
  moveClock('2024-05-03')
  pay(g, bills('2024-05').slice(1))
  moveClock('2024-05-04')
  publishClosing(g.treasurer, APRIL, { count: countOf(g, 700_000, 'LAST_DAY'), ...skipping })
  expect(inBox(g)).toBe(booked)
  moveClock('2024-06-01')
  publishClosing(g.treasurer, '2024-05', { count: countOf(g, 800_000, 'REAL'), ...skipping })
  expect(inBox(g)).toBe(800_000)
})

test.each([
  ['', false],
  [', which went out in May,', true],
])(
  "a payment of April's bill%s that she notes in May was in the box on the last evening",
  async (_, isLate) => {
    const g = await aGroupAfterApril()
    const bills = billThreeHouses(g, isLate)
    moveClock('2024-05-03')
    // One April bill and two May bills bring the books to 800,000. The count is 50,000 above
    // April's 650,000, exactly the late April payment, so no difference is added on top.
    pay(g, bills(APRIL).slice(2))
    pay(g, bills('2024-05').slice(1))
    publishClosing(g.treasurer, APRIL, { count: countOf(g, 700_000, 'LAST_DAY'), ...skipping })
    expect(inBox(g)).toBe(800_000)
  },
)

test('money that nobody noted stays too much when one more has paid that sum since it was counted', async () => {
  const g = await aGroupAfterApril()
  const bills = billThreeHouses(g)
  // Counted on 1 May, before the payment of 3 May. That payment brings the books to the counted
  // 700,000 too, yet the surplus must not vanish: 650,000 + 50,000 found + 50,000 paid makes
  // 750,000.
  recordClosingActualCash(g.treasurer, APRIL, countOf(g, 700_000))
  moveClock('2024-05-03')
  pay(g, bills('2024-05').slice(2))
  const publish = (cause?: DifferenceCause) =>
    publishClosing(g.treasurer, APRIL, { count: countOf(g, 700_000, cause), ...skipping })
  // The equal sums leave two explanations, so publishing without a cause is refused.
  expect(() => publish()).toThrow('Pilih dulu sebab selisih')
  publish('REAL')
  expect(inBox(g)).toBe(750_000)
})

test.each<[DifferenceCause, string, number, number]>([
  ['RECORDED', 'is the cause of what was missing', 0, 630_000],
  ['REAL', 'has nothing to do with what was missing', 0, 610_000],
  ['LAST_DAY', 'has nothing to do with what was missing on the last evening', 120_000, 730_000],
])('%s: an expense that she notes while the chair has the report %s', async (cause, _, ofMay, left) => {
  const g = await aGroupAfterApril()
  // Income of May before the count makes the last evening differ from today: the books then hold
  // 770,000, while 630,000 is still measured against April's 650,000.
  if (ofMay) g.earn(ofMay)
  sendClosingForReview(g.treasurer, APRIL, countOf(g, 630_000, ofMay ? 'LAST_DAY' : undefined))
  checkClosingReport(g.chair, APRIL)
  // The same 20,000 that the count was short. Publishing now could take it off twice, hence the
  // refusal until a cause is given.
  g.spend(20_000)
  const refusal = 'Kekurangan kas di laporan ini sudah dicatat sebagai uang keluar'
  expect(() => publishClosing(g.treasurer, APRIL)).toThrow(refusal)
  requestClosingFix(g.chair, APRIL, 'Lampu sudah dicatat')
  sendClosingForReview(g.treasurer, APRIL, countOf(g, 630_000, cause))
  g.earn(30_000)
  g.spend(20_000) // the next week's: nobody is asked twice
  checkClosingReport(g.chair, APRIL)
  publishClosing(g.treasurer, APRIL)
  // RECORDED takes the 20,000 off once: 650,000 - 20,000 = 630,000. REAL takes it off twice, for
  // 610,000, and LAST_DAY does so from 770,000, for 730,000. The later 30,000 in and 20,000 out
  // add the last 10,000.
  expect(inBox(g)).toBe(left + 10_000)
})

test('a report with too much cash goes on, though a member pays that sum while the chair has it', async () => {
  const g = await aGroupAfterApril()
  const [bill] = billThreeHouses(g)('2024-05')
  moveClock('2024-05-02')
  sendClosingForReview(g.treasurer, APRIL, countOf(g, 700_000))
  // The payment equals the surplus of 50,000, but unlike an expense that matches a shortage it
  // doesn't hold up publishing. Both stay in the books: 650,000 + 50,000 + 50,000 = 750,000.
  pay(g, [bill])
  checkClosingReport(g.chair, APRIL)
  publishClosing(g.treasurer, APRIL)
  expect(inBox(g)).toBe(750_000)
})
