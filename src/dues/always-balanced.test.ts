import { expect, test } from 'vitest'
import { cancelBillPayment } from '../billing/cancel-payment'
import { addInvoiceLine, removeInvoiceLine } from '../billing/edit-invoice'
import { issueReadyInvoices } from '../billing/issue-invoices'
import { payMemberInvoices } from '../billing/pay-member-invoices'
import { generateDueDuesInvoices } from '../billing/schedule-runs'
import { applyCreditToInvoices } from '../billing/use-credit'
import { queryAll, queryOne } from '../core/database'
import { saveSyncSettings, setSyncFlag } from '../core/sync-settings'
import { refundSale } from '../sales/refund'
import { voidSale } from '../sales/void'
import { AppError } from '../shared/errors'
import { addMonthsToKey } from '../shared/periods'
import { aGroup, moveClock, PIN } from '../testing/group'
import { computeVivovBalances } from './cashbook/balances'
import { cashInHand, handOverCash } from './cashbook/collector-cash'
import { approveExpenseLater, cancelVivovExpense, recordVivovExpense } from './cashbook/expenses'
import { moveBetweenFunds } from './cashbook/fund-moves'
import { listActiveFunds, listBookCashAccounts, TITIPAN } from './cashbook/funds'
import { transferBetweenCashAccounts } from './cashbook/funds-and-accounts'
import { recordOtherIncome } from './cashbook/other-income'
import { runVivovSetup } from './group/first-setup'

const STEPS = Number(process.env.STEPS ?? 500)

