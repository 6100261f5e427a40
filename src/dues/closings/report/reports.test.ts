/*
 * Checks which period's report tells a piece of money, and that balances carry over from one
 * report to the next. The tests move a fake clock, record money through the real services, publish
 * some periods and then read the reports. A published period answers with its stored snapshot,
 * while an open one is worked out from the books at that moment. The order of clock moves, records
 * and closings is therefore what is being tested, and swapping two such lines changes the expected
 * figures.
 */
import { expect, test } from 'vitest'
import { generateDueDuesInvoices } from '../../../billing/schedules/schedule-runs'
import { execute, insertRow, queryAll, queryOne } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import { refundSale } from '../../../sales/corrections/refund'
import { runVivovSetup } from '../../../setup/first-setup'
import { aGroup, moveClock } from '../../../testing/group'
import { createArisanGroup, switchGroupLocation } from '../../arisan/arisan-group'
import { issueReadyBills } from '../../bills/issue-bills'
import { payMemberInvoices } from '../../bills/pay-member-invoices'
import { cancelVivovExpense } from '../../cashbook/expenses'
import { moveBetweenFunds } from '../../cashbook/fund-moves'
import { transferBetweenCashAccounts } from '../../cashbook/funds-and-accounts'
import { recordOtherIncome } from '../../cashbook/other-income'
import { createCampaign } from '../../community/campaigns/create-campaign'
import { recordCampaignDonation } from '../../community/campaigns/donations'
import { finishCampaign } from '../../community/campaigns/end-campaign'
import { listActiveFunds } from '../../ledger/funds'
import { loadReportPeriods } from '../answers/cash-reports'
import { publishClosing } from '../closing-steps'
import { APRIL, aGroupAfterApril, skipping } from '../testing'
import { loadClosingReport, yearlyCashReport } from './reports'

test('what reaches a closed month later is told once, in the next report, and no month is skipped', async () => {
  const g = await aGroupAfterApril()
  const { treasurer } = g
  const move = { fromId: g.general, toId: g.other, amount: 7000, reason: 'santunan' }
  // The count is 5,000 short: April ends on 1,645,000 where the books alone say 1,650,000, and May
  // has to open with the counted sum.
  publishClosing(treasurer, APRIL, { count: g.shortCount, ...skipping })
  // From here on money is dated in April although April is already published. Its snapshot can't
  // change, so the next report must take this up.
  moveClock('2024-04-29')
  g.earn(30_000)
  moveBetweenFunds(treasurer, move)
  moveClock('2024-05-10')
  // The expense belongs to April but its cancellation is dated in May. That makes it a "Koreksi"
  // of April, unlike the income above, which carries an April date itself and is told as
  // "Susulan".
  cancelVivovExpense(treasurer, g.copies, 'salah catat')
  transferBetweenCashAccounts(treasurer, {
    fromAccountId: g.cash,
    toAccountId: g.bank,
    amount: 9000,
    note: '',
  })
  moveClock('2024-07-01')
  // June is over and July has just begun, yet both are refused for the same reason: May lies
  // unpublished between them and April.
  for (const later of ['2024-06', '2024-07'])
    expect(() => loadClosingReport(treasurer, later)).toThrow('Tutup buku Mei 2024 dulu')
  expect(loadReportPeriods(treasurer).periods).toMatchObject([
    { period: '2024-06', isDue: false },
    { period: '2024-05', isDue: true },
    { period: APRIL, stage: 'published' },
  ])

  publishClosing(treasurer, '2024-05', skipping)
  // 1,645,000 + 30,000 + 50,000 = 1,725,000. The fund move and the transfer shift money within the
  // group, so they stand in their own lists and not in the total. Only the move is late, as it is
  // dated 29 April.
  expect(loadClosingReport(treasurer, '2024-05')).toMatchObject({
    opening: { total: 1_645_000 },
    in: {
      groups: [
        { label: 'Susulan April 2024', amount: 30_000, count: 1 },
        { label: 'Koreksi April 2024', amount: 50_000, count: 1 },
      ],
    },
    moves: [{ from: 'Kas umum', to: 'Dana sosial', late: true }],
    transfers: [{ from: 'Kas Bendahara', to: 'BRI', late: false }],
    diff: null,
    closing: { total: 1_725_000 },
  })
  // The book splits money otherwise once its shares have changed; it is the same money.
  execute(g.db, "UPDATE vivov_cash_links SET deleted_at = at WHERE fee_code LIKE 'IN:%'")
  // An empty `ids` shows that June accounts for no entry of the book: what May has told isn't told
  // again under new shares.
  expect(loadClosingReport(treasurer, '2024-06')).toMatchObject({ ids: [], closing: { total: 1_725_000 } })
})

