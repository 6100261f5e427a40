/*
 * Lets two phones of one group act apart and checks that after meeting they hold one set of books,
 * with nothing counted twice and nothing lost. Most tests prepare a group while there is one
 * phone, split it with `shared` or twoOfflinePhones, act on each phone, and call `meet`, which
 * itself demands equal rows and a quiet server. What is done before the split is known to both;
 * what follows is known to one phone until they meet. moveClock sets the time for whatever runs
 * next on either phone, so it decides which act is the earlier one.
 */
import { expect, test } from 'vitest'
import { cancelBillPayment } from '../../billing/cancel-payment'
import { addInvoiceLine, keepBothPayments } from '../../billing/edit-invoice'
import { invoiceWarnings } from '../../billing/invoice-warnings'
import {
  listInvoiceLines,
  listInvoicePayments,
  requireBillInvoice,
  requireBillPayment,
  scheduleInvoiceId,
} from '../../billing/invoices'
import { issueReadyInvoices } from '../../billing/issue-invoices'
import { generateDueDuesInvoices } from '../../billing/schedules/schedule-runs'
import { execute, queryAll } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { putSetting } from '../../core/settings'
import { nowIso } from '../../core/time'
import { customerCreditBalance, postCustomerCreditEntry } from '../../customers/credit'
import { createCustomer } from '../../customers/customers'
import { expireOldPoints } from '../../customers/loyalty-expiry'
import { postLoyaltyPoints } from '../../customers/loyalty-points'
import { listActiveOfficers } from '../../group/officers'
import { loadDuesSettings, mergeDuesSettings } from '../../group/settings'
import { voidSale } from '../../sales/corrections/void'
import { runVivovSetup } from '../../setup/first-setup'
import { syncNow } from '../../sync/run'
import { sharedRows, together, twoPhones } from '../../testing/connected'
import { aGroup, moveClock, type TestGroup } from '../../testing/group'
import { applyCreditToInvoices, issueBill, issueReadyBills } from '../bills/issue-bills'
import { payMemberInvoices } from '../bills/pay-member-invoices'
import { handOverCash } from '../cashbook/collectors/collector-cash'
import { cancelVivovExpense, recordVivovExpense } from '../cashbook/expenses'
import { saveOpeningBalances } from '../cashbook/opening-balances'
import { recordOtherIncome } from '../cashbook/other-income'
import { publishClosing, recordClosingActualCash } from '../closings/closing-steps'
import { agreeHandover, finishHandover, startHandover } from '../closings/officers/handovers'
import { addOfficer } from '../closings/officers/officer-terms'
import { loadClosingReport } from '../closings/report/reports'
import { computeVivovBalances } from '../ledger/balances'
import { listActiveFunds, listBookCashAccounts, TITIPAN } from '../ledger/funds'
import { listMemberContacts } from '../members/contacts'
import { listMemberClasses } from '../members/fees/classes'
import { applyFeeChangeToMembers, listFeeCatalog, saveFeeCatalogEntry } from '../members/fees/fees'
import { endMember } from '../members/member-end'
import { getVivovMember } from '../members/members'
import { changeMainContact } from '../members/move-in'
import { createMemberFromForm } from '../members/save-member'
import { updateVivovMember } from '../members/update-member'

/**
 * One thing that an officer does on a phone. The ids come from before the split, so the same act
 * can run on either phone.
 */
type Act = (context: ServiceContext, ids: Records) => unknown
type Records = Awaited<ReturnType<typeof twoOfflinePhones>>['ids']

/** Houses, billed from January. */
async function aNewGroup(fees: Record<string, number> = { keamanan: 50_000 }) {
  const group = await aGroup()
  runVivovSetup(group.context, {
    address: '',
    area: '',
    fees: Object.entries(fees).map(([code, price]) => ({ code, prices: { DIHUNI: price } })),
    houses: [{ block: 'A', first: 1, last: 2 }],
    startMonth: '2025-01',
  })
  return group
}

/**
 * Two phones of one group that are offline. Houses owe 50,000 each for January; A-1 paid 80,000. An income
 * of 70,000 came in, and an expense of 20,000 made one fund borrow from another.
 */
async function twoOfflinePhones() {
  const group = await aNewGroup()
  const { context, db } = group
  // The bills come in the order of the houses: A-1 is the one paid here, and the second stays open
  // for the tests.
  const [paidBill, openBill] = issueReadyInvoices(context, generateDueDuesInvoices(context))
  const [general, bound] = listActiveFunds(db).map(({ id }) => id)
  const [{ id: accountId }] = listBookCashAccounts(db)
  const income = { requestKey: 'form', amount: 70_000, fundId: general, kind: 'LAIN', method: 'CASH' }
  // These run in order and leave 70,000 + 80,000 - 20,000 = 130,000 in the books. The payment is
  // 30,000 above its bill, which becomes the credit that many expectations below count in.
  const ids = {
    openBill,
    income: recordOtherIncome(context, income),
    payment: pay(context, paidBill, 80_000),
    expense: recordVivovExpense(context, { amount: 20_000, purpose: 'Sabun', fundId: bound, accountId }),
  }
  return { ...(await shared(group)), ids }
}

