/*
 * Takes arisans from their bills to their payouts on test databases, partly by calling the
 * functions directly and partly through `ask`. Each test begins with the same six houses, and most
 * follow one path: make the arisan, issue a round's deposits, pay them in, settle whose turn it
 * is, hand the pot over. Many then cancel the payout and check that money, bills and round return
 * to where they were. The tests with two phones let both work apart, sync them, and check what the
 * round then says.
 */
import { beforeEach, expect, test } from 'vitest'
import { cancelBillPayment } from '../../billing/cancel-payment'
import { changeCashMode } from '../../cash/cash-mode'
import { closeOwnShift } from '../../cash/shift-close'
import { openShift } from '../../cash/shifts'
import { transferBetweenAccounts } from '../../cash/transfers'
import { queryAll, queryOne } from '../../core/database'
import { runVivovSetup } from '../../setup/first-setup'
import { syncNow } from '../../sync/run'
import { anArisan } from '../../testing/arisan'
import { sharedRows, together, twoPhones } from '../../testing/connected'
import { aGroup, moveClock, type TestGroup } from '../../testing/group'
import { payMemberInvoices } from '../bills/pay-member-invoices'
import { cashInHand } from '../cashbook/collectors/collector-cash'
import { recordVivovExpense } from '../cashbook/expenses'
import { saveCashAccount } from '../cashbook/funds-and-accounts'
import { computeVivovBalances } from '../ledger/balances'
import { listCashBookEntries } from '../ledger/cash-book'
import { listBookCashAccounts } from '../ledger/funds'
import { endMember } from '../members/member-end'
import { changeMainContact } from '../members/move-in'
import { arisanSlotNames, listArisanRounds, loadArisan, loadArisanRound } from './arisans'
import type { ArisanDraft } from './create-arisan'
import { arisanRoundMemberDeposits, issueArisanRoundDeposits, payArisanDepositsInCash } from './deposits'
import { payOutArisanRound } from './payouts'
import { reconcileArisanRounds } from './reconcile'
import { arisanTurns, chooseArisanTurn, drawArisanRound, listArisanDraws } from './turns'

let group: TestGroup
let houses: string[]

beforeEach(async () => {
  group = await aGroup()
  // The dates below hang on this day: bills due on the 16th, and a circle begun in October whose
  // third meeting is today.
  moveClock('2026-12-16')
  // Without monthly fees the arisan's bills are the only ones, so tests can pick bills by their
  // place in the list.
  const ground = { address: '', area: '', fees: [], startMonth: '2027-01' }
  houses = runVivovSetup(group.context, { ...ground, houses: [{ block: 'C', first: 1, last: 6 }] })
})

const FUND = 'Dana Arisan Ibu-Ibu Blok C'

function balances(): Record<string, number> {
  const { funds, total } = computeVivovBalances(group.db)
  // Empty funds are left out, so `{ total: 0 }` also proves that no fund is above zero while
  // another is below it.
  const filled = funds.filter(({ balance }) => balance !== 0)
  return { total, ...Object.fromEntries(filled.map(({ name, balance }) => [name, balance])) }
}

/**
 * A number begins with the house, so once two rounds are issued the first two rows both belong to
 * C-1.
 */
const bills = () => queryAll(group.db, 'SELECT number, status, due_on FROM bill_invoices ORDER BY number')

const paidOut = (expenseId: string) =>
  queryOne(group.db, 'SELECT amount, payee FROM expenses WHERE id = ?', [expenseId])

/**
 * The slot number that has each round, in the order of the rounds; undefined where nobody has the
 * turn yet.
 */
const turnsOf = (arisanId: string) => {
  const turns = arisanTurns(group.db, loadArisan(group.db, arisanId))
  return listArisanRounds(group.db, arisanId).map(({ id }) => turns.get(id)?.no)
}

