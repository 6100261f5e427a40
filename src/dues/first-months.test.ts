/*
 * Leads several groups through their first months of 2025 and holds the program's answers against
 * plain sums kept beside it. The treasurer object sends each deed to the program and writes its
 * amount into `moves` or `owes`; `expectDebts` and `publish` then compare the two. A journey has
 * to begin with `on`, which sets both the clock and the day that later notes bear. The three
 * neighbourhoods enter their residents in different ways and then live through the same `liveOn`,
 * so the way of entry must not change the sums.
 */
import { expect, test } from 'vitest'
import type { GroupKind } from '../shared/group-kinds'
import { totalOf } from '../shared/numbers'
import { nextPeriodKey, periodDateRange } from '../shared/periods'
import { together, twoPhones } from '../testing/connected'
import { aCsvFile } from '../testing/files'
import { aGroup, moveClock, type TestGroup } from '../testing/group'

type Ask = TestGroup['ask']
type Treasurer = Awaited<ReturnType<typeof aTreasurer>>

/** She writes everything down once more on paper. Of two phones she takes the other each day. */
async function aTreasurer(kind: GroupKind, phones: number) {
  const group = await aGroup({ kind })
  const devices = phones === 1 ? [group] : await twoPhones(group).then(({ a, b }) => [a, b])
  // The phone is looked up at each question, not once, because `on` changes which of them stands
  // first.
  const ask: Ask = (...question) => devices[0].ask(...question)

  let day = ''
  /** What came and went, by day; what the box held before is of no day. */
  const moves: { day: string; amount: number }[] = []
  // What each payer still has to pay. Below zero it is money paid ahead, which later bills use up.
  const owes: Record<string, number> = {}
  // Days compare as text, and the empty day sorts before every date, so the money from before the
  // program is part of each opening sum.
  const heldUntil = (next: string) =>
    totalOf(moves.filter(move => move.day < next).map(({ amount }) => amount))
  const note = (amount: number, on = day) => moves.push({ day: on, amount })

  return {
    ask,
    note,
    owes,
    async on(next: string) {
      // `reverse` turns the array itself around, so from here on `ask` goes to the other phone.
      // The two are brought together before the clock moves, so that yesterday's work is there to
      // go on with.
      if (phones > 1) await together(...devices.reverse())
      day = next
      moveClock(day)
    },
    async earn(amount: number) {
      const { funds } = await ask('cashbook', 'moneyForm')
      // The count of moves serves as a key that is new each time, because `note` adds a move only
      // after the program has answered. `pay` makes its key in the same way.
      const income = {
        requestKey: `${moves.length}`,
        amount,
        fundId: funds[0].id,
        kind: 'SUMBANGAN',
        method: 'CASH',
      }
      await ask('cashbook', 'recordIncome', income)
      note(amount)
    },
    async spend(amount: number) {
      const { funds, accounts } = await ask('cashbook', 'moneyForm')
      const ids = { fundId: funds[0].id, accountId: accounts[0].id }
      await ask('cashbook', 'recordExpense', {
        ...ids,
        amount,
        purpose: 'Listrik',
        noReceiptReason: 'hilang',
      })
      note(-amount)
    },
    /** What was in the box before the program. */
    async begin(amount: number) {
      const { accounts, funds } = await ask('cashbook', 'openingBalances')
      await ask('cashbook', 'saveOpeningBalances', { [accounts[0].id]: amount }, { [funds[0].id]: amount })
      note(amount, '')
    },
    /** The bills of this month; nobody is asked for more or less than stands on paper. */
    async bill(asked: Record<string, number>) {
      await ask('bills', 'writeDrafts')
      const { bills } = await ask('bills', 'ofMonth')
      // Bills marked for a check are issued as well, since the paper expects all of them to go
      // out.
      const ready = bills.filter(({ status }) => status === 'READY' || status === 'CHECK')
      for (const { id } of ready) await ask('bills', 'issue', id)
      for (const [payer, amount] of Object.entries(asked)) owes[payer] = (owes[payer] ?? 0) + amount
    },
    // Without an amount the whole debt is paid, arrears included. Ani, with 100,000 from the
    // imported list and two bills of 50,000, pays 200,000 in February.
    async pay(payer: string, amount = owes[payer]) {
      const { payers } = await ask('bills', 'owingPayers')
      const { memberId } = payers.find(row => row.payer === payer)!
      const { ticked } = await ask('bills', 'paymentForm', { memberId })
      const payment = { memberId, invoiceIds: ticked, amount, method: 'CASH', key: `${moves.length}` }
      await ask('bills', 'pay', payment)
      owes[payer] -= amount
      note(amount)
    },
    async expectDebts() {
      const { payers } = await ask('bills', 'owingPayers')
      // Whoever owes nothing or has paid ahead must be absent from the program's list; a row with
      // a rest of 0 would fail here.
      expect(Object.fromEntries(payers.map(({ payer, rest }) => [payer, rest]))).toEqual(
        Object.fromEntries(Object.entries(owes).filter(([, amount]) => amount > 0)),
      )
    },
    /** Every period that has ended since the first money and isn't out yet: each report says what stands on paper. */
    async publish(first: string, isNewestFirst = false) {
      const { periods } = await ask('closings', 'periods')
      const ended: string[] = []
      // A period counts only once its last day is over. On 2025-02-03, counting from 2025-01, that
      // is January alone; on 2025-04-02 it is March, February and January, newest first as the
      // program has to list them.
      for (let next = first; periodDateRange(next).last < day; next = nextPeriodKey(next)) ended.unshift(next)
      expect(periods.map(({ period }) => period)).toEqual(ended)
      // Publishing normally goes from the oldest period to the newest; the list comes the other
      // way round.
      if (!isNewestFirst) periods.reverse()
      for (const { period, stage } of periods) {
        if (stage === 'published') continue
        const { shown } = await ask('closings', 'page', period)
        const { first, last } = periodDateRange(period)
        // Both ends belong to the period. Opening money has an empty day and so falls within none:
        // it shows in the opening sum, never as money that came in.
        const within = moves.filter(move => move.day >= first && move.day <= last).map(({ amount }) => amount)
        // For January in `liveOn` this means an opening of 3,000,000, 50,000 in from Budi, nothing
        // out and a closing of 3,050,000.
        expect(shown?.report, period).toMatchObject({
          opening: heldUntil(first),
          moneyIn: { total: totalOf(within.filter(amount => amount > 0)) },
          moneyOut: { total: Math.abs(totalOf(within.filter(amount => amount < 0))) },
          difference: undefined,
          closing: { total: heldUntil(first) + totalOf(within) },
        })
        await ask('closings', 'publish', period, { skipReason: 'Ketua ke luar kota' })
      }
    },
  }
}

