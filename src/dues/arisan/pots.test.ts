/*
 * Checks what a winner gets from a pot when purchases, cancellations, late deposits, loans and a
 * second phone come between. The helpers set up a circle, bill and collect a round, and spend from
 * its fund; the tests then compare the planned envelope, the late money and the balances with sums
 * worked out by hand. The first test plays ten rounds at random beside its own simple bookkeeping,
 * and the others each follow one case with fixed amounts.
 */
import { expect, test } from 'vitest'
import { totalOf } from '../../shared/numbers'
import { addMonthsToKey } from '../../shared/periods'
import { anArisan } from '../../testing/arisan'
import { together, twoPhones } from '../../testing/connected'
import { aGroup, moveClock, type TestGroup } from '../../testing/group'
import { randomNumbers } from '../../testing/random'
import type { TypedExpense } from '../cashbook/answers/expense-check'
import { recordVivovExpense } from '../cashbook/expenses'
import { computeVivovBalances } from '../ledger/balances'
import { generalFundId, listBookCashAccounts } from '../ledger/funds'
import { readPastedList, saveMembersFromPaste } from '../members/lists/paste-members'
import { loadArisan, loadRoundOfArisan } from './arisans'
import type { ArisanDraft } from './create-arisan'
import { issueArisanRoundDeposits, payArisanDepositsInCash } from './deposits'
import { payOutArisanRound, planArisanPayout } from './payouts'
import { readPots } from './pots'

/**
 * A circle can have ten members at most, since aCircle takes its members from the front of this
 * list.
 */
const names = ['Ani', 'Budi', 'Citra', 'Dewi', 'Endang', 'Fitri', 'Gita', 'Hesti', 'Indah', 'Juwita']

/** A circle inside a club, in which each of these pays 100,000 and the first has the first turn. */
async function aCircle(size: number, terms: Partial<ArisanDraft> = {}) {
  const group = await aGroup({ kind: 'KOMUNITAS' })
  const pasted = readPastedList(group.context, names.slice(0, size).join('\n'))
  const members = saveMembersFromPaste(group.context, pasted.rows)
  // The terms are spread last, so a test can replace the amount and the order as well as add a
  // cut.
  return { group, members, ...anArisan(group.context, members, { amount: 100_000, order: 'URUT', ...terms }) }
}

/**
 * Just what the helpers need, so that they work for a whole group and for either of two phones.
 */
type Phone = Pick<TestGroup, 'context' | 'db'>

/** From the arisan's fund, in cash. */
const spend = ({ context, db }: Phone, arisanId: string, amount: number, purpose = 'Konsumsi rapat') =>
  recordVivovExpense(context, {
    amount,
    purpose,
    fundId: loadArisan(db, arisanId).fund_id!,
    accountId: listBookCashAccounts(db)[0].id,
    noReceiptReason: 'dari pasar',
  })

/**
 * Planning writes nothing, so a test can ask for this again after each change. It throws where the
 * pot can't be paid out.
 */
const envelopeOf = ({ db }: Phone, round: string): number =>
  planArisanPayout(db, loadRoundOfArisan(db, round)).envelope

/**
 * Bills must be issued first, because cash is taken only for issued bills. All participants are
 * billed, but only the payers pay; the others' bills stay open.
 */
function collect({ context }: Phone, round: string, payers: readonly string[]): void {
  issueArisanRoundDeposits(context, round)
  payArisanDepositsInCash(context, round, payers)
}