test('the first report opens with all that came before it; a year tells its months', async () => {
  const g = await aGroupAfterApril()
  g.spend(2000)
  moveClock('2024-06-01')
  // Recorded before May is published but dated 1 June, so it must stay out of May's income and
  // appear in June's.
  g.earn(500)
  publishClosing(g.treasurer, '2024-05', skipping)
  const may = loadClosingReport(g.treasurer, '2024-05')
  // With no earlier report, the opening takes in April's 150,000 net: 1,500,000 + 200,000 - 50,000
  // = 1,650,000. Spending 2,000 in May leaves 1,648,000.
  expect([may.opening.total, may.in.total, may.closing.total]).toEqual([1_650_000, 0, 1_648_000])
  expect(loadClosingReport(g.treasurer, '2024-06').in.groups).toEqual([
    { label: 'Sumbangan', amount: 500, count: 1 },
  ])
  const { opening, months } = yearlyCashReport(g.treasurer, 2024)
  expect(opening.total).toBe(1_500_000)
  // Months count from 0, so the slice runs from March to June. March shows that a month without
  // money is still listed, with zeros.
  expect(months?.slice(2, 6).map(month => [month.label, month.in, month.out])).toEqual([
    ['Mar', 0, 0],
    ['Apr', 200_000, 50_000],
    ['Mei', 0, 2000],
    ['Jun', 500, 0],
  ])
})

test('a year adds up its own money alone, to the minute in which it ends', async () => {
  const g = await aGroupAfterApril()
  // Ten minutes before and after the turn of the year, by the group's own clock. The payments
  // differ in number (2, 3 and 4), so a sum that takes in the wrong year can't come out right by
  // chance.
  for (const [time, payments] of [
    ['2024-12-31T23:50', 2],
    ['2025-01-01T00:10', 3],
    ['2026-02-01', 4],
  ] as const) {
    moveClock(time)
    for (let n = 0; n < payments; n++) g.earn(500)
  }
  const [before, year] = [2024, 2025].map(year => yearlyCashReport(g.treasurer, year))
  // 1,650,000 + 2 × 500 = 1,651,000 to open with, then 3 × 500 = 1,500 makes 1,652,500. The four
  // payments of 2026 are in neither sum. No period is closed here: a year is added up without
  // that.
  expect(year).toMatchObject({
    opening: { total: 1_651_000 },
    in: { total: 1500, groups: [{ label: 'Sumbangan', amount: 1500, count: 3 }] },
    closing: { total: 1_652_500 },
  })
  expect(year.opening).toEqual(before.closing)
  expect(year.months?.[0]).toMatchObject({ in: 1500, out: 0 })
})

test('the purposes of one day stand in the same order every week', async () => {
  const g = await aGroupAfterApril()
  // Equal amounts, recorded in an order other than the expected one, so neither the sums nor the
  // order of entry can produce the list below, which is sorted by label. Week 18 of 2024 runs from
  // 29 April to 5 May.
  for (const kind of ['SUMBANGAN', 'BUNGA_BANK', 'SEWA_ALAT', 'BAZAR']) g.earn(1000, kind)
  expect(loadClosingReport(g.treasurer, '2024-W18').in.groups.map(({ label }) => label)).toEqual([
    'Bunga bank',
    'Hasil bazar',
    'Sewa tenda dan kursi',
    'Sumbangan',
  ])
})

test('months that are closed after a later one still tell their money, and wait for none between them', async () => {
  const { treasurer } = await aGroupAfterApril()
  moveClock('2024-06-01')
  // May goes first. Once a report of the same kind is published, earlier months may be closed in
  // any order: February doesn't wait for March, nor April for either. April must then end on the
  // sum with which May opened.
  for (const month of ['2024-05', '2024-02', APRIL]) publishClosing(treasurer, month, skipping)
  expect(loadClosingReport(treasurer, APRIL)).toMatchObject({
    in: { total: 200_000 },
    closing: { total: loadClosingReport(treasurer, '2024-05').opening.total },
  })
})

test('money that another phone took before an empty first report is told after it, also once its month is closed', async () => {
  const { db, context } = await aGroup()
  moveClock('2025-03-03')
  publishClosing(context, '2025-02', skipping)
  // The clock goes back to imitate an entry that arrives late: dated in January, but unknown when
  // February was published with an empty book. January is closed only afterwards, and the 70,000
  // must still reach March's closing balance.
  moveClock('2025-01-20')
  const [{ id: fundId }] = listActiveFunds(db)
  recordOtherIncome(context, { requestKey: 'x', amount: 70_000, fundId, kind: 'LAIN', method: 'CASH' })
  moveClock('2025-04-03')
  publishClosing(context, '2025-01', skipping)
  expect(loadClosingReport(context, '2025-03').closing.total).toBe(70_000)
})