/** `meet` brings the two together: afterwards they hold the same rows, and leave each other in peace. */
async function shared(group: TestGroup) {
  const { a, b, server } = await twoPhones(group)
  async function meet(): Promise<void> {
    await together(a, b)
    expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
    // Both are up to date by now, so ten more runs in turn must add nothing to the server's log.
    // If putting rows right on one phone made the other put them right again, the log would keep
    // growing here.
    const { length } = server.log.versions()
    for (let run = 0; run < 10; run++) await syncNow([a, b][run % 2].env.syncService)
    expect(server.log.versions()).toHaveLength(length)
  }
  return { phones: [a.context, b.context], meet }
}

/**
 * The key is made of method and amount, so two phones that pay a bill alike use the same key. A
 * test that wants two separate payments for one bill must vary the method or the amount.
 */
const pay = (context: ServiceContext, invoiceId: string, amount: number, method = 'CASH'): string =>
  payMemberInvoices(context, { invoiceIds: [invoiceId], amount, method, key: `${method}-${amount}` })[0]
    .paymentId

/**
 * The line is negative: 10,000 lowers a bill of 50,000 to 40,000.
 */
const discount = (context: ServiceContext, invoiceId: string, amount: number) =>
  addInvoiceLine(context, invoiceId, {
    kind: 'DISCOUNT',
    code: 'DISCOUNT',
    label: 'sakit',
    amountIdr: -amount,
    note: '',
  })

/**
 * Holds numbers and amounts but no ids of bills or credits, in a fixed order, so that the books of
 * two phones, or of one phone before and after, can be compared directly.
 */
const booksOf = ({ db }: ServiceContext) => ({
  ...computeVivovBalances(db),
  bills: queryAll(db, 'SELECT number, status, paid_idr AS paid FROM bill_invoices ORDER BY number'),
  credits: queryAll(db, 'SELECT amount FROM customer_credits ORDER BY amount').map(({ amount }) => amount),
})

test.each<[string, Act]>([
  ['cancel the same overpayment', (phone, { payment }) => cancelBillPayment(phone, payment, 'salah catat')],
  ['cancel the same expense', (phone, { expense }) => cancelVivovExpense(phone, expense, 'salah catat')],
  ['void the same income', (phone, { income }) => voidSale(phone, { saleId: income, reason: 'salah catat' })],
  [
    'publish the same month, whose cash is short',
    phone => {
      // January is published in February. The books hold 130,000, so a count of 125,000 is 5000
      // short, and that shortage must be booked once although both phones find it.
      moveClock('2025-02-03')
      const [{ id: account }] = listBookCashAccounts(phone.db)
      publishClosing(phone, '2025-01', { count: { actual: { [account]: 125_000 }, reason: 'hilang' } })
    },
  ],
  ['count the same cash', phone => handOverCash(phone, 5000, '', 'REAL')],
  [
    'enter the same opening balances',
    phone => {
      // Saved three times, ending on the first amount again: each save must replace the one before
      // it, also when it returns to an earlier value.
      const [{ id: account }] = listBookCashAccounts(phone.db)
      const [{ id: fund }] = listActiveFunds(phone.db)
      for (const amount of [90_000, 40_000, 90_000])
        saveOpeningBalances(phone, { [account]: amount }, { [fund]: amount })
    },
  ],
  [
    'issue the same bills, which credit pays',
    phone => {
      // The 30,000 that A-1 has as credit goes towards its February bill on both phones, and may
      // be spent only once.
      moveClock('2025-02-03')
      applyCreditToInvoices(phone, issueReadyInvoices(phone, generateDueDuesInvoices(phone)))
    },
  ],
])('two phones %s: it counts once', async (_, act) => {
  const { phones, ids, meet } = await twoOfflinePhones()
  // `alone` is what the first phone's books say before it hears of the other. If the second act
  // counted as well, the books after meeting would differ from it.
  const [alone] = phones.map(phone => {
    act(phone, ids)
    return booksOf(phone)
  })
  await meet()
  expect(phones.map(booksOf)).toEqual([alone, alone])
})