/** Four slots at 50,000, of which these have paid; the first wins. */
function firstRound(payers: number[], terms: Partial<ArisanDraft> = {}) {
  // `payers` counts from 1 and `houses` from 0, so payer 2 is houses[1], who has slot 2. An empty
  // list leaves the four deposits unpaid.
  const arisan = anArisan(group.context, houses.slice(0, 4), terms)
  const [round] = arisan.rounds
  issueArisanRoundDeposits(group.context, round)
  payArisanDepositsInCash(
    group.context,
    round,
    payers.map(no => houses[no - 1]),
  )
  // The last argument picks among the slots that can still win, counted from 0, so 0 takes slot 1
  // here.
  drawArisanRound(group.context, round, 0)
  return { ...arisan, round }
}

test('a round from its bills to its payout, and the next draw without its winner', async () => {
  const { context, db, ask } = group
  const { id, rounds } = anArisan(context, houses, { amount: 100_000 })
  expect(issueArisanRoundDeposits(context, rounds[0])).toHaveLength(6)
  // Issuing again makes no second set of bills: the answer lists just the new ones.
  expect(issueArisanRoundDeposits(context, rounds[0])).toEqual([])
  expect(bills()[0]).toEqual({ number: 'C1-ARISANIBUIBUBLOKC1', status: 'ISSUED', due_on: '2026-12-16' })
  expect((await ask('bills', 'paymentForm', { memberId: houses[0] })).monthsAhead).toEqual([]) // nothing is due monthly
  expect(() => payOutArisanRound(context, rounds[0])).toThrow('Putaran ini belum punya pemenang')
  // The number wraps around the candidates: 2026 modulo 6 is 4, and the fifth of six slots is
  // number 5.
  expect(drawArisanRound(context, rounds[0], 2026).no).toBe(5)
  expect(() => payOutArisanRound(context, rounds[0])).toThrow('Belum ada setoran yang masuk')

  expect(payArisanDepositsInCash(context, rounds[0], houses)).toBe(6)
  // The answer counts the deposits paid by this call, so a repeated call gives 0 and takes no
  // money twice.
  expect(payArisanDepositsInCash(context, rounds[0], houses)).toBe(0)
  expect(listCashBookEntries(db)).toMatchObject(Array(6).fill({ title: 'Setoran arisan', amount: 100_000 }))
  expect(balances()).toEqual({ total: 600_000, [FUND]: 600_000 })

  expect(paidOut(payOutArisanRound(context, rounds[0]))).toEqual({ amount: 600_000, payee: 'Warga C-5' })
  expect(balances()).toEqual({ total: 0 })
  expect(cashInHand(context)?.amountIdr).toBe(0)
  expect((await ask('arisan', 'list')).arisans).toMatchObject([{ rounds: 6, handedOver: 1 }])
  // After the handover neither another payout nor another draw may touch the round, else the money
  // would have gone to someone who is no longer its winner.
  for (const again of [payOutArisanRound, drawArisanRound])
    expect(() => again(context, rounds[0])).toThrow('Dana putaran ini sudah diserahkan')

  drawArisanRound(context, rounds[1], 0)
  moveClock('2026-12-01') // a clock that was set back
  // The later draw counts although its clock time is earlier. Slot 5 has won, which leaves 1, 2,
  // 3, 4 and 6; 7 modulo 5 is 2, so slot 3 wins. Slot 1 from the first draw is a candidate again.
  drawArisanRound(context, rounds[1], 7)
  expect(await ask('arisan', 'drawWinner', rounds[1])).toMatchObject({ candidates: 5, winner: { no: 3 } })
  // A new draw does not wipe out the one before it: both stay listed.
  expect(listArisanDraws(db, rounds[1])).toHaveLength(2)
  expect(turnsOf(id).slice(0, 3)).toEqual([5, 3, undefined])
})

