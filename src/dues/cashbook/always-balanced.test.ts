/*
 * Plays 400 random acts of officers on one group of four houses and checks after each that the
 * books still agree with themselves. The acts share the month, the step number and the last
 * successful payment, which is sent again after every step. An `AppError` counts as a refusal and
 * the run goes on, while another error ends it. At the end each kind of act must have succeeded at
 * least once.
 */
import { expect, test } from 'vitest'
import { cancelBillPayment } from '../../billing/cancel-payment'
import { issueReadyInvoices } from '../../billing/issue-invoices'
import { payMemberInvoices } from '../../billing/pay-member-invoices'
import { generateDueDuesInvoices } from '../../billing/schedule-runs'
import { applyCreditToInvoices } from '../../billing/use-credit'
import { queryAll, queryOne } from '../../core/database'
import { AppError } from '../../shared/errors'
import { aGroup, moveClock, PIN } from '../../testing/group'
import { runVivovSetup } from '../group/first-setup'
import { computeVivovBalances } from './balances'
import { approveExpenseLater, cancelVivovExpense, recordVivovExpense } from './expenses'
import { moveBetweenFunds } from './fund-moves'
import { listActiveFunds, listBookCashAccounts } from './funds'
import { transferBetweenCashAccounts } from './funds-and-accounts'
import { recordOtherIncome } from './other-income'

const STEPS = 400