// The expected total is the 130,000 from before the split plus what came in: 20,000 + 25,000 gives
// 175,000. `paid` is what the open bill takes, and `credit` what is left over: 30,000 + 50,000 for
// a bill of 50,000 leaves 30,000. The two methods differ, so these are two payments and not one
// made twice.
test.each<[string, Act, Act, { paid: number; credit: number; total: number }]>([
  [
    'parts of one bill',
    (phone, { openBill }) => pay(phone, openBill, 20_000),
    (phone, { openBill }) => pay(phone, openBill, 25_000, 'TRANSFER'),
    { paid: 45_000, credit: 0, total: 175_000 },
  ],
  [
    'more than the bill asks',
    (phone, { openBill }) => pay(phone, openBill, 30_000),
    (phone, { openBill }) => pay(phone, openBill, 50_000, 'TRANSFER'),
    { paid: 50_000, credit: 30_000, total: 210_000 },
  ],
  [
    'all that a bill asked before it was lowered',
    (phone, { openBill }) => pay(phone, openBill, 50_000),
    (phone, { openBill }) => discount(phone, openBill, 10_000),
    { paid: 40_000, credit: 10_000, total: 180_000 },
  ],
])('two phones take %s: nothing is lost', async (_, here, there, { paid, credit, total }) => {
  const { phones, ids, meet } = await twoOfflinePhones()
  here(phones[0], ids)
  moveClock('2025-01-10T10:00')
  there(phones[1], ids)
  await meet()
  const [first, second] = phones.map(booksOf)
  expect(first).toEqual(second)
  expect(first).toMatchObject({ total, bills: [{}, { paid }] })
  // The last fund holds the deposits: the new credit and the 30,000 that A-1 had before.
  expect(first.funds.at(-1)).toMatchObject({ id: TITIPAN, balance: credit + 30_000 })
  // A surplus of 0 makes no entry, hence the filter. `sort` without a comparator orders as text,
  // which is right here because the amounts have equally many digits.
  expect(first.credits).toEqual([credit, 30_000].filter(amount => amount > 0).sort())
})

// The books hold 130,000, so the counts cover a shortage on both phones, and a shortage on one
// against an exact count on the other, either way round. `begun` says whether both already shared
// a closing for the month before they published.
test.each([
  { first: 125_000, second: 120_000, begun: true },
  { first: 130_000, second: 120_000, begun: false },
  { first: 125_000, second: 130_000, begun: true },
])(
  'two phones publish one month with other counts (%o): one report stands, and the books agree with it',
  async ({ first, second, begun }) => {
    const { phones, meet } = await twoOfflinePhones()
    const [{ id: account }] = listBookCashAccounts(phones[0].db)
    if (begun) {
      recordClosingActualCash(phones[0], '2025-01', { actual: {}, reason: '' })
      await meet()
    }
    for (const [index, counted] of [first, second].entries()) {
      // The first phone publishes on 3 February and the second on the 4th, so the first count is
      // the one that must stand.
      moveClock(`2025-02-0${index + 3}`)
      publishClosing(phones[index], '2025-01', {
        count: { actual: { [account]: counted }, reason: 'dihitung' },
      })
    }
    await meet()
    expect(loadClosingReport(phones[1], '2025-01').closing.total).toBe(first)
    // Read on the phone that gave way. Total and funds both equal the first count only if the
    // difference that this phone had booked itself is gone from both.
    const { total, funds } = booksOf(phones[1])
    expect([total, funds.reduce((sum, { balance }) => sum + balance, 0)]).toEqual([first, first])
  },
)

test('a handover that is finished on both phones gives the group one successor', async () => {
  const group = await aNewGroup()
  const officer = addOfficer(group.context, { name: 'Bu Ani', position: 'BENDAHARA', userId: null })
  const id = startHandover(group.context, officer, 'Pak Dedi')
  // Both sides agree before the split, so that finishing is the one step left and either phone can
  // take it.
  for (const side of ['LAMA', 'BARU'] as const) agreeHandover(group.context, id, side)
  const { phones, meet } = await shared(group)
  for (const phone of phones) finishHandover(phone, id)
  await meet()
  // An array must match in length too: exactly one officer is active, so there is no second
  // successor and the predecessor is out.
  expect(listActiveOfficers(phones[0].db)).toMatchObject([{ name: 'Pak Dedi' }])
})

test('what was paid twice becomes credit once an officer says that both are right', async () => {
  const { phones, ids, meet } = await twoOfflinePhones()
  // Cash on one phone and QRIS on the other, so these are two payments. After meeting, the second
  // 50,000 is still in doubt, and the credits show just the 30,000 of A-1.
  const payments = phones.map((phone, index) => pay(phone, ids.openBill, 50_000, ['CASH', 'QRIS'][index]))
  await meet()
  expect(booksOf(phones[0]).credits).toEqual([30_000])
  keepBothPayments(phones[0], payments[1])
  expect(booksOf(phones[0]).credits).toEqual([30_000, 50_000])
})

test('a bill paid in full here and lowered there keeps its payment as it was, and is cancelled to nothing', async () => {
  const { phones, ids, meet } = await twoOfflinePhones()
  const [here, there] = phones
  const before = booksOf(here)
  const paymentId = pay(here, ids.openBill, 50_000)
  const payment = requireBillPayment(here.db, paymentId)
  discount(there, ids.openBill, 10_000)
  await meet()
  // The bill now asks 40,000 and counts that much as paid, while the payment row keeps its 50,000
  // exactly as the first phone wrote it. The other 10,000 is credit.
  expect(requireBillInvoice(there.db, ids.openBill)).toMatchObject({ status: 'PAID', paid_idr: 40_000 })
  expect(requireBillPayment(there.db, paymentId)).toEqual(payment)

  cancelBillPayment(there, paymentId, 'salah catat')
  await meet()
  // Credit is taken back by an entry against it and not by deleting: -10,000 and 10,000 both stay
  // and add up to nothing. Everything else is as before the payment.
  expect(booksOf(here)).toEqual({ ...before, credits: [-10_000, 10_000, 30_000] })
})

