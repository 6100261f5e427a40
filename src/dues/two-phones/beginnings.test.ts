/*
 * Plays two phones against one server, where each tells of the money the group held at the start:
 * by typed opening balances, an imported old book or the count of a first report. A test gives
 * acts to the phones while they're apart, moves the clock between them and lets them meet with
 * together. It then compares totals, account balances or shared rows, which show whether the money
 * was counted once. The expectations rest on the order in together: the phone named first reaches
 * the server first, so its beginning or report stands and the other's gives way.
 */
import { expect, test } from 'vitest'
import { execute } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { upgradeBooks } from '../../shell/start-up'
import { syncNow } from '../../sync/run'
import { switchSyncOff, switchSyncOn } from '../../sync/switch'
import { sharedRows, together, twoPhones } from '../../testing/connected'
import { aTable } from '../../testing/files'
import { aGroup, moveClock } from '../../testing/group'
import { createArisanGroup, switchGroupLocation } from '../arisan/arisan-group'
import { beginningIsTakenBack, nextClosingDue } from '../cashbook/answers/cash-tab'
import { saveCashAccount } from '../cashbook/funds-and-accounts'
import { importOldCashBook } from '../cashbook/old-book/import-old-book'
import { saveOpeningBalances } from '../cashbook/opening-balances'
import { recordOtherIncome } from '../cashbook/other-income'
import { loadClosingPage } from '../closings/answers/closing-page'
import {
  checkClosingReport,
  publishClosing,
  recordClosingActualCash,
  sendClosingForReview,
} from '../closings/closing-steps'
import { reportOfTheBooks } from '../closings/report/reports'
import { computeVivovBalances } from '../ledger/balances'
import { listActiveFunds, listBookCashAccounts } from '../ledger/funds'

/**
 * The result is ignored, so functions that return different things fit in one table of cases.
 */
type Act = (phone: ServiceContext) => unknown

/**
 * The old book below comes to the same sum, so money counted twice would show as 10,000,000.
 */
const HELD = 5_000_000
/**
 * The clock starts on 3 March, so January and February are over and can be closed, while March
 * still runs.
 */
const [JANUARY, FEBRUARY, MARCH] = ['2025-01', '2025-02', '2025-03']

type Phone = Awaited<ReturnType<typeof twoPhones>>['a' | 'b']

/** It is 3 March; nobody has entered what the group held before the program. */
async function twoOfflinePhones() {
  const group = await aGroup()
  // Budi joins before the phones are made, because checkJanuary names him with his PIN on
  // whichever phone it runs.
  group.as('SUPERVISOR', 'Budi')
  const phones = await twoPhones(group)
  moveClock('2025-03-03')
  return phones
}

/**
 * This is the account that takes the first amount in type, so a later count or import meets the
 * same money.
 */
const drawerOf = (phone: ServiceContext) => listBookCashAccounts(phone.db)[0].id

/** On the accounts in their order, all of it for the general fund. */
const type =
  (...amounts: number[]): Act =>
  phone => {
    // An account without an amount gets 0: type(HELD) empties the others, and type(0) clears them
    // all.
    const accounts = listBookCashAccounts(phone.db).map(({ id }, index) => [id, amounts[index] ?? 0])
    // Keeps the fund equal to the accounts: type(4_000_000, 1_000_000) gives it 5,000,000. Amounts
    // beyond the number of accounts would be summed here but stored on none, so don't pass more
    // than there are.
    const total = amounts.reduce((sum, amount) => sum + amount, 0)
    saveOpeningBalances(phone, Object.fromEntries(accounts), { [listActiveFunds(phone.db)[0].id]: total })
  }

/**
 * Takes the phone last, like the other acts. The remainder has to be worked out by hand from the
 * rows: 4,000,000 + 900,000 gives the 4,900,000 of the other version below.
 */
const importBook =
  (remainder: number, ...rows: string[]): Act =>
  phone =>
    importOldCashBook(phone, aTable('tanggal;keterangan;masuk;keluar', ...rows), drawerOf(phone), {
      remainder,
    })

/**
 * 4,000,000 at the start + 1,200,000 in - 200,000 out = HELD. The opening row has no date.
 */
const oldBook = importBook(
  HELD,
  ';Saldo awal;4.000.000;',
  '1/7/2024;Iuran;1.200.000;',
  '2/7/2024;Air;;200.000',
)