test('whatever officers do, in whatever order, the books balance', { timeout: 120_000 }, async () => {
  const { db, context, as } = await aGroup()
  const treasurer = as('CASHIER')
  const fees = ['keamanan', 'sampah', 'kas'].map((code, n) => ({
    code,
    prices: { DIHUNI: 10_000 * (n + 1) },
  }))
  const houses = [{ block: 'A', first: 1, last: 4 }]
  runVivovSetup(context, { address: '', area: '', fees, houses, startMonth: '2025-01' })
  const funds = listActiveFunds(db).map(({ id }) => id)
  const accounts = listBookCashAccounts(db).map(({ id }) => id)

  // The fixed seed makes the run repeatable, so the step and act named in a failure can be reached
  // again. One more or one fewer draw anywhere shifts all that follow.
  const random = randomNumbers(20250110)
  const upTo = (limit: number) => 1 + Math.floor(random() * limit)
  const oneOf = <V>(values: readonly V[]): V => values[Math.floor(random() * values.length)]
  // Undefined while the table has no rows. The act then runs with a missing id, and may refuse it
  // only with an `AppError`.
  const anyId = (sql: string) => oneOf(queryAll<{ id: string }>(db, sql))?.id
  let month = 0
  let step = 0
  let repeatPayment = () => {}

  const acts = {
    issue() {
      // Month 0 gives 2025-01-03 and month 13 gives 2026-02-03. Only this act moves the clock, so
      // the others happen on the day of the latest issue.
      moveClock(`${2025 + Math.floor(month / 12)}-${String((month % 12) + 1).padStart(2, '0')}-03`)
      month++
      const issued = issueReadyInvoices(context, generateDueDuesInvoices(context))
      // Credit is used in every second month only, so in the others it can stay beside open bills.
      if (month % 2 === 0) applyCreditToInvoices(context, issued)
    },
    pay() {
      const memberId = anyId('SELECT id FROM vivov_members')
      const open = queryAll<{ id: string }>(
        db,
        "SELECT i.id FROM bill_invoices i JOIN vivov_members m ON m.schedule_id = i.schedule_id WHERE m.id = ? AND i.status IN ('ISSUED', 'PART')",
        [memberId],
      )
      const payment = {
        invoiceIds: open.slice(0, upTo(3)).map(({ id }) => id),
        amount: upTo(120) * 1000,
        method: oneOf(['CASH', 'CASH', 'TRANSFER', 'QRIS', 'SALDO']),
        key: `step-${step}`,
      }
      payMemberInvoices(context, payment)
      // Reached only when the payment went through, so a refused one leaves the earlier payment in
      // place to be repeated.
      repeatPayment = () => payMemberInvoices(context, payment)
    },
    cancelPayment: () => cancelBillPayment(context, anyId('SELECT id FROM bill_payments'), 'salah catat'),
    earn: () =>
      recordOtherIncome(context, {
        requestKey: `step-${step}`,
        amount: upTo(50_000),
        fundId: oneOf(funds),
        kind: 'LAIN',
        method: oneOf(['CASH', 'TRANSFER']),
      }),
    spend: () =>
      recordVivovExpense(treasurer, {
        amount: upTo(90_000),
        purpose: 'Konsumsi rapat',
        fundId: oneOf(funds),
        accountId: oneOf(accounts),
      }),
    approve: () =>
      approveExpenseLater(treasurer, anyId('SELECT id FROM expenses'), { username: 'sari', pin: PIN }),
    cancelExpense: () => cancelVivovExpense(treasurer, anyId('SELECT id FROM expenses'), 'salah catat'),
    // Both sides are drawn freely and can be the same fund; the books must balance whether that is
    // refused or done.
    moveFunds: () =>
      moveBetweenFunds(context, {
        fromId: oneOf(funds),
        toId: oneOf(funds),
        amount: upTo(30_000),
        reason: 'pindah',
      }),
    transfer: () =>
      transferBetweenCashAccounts(context, {
        fromAccountId: oneOf(accounts),
        toAccountId: oneOf(accounts),
        amount: upTo(30_000),
        note: '',
      }),
  }
  // Of 13 entries four are payments and two are cancellations. The first draw, about 0.18, picks
  // index 2: a cancellation before any act has paid.
  const mostlyPayments = [...Object.keys(acts), 'pay', 'pay', 'pay', 'cancelPayment'] as (keyof typeof acts)[]
  const done = new Set<string>()

  // Bills must exist before the first payment is drawn.
  acts.issue()
  for (; step < STEPS; step++) {
    const name = oneOf(mostlyPayments)
    try {
      acts[name]()
      done.add(name)
    } catch (error) {
      // The checks below also run after a refusal, so one that leaves the sums uneven is noticed.
      if (!(error instanceof AppError)) throw error
    }
    const balances = computeVivovBalances(db)
    const inFunds = balances.funds.reduce((sum, { balance }) => sum + balance, 0)
    const deposits = balances.funds.find(({ id }) => id === 'TITIPAN')?.balance ?? 0
    const where = `step ${step}, ${name}`
    expect(inFunds, where).toBe(balances.total)
    // A date far beyond the clock leaves nothing out, so the balances up to a day must equal those
    // without one.
    expect(computeVivovBalances(db, '9999-12-30'), where).toEqual(balances)
    expect(queryOne(db, 'SELECT id FROM bill_invoices WHERE paid_idr > subtotal_idr'), where).toBeUndefined()
    // The credit of all payers together must be the money in the deposit fund. Both sides fall
    // back to 0 when there is none.
    expect(queryOne(db, 'SELECT coalesce(sum(amount), 0) AS v FROM customer_credits'), where).toEqual({
      v: deposits,
    })
    const changes = db.connection.totalChanges()
    // The same key must write nothing, even when that payment has been cancelled since. An error
    // here is not caught and fails the test.
    repeatPayment()
    expect(db.connection.totalChanges(), where).toBe(changes)
  }
  // Without this, a run in which some act was refused every time would pass.
  expect([...done].sort()).toEqual(Object.keys(acts).sort())
})

/** The same numbers from 0 to 1 for the same seed. */
function randomNumbers(seed: number): () => number {
  let state = seed
  return () => {
    // The product stays below 2^53, so it is exact. The state never reaches the modulus, so the
    // result stays below 1 and `oneOf` within its list.
    state = (state * 48_271) % 2_147_483_647
    return state / 2_147_483_647
  }
}
