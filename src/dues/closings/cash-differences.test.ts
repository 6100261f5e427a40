/*
 * Checks how a cash count for the April closing is compared with the books: when a difference is
 * booked, when the treasurer must name its cause, and when later records explain it. Most tests
 * save or publish a count, let money move before or after, and then read either what the page
 * would say (`shown`) or what was booked (`booked`). All helpers work on the shared `g` and on a
 * clock that stays where it was last put, so the order of the steps decides which records fall
 * before a count and which after.
 */
import { beforeEach, expect, test } from 'vitest'
import { requireServiceContext } from '../../app/environment'
import { openDuesAutoShift } from '../../cash/auto-shifts'
import { recordCashMovement } from '../../cash/shift-cash'
import { closeOwnShift } from '../../cash/shift-close'
import { openShift } from '../../cash/shifts'
import { execute, queryOne } from '../../core/database'
import { runVivovSetup } from '../../setup/first-setup'
import { type DifferenceCause, readAccount } from '../../shared/cash-count'
import { addMonthsToKey } from '../../shared/periods'
import { together, twoPhones } from '../../testing/connected'
import { aTable } from '../../testing/files'
import { moveClock, PIN } from '../../testing/group'
import { payMemberInvoices } from '../bills/pay-member-invoices'
import { handOverCash } from '../cashbook/collectors/collector-cash'
import { transferBetweenCashAccounts } from '../cashbook/funds-and-accounts'
import { importOldCashBook } from '../cashbook/old-book/import-old-book'
import { saveOpeningBalances } from '../cashbook/opening-balances'
import { refundSaleFromFunds } from '../cashbook/sale-returns'
import { loadClosingPage } from './answers/closing-page'
import {
  checkClosingReport,
  publishClosing,
  recordClosingActualCash,
  requestClosingFix,
  sendClosingForReview,
} from './closing-steps'
import { loadClosingReport } from './report/reports'
import { APRIL, aGroupAfterApril, skipping } from './testing'

/** April ended with 650,000 in the box, and it is 2 May. */
let g: Awaited<ReturnType<typeof aGroupAfterApril>>
// A new group for each test, since they change its books. The tables of cases are built before
// this runs, which is why their steps are functions that read `g` only when called.
beforeEach(async () => {
  g = await aGroupAfterApril()
})

/**
 * Without a cause, `causes` is undefined and `measureCount` falls back to an empty record: the
 * count then passes only if nothing has to be asked.
 */
const countOf = (amount: number, cause?: DifferenceCause, account = g.cash) => ({
  actual: { [account]: amount },
  reason: 'receh',
  causes: cause && { [account]: cause },
})

const save = (amount: number, cause?: DifferenceCause) =>
  recordClosingActualCash(g.treasurer, APRIL, countOf(amount, cause))

const publish = (amount: number, cause?: DifferenceCause, account = g.cash) =>
  publishClosing(g.treasurer, APRIL, { count: countOf(amount, cause, account), ...skipping })

/**
 * Leaves the clock on that day, so whatever follows is recorded then unless the clock is moved
 * again.
 */
function on(day: string, act: () => unknown): void {
  moveClock(day)
  act()
}

/**
 * Joko takes this in a shift of his own and carries it until `handOverCash` brings it in.
 */
function collect(amount: number): void {
  const joko = g.as('PETUGAS', 'Joko')
  openDuesAutoShift(joko)
  recordCashMovement(joko, { type: 'IN', amount, reason: 'iuran' })
}

function ownerTakes(amount: number): void {
  openDuesAutoShift(g.context)
  recordCashMovement(g.context, { type: 'IN', amount, reason: 'iuran' })
}

/** What the screen says of the count that was saved. */
function shown() {
  // Reads the saved amount without passing a cause, as a page that has just been opened would. An
  // undefined `difference` means that the question is open again.
  const { accountsToCount, count } = loadClosingPage(g.treasurer, APRIL).shown!
  const account = accountsToCount.find(({ id }) => id === g.cash)!
  const reading = readAccount(account, count.actual[g.cash])
  return { ...reading, asked: reading.options.map(({ label }) => label) }
}