test('a surplus that was booked on too little knowledge is put right, also when it has been used', async () => {
  const { phones, ids, meet } = await twoOfflinePhones()
  const [here, there] = phones
  pay(here, ids.openBill, 30_000)
  const transfer = pay(there, ids.openBill, 50_000, 'TRANSFER')
  // Together 80,000 has come for a bill of 50,000, so both phones now know a surplus of 30,000.
  await meet()
  cancelBillPayment(there, transfer, 'salah catat')
  moveClock('2025-02-03')
  // This phone has not heard of the cancellation and spends the 30,000 on the February bill.
  // Without the transfer the bill has just its 30,000 in cash and there never was a surplus, so
  // taking it back leaves the payer at 30,000 - 30,000 - 30,000 = -30,000.
  issueReadyBills(here, generateDueDuesInvoices(here))
  await meet()
  const { customer_id: payer } = requireBillInvoice(here.db, ids.openBill)
  expect(customerCreditBalance(here, payer)).toBe(-30_000)
  expect(depositsOf(here)).toBe(-30_000)
})

// The two numbers are the extra credit that each phone alone knows of, on top of 20,000 that both
// know. With `less` the first phone has 20,000 for a bill of 50,000 and pays a part; the second
// has 50,000 and pays all. The first payment stands, so the bill stays at 20,000 and 30,000 of the
// credit is left.
test.each([
  ['less', 0, 30_000, { status: 'PART', paid: 20_000, left: 30_000 }],
  ['more', 30_000, 0, { status: 'PAID', paid: 50_000, left: 0 }],
])(
  'of two phones that pay one bill from credit the first stands whole, which knew %s',
  async (_, a, b, after) => {
    const group = await aNewGroup({ keamanan: 30_000, sampah: 20_000 })
    const [, { id: otherFund }] = listActiveFunds(group.db)
    // The two fees go to different funds, so a payment is divided between them. Mixing the
    // division of one phone with the amount of the other would show in the funds.
    execute(group.db, "UPDATE vivov_fee_catalog SET fund_id = ? WHERE code = 'sampah'", [otherFund])
    const [first, second] = issueReadyInvoices(group.context, generateDueDuesInvoices(group.context))
    // One payer for both houses: what is paid too much for the second is credit as well.
    const { customer_id: payer } = requireBillInvoice(group.db, first)
    execute(group.db, 'UPDATE bill_invoices SET customer_id = ?', [payer])
    pay(group.context, first, 70_000)
    const { phones, meet } = await shared(group)
    moveClock('2025-02-03')
    // The id follows from schedule and month, so it is known before the February bill exists, and
    // both phones make the bill under the same one.
    const bill = scheduleInvoiceId(requireBillInvoice(group.db, first).schedule_id, '2025-02')
    for (const [index, more] of [a, b].entries()) {
      // Paid above the 50,000 of the second house's bill, so that exactly `more` becomes credit.
      if (more) pay(phones[index], second, 50_000 + more)
      generateDueDuesInvoices(phones[index])
      issueBill(phones[index], bill)
    }
    await meet()
    const [phone] = phones
    expect(listInvoicePayments(phone.db, bill)).toMatchObject([{ amount_idr: after.paid }])
    expect(requireBillInvoice(phone.db, bill)).toMatchObject({ status: after.status, paid_idr: after.paid })
    expect([customerCreditBalance(phone, payer), depositsOf(phone)]).toEqual([after.left, after.left])
    // One payment is left in the books, but the log still tells of both.
    expect(
      queryAll(phone.db, "SELECT 1 FROM audit_logs WHERE action = 'BILL_PAY' AND entity_id = ?", [bill]),
    ).toHaveLength(2)
  },
)

test('settings that two phones changed both stay', async () => {
  const { phones, meet } = await shared(await aNewGroup())
  // Each phone changes one setting of its own and both change `area`. Merging goes by single
  // setting, so just `area` has to give way.
  mergeDuesSettings(phones[0], { dueDay: 15, area: 'lama' })
  mergeDuesSettings(phones[1], { shortName: 'RT 5', area: 'baru' })
  await meet()
  expect(loadDuesSettings(phones[0].db)).toMatchObject({ dueDay: 15, shortName: 'RT 5', area: 'baru' })
})

test.each(['2025-01', '2025-02'])(
  'lines that two phones add to the draft of %s both stay, with a warning',
  async month => {
    const { phones, meet } = await shared(await aNewGroup())
    moveClock(`${month}-05T10:00`)
    // Both phones draft the same bill, so one id is enough for the checks. It ends with the fee of
    // 50,000 and two lines of 5000, which is 60,000 in three lines.
    const [bill] = phones.map(phone => {
      const draft = draftOf(phone, month)
      addInvoiceLine(phone, draft, {
        kind: 'FEE',
        code: 'FEE:manual',
        label: 'kunci',
        amountIdr: 5000,
        note: '',
      })
      return draft
    })
    await meet()
    const lines = listInvoiceLines(phones[0].db, bill)
    const invoice = requireBillInvoice(phones[0].db, bill)
    expect([lines.length, invoice.subtotal_idr]).toEqual([3, 60_000])
    expect(JSON.stringify(invoiceWarnings(invoice, lines))).toContain('Diubah di 2 HP (lihat riwayat)')
  },
)