/**
 * Names the drawer alone. On books that hold nothing yet, the whole amount becomes the difference
 * that the report finds, and so begins the books.
 */
const count = (phone: ServiceContext, amount = HELD) => ({
  actual: { [drawerOf(phone)]: amount },
  reason: 'dihitung',
})

/**
 * Publishes in one go, with a reason for skipping the check that checkJanuary goes through.
 */
const publish =
  (period: string): Act =>
  phone =>
    publishClosing(phone, period, { count: count(phone), skipReason: 'Ketua pergi' })

/** What the books hold, and what the report of a month that nobody has closed yet would end with. */
const totals = (phone: ServiceContext, month = MARCH) => [
  computeVivovBalances(phone.db).total,
  reportOfTheBooks(phone, month).closing.total,
]

// The second beginning differs in its split or its sum. 4,000,000 and 1,000,000 on two accounts
// also make 5,000,000, so a comparison of totals alone would miss a mixture; the whole balances
// are compared.
test.each<[string, Act, Act]>([
  ['types what the group held', type(HELD), oldBook],
  ['imports the old book', oldBook, type(4_000_000, 1_000_000)],
  [
    'imports another version of it',
    oldBook,
    importBook(4_900_000, ';Saldo awal;4.000.000;', '1/7/2024;Iuran;900.000;'),
  ],
])(
  'one phone %s, and another begins the books otherwise: the first stands whole',
  async (_, first, second) => {
    const { a, b } = await twoOfflinePhones()
    first(a.context)
    // Read before the phones meet, as the measure for what the later phone must end up with.
    const alone = computeVivovBalances(a.db)
    moveClock('2025-03-03T10:00')
    second(b.context)
    await together(a, b)
    expect(computeVivovBalances(b.db)).toEqual(alone)
    expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
  },
)

test('a report that was taken back is offered again, also behind a later one', async () => {
  const { a, b } = await twoOfflinePhones()
  publish(FEBRUARY)(a.context)
  publish(JANUARY)(b.context)
  await together(a, b)
  // February reached the server first, and b's January didn't know of it. So January is taken back
  // although it's the earlier month, and has to be asked for again.
  expect(nextClosingDue(b.context)).toBe(JANUARY)
  publish(JANUARY)(b.context)
  expect(nextClosingDue(b.context)).toBeUndefined()
})

test('whoever entered what the group held is told that it counts no more, until the next report is out', async () => {
  const { a, b } = await twoOfflinePhones()
  publish(JANUARY)(a.context)
  type(HELD)(b.context)
  // A function, because the answer has to be read afresh after each meeting.
  const told = () => [a, b].map(({ db }) => beginningIsTakenBack(db))
  expect(told()).toEqual([false, false])
  await together(a, b)
  // Only b had typed something that was withdrawn. The phone whose report stood has nothing to be
  // told.
  expect(told()).toEqual([false, true])
  publish(FEBRUARY)(a.context)
  await together(a, b)
  expect(told()).toEqual([false, false])
})

const closeJanuary = publish(JANUARY)
/**
 * Stops short of publishing, so that a report which was only sent and checked can meet a beginning
 * too.
 */
const checkJanuary: Act = phone => {
  sendClosingForReview(phone, JANUARY, count(phone))
  checkClosingReport(phone, JANUARY, { username: 'budi', pin: '1234' })
}

// isRecalled speaks of January as b sees it: true where b's own January came second and was taken
// back, false where January came from a and it was b's act that gave way.
test.each<[string, Act, Act, { isRecalled: boolean }]>([
  ['a typed balance, then January published', type(HELD), closeJanuary, { isRecalled: true }],
  ['a typed balance, then January checked', type(HELD), checkJanuary, { isRecalled: true }],
  ['an old book, then January published', oldBook, closeJanuary, { isRecalled: true }],
  ['January published, then a typed balance', closeJanuary, type(HELD), { isRecalled: false }],
  ['January checked, then a typed balance', checkJanuary, type(HELD), { isRecalled: false }],
  ['January published, then an old book', closeJanuary, oldBook, { isRecalled: false }],
  ['January published, then December', closeJanuary, publish('2024-12'), { isRecalled: false }],
])('%s on a phone that knew nothing of it: the money counts once', async (_, first, second, expected) => {
  const { a, b } = await twoOfflinePhones()
  first(a.context)
  second(b.context)
  await together(a, b)
  expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
  expect(loadClosingPage(b.context, JANUARY)).toMatchObject(expected)

  // Brings January to its end from whatever the meeting left. A draft needs a new count; a report
  // that was sent or checked carries its count, so it's published without one.
  if (loadClosingPage(b.context, JANUARY).stage === 'draft') closeJanuary(b.context)
  else if (loadClosingPage(b.context, JANUARY).stage !== 'published') publishClosing(b.context, JANUARY)
  await together(a, b)
  // February's report starts from what January left. A beginning that survived beside the count
  // would make 10,000,000 here.
  for (const { context } of [a, b]) expect(totals(context, FEBRUARY)).toEqual([HELD, HELD])
})