/**
 * `total` gives 0 where `sum` would give NULL, so no booking reads as 0. Missing cash is negative.
 */
const booked = () =>
  queryOne<{ diff: number }>(
    g.db,
    `SELECT total(iif(direction = 'IN', amount, -amount)) AS diff FROM account_transactions
     WHERE ref_type = 'vivov_close_diff'`,
  )!.diff

const HELD = 'Masih dipegang Sari'
const THEN = 'Dihitung 30 Apr'

// A count may match the books of today or those of 30 April. With 120,000 earned in May, both
// 770,000 and 650,000 fit, so neither books anything. The 5,000 missing in the second case is
// booked without a question, as nothing else has moved.
test.each<[string, number, number, () => unknown]>([
  ['nothing', 650_000, 0, () => {}],
  ['nothing', 645_000, -5000, () => {}],
  ['120.000 of May', 770_000, 0, () => g.earn(120_000)],
  ['120.000 of May', 650_000, 0, () => g.earn(120_000)],
  ['50.000 of April that a collector carries', 650_000, 0, () => on('2024-04-20', () => collect(50_000))],
  ['50.000 that a collector carries, counted with the rest', 700_000, 0, () => collect(50_000)],
  [
    '50.000 of April that a collector carried until today, and 90.000 of May',
    650_000,
    0,
    () => [
      on('2024-04-20', () => collect(50_000)),
      on('2024-05-02', () => collect(90_000)),
      handOverCash(g.as('PETUGAS', 'Joko'), 140_000),
    ],
  ],
])('the box is counted after %s: %i books %i, and nothing is asked', (_, counted, difference, since) => {
  since()
  moveClock('2024-05-06')
  publish(counted)
  expect(booked()).toBe(difference)
})

// Here a count fits more than one story. After 120,000 of May, 645,000 is 5,000 short of the
// 650,000 of 30 April but 125,000 short of today's 770,000; 765,000 is 5,000 short of today's.
// Each case lists the answers that must be offered besides the plain one that the cash really is
// short or over.
test.each<[string, number, string[], DifferenceCause, number, () => unknown]>([
  ['120.000 of May', 645_000, [THEN], 'LAST_DAY', -5000, () => g.earn(120_000)],
  ['120.000 of May', 765_000, [THEN], 'REAL', -5000, () => g.earn(120_000)],
  ['120.000 of May', 780_000, [THEN], 'REAL', 10_000, () => g.earn(120_000)],
  [
    '50.000 that a collector carries',
    695_000,
    ['Uang penagih ikut dihitung'],
    'WITH_COLLECTORS',
    0,
    () => collect(50_000),
  ],
  ['80.000 that the owner took', 740_000, [THEN], 'REAL', 10_000, () => ownerTakes(80_000)],
  [
    '45.000 that were spent in April, and noted in May',
    630_000,
    [THEN],
    'LAST_DAY',
    -20_000,
    () => [g.spend(45_000), g.earn(120_000)],
  ],
  [
    'all expenses since are forgotten ones of April',
    625_000,
    [THEN],
    'LAST_DAY',
    0,
    () => [g.spend(10_000), g.earn(120_000), g.spend(10_000), g.spend(5000)],
  ],
  ['two months that were paid at once in April, and noted in May', 750_000, [THEN], 'LAST_DAY', 0, payAhead],
  ['two incomes of April were cancelled', 650_000, [HELD, THEN], 'LAST_DAY', 0, () => cancelledLate()],
  ['200.000 that the owner took as change', 450_000, [HELD], 'ELSEWHERE', 0, () => openShift(g.context, 2)],
  [
    'the owner brought the first of two takings, and carries the second',
    730_000,
    [HELD, THEN],
    'ELSEWHERE',
    0,
    () => [on('2024-05-02', () => ownerTakes(80_000)), on('2024-05-03', () => ownerTakes(50_000))],
  ],
])('after %s, a count of %i asks whether it is %j: %s books %i', (...test) => {
  const [, counted, others, cause, difference, since] = test
  since()
  moveClock('2024-05-06')
  expect(() => publish(counted)).toThrow('Pilih dulu sebab selisih Kas Bendahara')
  save(counted, cause)
  expect(shown()).toMatchObject({
    asked: [...others, expect.stringMatching(/^Memang (kurang|lebih)$/)],
    cause,
    difference,
  })
  // Published without a cause: the answer that was saved with the count has to be found again.
  publish(counted)
  expect(booked()).toBe(difference)
})