// Each row has the message and the terms that cause it. The cut of 100,000 is the limit itself:
// two slots at 50,000 make a pot of exactly that, and a cut must stay below it.
test.each<[string, (members: string[]) => Partial<ArisanDraft>]>([
  ['Arisan perlu paling sedikit 2 bagian', ([a]) => ({ slots: [[a]] })],
  ['Setujui dulu pernyataan arisan', () => ({ disclaimerAccepted: false })],
  ['Peserta harus anggota aktif', members => ({ slots: [[members[0]], [members[5]]] })],
  ['Setengah bagian diisi dua orang yang berbeda', ([a, b]) => ({ slots: [[a, a], [b]] })],
  ['Potongan harus lebih kecil dari dana satu putaran', () => ({ cut: 100_000 })],
  ['Tanggal pertemuan tidak valid', () => ({ firstOn: '2026-02-31' })],
  ['Nominal harus lebih dari 0', () => ({ amount: 0.5 })],
])('refused without a trace: %s', (message, terms) => {
  const { context, db } = group
  endMember(context, houses[5], 'PINDAH', '2026-12-01')
  // Counted after endMember, which writes too. The count covers the whole connection, so a stray
  // row in another table would also fail the test.
  const changes = db.connection.totalChanges()
  expect(() => anArisan(context, houses.slice(0, 2), terms(houses))).toThrow(message)
  expect(db.connection.totalChanges()).toBe(changes)
})

test('meetings keep their day after a short month; half shares add up; a name used twice gets its own bills', () => {
  const { context, db } = group
  const [a, b, c] = houses
  // The odd amount shows who bears the rounding: 25,001 is split into 12,501 for the first of a
  // pair and 12,500 for the second. So a pays 25,001 + 12,501 = 37,502, b pays 12,500 twice, and
  // the three together make 100,004, which is four full slots.
  const first = anArisan(context, [], {
    firstOn: '2026-01-31',
    amount: 25_001,
    slots: [[a], [a, b], [c], [c, b]],
  })
  // Each date is reckoned from the first meeting's day. Reckoned from the meeting before, March
  // would fall on the 28th.
  expect(listArisanRounds(db, first.id).map(({ meet_on }) => meet_on)).toEqual([
    '2026-01-31',
    '2026-02-28',
    '2026-03-31',
    '2026-04-30',
  ])
  expect([...arisanRoundMemberDeposits(db, loadArisan(db, first.id)).values()]).toEqual([
    37_502, 25_000, 37_502,
  ])
  expect(arisanSlotNames(db, first.id).get(first.slots[1])).toBe('Warga C-1 & Warga C-2')
  // It has the same name as the first arisan. The 2 at the end of its code keeps its bill numbers
  // and its money apart from the first one's.
  const second = anArisan(context, [a, b], { every: 'WEEK' })
  expect(loadArisan(db, second.id).schedule.code).toBe('arisanibuibublokc2')
  expect(listArisanRounds(db, second.id)[1].meet_on).toBe('2026-12-23')
})

test('a winner who owes waits, where the circle has agreed so', () => {
  // Slot 1 wins and is the one slot that has not paid, so under TUNDA the payout is refused
  // instead of the debt being deducted.
  const { round } = firstRound([2, 3, 4], { lateRule: 'TUNDA' })
  expect(() => payOutArisanRound(group.context, round)).toThrow(
    'Pemenang masih punya setoran yang belum dibayar',
  )
})

test('what the winner owes is taken out of the pot, and is owed again when the payout is cancelled', async () => {
  const { context, env, ask, as } = group
  const { round, rounds } = firstRound([2, 3, 4])
  // With the second round issued, the winner owes two deposits. The three others paid 150,000 and
  // the winner's own share makes it 200,000; 100,000 is held back for both bills, so the envelope
  // has 100,000.
  issueArisanRoundDeposits(context, rounds[1])
  expect(await ask('arisan', 'payoutQuestion', round)).toMatchObject({
    collected: 200_000,
    deducted: 100_000,
    envelope: 100_000,
  })
  const expense = payOutArisanRound(context, round)
  // The expense is the full pot, not the envelope: what was held back is booked as the winner's
  // deposits, which is why both bills are now paid.
  expect(paidOut(expense)?.amount).toBe(200_000)
  expect(bills().slice(0, 2)).toMatchObject([{ status: 'PAID' }, { status: 'PAID' }])
  // 150,000 came in as cash and 100,000 went out. The 50,000 left is the winner's deposit for the
  // second round.
  expect(balances()).toEqual({ total: 50_000, [FUND]: 50_000 })

  env.session = as('CASHIER').user
  await expect(ask('cashbook', 'cancelExpense', expense, 'salah orang')).rejects.toThrow(
    'Pemilik atau admin bisa membatalkannya',
  )
  // The refused attempt has changed nothing. The session is put back before the real cancellation.
  expect(balances().total).toBe(50_000)
  env.session = context.user
  await ask('cashbook', 'cancelExpense', expense, 'salah orang')
  expect(bills().slice(0, 2)).toMatchObject([{ status: 'ISSUED' }, { status: 'ISSUED' }])
  expect(balances()).toEqual({ total: 150_000, [FUND]: 150_000 })
  expect(cashInHand(context)?.amountIdr).toBe(150_000)
  // The cancellation left the round as it was before, so a second payout gives the same result as
  // the first.
  payOutArisanRound(context, round)
  expect(balances()).toEqual({ total: 50_000, [FUND]: 50_000 })
})