test.each([0, 1])(
  'a bill that phone %i issued stands, with its lines, against a later draft at another price',
  async issuer => {
    const { phones, meet } = await shared(await aNewGroup())
    const drafter = phones[1 - issuer]
    moveClock('2025-02-03')
    const bill = draftOf(phones[issuer], '2025-02')
    issueBill(phones[issuer], bill)
    // Changes the price on the drafting phone alone, after the other has issued. Its draft has the
    // same id and asks 60,000, so one of the two must give way, and that must be the draft
    // whichever phone made it.
    execute(drafter.db, "UPDATE bill_schedule_terms SET terms_json = replace(terms_json, '50000', '60000')")
    draftOf(drafter, '2025-02')
    await meet()
    expect(requireBillInvoice(drafter.db, bill)).toMatchObject({ status: 'ISSUED', subtotal_idr: 50_000 })
  },
)

// Six cases: each of the three fee changes, with either phone as the one that issued. Who issued
// must decide, and not which phone is first to meet the server.
test.each(
  [0, 1].flatMap((issuer): [number, string, (phone: ServiceContext) => void][] => [
    [issuer, 'raises the fee', phone => changeFee(phone, 'keamanan', 60_000)],
    [issuer, 'adds a fee', phone => changeFee(phone, 'sampah', 10_000)],
    [issuer, 'drops the fee', phone => changeFee(phone, 'keamanan', 0)],
  ]),
)(
  'a draft of both that phone %i issued and took money for stands, while the other %s',
  async (issuer, _, reprice) => {
    const group = await aNewGroup()
    const bill = draftOf(group.context, '2025-01')
    const { phones, meet } = await shared(group)
    issueBill(phones[issuer], bill)
    pay(phones[issuer], bill, 50_000)
    const other = phones[1 - issuer]
    reprice(other)
    // Makes sure that the fee change did reach the other phone's draft. Without that there would
    // be nothing to give way, and the checks after meeting would prove little.
    expect(listInvoiceLines(other.db, bill)).not.toMatchObject([{ amount_idr: 50_000 }])
    await meet()
    expect(listInvoiceLines(other.db, bill)).toMatchObject([{ amount_idr: 50_000 }])
    expect(requireBillInvoice(other.db, bill)).toMatchObject({ status: 'PAID', subtotal_idr: 50_000 })
    // Had the draft with the dropped fee won, the 50,000 paid would have become a surplus.
    expect(booksOf(other).credits).toEqual([])
  },
)

test('a month that was paid again here, while there it was given back and planned anew, stays paid', async () => {
  const group = await aNewGroup()
  const { id: memberId } = queryAll<{ id: string }>(group.db, 'SELECT id FROM vivov_members')[0]
  const ahead = { invoiceIds: [], memberId, monthsAhead: 2, amount: 100_000, method: 'CASH', key: 'a' }
  // The second of the two months paid ahead. Both phones cancel its payment, then one takes the
  // money again while the other plans the month anew.
  const { paymentId } = payMemberInvoices(group.context, ahead)[1]
  const { phones, meet } = await shared(group)
  const { invoice_id } = requireBillPayment(group.db, paymentId)
  for (const phone of phones) cancelBillPayment(phone, paymentId, 'salah catat')
  pay(phones[1], invoice_id, 50_000)
  moveClock('2025-02-03')
  generateDueDuesInvoices(phones[0])
  await meet()
  expect(requireBillInvoice(group.db, invoice_id)).toMatchObject({ status: 'PAID', paid_idr: 50_000 })
})

test.each([0, 1])(
  'a house that both add, bill and take money for is one house, named as on phone %i',
  async namer => {
    const { phones, meet } = await shared(await aNewGroup())
    // The bill is 50,000 and the phones take 20,000 and 30,000, so it is paid only if both
    // payments end on one bill. The phone without a name must not wipe out the name given on the
    // other.
    for (const [index, phone] of phones.entries()) {
      const name = index === namer ? 'Budi' : ''
      createMemberFromForm(phone, { code: 'C-5', name, firstBilledMonth: '2025-01' })
      const [{ id }] = queryAll<{ id: string }>(
        phone.db,
        "SELECT id FROM bill_invoices WHERE number LIKE '%C%5%'",
      )
      issueBill(phone, id)
      pay(phone, id, [20_000, 30_000][index])
    }
    await meet()
    const houses = `SELECT c.name, i.status FROM vivov_members m JOIN customers c ON c.id = m.customer_id
    JOIN bill_invoices i ON i.schedule_id = m.schedule_id WHERE m.block = 'C'`
    expect(queryAll(phones[0].db, houses)).toEqual([{ name: 'Budi', status: 'PAID' }])
  },
)