// Both officers take 100,000 three times a month, so the books grow by 600,000 a month from
// 650,000, and by 100,000 on the last day. The sums taken away are multiples of a single taking,
// yet the gap must show each in full and not explain it by some of the takings.
test.each([3, 6, 12])('two officers take cash for %i months: the page names just what is missing', months => {
  const lastMonth = addMonthsToKey(APRIL, months)
  for (let month = addMonthsToKey(APRIL, 1); month <= lastMonth; month = addMonthsToKey(month, 1))
    for (const day of ['03', '10', '24']) on(`${month}-${day}`, () => [ownerTakes(100_000), g.earn(100_000)])
  moveClock(`${addMonthsToKey(lastMonth, 1)}-02`)
  g.earn(100_000)
  const { accountsToCount } = loadClosingPage(g.treasurer, lastMonth).shown!
  const box = accountsToCount.find(({ id }) => id === g.cash)!
  const held = 750_000 + months * 600_000
  const missing = Array.from({ length: 14 }, (_, index) => (index + 1) * 100_000)
  expect(missing.map(amount => -readAccount(box, held - amount).gap)).toEqual(missing)
})

/**
 * Recorded after the count but dated before it, like a record that arrives late from another
 * phone. The clock ends on 6 May.
 */
const lateIncome = (day = '2024-04-28') => [moveClock(day), g.earn(30_000), moveClock('2024-05-06')]
function giveBack(saleId: string): void {
  const { id } = queryOne<{ id: string }>(g.db, 'SELECT id FROM sale_items WHERE sale_id = ?', [saleId])!
  refundSaleFromFunds(g.context, {
    saleId,
    lines: [{ saleItemId: id, qtyMilli: 1000, restock: false }],
    method: 'CASH',
    reason: 'salah catat',
    idempotencyKey: `refund-${saleId}`,
  })
}
/**
 * Two months at 50,000 are paid at once. `movedSince` groups the bills of one payment, so it finds
 * one record of 100,000, which explains a count of 750,000 against 650,000. The 30,000 is other
 * money, which keeps today's books from matching too.
 */
function payAhead(): void {
  const fees = [{ code: 'keamanan', prices: { DIHUNI: 50_000 } }]
  const houses = [{ block: 'A', first: 1, last: 1 }]
  const [memberId] = runVivovSetup(g.context, { address: '', area: '', fees, houses, startMonth: '2024-06' })
  const payment = { memberId, invoiceIds: [], monthsAhead: 2, amount: 100_000, method: 'CASH', key: 'ahead' }
  payMemberInvoices(g.treasurer, payment)
  g.earn(30_000)
}
/**
 * April ends with 695,000, as both incomes still stand then. A count of 650,000 lacks 45,000,
 * which is the sum of the two refunds of May and not either one alone.
 */
function cancelledLate(): void {
  moveClock('2024-04-20')
  const noted = [g.earn(30_000), g.earn(15_000)]
  moveClock('2024-05-02')
  noted.forEach(giveBack)
  g.earn(120_000)
}
/**
 * The missing 25,000 is 20,000 and 5,000 together. No single record matches it, nor do all
 * expenses, which come to 34,000, so the program has to ask.
 */
const twoExpensesAmongOthers = () => [g.earn(40_000), g.spend(20_000), g.spend(5000), g.spend(9000)]