test('whatever officers do, in whatever order, every rupiah is there once', { timeout: 120_000 }, async () => {
  const { db, context, as } = await aGroup()
  const treasurer = as('CASHIER')
  const collector = as('PETUGAS')
  const fees = ['keamanan', 'sampah', 'kas'].map((code, n) => ({
    code,
    prices: { DIHUNI: 10_000 * (n + 1) },
  }))
  runVivovSetup(context, {
    address: '',
    area: '',
    fees,
    houses: [{ block: 'A', first: 1, last: 4 }],
    startMonth: '2025-01',
  })
  saveSyncSettings(db, { enabled: true, deviceCode: 'HP1' })
  setSyncFlag(db, 'enabled', '1')
  const funds = listActiveFunds(db).map(({ id }) => id)
  const accounts = listBookCashAccounts(db).map(({ id }) => id)

  const random = randomNumbers(Number(process.env.SEED ?? 20250110))
  const upTo = (limit: number) => 1 + Math.floor(random() * limit)
  const oneOf = <V>(values: readonly V[]): V => values[Math.floor(random() * values.length)]
  const anyRow = <R extends object>(sql: string) => oneOf(queryAll<R & { id: string }>(db, sql)) ?? { id: '' }
  let month = '2024-12'
  let step = 0
  let repeat = () => {}

  /** What officers can do with money. Each answers how much more the group really has afterwards. */
  const acts: Record<string, () => number> = {
    issue() {
      month = addMonthsToKey(month, 1)
      moveClock(`${month}-03`)
      applyCreditToInvoices(context, issueReadyInvoices(context, generateDueDuesInvoices(context)))
      return 0
    },
    pay() {
      const { id: memberId } = anyRow('SELECT id FROM vivov_members')
      const open = queryAll<{ id: string }>(
        db,
        "SELECT i.id FROM bill_invoices i JOIN vivov_members m ON m.schedule_id = i.schedule_id WHERE m.id = ? AND i.status IN ('ISSUED', 'PART') ORDER BY i.period",
        [memberId],
      )
      const payment = {
        memberId,
        invoiceIds: open.slice(0, upTo(3)).map(({ id }) => id),
        amount: upTo(120) * 1000,
        method: oneOf(['CASH', 'CASH', 'TRANSFER', 'QRIS', 'SALDO']),
        key: `step-${step}`,
        monthsAhead: oneOf([0, 0, 0, 2]),
      }
      const officer = oneOf([context, treasurer, collector])
      payMemberInvoices(officer, payment)
      repeat = () => payMemberInvoices(officer, { ...payment, amount: 1 })
      return payment.method === 'SALDO' ? 0 : payment.amount
    },
    cancelPayment() {
      const payment = anyRow<{ amount_idr: number; method: string }>('SELECT * FROM bill_payments') as any
      cancelBillPayment(context, payment.id, 'salah catat')
      return payment.method === 'SALDO' ? 0 : -payment.amount_idr
    },
    addLine() {
      const { id } = anyRow("SELECT id FROM bill_invoices WHERE status <> 'PAID'")
      const line = oneOf([
        { kind: 'FEE', code: 'FEE:manual', amountIdr: upTo(9) * 1000 },
        { kind: 'DISCOUNT', code: 'DISCOUNT', amountIdr: upTo(40) * -1000 },
      ])
      addInvoiceLine(treasurer, id, { ...line, label: 'tambahan', note: '' })
      return 0
    },
    removeLine() {
      removeInvoiceLine(treasurer, anyRow("SELECT id FROM bill_invoice_lines WHERE source = 'MANUAL'").id, '')
      return 0
    },
    earn() {
      const income = {
        requestKey: `step-${step}`,
        amount: upTo(50_000),
        fundId: oneOf(funds),
        kind: 'LAIN',
        method: oneOf(['CASH', 'TRANSFER']),
      }
      recordOtherIncome(treasurer, income)
      repeat = () => recordOtherIncome(treasurer, { ...income, amount: 1 })
      return income.amount
    },
    giveBackIncome() {
      const item = anyRow<{ sale_id: string }>(
        "SELECT i.* FROM sale_items i JOIN sales s ON s.id = i.sale_id WHERE s.idempotency_key LIKE 'vivov-in|%'",
      ) as any
      const lines = [{ saleItemId: item.id, qtyMilli: upTo(1000), restock: false }]
      const refund = { idempotencyKey: `retur-no-${step}`, saleId: item.sale_id, lines, reason: 'batal' }
      return -refundSale(context, { ...refund, method: oneOf(['CASH', 'TRANSFER']) }).payout
    },
    voidIncome() {
      const sale = anyRow<{ grand_total: number }>(
        "SELECT * FROM sales WHERE idempotency_key LIKE 'vivov-in|%'",
      ) as any
      voidSale(context, { saleId: sale.id, reason: 'salah catat' })
      return -sale.grand_total
    },
    spend() {
      const amount = oneOf([upTo(90_000), upTo(90_000), 1_000_000])
      const draft = { amount, purpose: 'Konsumsi rapat', fundId: oneOf(funds), accountId: oneOf(accounts) }
      recordVivovExpense(oneOf([treasurer, context]), { ...draft, noReceiptReason: 'hilang' })
      return -amount
    },
    approve() {
      approveExpenseLater(treasurer, anyRow('SELECT id FROM expenses').id, { username: 'sari', pin: PIN })
      return 0
    },
    cancelExpense() {
      const { id, amount } = anyRow<{ amount: number }>('SELECT * FROM expenses') as any
      cancelVivovExpense(treasurer, id, 'salah catat')
      return amount
    },
    moveFunds() {
      moveBetweenFunds(treasurer, {
        fromId: oneOf(funds),
        toId: oneOf(funds),
        amount: upTo(30_000),
        reason: 'pindah',
      })
      return 0
    },
    transfer() {
      transferBetweenCashAccounts(treasurer, {
        fromAccountId: oneOf(accounts),
        toAccountId: oneOf(accounts),
        amount: upTo(30_000),
        note: '',
      })
      return 0
    },
    handOver() {
      const difference = oneOf([0, 0, -1000, 500])
      handOverCash(collector, (cashInHand(collector)?.amountIdr ?? 0) + difference)
      return difference
    },
  }
  const mostlyPayments = [...Object.keys(acts), 'pay', 'pay', 'pay', 'pay', 'cancelPayment']
  const done: Record<string, number> = {}
  const errors: Record<string, number> = {}
  let money = 0

  acts.issue()
  for (; step < STEPS; step++) {
    const name = oneOf(mostlyPayments)
    const where = `step ${step}, ${name}`
    try {
      money += acts[name]()
      done[name] = (done[name] ?? 0) + 1
    } catch (error) {
      if (!(error instanceof AppError)) throw error
      const k = `${name}: ${error.message}`
      errors[k] = (errors[k] ?? 0) + 1
    }
    const changes = db.connection.totalChanges()
    repeat()
    expect(db.connection.totalChanges(), where).toBe(changes)

    const balances = computeVivovBalances(db)
    const inFunds = balances.funds.reduce((sum, { balance }) => sum + balance, 0)
    const deposits = balances.funds.find(({ id }) => id === TITIPAN)?.balance ?? 0
    expect([balances.total, inFunds], where).toEqual([money, money])
    expect(computeVivovBalances(db, '9999-12-30'), where).toEqual(balances)
    expect(
      queryAll(db, 'SELECT number FROM bill_invoices WHERE paid_idr > max(subtotal_idr, 0)'),
      where,
    ).toEqual([])
    const sums = queryOne<{ received: number; paid: number; credit: number }>(
      db,
      `SELECT (SELECT coalesce(sum(amount_idr), 0) FROM bill_payments WHERE method <> 'SALDO') AS received,
         (SELECT sum(paid_idr) FROM bill_invoices) AS paid,
         (SELECT coalesce(sum(amount), 0) FROM customer_credits) AS credit`,
    )!
    expect([sums.paid + sums.credit, sums.credit], where).toEqual([sums.received, deposits])
  }
  console.log(done, errors)
  expect(Object.keys(done).sort()).toEqual(Object.keys(acts).sort())
})

/** The same numbers from 0 to 1 for the same seed. */
function randomNumbers(seed: number): () => number {
  let state = seed
  return () => {
    state = (state * 48_271) % 2_147_483_647
    return state / 2_147_483_647
  }
}