test('where shifts are kept, a payout whose cash was counted is only cancelled in a new shift', async () => {
  const { context, env, ask, as } = group
  changeCashMode(context, 'SHIFT')
  openShift(context, 0)
  const { round } = firstRound([2, 3, 4])
  const expense = payOutArisanRound(context, round)
  const needsShift = async () => (await ask('cashbook', 'expense', expense)).needsShift
  expect(await needsShift()).toBe(false)
  // The counted cash is 0: 150,000 came in and the same amount went out in the envelope. From here
  // on a cancellation would change cash that was already counted.
  closeOwnShift(context, 0)
  expect(await needsShift()).toBe(true)
  env.session = as('CASHIER').user
  expect(await needsShift()).toBe(false) // she may not cancel it
  env.session = context.user
  openShift(context, 0)
  expect(await needsShift()).toBe(false)
  await ask('cashbook', 'cancelExpense', expense, 'salah orang')
  // The three deposits are in the fund again; the winner's own deposit, which was taken out of the
  // pot, is unpaid once more.
  expect(balances()).toEqual({ total: 150_000, [FUND]: 150_000 })
})

test('whoever takes a part over is told so, and gets its turn, not the debts of who had it before', async () => {
  const { context, ask } = group
  const { round } = firstRound([2, 3, 4], { lateRule: 'TUNDA' })
  expect(await ask('members', 'newBills', houses[0])).toContain('Bagian arisan rumah ini ikut')
  changeMainContact(context, houses[0], { name: 'Eka', phone: '' })
  // The slot stays with the house, so Eka has the turn. The unpaid deposit from before the move is
  // not deducted, and the envelope holds the 150,000 that the others paid.
  expect(await ask('arisan', 'payoutQuestion', round)).toMatchObject({ deducted: 0, envelope: 150_000 })
})

test('who wants to stop is told what stays of a running arisan', async () => {
  const { context, ask } = group
  const { round } = firstRound([1, 2, 3, 4])
  payOutArisanRound(context, round)
  // The fifth house has no slot in this circle of four, hence the undefined at the end.
  const parts = [houses[0], houses[1], houses[4]].map(member => ask('arisan', 'partOf', member))
  expect(await Promise.all(parts)).toEqual([
    { isDrawn: true, hasWon: true },
    { isDrawn: true, hasWon: false },
    undefined,
  ])
})