const houses = ['A-1 · Budi', 'A-2 · Ani', 'A-5 · Sari', 'A-6 · Tono', 'A-7 · Nama belum diisi']
/**
 * A-3 stands empty and pays the lower price. Joko of A-4 is missing because his sum depends on the
 * journey; `liveOn` adds him.
 */
const bills = {
  ...Object.fromEntries(houses.map(house => [house, 50_000])),
  'A-3 · Nama belum diisi': 20_000,
}

const fees = [{ code: 'keamanan', prices: { DIHUNI: 50_000, KOSONG: 20_000 } }]

/** The set-up has made the houses, though not, which the street lacks. */
async function setUpHouses({ ask, on }: Treasurer, startMonth = '2025-01'): Promise<string[]> {
  await on('2025-01-05')
  // The numbers leave out 6, so A-6 exists only once a list names Tono. A-7 is in no list and
  // keeps its placeholder name.
  const numbers = [
    { block: 'A', first: 1, last: 5 },
    { block: 'A', first: 7, last: 8 },
  ]
  const ids = await ask('setup', 'setUp', { address: '', area: '', fees, houses: numbers, startMonth })
  // The last id is that of A-8, a house too many; once ended it must get no bill.
  await ask('members', 'end', ids.at(-1)!, 'PINDAH')
  return ids
}

/** What was in the box is counted before anybody thinks of typing it. */
async function liveOn(treasurer: Treasurer, ofJoko: [untilFebruary: number, later: number]): Promise<void> {
  const { ask, on, begin, bill, pay, spend, expectDebts, publish } = treasurer
  await on('2025-01-10')
  await bill({ ...bills, 'A-4 · Joko': ofJoko[0] })
  await pay('A-1 · Budi')
  // The cash is counted while the program knows only Budi's 50,000. The other 3,000,000 is typed
  // in four days later, and January's report must still show no difference.
  await ask('cash', 'closeShift', 3_050_000, '', 'REAL')
  await on('2025-01-14')
  await begin(3_000_000)
  await expectDebts()
  await on('2025-02-03')
  await publish('2025-01')
  await bill({ ...bills, 'A-4 · Joko': ofJoko[0] })
  await pay('A-2 · Ani')
  await spend(400_000)
  await expectDebts()
  await on('2025-03-10')
  // A third bill brings Sari of the first journey from 60,000 ahead to a debt of 90,000, which she
  // pays in full below.
  await bill({ ...bills, 'A-4 · Joko': ofJoko[1] })
  await pay('A-5 · Sari')
  await expectDebts()
  await on('2025-04-02')
  // January was published in February and is passed over; February and March follow.
  await publish('2025-01')
}