// Even seeds play with a cut of 30,000 and odd ones without, as the two differ in who bears a
// purchase.
test.each([1, 2, 3, 4])('ten rounds beside a notebook that knows whose each rupiah is (%i)', async seed => {
  const cut = seed % 2 === 0 ? 30_000 : 0
  const { group, members, id, rounds } = await aCircle(10, { cut })
  const { context, db, ask } = group
  const random = randomNumbers(seed)
  const isSo = (chance: number) => random() < chance
  const some = (chance: number) => members.filter(() => isSo(chance))

  // One page for each round: who paid, the purchases by their expense id, what the winner got so
  // far, and what came in after the handover and still waits to be passed on.
  const notebook = rounds.map(round => ({
    round,
    payers: new Set<string>(),
    bought: new Map<string, number>(),
    got: 0,
    waiting: 0,
  }))
  type Page = (typeof notebook)[number]
  // A cancelled payout sets got back to 0, which opens the page again.
  const isOver = ({ got }: Page) => got > 0
  const costs = ({ bought }: Page) => totalOf(bought.values())

  // Whoever has paid already is left out, or the notebook would count a deposit twice. After the
  // handover a deposit belongs to that round's winner, so it waits.
  function pay(page: Page, payers: readonly string[]) {
    const news = payers.filter(payer => !page.payers.has(payer))
    collect(group, page.round, news)
    for (const payer of news) page.payers.add(payer)
    if (isOver(page)) page.waiting += news.length * 100_000
  }
  function buy({ bought }: Page) {
    const amount = Math.ceil(random() * 6) * 10_000
    bought.set(spend(group, id, amount), amount)
  }
  // Takes the oldest purchase, as a Map keeps the order of insertion. If the pot is already handed
  // over, the winner had borne the cost, so the money now waits for them.
  async function cancelPurchase(page: Page) {
    const [expense, amount] = [...page.bought][0] ?? []
    if (!expense) return
    await ask('cashbook', 'cancelExpense', expense, 'dicatat dua kali')
    page.bought.delete(expense)
    if (isOver(page)) page.waiting += amount
  }
  // Purchases use up the cut before they touch the winner's share. With 8 payers and a cut of
  // 30,000, purchases of 20,000 leave 770,000, and purchases of 50,000 leave 750,000.
  function handOver(page: Page) {
    page.got = page.payers.size * 100_000 - Math.max(costs(page), cut)
    expect(envelopeOf(group, page.round)).toBe(page.got)
    return payOutArisanRound(context, page.round)
  }
  // The expense names the round's period, by which the pots know that this late money has gone
  // out.
  async function passOn(page: Page) {
    const { late } = await ask('arisan', 'round', page.round)
    const { amount, period, fundId } = late!
    const accountId = listBookCashAccounts(db)[0].id
    const how = { purpose: 'Serah dana arisan', accountId, noReceiptReason: 'langsung' }
    recordVivovExpense(context, { amount, period, fundId: fundId!, ...how })
    page.got += amount
    page.waiting = 0
  }

  for (const [place, page] of notebook.entries()) {
    moveClock(`${addMonthsToKey('2025-02', place)}-10`)
    const next = notebook[place + 1]
    if (isSo(0.4)) buy(page) // before anybody has paid
    pay(page, some(0.8))
    if (isSo(0.4)) buy(page)
    if (next && isSo(0.3)) pay(next, some(0.2))
    if (isSo(0.2)) await cancelPurchase(page)
    // In this order of turns the member at this place wins. Any bill of theirs still open, even
    // one for the next round, would be deducted and make the envelope smaller than the notebook's.
    // What they pay for earlier rounds counts there as late.
    for (const billed of notebook.slice(0, place + 2)) pay(billed, [members[place]]) // the winner owes nothing
    const payout = handOver(page)
    if (isSo(0.3)) {
      await ask('cashbook', 'cancelExpense', payout, 'salah orang')
      page.got = 0
      if (isSo(0.5)) buy(page)
      handOver(page)
    }
    // Not with a cut: a purchase of 20,000 within a cut of 30,000 cost the winner nothing, so
    // cancelling it would not leave 20,000 waiting for them.
    if (cut === 0 && isSo(0.3)) await cancelPurchase(page)
    for (const past of notebook.filter(isOver)) if (isSo(0.4)) pay(past, some(0.5))

    const pots = readPots(db, loadArisan(db, id))
    expect(rounds.map(round => pots.get(round)!.late)).toEqual(notebook.map(({ waiting }) => waiting))
    for (const past of notebook) if (past.waiting > 0 && isSo(0.5)) await passOn(past)
    const { funds, total } = computeVivovBalances(db)
    // The cash left is all deposits less the purchases that stand and what the winners got.
    expect(total).toBe(totalOf(notebook.map(p => p.payers.size * 100_000 - costs(p) - p.got)))
    // Only the part of the cut that no purchase used reaches the general fund: 10,000 of 30,000
    // after buying for 20,000.
    const kept = notebook.filter(isOver).map(past => Math.max(cut - costs(past), 0))
    expect(funds[0]).toMatchObject({ name: 'Kas umum', balance: totalOf(kept) })
  }
})

test('a pot that was handed over by "Uang keluar" is refused until that is cancelled, and no other', async () => {
  const { group, members, id, rounds } = await aCircle(4)
  const { context, ask } = group
  collect(group, rounds[0], members)
  const byHand = spend(group, id, 360_000, 'Serah dana arisan') // what was bought for 40,000 isn't noted
  // The expense typed by hand names no round, so the pot has to be recognised as gone from the
  // fund's money.
  const isRefused = (round: string) =>
    expect(() => payOutArisanRound(context, round)).toThrow('Uang putaran ini sudah keluar dari kas.')
  isRefused(rounds[0])
  // The fund now holds a full second pot, which must go to its own winner and not make the first
  // round payable again.
  collect(group, rounds[1], members)
  payOutArisanRound(context, rounds[1])
  isRefused(rounds[0])
  await ask('cashbook', 'cancelExpense', byHand, 'dicatat di putarannya')
  expect(envelopeOf(group, rounds[0])).toBe(400_000)

  const twice = spend(group, id, 400_000, 'Serah dana arisan')
  isRefused(rounds[0])
  await ask('cashbook', 'cancelExpense', twice, 'dua kali')
  payOutArisanRound(context, rounds[0])
  // Two pots of 400,000 came in and each went out once.
  expect(computeVivovBalances(group.db).total).toBe(0)
})