test('the pot leaves the account that holds the deposits, with what the winner owes, and comes back to it', async () => {
  const { context, db, ask } = group
  const { round } = firstRound([])
  const other = saveCashAccount(context, { name: 'Kas Ketua', type: 'CASH' })
  // The two accounts that the group began with are told apart by their place in the list, after
  // the new one is taken out.
  const [drawer, bank] = listBookCashAccounts(db).flatMap(({ id }) => (id === other ? [] : id))
  const holding = () => {
    const filled = computeVivovBalances(db).accounts.filter(({ balance }) => balance !== 0)
    return filled.map(({ id, balance }) => [id, balance])
  }
  const deposits = queryAll<{ id: string }>(db, 'SELECT id FROM bill_invoices ORDER BY number')
  // The first bill is left out: it is the winner's, so every payout in the loop below also has
  // 50,000 to deduct. The transfers put 150,000 in the bank.
  for (const [place, { id }] of deposits.slice(1).entries())
    payMemberInvoices(context, { invoiceIds: [id], amount: 50_000, method: 'TRANSFER', key: `${place}` })

  let from = bank
  // The pot goes from the bank to the new account and then to the drawer, and each time it is paid
  // out and cancelled. The undefined at the end gives the drawer its turn as well before the loop
  // stops.
  for (const next of [other, drawer, undefined]) {
    expect(holding()).toEqual([[from, 150_000]])
    expect(await ask('arisan', 'payoutQuestion', round)).toMatchObject({ accountId: from, envelope: 150_000 })
    const expense = payOutArisanRound(context, round, from)
    // Accounts below zero would show here too, so the deducted deposit was booked in and out of
    // the same account.
    expect(holding()).toEqual([])
    await ask('cashbook', 'cancelExpense', expense, 'salah orang')
    expect(holding()).toEqual([[from, 150_000]])
    if (!next) break
    transferBetweenAccounts(context, { fromAccountId: from, toAccountId: next, amount: 150_000, note: '' })
    from = next
  }
  expect(() => payOutArisanRound(context, round, 'elsewhere')).toThrow('Pilih akun kas')
})

test.each([
  ['TRANSFER', 0],
  ['CASH', 150_000],
])(
  'a group with shifts hands a pot in %s over while none is open, also to a winner who owes',
  async (method, counted) => {
    const { context, db, ask } = group
    const { round } = firstRound([])
    // The winner's bill comes first and stays unpaid, so both rows of the table also go through
    // the deduction.
    const [, ...others] = queryAll<{ id: string }>(db, 'SELECT id FROM bill_invoices ORDER BY number')
    for (const { id } of others)
      payMemberInvoices(context, { invoiceIds: [id], amount: 50_000, method, key: id })
    // The shift is closed with what the drawer holds: nothing after transfers, 150,000 after cash.
    // Since the cash mode changes after that, no shift is open at the payout.
    closeOwnShift(context, counted)
    changeCashMode(context, 'SHIFT')
    const expense = payOutArisanRound(context, round)
    expect(balances()).toEqual({ total: 0 })
    await ask('cashbook', 'cancelExpense', expense, 'salah orang')
    expect(balances()).toEqual({ total: 150_000, [FUND]: 150_000 })
  },
)

test("the winner never gets other people's money: a late deposit stays in the fund", () => {
  const { round } = firstRound([1, 2, 3])
  expect(paidOut(payOutArisanRound(group.context, round))?.amount).toBe(150_000)
  // Of the six houses only C-4 still has an unpaid deposit in this round: C-5 and C-6 have no
  // slot. Its 50,000 comes after the pot of 150,000 was handed over.
  payArisanDepositsInCash(group.context, round, houses)
  expect(balances()).toEqual({ total: 50_000, [FUND]: 50_000 })
})

test("what comes in after the payout is named as that winner's until it was passed on, also once the circle is over", async () => {
  const { context, ask } = group
  const { id, rounds } = anArisan(context, houses.slice(0, 3), { order: 'URUT', cut: 10_000 })
  for (const round of rounds) {
    issueArisanRoundDeposits(context, round)
    // The third member pays nothing in the first two rounds and then wins the last one, so both
    // old debts are taken from that pot.
    payArisanDepositsInCash(context, round, round === rounds[2] ? houses : houses.slice(0, 2))
    payOutArisanRound(context, round)
  }
  const late = async () => (await ask('arisan', 'detail', id)).rounds.map(round => round.late)
  // The third member paid the first two deposits out of the last pot.
  expect(await late()).toEqual([50_000, 50_000, undefined])
  // Two late deposits of 50,000 are still with the group, though the last payout has ended the
  // circle.
  expect((await ask('arisan', 'list')).arisans[0].left).toBe(100_000)

  const { late: ofSecond } = await ask('arisan', 'round', rounds[1])
  const accountId = listBookCashAccounts(group.db)[0].id
  // The period ties the expense to one round. Without it the money counts for the earliest round
  // that still has something to pass on.
  const passOn = (period?: string) => {
    const how = { purpose: 'Serah dana arisan', accountId, noReceiptReason: 'langsung' }
    return recordVivovExpense(context, { amount: 50_000, fundId: ofSecond!.fundId!, period, ...how })
  }
  const passedOn = passOn(ofSecond!.period)
  expect(await late()).toEqual([50_000, undefined, undefined])
  await ask('cashbook', 'cancelExpense', passedOn, 'belum diserahkan')
  expect(await late()).toEqual([50_000, 50_000, undefined])
  // An expense that names no round.
  passOn()
  // The first round is settled, although the second was the one just put back.
  expect(await late()).toEqual([undefined, 50_000, undefined])
  passOn(ofSecond!.period)
  expect(await ask('arisan', 'detail', id)).toMatchObject({ left: 0 })
  expect(await late()).toEqual([undefined, undefined, undefined])
})