test.each<[string, Act]>([
  ['typed balance', type(HELD)],
  ['old book', oldBook],
])('a %s that the others know stands, though the clock ran ahead when it was written', async (_, begin) => {
  const { a, b } = await twoOfflinePhones()
  // The beginning gets a date in June and the report one in March, so dates alone can't tell that
  // the others knew of the beginning.
  moveClock('2025-06-01')
  begin(b.context)
  await together(a, b)
  moveClock('2025-03-04')
  await together(a, b)
  // Touches the row that also holds the opening balance. This change is new to the others, but the
  // balance in the row is not, and it mustn't be withdrawn with the report's arrival.
  saveCashAccount(b.context, { id: drawerOf(b.context), name: 'Kas Bu Ani' })
  publishClosing(a.context, JANUARY, { skipReason: 'Ketua pergi' })
  await together(a, b)
  for (const { db } of [a, b]) expect(computeVivovBalances(db).total).toBe(HELD)
})

test.each<[string, Act, Act]>([
  ['a typed balance', type(HELD), closeJanuary],
  ['an old book', oldBook, closeJanuary],
  ['January published', closeJanuary, type(HELD)],
])(
  '%s counts once with what a phone without network adds after its clock was put right',
  async (_, first, second) => {
    const { a, b, server } = await twoOfflinePhones()
    moveClock('2025-06-01')
    // The last meeting is dated June. What the phones write afterwards in March looks older than
    // that meeting, and still has to count as unheard.
    await together(a, b)
    moveClock('2025-03-04')
    first(a.context)
    server.off = true
    // This run fails, but it takes place under the corrected clock and before b writes anything.
    await syncNow(b.env.syncService)
    second(b.context)
    server.off = false
    await together(a, b)
    for (const { db } of [a, b]) expect(computeVivovBalances(db).total).toBe(HELD)
  },
)

test('a payment that the first report had not heard of is money beside its count', async () => {
  const { a, b } = await twoOfflinePhones()
  publish(FEBRUARY)(a.context)
  // Dated before the end of the month that a has closed, so the income can't be told from the
  // counted money by its date.
  moveClock('2025-01-20')
  type(HELD)(b.context)
  const fundId = listActiveFunds(b.db)[0].id
  recordOtherIncome(b.context, { requestKey: 'x', amount: 70_000, fundId, kind: 'LAIN', method: 'CASH' })
  moveClock('2025-03-03T10:00')
  await together(a, b)
  // The typed 5,000,000 gives way to the count, while the 70,000 is a payment of its own and
  // stays: 5,070,000.
  for (const { context } of [a, b]) expect(totals(context)).toEqual([HELD + 70_000, HELD + 70_000])
})

test('a correction of known opening balances that a report did not know of goes back to them', async () => {
  const { a, b } = await twoOfflinePhones()
  type(3_000_000, 2_000_000)(a.context)
  await together(a, b)
  moveClock('2025-03-03T10:00')
  // Two corrections in a row: going back must lead to the 3,000,000 that both phones know, not to
  // the 4,000,000 typed just before.
  for (const amount of [4_000_000, 1_000_000]) type(amount)(b.context)
  saveCashAccount(b.context, { id: drawerOf(b.context), name: 'Kas Bu Ani' })
  publishClosing(a.context, FEBRUARY, { skipReason: 'Ketua pergi' })
  await together(a, b)
  for (const { db, context } of [a, b]) {
    expect(totals(context)).toEqual([HELD, HELD])
    // The new name stays while the amounts go back, so the account's row isn't simply replaced by
    // its older state.
    expect(computeVivovBalances(db).accounts).toMatchObject([
      { name: 'Kas Bu Ani', balance: 3_000_000 },
      { balance: 2_000_000 },
    ])
  }
})