test('a house that takes the code of a renamed one is another house, and gives way to the first with that code', async () => {
  const group = await aNewGroup()
  const renamed = createMemberFromForm(group.context, { code: 'C-5', name: 'Lama' })
  // The code C-5 is free again before the split, but the house that first had it lives on as C-6.
  // So the two new ones stay two houses, unlike in the test above, and the later one gets a
  // letter.
  updateVivovMember(group.context, renamed, { code: 'C-6', name: 'Lama' })
  const { phones, meet } = await shared(group)
  for (const [index, phone] of phones.entries())
    createMemberFromForm(phone, { code: 'C-5', name: `HP ${index}` })
  await meet()
  expect(membersOf(phones[0]).slice(2)).toEqual(['C-5 C-5 HP 0', 'C-5B C-5B HP 1', 'C-6 C-6 Lama'])
})

test('two persons under one number are two people: the later phone counts on', async () => {
  const { phones, meet } = await shared(await aGroup({ kind: 'KOMUNITAS' }))
  // Each phone gives out 001 and 002 by itself. After meeting, the second phone's people move on
  // to 003 and 004 in the order in which they were added, and the numbers on their bills move with
  // them.
  for (const [index, phone] of phones.entries())
    for (const name of ['Ani', 'Budi']) createMemberFromForm(phone, { name: `${name} ${index}` })
  await meet()
  expect(membersOf(phones[0])).toEqual([
    'A-001 A-001 Ani 0',
    'A-002 A-002 Budi 0',
    'A-003 A-003 Ani 1',
    'A-004 A-004 Budi 1',
  ])
})

test('two persons whom two phones add with one number keep their names and their credit', async () => {
  const { phones, meet } = await shared(await aGroup({ kind: 'KOMUNITAS' }))
  const phone = '081234567890'
  const added = [
    { name: 'Ani', credit: 20_000 },
    { name: 'Budi', credit: 5000 },
  ]
  // The same telephone number on both phones, but different names: they must not become one
  // customer, or their credits of 20,000 and 5000 would run together.
  const ids = added.map(({ name, credit }, index) => {
    const id = createMemberFromForm(phones[index], { name, phone })
    const customerId = getVivovMember(phones[index].db, id).customerId!
    postCustomerCreditEntry(phones[index], { customerId, amount: credit, kind: 'TOPUP', note: '' })
    return id
  })
  const known = () =>
    ids.map(id => {
      const { contactName, customerId } = getVivovMember(phones[0].db, id)
      return { name: contactName, credit: customerCreditBalance(phones[0], customerId!) }
    })
  await meet()
  expect(known()).toEqual(added)
  // One phone now holds both people. Saving them again with the number they share must not join
  // them either.
  for (const [index, { name }] of added.entries())
    updateVivovMember(phones[0], ids[index], { name: `${name} S.`, phone }, true)
  await meet()
  expect(known()).toEqual(added.map(({ name, credit }) => ({ name: `${name} S.`, credit })))
})

test.each<[string, (phone: ServiceContext, id: string) => void]>([
  ['Ani', (phone, id) => changeMainContact(phone, id, { name: 'Ani' })],
  // The name is to follow.
  ['Warga A-1', (phone, id) => updateVivovMember(phone, id, { occupancy: 'DIHUNI' }, false)],
])('a newcomer whom two phones note is one, with what was paid on either (%s)', async (newcomer, note) => {
  const group = await aNewGroup()
  const [{ id }] = queryAll<{ id: string }>(group.db, 'SELECT id FROM vivov_members ORDER BY code')
  // The house is empty before the split, so on each phone the act makes a newcomer.
  updateVivovMember(group.context, id, { occupancy: 'KOSONG' })
  const { phones, meet } = await shared(group)
  for (const phone of phones) {
    note(phone, id)
    const { customerId } = getVivovMember(phone.db, id)
    postCustomerCreditEntry(phone, { customerId: customerId!, amount: 10_000, kind: 'TOPUP', note: '' })
  }
  await meet()
  // Read after meeting, because it is the customer who remains that must have both deposits:
  // 10,000 from each phone.
  const { customerId } = getVivovMember(group.db, id)
  expect(customerCreditBalance(group.context, customerId!)).toBe(20_000)
  // Two rows in all: the newcomer, who is still there, and the former contact with an end day. A
  // newcomer counted twice would add a third.
  expect(listMemberContacts(group.db, id).map(({ name, toOn }) => [name, toOn])).toEqual([
    [newcomer, null],
    ['Warga A-1', '2025-01-10'],
  ])
})