test('what the winner got of late deposits is not handed over again after a cancelled payout', async () => {
  const { context, db, ask } = group
  const { round, id } = firstRound([1, 2, 3])
  const payout = payOutArisanRound(context, round)
  payArisanDepositsInCash(context, round, houses)
  const { fundId, amount, period } = (await ask('arisan', 'round', round)).late!
  const accountId = listBookCashAccounts(db)[0].id
  const how = { purpose: 'Serah dana arisan', accountId, noReceiptReason: 'langsung' }
  recordVivovExpense(context, { amount, fundId: fundId!, period, ...how })

  await ask('cashbook', 'cancelExpense', payout, 'belum diserahkan')
  // The fund took in 200,000, but the winner already has 50,000 of it, so the new envelope holds
  // 150,000 again.
  expect(await ask('arisan', 'payoutQuestion', round)).toMatchObject({ passedOn: 50_000, envelope: 150_000 })
  payOutArisanRound(context, round)
  expect(balances()).toEqual({ total: 0 })
  expect((await ask('arisan', 'detail', id)).rounds[0].late).toBeUndefined()
})

test('the cut goes to the general fund, and comes back with a cancelled payout', async () => {
  // Four deposits make 200,000. The cut of 20,000 stays with the group, and the winner gets
  // 180,000.
  const { round, id } = firstRound([1, 2, 3, 4], { cut: 20_000 })
  const expense = payOutArisanRound(group.context, round)
  expect(paidOut(expense)?.amount).toBe(180_000)
  expect(balances()).toEqual({ total: 20_000, 'Kas umum': 20_000 })
  await group.ask('cashbook', 'cancelExpense', expense, 'salah hitung')
  // Both halves are undone together: if the cut stayed in the general fund, the arisan's fund
  // would be 20,000 short for the next payout.
  expect(balances()).toEqual({ total: 200_000, [FUND]: 200_000 })
  expect(listArisanRounds(group.db, id)[0]).toMatchObject({ status: 'TERJADWAL', payout_idr: 0 })
  payOutArisanRound(group.context, round)
  expect(listArisanRounds(group.db, id)[0]).toMatchObject({
    status: 'DISERAHKAN',
    payout_idr: 180_000,
    cut_idr: 20_000,
  })
})

test('a deposit that was cancelled can be paid again', () => {
  const { round } = firstRound([1])
  // The query needs no condition, since the one payer has made the only payment there is.
  cancelBillPayment(
    group.context,
    queryOne<{ id: string }>(group.db, 'SELECT id FROM bill_payments')!.id,
    'salah orang',
  )
  expect(payArisanDepositsInCash(group.context, round, [houses[0]])).toBe(1)
  expect(bills()[0].status).toBe('PAID')
  expect(balances().total).toBe(50_000)
})