test('a month counts its bills, reliefs and campaigns, and warns of a fund below 0', async () => {
  const { db, context } = await aGroup()
  const fees = [{ code: 'keamanan', prices: { DIHUNI: 50_000 } }]
  runVivovSetup(context, {
    address: '',
    area: '',
    fees,
    houses: [{ block: 'A', first: 1, last: 3 }],
    startMonth: '2025-01',
  })
  issueReadyBills(context, generateDueDuesInvoices(context))
  const bills = queryAll<{ id: string }>(db, 'SELECT id FROM bill_invoices')
  // Bills of 50,000 each: 60,000 pays the first and leaves 10,000 over, 20,000 pays part of the
  // second, and the third gets nothing. That gives `paid`, `part` and `unpaid` one bill each.
  for (const [index, amount] of [60_000, 20_000].entries())
    payMemberInvoices(context, { invoiceIds: [bills[index].id], amount, method: 'CASH', key: `pay-${index}` })
  const stamps = { created_at: 'x', updated_at: 'x' }
  const [{ id: member_id }] = queryAll<{ id: string }>(db, 'SELECT id FROM vivov_members')
  // A relief counts up to and including its last month: the one that ends in December is out, the
  // one that ends in January is in, hence `reliefs: 1`.
  for (const until_period of ['2024-12', '2025-01'])
    insertRow(db, 'vivov_reliefs', {
      id: until_period,
      member_id,
      fee_code: 'keamanan',
      mode: 'FREE',
      reason: 'sakit',
      status: 'DISETUJUI',
      until_period,
      ...stamps,
    })
  // The times are UTC and sit close to midnight. On a clock seven hours ahead, 16:00Z is still the
  // last day of the month and 18:00Z already the first of the next. So "Desember" closed before
  // January began, and "Februari" started after it ended.
  for (const [name, created_at, closed_at] of [
    ['Desember', '2024-12-01T05:00:00.000Z', '2024-12-31T16:00:00.000Z'],
    ['Januari', '2024-12-02T05:00:00.000Z', '2024-12-31T18:00:00.000Z'],
    ['Januari dan Februari', '2025-01-31T16:00:00.000Z', '2025-02-20T18:00:00.000Z'],
    ['Februari', '2025-01-31T18:00:00.000Z', '2025-02-20T18:00:00.000Z'],
  ])
    insertRow(db, 'vivov_campaigns', {
      id: name,
      code: name,
      name,
      location_id: requireStoreLocationId(db),
      status: 'SELESAI',
      ...stamps,
      created_at,
      closed_at,
    })
  const { funds } = loadClosingReport(context, '2025-01').closing
  const empty = funds.find(({ amount }) => amount === 0)!
  // Takes 50,000 out of a fund that holds 0, which leaves it at -50,000 and brings up the warning.
  // The total of all funds stays the same.
  insertRow(db, 'vivov_fund_moves', {
    id: 'm',
    from_fund_id: empty.id,
    to_fund_id: funds.find(fund => fund !== empty)!.id,
    amount_idr: 50_000,
    reason: 'pinjam',
    at: '2025-01-10T05:00:00.000Z',
    ...stamps,
  })

  const report = loadClosingReport(context, '2025-01')
  expect(report).toMatchObject({
    members: { group: 'Vivov warga', paid: 1, part: 1, unpaid: 1, of: 3, word: 'rumah' },
    reliefs: 1,
    campaigns: ['Januari dan Februari', 'Januari'].map(name => ({ name, collected: 0, target: 0 })),
    warnings: [`Saldo ${empty.name} minus Rp50.000`],
  })
  expect(report.closing.funds.at(-1)).toEqual({ id: 'TITIPAN', name: 'Titipan warga', amount: 10_000 })
  // A week has no dues bills of its own, so the same data gives no members and no reliefs.
  expect(loadClosingReport(context, '2025-W02')).toMatchObject({ members: null, reliefs: 0 })
  switchGroupLocation(db, createArisanGroup(context, 'Arisan PKK'))
  // After the switch the report covers the arisan group alone, and nothing of the neighbourhood
  // may show through.
  expect(loadClosingReport(context, '2025-01')).toMatchObject({ members: null, reliefs: 0, campaigns: [] })
})

test('a report tells what a campaign had collected by the end of its period', async () => {
  const { db, context } = await aGroup()
  const campaignId = createCampaign(context, { name: 'Santunan', purpose: 'Untuk warga', mandatory: false })
  const give = (key: string, amount: number) =>
    recordCampaignDonation(context, { campaignId, key, amount, method: 'CASH' })
  give('january', 50_000)
  const wrong = give('wrong', 30_000)
  moveClock('2025-02-10')
  give('february', 20_000)
  // A refund names sale items, while `give` answers the id of the contribution, so the sale behind
  // the gift is looked up first.
  const item = queryOne<{ id: string; saleId: string }>(
    db,
    'SELECT i.id, i.sale_id AS saleId FROM vivov_contributions g JOIN sale_items i USING (sale_id) WHERE g.id = ?',
    [wrong],
  )!
  const lines = [{ saleItemId: item.id, qtyMilli: 1000, restock: false }]
  const refund = {
    idempotencyKey: 'wrong-gift',
    saleId: item.saleId,
    lines,
    method: 'CASH',
    reason: 'salah catat',
  } as const
  refundSale(context, refund)
  finishCampaign(context, campaignId)
  moveClock('2025-03-10')
  const collected = (period: string) =>
    loadClosingReport(context, period).campaigns.map(line => line.collected)
  // January has 50,000 + 30,000 = 80,000, the wrong gift included. February adds 20,000 and loses
  // the refunded 30,000, which makes 70,000. December comes before the campaign began and March
  // after it was finished, so neither lists it.
  expect(['2024-12', '2025-01', '2025-02', '2025-03'].map(collected)).toEqual([[], [80_000], [70_000], []])
})