// The keys are hours of 10 January, the first record is what phone 0 does and the second what
// phone 1 does. Ani holds the house in each case: against somebody who leaves before or after she
// came, and against Edi, whose arrival at 11 lies before the last thing noted for her.
test.each<[string, Record<number, 'Ani' | 'Edi' | 'left' | 'a note'>[]]>([
  ['gives it up', [{ 10: 'Ani' }, { 11: 'left' }]],
  ['has given it up', [{ 11: 'Ani' }, { 10: 'left' }]],
  ['notes others', [{ 10: 'Ani', 12: 'a note' }, { 11: 'Edi' }]],
  ['notes others, who leave again', [{ 13: 'Ani' }, { 11: 'Edi', 12: 'left' }]],
])('one phone notes newcomers in a house, and another %s: it is lived in, and billed', async (_, noted) => {
  const group = await aNewGroup()
  const { phones, meet } = await shared(group)
  const [{ id }] = queryAll<{ id: string }>(group.db, 'SELECT id FROM vivov_members ORDER BY code')
  // All acts of phone 0 run before those of phone 1, so the clock can go back in between. The hour
  // that was noted has to decide, not the order in which the acts run here.
  for (const [index, acts] of noted.entries())
    for (const [hour, act] of Object.entries(acts)) {
      moveClock(`2025-01-10T${hour}:00`)
      if (act === 'left') endMember(phones[index], id, 'PINDAH')
      else if (act === 'a note') updateVivovMember(phones[index], id, { name: 'Ani', note: 'Pagar hijau' })
      else changeMainContact(phones[index], id, { name: act })
    }
  await meet()
  const { status, contactName, customerId } = getVivovMember(group.db, id)
  expect([status, contactName]).toEqual(['AKTIF', 'Ani'])
  expect(listMemberContacts(group.db, id).filter(({ toOn }) => !toOn)).toMatchObject([{ name: 'Ani' }])
  // Billed on the phone that had noted the leaving or the other newcomer. A bill for March in
  // Ani's name shows that the schedule goes on there and has her as its payer.
  moveClock('2025-03-03')
  generateDueDuesInvoices(phones[1])
  const bills = queryAll(
    phones[1].db,
    'SELECT period FROM bill_invoices WHERE customer_id = ? ORDER BY period',
    [customerId],
  )
  expect(bills.at(-1)).toEqual({ period: '2025-03' })
})

test.each([0, 1])(
  'a phone bills who has left: earlier months are theirs, later ones the newcomer’s, and each keeps their credit (%i)',
  async place => {
    const group = await aNewGroup()
    const houses = queryAll<{ id: string }>(group.db, 'SELECT id FROM vivov_members ORDER BY code')
    const left = houses.map(({ id }) => getVivovMember(group.db, id).customerId!)
    // Credit of the person who is about to leave the second house. The phone that has not heard of
    // the move will spend it on a February bill that is no longer theirs.
    const deposit = { customerId: left[1], amount: 20_000, kind: 'TOPUP', note: '' } as const
    postCustomerCreditEntry(group.context, deposit)
    const { phones, meet } = await shared(group)
    const [knows, unheard] = [phones[place], phones[1 - place]]
    moveClock('2025-01-20')
    for (const [index, { id }] of houses.entries())
      changeMainContact(knows, id, { name: ['Ani', 'Budi'][index] })
    moveClock('2025-02-03')
    const [first, second] = houses.map(({ id }) => getVivovMember(knows.db, id))
    const february = [first, second].map(({ scheduleId }) => scheduleInvoiceId(scheduleId!, '2025-02'))
    const forgotten = scheduleInvoiceId(first.scheduleId!, '2025-01')
    // The phone that knows nothing of the move bills first, still to those who left. January was
    // theirs and stays so although it is issued late; February belongs to the newcomers.
    for (const phone of [unheard, knows]) {
      generateDueDuesInvoices(phone)
      issueReadyBills(phone, [forgotten, ...february])
    }
    // 20,000 above the bill, which is credit of the newcomer in the first house.
    const paid = pay(knows, february[0], 70_000)
    pay(knows, february[1], 50_000, 'TRANSFER')
    await meet()

    const credits = () =>
      [first.customerId, second.customerId, ...left].map(id => customerCreditBalance(phones[0], id!))
    const payers = [forgotten, february[0]].map(bill => requireBillInvoice(group.db, bill).customer_id)
    expect(payers).toEqual([left[0], first.customerId])
    // Newcomers first, then those who left. The first newcomer has the surplus of 20,000, and the
    // 20,000 spent on the wrong February bill is back with its owner. Cancelling the 70,000 later
    // takes away the newcomer's surplus alone.
    expect(credits()).toEqual([20_000, 0, 0, 20_000])
    cancelBillPayment(phones[0], paid, 'salah catat')
    await meet()
    expect(credits()).toEqual([0, 0, 0, 20_000])
  },
)