test('in a fixed order turns are swapped with a reason, and the last payout ends the arisan', async () => {
  const { context, db } = group
  const { id, rounds, slots } = anArisan(context, houses.slice(0, 3), { order: 'URUT' })
  expect(() => drawArisanRound(context, rounds[0])).toThrow('Arisan ini memakai urutan tetap')
  expect(() => chooseArisanTurn(context, rounds[0], slots[2], ' ')).toThrow('Tulis alasan tukar giliran')
  // Slot 3 takes the first round and slot 1 gets the third in exchange, so each slot still has
  // exactly one turn.
  chooseArisanTurn(context, rounds[0], slots[2], 'butuh untuk sekolah')
  expect(turnsOf(id)).toEqual([3, 2, 1])
  const [, , last] = rounds.map(round => {
    issueArisanRoundDeposits(context, round)
    payArisanDepositsInCash(context, round, houses)
    return payOutArisanRound(context, round)
  })
  expect(loadArisan(db, id)).toMatchObject({ status: 'SELESAI', closed_at: expect.any(String) })
  // The last payout had closed the arisan, so cancelling it must open the arisan again, or its
  // round could not be finished.
  await group.ask('cashbook', 'cancelExpense', last, 'belum diserahkan')
  expect(loadArisan(db, id)).toMatchObject({ status: 'AKTIF', closed_at: null })
  // Slot 2 was paid in the second round and cannot take the reopened one as well.
  expect(() => chooseArisanTurn(context, rounds[2], slots[1], 'tukar')).toThrow(
    'Pilihan arisan tidak dikenal',
  )
})

test('only where the circle draws by hand is a winner entered without a draw', () => {
  const { context } = group
  const drawn = anArisan(context, houses)
  expect(() => chooseArisanTurn(context, drawn.rounds[0], drawn.slots[1])).toThrow('Kocok dulu putaran ini')
  const { id, rounds, slots } = anArisan(context, houses.slice(0, 2), { order: 'KOCOK_TERBUKA' })
  chooseArisanTurn(context, rounds[0], slots[1])
  expect(() => chooseArisanTurn(context, rounds[1], slots[1])).toThrow('Kocok dulu putaran ini')
  // No number is given, so the draw is left to chance, but slot 1 is the one candidate left and
  // the result is certain.
  drawArisanRound(context, rounds[1])
  expect(turnsOf(id)).toEqual([2, 1])
})

test('a circle that is running already: who has won is noted and out of the next draw, the food money is there', () => {
  const { context } = group
  const members = houses.slice(0, 4)
  const { rounds, slots } = anArisan(context, members, { firstOn: '2026-10-16', cut: 40_000 }) // the third meets today
  // The rounds go to slots 3, 1 and 4. Each pot is 200,000 less the cut of 40,000, so 160,000 is
  // paid out, and three cuts make the 120,000 in the general fund.
  for (const [place, winner] of [slots[2], slots[0], slots[3]].entries()) {
    issueArisanRoundDeposits(context, rounds[place])
    payArisanDepositsInCash(context, rounds[place], members)
    chooseArisanTurn(context, rounds[place], winner)
    expect(paidOut(payOutArisanRound(context, rounds[place]))?.amount).toBe(160_000)
  }
  expect(balances()).toEqual({ total: 120_000, 'Kas umum': 120_000 })
  expect(() => chooseArisanTurn(context, rounds[3], slots[1])).toThrow('Kocok dulu putaran ini')
  // Slot 2 is the only one that has not won, so the choice of 0 can reach no other.
  expect(drawArisanRound(context, rounds[3], 0).no).toBe(2)
})

test('a draw on an offline phone changes no payout; of two payouts the round names one that stands', async () => {
  const { id, round, rounds } = firstRound([1, 2, 3, 4])
  const { a, b } = await twoPhones(group)
  const first = payOutArisanRound(a.context, round)
  // This phone does not know of the payout yet, so its draw for slot 2 is accepted here. After the
  // sync the round keeps slot 1, to whom the money went.
  drawArisanRound(b.context, round, 1)
  await together(a, b)
  for (const { ask } of [a, b])
    expect(await ask('arisan', 'round', round)).toMatchObject({
      winner: { no: 1 },
      payout: 200_000,
      expenses: [{ id: first }],
    })

  issueArisanRoundDeposits(a.context, rounds[1])
  payArisanDepositsInCash(a.context, rounds[1], houses)
  await together(a, b)
  // Slot 1 has won, so the choices 0 and 1 give slot 2 on the first phone and slot 3 on the
  // second, and both pay a full pot.
  const [ofA, ofB] = [a, b].map(({ context }, choice) => {
    drawArisanRound(context, rounds[1], choice)
    return payOutArisanRound(context, rounds[1])
  })
  await together(a, b)
  expect((await a.ask('arisan', 'round', rounds[1])).expenses).toHaveLength(2)
  await b.ask('cashbook', 'cancelExpense', ofB, 'dua kali')
  await together(a, b)
  // With the second phone's expense cancelled, the round names the payout that stands, and the
  // turn goes with it to slot 2.
  expect(listArisanRounds(a.db, id)[1]).toMatchObject({ status: 'DISERAHKAN', payout_expense_id: ofA })
  expect(turnsOf(id).slice(0, 2)).toEqual([1, 2])
  expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
  const changes = a.db.connection.totalChanges()
  // Once the rounds agree with their payouts, another run writes nothing.
  reconcileArisanRounds(a.db)
  expect(a.db.connection.totalChanges()).toBe(changes)
})