test('whoever types a pot as any other expense reads where it is handed over; who shops, or passes money on, does not', async () => {
  const { group, id } = await aCircle(4)
  // 200,000 is half of what four members pay in a round; below, one rupiah less no longer counts
  // as a pot.
  const ofCircle = { fundId: loadArisan(group.db, id).fund_id!, amount: 200_000, category: 'LAIN' } as const
  const looksLikePot = async (changes: Partial<TypedExpense>) =>
    (await group.ask('cashbook', 'checkExpense', { ...ofCircle, hasPhoto: false, ...changes })).potsPlace !==
    undefined
  const general = { fundId: '' }
  expect(await looksLikePot({})).toBe(true)
  expect(await looksLikePot({ ...general, purpose: 'Arisan Bu Yati' })).toBe(true)
  expect(await looksLikePot({ ...general, purpose: 'Lampu jalan' })).toBe(false)
  expect(await looksLikePot({ amount: 199_999 })).toBe(false)
  expect(await looksLikePot({ category: 'KONSUMSI' })).toBe(false)
  expect(await looksLikePot({ period: 'A:K-1' })).toBe(false)
})

test('what another phone had bought before a payout that knew nothing of it is not taken from the next winner', async () => {
  const { group, members, id, rounds } = await aCircle(4)
  collect(group, rounds[0], members)
  const { a, b } = await twoPhones(group)
  moveClock('2025-02-10')
  // The other phone doesn't know of this when it pays out the full 400,000 a day later, so the
  // fund ends up 40,000 short.
  spend(b, id, 40_000)
  moveClock('2025-02-11')
  payOutArisanRound(a.context, rounds[0])
  await together(a, b)
  collect(a, rounds[1], members)
  spend(a, id, 30_000)
  await together(a, b)
  // Only the 30,000 bought in the second round is taken off its 400,000. Charging the earlier
  // 40,000 as well would give 330,000.
  expect([a, b].map(phone => envelopeOf(phone, rounds[1]))).toEqual([370_000, 370_000])
})

test('other money of the circle pays for what is bought, before any pot does', async () => {
  const { group, members, id, rounds } = await aCircle(4)
  const { context, db, ask } = group
  const { fund_id } = loadArisan(db, id)
  const accountId = listBookCashAccounts(db)[0].id
  await ask('cashbook', 'saveOpeningBalances', { [accountId]: 500_000 }, { [fund_id!]: 500_000 })
  collect(group, rounds[0], members)
  // The 500,000 from before covers this, so the pot stays whole. The next purchase brings the
  // total to 520,000, and the pot bears the 20,000 beyond it.
  spend(group, id, 450_000)
  expect(envelopeOf(group, rounds[0])).toBe(400_000)
  spend(group, id, 70_000)
  expect(envelopeOf(group, rounds[0])).toBe(380_000)
  payOutArisanRound(context, rounds[0])
  expect(computeVivovBalances(db).total).toBe(0)
})

test('what a pot has paid for can still be cancelled, and its loan comes back once', async () => {
  const { group, members, id, rounds } = await aCircle(4)
  const { context, db, ask } = group
  const [{ id: accountId }] = listBookCashAccounts(db)
  await ask('cashbook', 'saveOpeningBalances', { [accountId]: 100_000 }, { [generalFundId(db)!]: 100_000 })
  // Nobody has paid yet, so this is bought with money lent by the general fund. The payout of
  // 360,000 then returns the loan.
  const bought = spend(group, id, 40_000)
  collect(group, rounds[0], members)
  payOutArisanRound(context, rounds[0])
  await ask('cashbook', 'cancelExpense', bought, 'tidak jadi')
  const { fund_id } = loadArisan(db, id)
  const { funds } = computeVivovBalances(db)
  // What is left is the cancelled purchase's 40,000. Returning the loan a second time would bring
  // this to 0.
  expect(funds.find(fund => fund.id === fund_id)?.balance).toBe(40_000)
})

test('a payout that is made anew after later ones pays for what was bought before it', async () => {
  const { group, members, id, rounds } = await aCircle(4)
  // The purchase falls between the first round's deposits and its payout, and the second round is
  // paid out before the first payout is cancelled.
  const [first] = rounds.slice(0, 2).map((round, place) => {
    moveClock(`2025-0${place + 2}-10`)
    collect(group, round, members)
    if (place === 0) spend(group, id, 40_000)
    return payOutArisanRound(group.context, round)
  })
  await group.ask('cashbook', 'cancelExpense', first, 'salah orang')
  // The 40,000 still belongs to the first round, although a later pot has been handed over since.
  expect(envelopeOf(group, rounds[0])).toBe(360_000)
})