test('a surplus that a phone noted for who had left is taken back from them, not from the newcomer', async () => {
  const group = await aNewGroup()
  const { phones, meet } = await shared(group)
  const [knows] = phones
  const [{ id }] = queryAll<{ id: string }>(group.db, 'SELECT id FROM vivov_members ORDER BY code')
  const { customerId: left } = getVivovMember(group.db, id)
  changeMainContact(knows, id, { name: 'Ani' })
  moveClock('2025-02-03')
  // `group` is the first phone, which already knows of the move, so this gives the newcomer, while
  // `left` was read before it.
  const { customerId: newcomer, scheduleId } = getVivovMember(group.db, id)
  const bill = scheduleInvoiceId(scheduleId!, '2025-02')
  // The phones take 30,000 and 70,000 for one bill of 50,000. The second has not heard of the move
  // and notes its surplus for the person who left, so after meeting all 50,000 too much is theirs.
  // Cancelling must take it from them and leave the newcomer at nothing.
  const [, tooMuch] = [30_000, 70_000].map((amount, index) => {
    generateDueDuesInvoices(phones[index])
    issueReadyBills(phones[index], [bill])
    return pay(phones[index], bill, amount)
  })
  await meet()
  const credits = () => [newcomer, left].map(customer => customerCreditBalance(knows, customer!))
  expect(credits()).toEqual([0, 50_000])
  cancelBillPayment(knows, tooMuch, 'salah catat')
  await meet()
  expect(credits()).toEqual([0, 0])
})

test('a bill that was out on the day when somebody moved in stays with who left', async () => {
  const group = await aNewGroup()
  moveClock('2025-02-01')
  // Issued on the very day of the move and before the split, so both phones hold the bills with
  // the old payers, who must keep them.
  const bills = issueReadyBills(group.context, generateDueDuesInvoices(group.context))
  const payers = () => bills.map(id => requireBillInvoice(group.db, id).customer_id)
  const before = payers()
  const { phones, meet } = await shared(group)
  for (const { id } of queryAll<{ id: string }>(group.db, 'SELECT id FROM vivov_members'))
    changeMainContact(phones[1], id, { name: 'Ani' })
  await meet()
  expect(payers()).toEqual(before)
})

test('of two opening balances the later holds, on the accounts and in the funds', async () => {
  const { phones, meet } = await shared(await aNewGroup())
  const [[{ id: account }], [{ id: fund }]] = [
    listBookCashAccounts(phones[0].db),
    listActiveFunds(phones[0].db),
  ]
  // The first phone corrects itself from 90,000 to 40,000, then the second enters 70,000. Balances
  // replace each other and are not added, so the result is 70,000 and not 110,000.
  for (const [index, amount] of [
    [0, 90_000],
    [0, 40_000],
    [1, 70_000],
  ])
    saveOpeningBalances(phones[index], { [account]: amount }, { [fund]: amount })
  await meet()
  const { total, funds } = booksOf(phones[0])
  expect([total, funds[0].balance]).toEqual([70_000, 70_000])
})

test('points that expire on two phones on two days are written off once', async () => {
  const group = await aNewGroup()
  const customerId = createCustomer(group.context, { name: 'Ani', phone: null })
  putSetting(group.db, 'loyalty', { enabled: true, expiryMonths: 1 }, nowIso())
  postLoyaltyPoints(group.context, { customerId, points: 100, kind: 'EARN', note: '', refType: 'sale' })
  const { phones, meet } = await shared(group)
  // The ids of such entries hold the day, so runs on the 3rd and the 4th make two different rows.
  // If both stayed, 200 points would be written off although just 100 were earned.
  expireOldPoints(phones[0], new Date('2025-03-03'))
  expireOldPoints(phones[1], new Date('2025-03-04'))
  await meet()
  expect(queryAll(phones[1].db, "SELECT points FROM loyalty_ledger WHERE kind = 'EXPIRE'")).toEqual([
    { points: -100 },
  ])
})

/**
 * What the fund for deposits holds, or 0 if it is not listed. Tests compare it with the customers'
 * credit, because the two must agree.
 */
const depositsOf = (phone: ServiceContext) =>
  booksOf(phone).funds.find(({ id }) => id === TITIPAN)?.balance ?? 0

/**
 * Sets one price for all classes of houses. An unknown code becomes a new fee, a known one is
 * overwritten, and a price of 0 takes the fee off the drafts. Applying it from January is what
 * makes a draft that already exists change.
 */
function changeFee(phone: ServiceContext, code: string, price: number): void {
  const prices = Object.fromEntries(listMemberClasses(phone.db).map(({ id }) => [id, price]))
  const known = listFeeCatalog(phone.db).find(fee => fee.code === code)
  saveFeeCatalogEntry(phone, { label: code, mandatory: true, everyMonths: 1, prices }, known?.id)
  applyFeeChangeToMembers(phone, '2025-01')
}

/**
 * The draft of the first house by number. It has the same id on whichever phone it is made, so an
 * id taken from one phone can be used on the other.
 */
function draftOf(phone: ServiceContext, month: string): string {
  generateDueDuesInvoices(phone)
  const sql = 'SELECT id FROM bill_invoices WHERE period = ? ORDER BY number'
  return queryAll<{ id: string }>(phone.db, sql, [month])[0].id
}

/** Code, what the bills are numbered by, and name. */
const membersOf = ({ db }: ServiceContext) =>
  queryAll(
    db,
    `SELECT m.code || ' ' || s.number_base || ' ' || c.name AS line FROM vivov_members m
     JOIN bill_schedules s ON s.id = m.schedule_id JOIN customers c ON c.id = m.customer_id ORDER BY m.code`,
  ).map(({ line }) => line)