const inTwoFunds: Act = phone => {
  const [general, other] = listActiveFunds(phone.db).map(({ id }) => id)
  // The account keeps the known amount and only the funds' shares change: 4,300,000 + 700,000 =
  // HELD. It needs two active funds.
  saveOpeningBalances(phone, { [drawerOf(phone)]: HELD }, { [general]: HELD - 700_000, [other]: 700_000 })
}

test.each<[string, known: number[], typed: Act]>([
  ['opening balances', [], type(HELD)],
  ['an old book', [], oldBook],
  ['a correction of known opening balances', [3_000_000], type(4_000_000, 500_000)],
  ['other funds for known opening balances', [HELD], inTwoFunds],
])('%s that the version before has typed and not sent give way to a report', async (_, known, typed) => {
  const { a, b } = await twoOfflinePhones()
  // Without this condition, type() would save zeros, which is not the same as having typed
  // nothing.
  if (known.length > 0) type(...known)(a.context)
  await together(a, b)
  moveClock('2025-03-03T10:00')
  typed(b.context)
  // Typing has just left its notes under this key. They go, so that upgradeBooks finds the books
  // as a version without such notes would leave them.
  execute(b.db, "DELETE FROM mobile_meta WHERE key = 'vivov_opening_changes'")
  upgradeBooks(b.db)
  closeJanuary(a.context)
  await together(a, b)
  // With 3,000,000 known, a's count finds 2,000,000 more. So b has to return to 3,000,000; its
  // typed 4,500,000 would make 6,500,000.
  for (const { context } of [a, b]) expect(totals(context, FEBRUARY)).toEqual([HELD, HELD])
})

test('what reached the server without an answer is known: after switching on again it gives way', async () => {
  const { a, b, server } = await twoOfflinePhones()
  type(HELD)(a.context)
  // The server keeps what a pushes but the answer is lost, so a can't tell that its balance has
  // arrived.
  server.spoil('/push', 'drop')
  await expect(together(a)).rejects.toThrow()
  switchSyncOff(a.env)
  moveClock('2025-03-03T10:00')
  await together(b)
  // b has heard a's balance by now and replaces it: zero first, then the old book for the same
  // money.
  type(0)(b.context)
  oldBook(b.context)
  await together(b)
  await switchSyncOn(a.env)
  await together(a, b)
  expect(sharedRows(a.db)).toEqual(sharedRows(b.db))
  // If a still took its typed balance for news, it would come on top of the book.
  expect(totals(a.context)).toEqual([HELD, HELD])
})

test('an old book that both know stays when a phone switches synchronising off and on', async () => {
  const { a, b } = await twoOfflinePhones()
  oldBook(b.context)
  await together(a, b)
  moveClock('2025-03-03T10:00')
  type(HELD, 50_000)(a.context)
  // Read from a before the meeting: its correction is added to a book both know, and b has to
  // arrive at the same balances.
  const corrected = computeVivovBalances(a.db)
  switchSyncOff(b.env)
  // After this the book may wait for sending once more. It must still pass for known, or a's typed
  // amounts would make b withdraw it.
  await switchSyncOn(b.env)
  await together(a, b)
  expect(computeVivovBalances(b.db)).toEqual(corrected)
  expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
})

test('an old book in place of typed opening balances stays when another phone renames the account', async () => {
  const { a, b } = await twoOfflinePhones()
  type(HELD)(a.context)
  await together(a, b)
  saveCashAccount(a.context, { id: drawerOf(a.context), name: 'Kas Bu Ani' })
  moveClock('2025-03-03T10:00')
  type(0)(b.context)
  oldBook(b.context)
  // An opening balance that equals the earlier one is no news to yieldToOpeningBalance, which
  // returns before it would take the old book back.
  await together(a, b)
  expect(listBookCashAccounts(b.db)[0].name).toBe('Kas Bu Ani')
  for (const { context } of [a, b]) expect(totals(context)).toEqual([HELD, HELD])
})