const journeys: [string, GroupKind, (treasurer: Treasurer) => Promise<void>][] = [
  [
    'a neighbourhood whose list comes as a file',
    'LINGKUNGAN',
    async treasurer => {
      await setUpHouses(treasurer)
      await treasurer.on('2025-01-08')
      const list = aCsvFile(
        'Rumah;Nama;Status;Tunggakan;Titipan;Lunas sampai',
        'A-1;Budi;;;;',
        'A-2;Ani;;100.000;;',
        'A-3;;kosong;;;',
        'A-4;Joko;;;;Februari 2025',
        'A-5;Sari;;;60.000;',
        'A-6;Tono;;;;',
      )
      // The same file goes in twice, but its arrears are written on paper once: Ani must owe
      // 100,000 from it, not 200,000.
      for (const _again of [1, 2]) await treasurer.ask('members', 'importFile', list)
      Object.assign(treasurer.owes, { 'A-2 · Ani': 100_000, 'A-5 · Sari': -60_000 })
      // Joko has paid until February, so his first two bills come to 0 and only March asks for
      // 50,000.
      await liveOn(treasurer, [0, 50_000])
    },
  ],
  [
    'a neighbourhood whose list is pasted in two parts',
    'LINGKUNGAN',
    async treasurer => {
      await setUpHouses(treasurer)
      await treasurer.on('2025-01-08')
      await treasurer.ask('members', 'addPasted', '1. A-1 Budi\n2. A-2 Ani\n3. A-3 kosong')
      await treasurer.on('2025-01-09')
      // Ani is in both parts and must still be billed as one house.
      await treasurer.ask('members', 'addPasted', 'A-2 Ani\nA-4 Joko\nA-5 Sari\nA-6 Tono')
      await liveOn(treasurer, [50_000, 50_000])
    },
  ],
  [
    'a neighbourhood that overlooked its first month, and whose list tells who has paid',
    'LINGKUNGAN',
    async treasurer => {
      const { ask, on } = treasurer
      // The third id is that of A-3, which is then saved by hand as empty because no list of this
      // journey mentions it.
      const [, , third] = await setUpHouses(treasurer, '2025-02')
      const { defaultClasses } = await ask('members', 'form', undefined)
      const empty = { occupancy: 'KOSONG', classId: defaultClasses.KOSONG } as const
      await ask('members', 'save', third, { code: 'A-3', ...empty })
      await on('2025-01-07')
      const list = ['A1 Budi', 'A2 Ani', 'A4 Joko lunas sampai Februari', 'A5/6 Sari, Tono']
      const { left } = await ask('members', 'addPasted', list.join('\n'))
      // The lines with a paid-until month and with two houses in one come back untouched, to be
      // entered in other ways below.
      expect(left).toBe(list.slice(2).join('\n'))
      await ask('members', 'addPasted', 'A5 Sari\nA6 Tono')
      await ask('members', 'importFile', aCsvFile('Rumah;Nama;Lunas sampai', 'A-4;Joko;Februari 2025'))
      await on('2025-01-08')
      // A second set-up, with no fees or houses, only moves the start back to January. It has to
      // come before the bills of the 10th, which expect that month.
      await ask('setup', 'setUp', { address: '', area: '', fees: [], houses: [], startMonth: '2025-01' })
      await liveOn(treasurer, [0, 50_000])
    },
  ],
  [
    'a mosque that publishes its weeks late',
    'IBADAH',
    async ({ on, earn, spend, begin, publish }) => {
      await on('2025-01-03')
      await begin(3_000_000)
      await earn(750_000)
      await on('2025-01-17')
      await spend(200_000)
      await on('2025-01-31')
      await earn(900_000)
      await on('2025-03-01')
      await publish('2025-W01')
      await on('2025-03-14')
      await earn(650_000)
      await on('2025-04-02')
      // Starts from the first week again: the weeks already out are skipped, but the list must
      // still contain them.
      await publish('2025-W01')
    },
  ],
  [
    'a club whose old book went on for some days',
    'KOMUNITAS',
    async ({ ask, note, on, earn, spend, publish }) => {
      await on('2025-01-06')
      await earn(40_000)
      await on('2025-01-09')
      await spend(15_000)
      await on('2025-01-12')
      // The last two rows are the income and the expense that were already recorded on the 6th and
      // the 9th, so the import must not count them again.
      const book = aCsvFile(
        'Tanggal;Keterangan;Masuk;Keluar;Saldo',
        '5/12/2024;Iuran;500.000;;1.700.000',
        '2/1/2025;Sewa lapangan;;200.000;1.500.000',
        '6/1/2025;Iuran Budi;40.000;;1.540.000',
        '9/1/2025;Air minum;;15.000;1.525.000',
      )
      const { accounts } = await ask('cashbook', 'moneyForm')
      await ask('cashbook', 'importOldBook', book, accounts[0].id, { remainder: 1_525_000 })
      // Only what the book adds is noted: 1,700,000 less 500,000 was there before its first row.
      // With the two moves already on paper this makes 1,200,000 + 500,000 - 200,000 + 40,000 -
      // 15,000 = 1,525,000, the book's last balance.
      note(1_200_000, '')
      note(500_000, '2024-12-05')
      note(-200_000, '2025-01-02')
      await on('2025-02-20')
      await earn(300_000)
      await on('2025-03-01')
      // The first report can't be of the book's early days, but those may follow.
      await publish('2024-12', true)
      await on('2025-04-02')
      await publish('2024-12', true)
    },
  ],
]

// Each journey becomes two tests, one per number of phones. Name and number stand first because
// the title takes its values in that order.
test.each(
  journeys.flatMap(([name, ...journey]) => [1, 2].map(phones => [name, phones, ...journey] as const)),
)('three months of %s agree with paper (phones: %i)', async (_, phones, kind, live) =>
  live(await aTreasurer(kind, phones)),
)
