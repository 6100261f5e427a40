/*
 * Plays random months of billing on two phones whose syncs are often cut off, and checks that no
 * rupiah is lost or doubled. The acts issue, pay, cancel, lower bills and add houses, while a map
 * notes the money really received. After the last step the phones sync, doubtful duplicates are
 * confirmed as real payments, and the phones sync again. Then both must hold the same rows, and
 * the books must agree with the map.
 */
import { expect, test } from 'vitest'
import { cancelBillPayment } from '../../billing/cancel-payment'
import { listPossibleDuplicatePayments } from '../../billing/doubtful-payments'
import { addInvoiceLine, keepBothPayments } from '../../billing/edit-invoice'
import { generateDueDuesInvoices } from '../../billing/schedules/schedule-runs'
import { queryAll, queryOne } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { runVivovSetup } from '../../setup/first-setup'
import { unlessRefused } from '../../shared/errors'
import { addMonthsToKey } from '../../shared/periods'
import { syncNow } from '../../sync/run'
import { sharedRows, together, twoPhones } from '../../testing/connected'
import { aGroup, moveClock } from '../../testing/group'
import { randomNumbers } from '../../testing/random'
import { issueReadyBills } from '../bills/issue-bills'
import { payMemberInvoices } from '../bills/pay-member-invoices'
import { computeVivovBalances } from '../ledger/balances'
import { TITIPAN } from '../ledger/funds'
import { createMemberFromForm } from '../members/save-member'

const STEPS = 150

test.each([20250110, 20258029])(
  'whatever two phones do and whenever they reach the server, every rupiah is there once (%i)',
  async seed => {
    const group = await aGroup()
    // Makes one fee entry of each pair; together they ask 30,000 a month for an occupied house.
    const fees = Object.entries({ keamanan: 10_000, sampah: 20_000 }).map(([code, DIHUNI]) => ({
      code,
      prices: { DIHUNI },
    }))
    const houses = [{ block: 'A', first: 1, last: 2 }]
    runVivovSetup(group.context, { address: '', area: '', fees, houses, startMonth: '2025-01' })
    const { a, b, server } = await twoPhones(group)

    const random = randomNumbers(seed)
    const upTo = (limit: number) => 1 + Math.floor(random() * limit)
    const oneOf = <V>(values: readonly V[]): V => values[Math.floor(random() * values.length)]
    // By what the seed decides: ids are new at each run.
    const anyOf = ({ db }: ServiceContext, rows: string) =>
      oneOf(queryAll<{ id: string }>(db, `SELECT id FROM ${rows} ORDER BY number`))?.id ?? ''
    // Draws among bills that still ask for money. Without one the draw is undefined and the id
    // becomes an empty string.
    const openBill = (phone: ServiceContext) =>
      anyOf(phone, "bill_invoices WHERE status IN ('ISSUED', 'PART')")

    /** What was really handed over and not given back, by payment: counted apart from the books. */
    const received = new Map<string, number>()
    let month = '2025-01'
    // Declared outside the loop because pay builds its key from it.
    let step = 0

    const acts = {
      // Takes no phone: month and clock are shared, so time moves on for both at once.
      nextMonth() {
        month = addMonthsToKey(month, 1)
        moveClock(`${month}-03`)
      },
      issue: (phone: ServiceContext) => issueReadyBills(phone, generateDueDuesInvoices(phone)),
      pay(phone: ServiceContext) {
        // Between 10,000 and 50,000 against a bill of 30,000 at first, so payments fall short, fit
        // or exceed it, and both phones may take the same amount.
        const amount = upTo(5) * 10_000
        const payment = {
          invoiceIds: [openBill(phone)],
          amount,
          method: oneOf(['CASH', 'TRANSFER']),
          key: `k${step}`,
        }
        // The payment runs before the map is written, so a refused one leaves no entry.
        received.set(payMemberInvoices(phone, payment)[0].paymentId, amount)
      },
      cancel(phone: ServiceContext) {
        const id = anyOf(phone, 'bill_payments')
        cancelBillPayment(phone, id, 'salah catat')
        // Harmless when both phones cancel the same payment: the second delete finds nothing.
        received.delete(id)
      },
      discount: (phone: ServiceContext) =>
        addInvoiceLine(phone, openBill(phone), {
          kind: 'DISCOUNT',
          code: 'DISCOUNT',
          amountIdr: -5000,
          label: 'x',
          note: '',
        }),
      // With just two codes to draw from, both phones will at times add the same house.
      addHouse: (phone: ServiceContext) =>
        createMemberFromForm(phone, { code: `B-${upTo(2)}`, firstBilledMonth: month }),
    }
    async function runOnABadLine({ env }: typeof b) {
      // Each call to the server has a chance of one in five to be spoiled. The hook is removed
      // after the sync, so the final exchanges run without it.
      server.before = call => random() < 0.2 && server.spoil(call, oneOf(['drop', 'cut'] as const))
      await syncNow(env.syncService)
      server.before = undefined
    }
    const { issue, pay, cancel } = acts
    for (; step < STEPS; step++) {
      const phone = oneOf([a, b])
      // A fifth of the steps sync. The others draw from eleven entries, the six acts and five
      // repeats, so a payment comes up four times in eleven.
      if (random() < 0.2) await runOnABadLine(phone)
      else
        unlessRefused(
          () => oneOf([...Object.values(acts), issue, pay, pay, pay, cancel])(phone.context),
          undefined,
        )
      server.passTime(20)
    }

    await together(a, b)
    const { db } = a
    // A doubtful second payment is neither paid on a bill nor credit until it is confirmed, and
    // the sum below would miss it. The map counts it as received, so each such pair is kept here.
    for (const { id } of queryAll<{ id: string }>(db, 'SELECT id FROM bill_invoices'))
      for (const [, later] of listPossibleDuplicatePayments(db, id)) keepBothPayments(a.context, later.id)
    await together(a, b)
    expect(sharedRows(b.db)).toEqual(sharedRows(db))

    const money = [...received.values()].reduce((sum, amount) => sum + amount, 0)
    const { total, funds } = computeVivovBalances(db)
    const { paid, credit } = queryOne<{ paid: number; credit: number }>(
      db,
      'SELECT total(paid_idr) AS paid, (SELECT total(amount) FROM customer_credits) AS credit FROM bill_invoices',
    )!
    // The fund may be missing from the list, which counts as no deposits.
    const deposits = funds.find(({ id }) => id === TITIPAN)?.balance ?? 0
    // A payment of 40,000 on a bill of 30,000 gives 30,000 paid and 10,000 credit: the total and
    // the owned money are 40,000, the deposits 10,000.
    expect({ total, owned: paid + credit, deposits }).toEqual({
      total: money,
      owned: money,
      deposits: credit,
    })
  },
)