// A record explains a difference only if it has the same sign and is no larger. An expense of
// 20,000 settles a gap of -20,000, but not one of -5,000. The late income of 30,000 raises the
// books of the count's own time to 680,000. An income that is given back nets to zero and explains
// nothing.
test.each<[string, number, number, number, () => unknown]>([
  ['120.000 came in', 645_000, -5000, -5000, () => g.earn(120_000)],
  ['30.000 of April arrived from another phone', 680_000, 30_000, 0, () => [lateIncome(), g.earn(40_000)]],
  ['the same of 1 May', 680_000, 30_000, 0, () => [lateIncome('2024-05-01'), g.earn(40_000)]],
  ['a forgotten expense was entered', 630_000, -20_000, 0, () => g.spend(20_000)],
  ['more was spent than is missing', 645_000, -5000, -5000, () => g.spend(20_000)],
  ['20.000 came in, and was given back', 680_000, 30_000, 30_000, () => giveBack(g.earn(20_000))],
])('a saved count keeps its difference until the books explain it: then %s', (...test) => {
  const [, counted, found, left, since] = test
  save(counted)
  expect(shown().difference).toBe(found)
  moveClock('2024-05-06')
  since()
  expect(shown().difference).toBe(left)
  // As the screen does, which hands over what stands in its fields.
  publish(counted)
  expect(booked()).toBe(left)
})

test.each<[string, DifferenceCause, string, () => unknown]>([
  [
    'two expenses were entered beside other money',
    'RECORDED',
    'Sudah dibetulkan di buku kas',
    twoExpensesAmongOthers,
  ],
  [
    'the owner turns out to have taken 30.000',
    'ELSEWHERE',
    HELD,
    () => on('2024-04-28', () => ownerTakes(30_000)),
  ],
])('a saved count asks again when its difference may be explained: %s', (_, cause, label, since) => {
  save(625_000)
  moveClock('2024-05-06')
  since()
  moveClock('2024-05-07')
  expect(shown()).toMatchObject({ asked: expect.arrayContaining([label]), difference: undefined })
  expect(() => publish(625_000)).toThrow('Pilih dulu sebab')
  publish(625_000, cause)
  expect(booked()).toBe(0)
})

// The expense came after her answer and is as large as the gap, so `savedCount` no longer takes
// that answer as given.
test('whoever counted on the last evening is not asked by the same words whether the money is still missing', () => {
  g.earn(120_000)
  save(630_000, 'LAST_DAY')
  g.spend(20_000)
  expect(shown().asked).toEqual(['Sudah dibetulkan di buku kas', `${THEN}, tetap kurang`, 'Memang kurang'])
  publish(630_000, 'RECORDED')
  expect(booked()).toBe(0)
})

// Saving again renews `answeredAt`, so the two expenses before it no longer reopen the question.
// The 5,000 that follows does, being an expense no larger than the 25,000 missing.
test('her answer to that holds until something else is recorded that may explain it', () => {
  save(625_000)
  twoExpensesAmongOthers()
  save(625_000, 'REAL')
  expect(shown().difference).toBe(-25_000)
  g.spend(5000)
  expect(shown().difference).toBeUndefined()
})

test('a forgotten expense that the count has called to mind is no surplus of her shift, and nothing is booked', () => {
  save(630_000)
  g.spend(20_000)
  expect(closeOwnShift(g.treasurer, 630_000).cash_diff).toBe(0)
  publish(630_000)
  expect(booked()).toBe(0)
})

// The 45,000 was spent in April but noted on 2 May: 650,000 less that is the 605,000 counted, and
// 120,000 more makes 725,000 for May. The totals include 1,000,000 in the bank. April still
// reports 650,000 in the box, since the expense carries its date in May.
test.each<{ counted: string; cause: DifferenceCause }>([
  { counted: 'typed on 4 May', cause: 'LAST_DAY' },
  { counted: 'saved at once', cause: 'RECORDED' },
])('a count of the last evening, $counted, and its expense of 2 May: every count is like paper', story => {
  const { counted, cause } = story
  if (counted === 'saved at once') on('2024-04-30T20:00', () => save(605_000))
  on('2024-05-02', () => g.spend(45_000))
  on('2024-05-03', () => g.earn(120_000))
  on('2024-05-04', () => publish(605_000, cause))
  moveClock('2024-06-01')
  publishClosing(g.treasurer, '2024-05', { count: countOf(725_000), ...skipping })
  const reports = [APRIL, '2024-05'].map(month => loadClosingReport(g.treasurer, month))
  expect(reports.map(({ diff, closing }) => [diff, closing.total])).toEqual([
    [null, 1_650_000],
    [null, 1_725_000],
  ])
})