test('an arisan typed on two phones: a payout that is cancelled before both know it leaves its round open', async () => {
  const { a, b } = await twoPhones(group)
  // The round ids are taken from the first phone and used on the second. That works because the
  // same arisan typed on both gets the same ids.
  const [{ rounds }] = [a, b].map(({ context }) => anArisan(context, houses.slice(0, 3)))
  issueArisanRoundDeposits(b.context, rounds[0])
  payArisanDepositsInCash(b.context, rounds[0], houses)
  drawArisanRound(b.context, rounds[0])
  const expense = payOutArisanRound(b.context, rounds[0])
  for (const { env } of [a, b, a]) await syncNow(env.syncService)
  await b.ask('cashbook', 'cancelExpense', expense, 'salah orang')
  await together(a, b)
  for (const { context, db } of [a, b]) {
    expect(listArisanRounds(db, loadArisanRound(db, rounds[0]).arisan_id)[0]).toMatchObject({
      status: 'TERJADWAL',
      payout_expense_id: null,
    })
    // A draw is refused for a round that was handed over, so this also shows that the round is
    // open on both phones.
    drawArisanRound(context, rounds[0])
  }
})

test('a payout that two offline phones corrected keeps its own winner', async () => {
  const { round, id } = firstRound([1, 2, 3, 4])
  const wrong = payOutArisanRound(group.context, round)
  const { a, b } = await twoPhones(group)
  let right = ''
  for (const [place, { context, ask }] of [a, b].entries()) {
    await ask('cashbook', 'cancelExpense', wrong, 'salah orang')
    // The first phone draws slot 2 and the second slot 1. `right` ends as the second phone's
    // payout, and after the sync the round must name that payout together with slot 1, not one
    // phone's payout with the other's winner.
    drawArisanRound(context, round, 1 - place)
    right = payOutArisanRound(context, round)
  }
  await together(a, b)
  expect(listArisanRounds(a.db, id)[0].payout_expense_id).toBe(right)
  expect(turnsOf(id)[0]).toBe(1)
})

test('two offline phones that hand two rounds over to one slot are told, and one payout can be taken back', async () => {
  const { round, rounds } = firstRound([1, 2, 3, 4])
  issueArisanRoundDeposits(group.context, rounds[1])
  payArisanDepositsInCash(group.context, rounds[1], houses)
  const { a, b } = await twoPhones(group)
  payOutArisanRound(a.context, round)
  // On this phone slot 2 now has the first round, which frees slot 1 to win the second. The first
  // phone has meanwhile paid the first round to slot 1.
  drawArisanRound(b.context, round, 1)
  drawArisanRound(b.context, rounds[1], 0)
  const second = payOutArisanRound(b.context, rounds[1])
  await together(a, b)
  const warnings = () =>
    Promise.all([round, rounds[1]].map(async id => (await a.ask('arisan', 'round', id)).alsoPaidIn))
  // Each round names the other round in which its winner was paid too.
  expect(await warnings()).toEqual([[2], [1]])
  await a.ask('cashbook', 'cancelExpense', second, 'sudah dapat')
  expect(await warnings()).toEqual([[], []])
  // Slot 1 keeps its first payout and is out of this draw, so slot 2 is first among the
  // candidates.
  expect(drawArisanRound(a.context, rounds[1], 0).no).toBe(2)
})