test('what is typed while a run is under way is not yet known', async () => {
  const { a, b, server } = await twoOfflinePhones()
  // Types in the middle of the run, just as b asks for news. The run's end mustn't mark this
  // balance as known to the others.
  server.before = call => call.includes('/pull') && type(HELD)(b.context)
  await syncNow(b.env.syncService)
  // Without this, the next pull would type the balance again.
  server.before = undefined
  closeJanuary(a.context)
  await together(a, b)
  for (const { context } of [a, b]) expect(totals(context, FEBRUARY)).toEqual([HELD, HELD])
})

/** The phone hears of the others, and the line breaks before they hear of it. */
async function onlyPull({ env }: Phone, server: Awaited<ReturnType<typeof twoPhones>>['server']) {
  server.before = call => {
    server.off = call.includes('/pull')
  }
  // Makes sure the run did break off; had it gone through, the tests would pass without their
  // case.
  expect((await syncNow(env.syncService)).settings.lastError).not.toBeNull()
  // The hook goes first: left in place, it would turn the server off again at the next pull.
  server.before = undefined
  server.off = false
  server.passTime(100)
}

test('opening balances that arrived before the line broke are those to which the phone goes back', async () => {
  const { a, b, server } = await twoOfflinePhones()
  type(HELD)(a.context)
  await together(a)
  moveClock('2025-03-03T10:00')
  type(4_000_000)(b.context)
  // b now knows a's 5,000,000 while its own 4,000,000 still waits. When the report arrives it must
  // return to the former, not to zero.
  await onlyPull(b, server)
  publishClosing(a.context, JANUARY, { skipReason: 'Ketua pergi' })
  await together(a, b)
  for (const { context } of [a, b]) expect(totals(context, FEBRUARY)).toEqual([HELD, HELD])
})

test('a report that came from another phone is not taken back, though it waits after switching on again', async () => {
  const { a, b, server } = await twoOfflinePhones()
  closeJanuary(a.context)
  await together(a)
  // Gives b something of its own to send when the line breaks.
  saveCashAccount(b.context, { id: drawerOf(b.context), name: 'Kas Bu Ani' })
  await onlyPull(b, server)
  // From here January waits on b as if it were b's own. February, which b doesn't know, mustn't
  // make it recall a report that came from a.
  switchSyncOff(b.env)
  await switchSyncOn(b.env)
  publish(FEBRUARY)(a.context)
  await together(a, b)
  expect(loadClosingPage(b.context, JANUARY).stage).toBe('published')
  for (const { context } of [a, b]) expect(totals(context)).toEqual([HELD, HELD])
})

test('a report that was sent stands whole beside a count of the same month', async () => {
  const { a, b } = await twoOfflinePhones()
  // A bare count of 0 goes to the server first, yet it has no report with it, so yieldToReport
  // passes over it. The 0 would show if the two were mixed.
  recordClosingActualCash(a.context, JANUARY, count(a.context, 0))
  sendClosingForReview(b.context, JANUARY, count(b.context))
  await together(a, b)
  for (const { context } of [a, b])
    expect(loadClosingPage(context, JANUARY)).toMatchObject({
      stage: 'sent',
      shown: { count: count(context), report: { closing: { total: HELD } } },
    })
})

test.each<[string, boolean, Act]>([
  ['that both know', true, type(300_000)],
  ['that both know, with an old book', true, oldBook],
  ['that one has just made', false, type(300_000)],
])('the books of an arisan %s, begin and are closed beside the main ones', async (_, isKnown, begin) => {
  const { a, b } = await twoOfflinePhones()
  const makeArisan = () => createArisanGroup(a.context, 'Arisan Melati')
  if (isKnown) {
    makeArisan()
    await together(a, b)
  }
  const arisan = makeArisan()
  // Moves only a to the arisan, so its acts below land in other books than b's.
  switchGroupLocation(a.db, arisan)
  for (const act of [begin, closeJanuary]) act(a.context)
  // Both phones begin and close January. isBookOf keeps the locations apart, so neither act makes
  // the other give way, whichever arrives first.
  for (const act of [type(HELD), closeJanuary]) act(b.context)
  await together(a, b)
  expect(totals(b.context, FEBRUARY)).toEqual([HELD, HELD])
  expect(loadClosingPage(b.context, JANUARY)).toMatchObject({ stage: 'published', isRecalled: false })
  switchGroupLocation(b.db, arisan)
  // Where 300,000 was typed, the count adds 4,700,000, so the arisan ends at HELD as well.
  expect(totals(b.context, FEBRUARY)).toEqual([HELD, HELD])
})