// `replaced` names the saved count by its time, so the same amount is taken as a new count. The
// books now say 630,000, which leaves 5,000 of the 25,000 missing.
test('where only a part of the difference was forgotten, a new count of the same amount finds the rest', () => {
  save(625_000)
  g.spend(20_000)
  const { at } = shown()
  const again = { ...countOf(625_000, 'REAL'), replaced: { [g.cash]: at } }
  publishClosing(g.treasurer, APRIL, { count: again, ...skipping })
  expect(booked()).toBe(-5000)
})

// The owner is not another holder of cash in her own view. `readBooks` therefore also offers this
// answer when the saved cause already is `ELSEWHERE`.
test('what the treasurer says the owner holds is not lost when the owner publishes the report', () => {
  ownerTakes(80_000)
  save(650_000, 'ELSEWHERE')
  execute(g.db, "UPDATE shifts SET status = 'CLOSED', closed_at = '2024-03' WHERE user_id = ?", [
    g.treasurer.user.id,
  ])
  publishClosing(g.context, APRIL, { count: countOf(650_000), ...skipping })
  expect(booked()).toBe(0)
})

// The count is 30,000 above the 770,000 in the books, until an income dated 28 April brings them
// to 800,000. Neither the report being given back nor the 50,000 after it may bring the question
// back.
test('a count that held money of May is explained by what arrives of April, and stays so', () => {
  g.earn(120_000)
  save(800_000, 'REAL')
  expect(shown().difference).toBe(30_000)
  lateIncome()
  g.earn(40_000)
  expect(shown().difference).toBe(0)
  sendClosingForReview(g.treasurer, APRIL, countOf(800_000))
  requestClosingFix(g.chair, APRIL, 'Catatan kurang')
  g.earn(50_000)
  expect(shown().difference).toBe(0)
})

test('what a collector took in April and still carries is not missing in a count that was right', () => {
  save(650_000)
  on('2024-04-29', () => collect(50_000))
  on('2024-05-06', () => g.earn(120_000))
  expect(shown().difference).toBe(0)
})

// An opening of 400,000 puts the books at 550,000, so the count is 100,000 over. Later, deleting
// the imported records takes their 50,000 off the books, and the count of 300,000 is over by that
// much.
test('a saved count goes by the beginning of the books that holds now', () => {
  const open = (amount: number) =>
    saveOpeningBalances(g.context, { [g.cash]: amount, [g.bank]: 0 }, { [g.general]: amount })
  save(650_000)
  open(400_000)
  expect(shown().difference).toBe(100_000)

  open(0)
  const oldBook = aTable('tanggal;keterangan;masuk;keluar', ';Saldo awal;100000;', '1/1/2024;Iuran;50000;')
  importOldCashBook(g.context, oldBook, g.cash, { remainder: 150_000 })
  save(300_000)
  // Another phone had begun the books before.
  execute(g.db, "DELETE FROM account_transactions WHERE ref_type = 'vivov_import'")
  expect(shown().difference).toBe(50_000)
})

test('the chair checks what was counted, whatever comes in meanwhile', () => {
  sendClosingForReview(g.treasurer, APRIL, countOf(645_000))
  g.earn(120_000)
  checkClosingReport(g.chair, APRIL)
  g.earn(30_000)
  publishClosing(g.treasurer, APRIL)
  expect(booked()).toBe(-5000)
})

// The shift should hold 770,000 and is counted at 764,000. Of the 6,000 missing, 5,000 is already
// in the report that was sent, so the shift notes only 1,000. After publishing, the books stand at
// 764,000 and the next 5,000 counts in full.
test('what was missing when April was counted is missing once, though she closes her shift before it is published', () => {
  closeOwnShift(g.treasurer, 650_000)
  openShift(g.treasurer, 650_000)
  sendClosingForReview(g.treasurer, APRIL, countOf(645_000))
  g.earn(120_000)
  expect(closeOwnShift(g.treasurer, 764_000, '', 'REAL').cash_diff).toBe(-1000)
  checkClosingReport(g.chair, APRIL)
  publishClosing(g.treasurer, APRIL)
  expect(booked()).toBe(-5000)
  // Once it is out, the books know of it: what is missing now is missing anew.
  openShift(g.treasurer, 764_000)
  expect(closeOwnShift(g.treasurer, 759_000, '', 'REAL').cash_diff).toBe(-5000)
})

// May's closing books the missing 5,000. Were April's unpublished count still set against the
// shift, the new loss from 645,000 to 640,000 would vanish.
test('a count whose month was never closed explains nothing once a later month is out', () => {
  closeOwnShift(g.treasurer, 650_000)
  save(645_000)
  moveClock('2024-06-02')
  publishClosing(g.treasurer, '2024-05', { count: countOf(645_000), ...skipping })
  openShift(g.treasurer, 645_000)
  expect(closeOwnShift(g.treasurer, 640_000, '', 'REAL').cash_diff).toBe(-5000)
})

test("a collector's cash is no surplus, though his phone tells only after the closing that he took it", async () => {
  g.as('PETUGAS', 'Joko')
  const { a, b } = await twoPhones(g)
  await b.ask('access', 'signIn', 'joko', PIN)
  await together(a, b)
  const joko = requireServiceContext(b.env)
  openDuesAutoShift(joko)
  recordCashMovement(joko, { type: 'IN', amount: 200_000, reason: 'iuran' })

  // The phones have not synchronised since he took the 200,000, so only the treasurer's answer
  // tells why 850,000 lies there against 650,000.
  publish(850_000, 'WITH_COLLECTORS')
  expect(booked()).toBe(0)
  handOverCash(joko, 200_000)
  await together(a, b)
  moveClock('2024-06-01')
  publishClosing(g.treasurer, '2024-05', { count: countOf(850_000), ...skipping })
  expect(booked()).toBe(0)
})

test('the bank shows what lies there today', () => {
  transferBetweenCashAccounts(g.treasurer, {
    fromAccountId: g.cash,
    toAccountId: g.bank,
    amount: 70_000,
    note: '',
  })
  publish(1_070_000, undefined, g.bank)
  expect(booked()).toBe(0)
})

// The first case replaces the whole record, so there is no `measured` and the 645,000 is compared
// afresh. The second leaves `measured` at 645,000 and changes only the typed amount, which must
// win.
test.each([
  ['said nothing of its difference', '$', countOf, 645_000, -5000],
  ['changed the amount alone', '$.actual', (amount: number) => countOf(amount).actual, 650_000, 0],
])('a count that an older version saved goes on: it %s', (_, path, written, amount, left) => {
  save(645_000)
  const json = JSON.stringify(written(amount))
  execute(g.db, 'UPDATE vivov_closings SET actual_json = json_set(actual_json, ?, json(?))', [path, json])
  expect(shown().difference).toBe(left)
})

// Without a saved cause, `savedCount` takes the first answer with the saved difference. Only the
// books of 30 April give -5,000 for 645,000; today's are far higher.
test('a difference that an older version found beside the last day of April stays that', () => {
  g.earn(120_000)
  save(645_000, 'LAST_DAY')
  execute(
    g.db,
    `UPDATE vivov_closings SET actual_json = json_remove(actual_json, '$.measured."${g.cash}".cause')`,
  )
  g.earn(30_000)
  expect(shown()).toMatchObject({ cause: 'LAST_DAY', difference: -5000 })
})
