/*
 * Follows campaigns from creation through bills or gifts to their finish, cancellation or
 * leftover, mostly on one small street set up by a shared fixture. The tests act through the
 * services and then compare the places where the same money shows up: the progress line, the
 * campaign's fund and the closing report. The clock stands in January 2025, on which the due
 * dates, the report month and the years in fund names depend. Amounts are small round rupiah, so
 * sums can be checked by hand.
 */
import { expect, test } from 'vitest'
import { addInvoiceLine } from '../../../billing/edit-invoice'
import { generateDueDuesInvoices } from '../../../billing/schedules/schedule-runs'
import { settleInvoice } from '../../../billing/settle-invoice'
import { queryAll, queryOne, updateRows } from '../../../core/database'
import type { Row } from '../../../core/schema/rows'
import { putSetting } from '../../../core/settings'
import { saveSyncSettings } from '../../../core/sync-settings'
import { nowIso } from '../../../core/time'
import { ensureMemberTrackCodes } from '../../../group/link-info'
import { PUBLIC_BASE_SETTING } from '../../../group/resident-links'
import { refundSale } from '../../../sales/corrections/refund'
import { voidSale } from '../../../sales/corrections/void'
import { runVivovSetup } from '../../../setup/first-setup'
import { aGroup, moveClock } from '../../../testing/group'
import { issueReadyBills } from '../../bills/issue-bills'
import { payMemberInvoices } from '../../bills/pay-member-invoices'
import { setCollectorBlocks } from '../../cashbook/collectors/collectors'
import { loadCollectRound } from '../../cashbook/collectors/houses-to-collect'
import { buildHandoverSnapshot } from '../../closings/officers/handover-snapshot'
import { loadClosingReport } from '../../closings/report/reports'
import { fundBalance } from '../../ledger/balances'
import { insertFundMove } from '../../ledger/fund-moves'
import { generalFundId, listActiveFunds } from '../../ledger/funds'
import { loadVivovMembers } from '../../members/members'
import { createMemberFromForm } from '../../members/save-member'
import { requireCampaign } from './campaigns'
import { type CampaignDraft, createCampaign } from './create-campaign'
import { type Donation, recordCampaignDonation } from './donations'
import { cancelCampaign, finishCampaign, moveCampaignLeftover } from './end-campaign'
import { buildCampaignInvites } from './invitations'

/** Houses A-1, C-1, C-2 and C-10, and a collector for block A. */
async function aStreet() {
  const group = await aGroup()
  const { db, context, as, ask } = group
  runVivovSetup(context, {
    address: '',
    area: '',
    fees: [{ code: 'keamanan', prices: { DIHUNI: 50_000 } }],
    houses: [{ block: 'A', first: 1, last: 1 }],
    startMonth: '2025-01',
  })
  // Created out of order on purpose of the bill test: C-10, C-2, then C-1. Neither this order nor
  // plain text order (C-1, C-10, C-2) matches the order expected there.
  for (const code of ['C-10', 'C-2']) createMemberFromForm(context, { code, name: 'Tini' })
  createMemberFromForm(context, { code: 'C-1', name: 'Budi', phone: '081234567890' })
  const collector = as('PETUGAS')
  setCollectorBlocks(context, collector.user.id, ['A'])
  // By code, as they are at the start; later changes to a member don't show up here.
  const members = Object.fromEntries(loadVivovMembers(db).map(member => [member.code, member]))
  const voluntary: CampaignDraft = {
    name: 'Santunan duka',
    purpose: 'Untuk keluarga Pak Ali',
    mandatory: false,
  }
  // Valid as it stands, so that a test can spoil one field. The spaces around the name are
  // trimmed, the lower-case c has to match block C, and the due date is the earliest that is
  // accepted: the day before it is refused further down.
  const mandatory: CampaignDraft = {
    name: ' Vivov HUT RI ',
    purpose: 'Untuk lomba',
    mandatory: true,
    classPrices: { [members['C-1'].classId!]: 25_000 },
    targetIdr: 100_000,
    target: { mode: 'BLOK', blocks: ['c'] },
    dueOn: '2025-01-10',
  }
  // Gives each gift a key of its own, because a repeated key returns the earlier gift instead of
  // recording another. A test that wants the repetition passes its own key.
  let gifts = 0
  const give = (campaignId: string, gift: Partial<Donation>, officer = context) =>
    recordCampaignDonation(officer, {
      campaignId,
      key: `gift-${gifts++}`,
      amount: 10_000,
      method: 'CASH',
      ...gift,
    })
  const page = (id: string) => ask('campaigns', 'detail', id)
  return { ...group, collector, members, voluntary, mandatory, give, page }
}

test('a mandatory campaign bills its houses into a fund of its own; its end takes only the drafts', async () => {
  const { db, context, members, mandatory, page } = await aStreet()
  // Monthly bills made first, so that there is something the cancellation below could wrongly
  // remove.
  const monthly = generateDueDuesInvoices(context)
  const id = createCampaign(context, mandatory)
  const { campaign, bills = [] } = await page(id)
  expect(campaign).toMatchObject({ code: 'hutri', name: 'Vivov HUT RI' })
  expect(listActiveFunds(db).at(-1)).toEqual({
    id: campaign.fundId,
    name: 'Dana HUT RI',
    kind: 'TERIKAT',
    target: 100_000,
  })
  // House numbers sort as numbers, so C2 comes before C10.
  expect(bills.map(({ number, status, subtotal }) => [number, status, subtotal])).toEqual(
    ['C1', 'C2', 'C10'].map(house => [`${house}-HUTRI`, 'READY', 25_000]),
  )
  // Bills that are still READY don't count, so even the number of houses is 0 until they are
  // issued.
  expect(campaign.progress.text).toBe('Terkumpul Rp0 dari Rp100.000 · 0 dari 0 rumah')

  const [first] = issueReadyBills(
    context,
    bills.map(bill => bill.id),
  )
  payMemberInvoices(context, {
    memberId: members['C-1'].id,
    invoiceIds: [first],
    amount: 25_000,
    method: 'CASH',
    key: 'a',
  })
  expect((await page(id)).campaign.progress.text).toBe('Terkumpul Rp25.000 dari Rp100.000 · 1 dari 3 rumah')
  expect(fundBalance(db, campaign.fundId!)).toBe(25_000)

  // The same draft once more: the name may repeat, but the code gets a number, hutri2.
  const second = await page(createCampaign(context, mandatory))
  expect(second.campaign.code).toBe('hutri2')
  // One bill is issued and two stay drafts, and the cancellation has to treat them differently.
  const [kept, ...drafts] = second.bills!.map(bill => bill.id)
  issueReadyBills(context, [kept])
  const version = () =>
    queryOne<{ version: number }>(db, 'SELECT version FROM bill_invoices WHERE id = ?', [drafts[0]])!.version
  // Read before the refused attempt, so the single step up checked below also shows that the
  // refusal touched nothing.
  const before = version()
  // Trimmed, the reason is one letter long, which is too short.
  expect(() => cancelCampaign(context, second.campaign.id, ' x ')).toThrow('Tulis alasan pembatalan')
  cancelCampaign(context, second.campaign.id, 'dobel')
  const removed = queryAll<{ id: string }>(db, 'SELECT id FROM bill_invoices WHERE deleted_at IS NOT NULL')
  // Without monthly bills the next comparison would pass even if cancelling could remove them.
  expect(monthly).not.toEqual([])
  expect(removed.map(bill => bill.id).sort()).toEqual(drafts.sort())
  expect(version()).toBe(before + 1)
  expect(() => finishCampaign(context, second.campaign.id)).toThrow('Vivov khusus ini sudah batal')

  // The issued bill survives the cancellation and can still be paid, and the money goes to the
  // cancelled campaign's fund.
  payMemberInvoices(context, { invoiceIds: [kept], amount: 25_000, method: 'CASH', key: 'b' })
  expect(fundBalance(db, second.campaign.fundId!)).toBe(25_000)
  // The fund holds 25,000 by now, but a cancelled campaign offers no leftover.
  expect((await page(second.campaign.id)).leftover).toBeUndefined()
})

test('what an officer adds to the bill of a campaign is for the campaign, less a discount', async () => {
  const { db, context, mandatory, page } = await aStreet()
  const { campaign, bills = [] } = await page(createCampaign(context, mandatory))
  const [bill] = issueReadyBills(context, [bills[0].id])
  const add = (kind: string, code: string, label: string, amountIdr: number) =>
    addInvoiceLine(context, bill, { kind, code, label, amountIdr, note: '' })
  add('FEE', 'FEE:manual', 'Kaos XL', 5000)
  add('DISCOUNT', 'DISCOUNT', 'Panitia', -3000)
  // The bill is 25,000 + 5,000 - 3,000 = 27,000, paid in two parts. The amounts serve as keys and
  // so must differ.
  for (const amount of [26_000, 1000])
    payMemberInvoices(context, { invoiceIds: [bill], amount, method: 'CASH', key: `${amount}` })
  expect(fundBalance(db, campaign.fundId!)).toBe(27_000)
  // Both payments land in a single group under the campaign's name; the added fee is not reported
  // as income of another kind.
  expect(loadClosingReport(context, '2025-01').in.groups).toEqual([
    { label: 'Vivov HUT RI', amount: 27_000, count: 2 },
  ])
})

test('nobody is asked for a cancelled collection, and who wants to pay it still can', async () => {
  const { context, collector, members, mandatory, ask } = await aStreet()
  // Moved to block C, or the collector's round would leave out the houses that this campaign
  // bills.
  setCollectorBlocks(context, collector.user.id, ['C'])
  // Creates a campaign at this price and issues its bills at once; the first bill belongs to C-1.
  const collect = async (price: number) => {
    const classPrices = { [members['C-1'].classId!]: price }
    const id = createCampaign(context, { ...mandatory, classPrices })
    const { bills } = await ask('campaigns', 'detail', id)
    return {
      id,
      bills: issueReadyBills(
        context,
        bills!.map(bill => bill.id),
      ),
    }
  }
  const wrong = await collect(250_000)
  const payWrong = (amount: number) =>
    payMemberInvoices(context, { invoiceIds: [wrong.bills[0]], amount, method: 'CASH', key: `k-${amount}` })
  // A part payment before cancelling leaves 240,000 open on this bill, money that nobody may be
  // asked for afterwards.
  payWrong(10_000)
  cancelCampaign(context, wrong.id, 'salah nominal')
  const right = await collect(25_000)
  // Ten days past the due date, so the bills still asked for are late.
  moveClock('2025-01-20')

  // Gathers what is asked for in the places where an officer would meet it, from reminders to the
  // handover. A new place that adds up unpaid bills belongs here too.
  const asked = async () => {
    const { reminders, total } = await ask('bills', 'unpaid')
    const form = await ask('bills', 'paymentForm', { memberId: members['C-1'].id })
    const { bills, longUnpaid } = (await ask('home', 'page')).figures!
    return {
      reminded: reminders.map(({ invoiceId }) => invoiceId),
      total,
      form: form.bills.map(({ id }) => id),
      member: (await ask('members', 'detail', members['C-1'].id)).openTotal,
      home: [bills!.openAmount, bills!.dueToday, longUnpaid],
      round: loadCollectRound(collector, '').unpaidTotal,
      handover: buildHandoverSnapshot(context, { position: 'BENDAHARA', name: 'Sari' } as never, 'Ani')
        .arrearsTotal,
    }
  }
  // Three houses at 25,000 make 75,000. The cancelled bills would add 250,000 x 3 - 10,000 =
  // 740,000 wherever they were counted by mistake.
  expect(await asked()).toEqual({
    reminded: right.bills,
    total: 75_000,
    form: [right.bills[0]],
    member: 25_000,
    home: [75_000, 3, 0],
    round: 75_000,
    handover: 75_000,
  })

  const its = await ask('bills', 'detail', wrong.bills[0])
  expect([its.bill.status, its.canTakePayment]).toEqual(['VOID', true])
  // Opened for the cancelled bill itself, the form offers two bills, whereas opened for the member
  // it offered just one.
  expect((await ask('bills', 'paymentForm', { invoiceId: wrong.bills[0] })).bills).toHaveLength(2)
  // Together with the first 10,000 this makes the full 250,000, and the bill goes from VOID to
  // PAID.
  payWrong(240_000)
  expect((await ask('bills', 'detail', wrong.bills[0])).bill.status).toBe('PAID')
})

// A leading "Vivov" is dropped and "Dana" put in front unless it is there already. A name that is
// taken, whatever its capitals, gets the year, and if that is taken too, a number. A name that
// already ends in the year goes straight to the number, and "Vivov" alone is kept since nothing
// else would remain.
test.each([
  [
    ['Vivov HUT RI', 'hut ri', 'HUT RI'],
    ['Dana HUT RI', 'Dana hut ri 2025', 'Dana HUT RI 2025 (2)'],
  ],
  [
    ['HUT RI 2025', 'HUT RI 2025'],
    ['Dana HUT RI 2025', 'Dana HUT RI 2025 (2)'],
  ],
  [
    ['Dana pembangunan', 'Vivov dana sampah', 'Vivov'],
    ['Dana pembangunan', 'Dana sampah', 'Dana Vivov'],
  ],
])('collections called %j get the funds %j', async (names, funds) => {
  const { db, context } = await aGroup()
  // New funds come at the end of the list, so cutting off the earlier ones leaves those of this
  // test in order of creation.
  const before = listActiveFunds(db).length
  for (const name of names) createCampaign(context, { name, purpose: 'Untuk warga', mandatory: false })
  expect(
    listActiveFunds(db)
      .slice(before)
      .map(({ name }) => name),
  ).toEqual(funds)
})

test('a campaign that is refused leaves nothing behind', async () => {
  const { db, context, mandatory } = await aStreet()
  const funds = listActiveFunds(db)
  // Each case changes one field of a valid draft, so the refusal can only come from that field.
  // The limits are met closely: two letters after trimming, 121 characters, and one negative price
  // beside a good one. The GOLONGAN case names blocks, which don't stand in for classes.
  const cases: [Partial<CampaignDraft>, string][] = [
    [{ name: ' RI ' }, 'Nama vivov khusus 3 sampai 60 huruf'],
    [{ purpose: 'x'.repeat(121) }, 'Tulis untuk apa uangnya (3 sampai 120 huruf)'],
    [{ target: { mode: 'RUMAH' as never } }, 'Sasaran tidak dikenal'],
    [{ target: { mode: 'BLOK' } }, 'Pilih blok sasaran'],
    [{ target: { mode: 'GOLONGAN', blocks: ['C'] } }, 'Pilih golongan sasaran'],
    [{ classPrices: { a: 5, b: -1 } }, 'Nominal tidak valid'],
    [{ classPrices: { a: 0 } }, 'Isi nominal per rumah'],
    [{ dueOn: null }, 'Isi batas waktu bayar'],
    [{ dueOn: '2025-01-09' }, 'Batas waktu sudah lewat'],
  ]
  for (const [change, refusal] of cases)
    expect(() => createCampaign(context, { ...mandatory, ...change })).toThrow(refusal)
  // A campaign brings a fund of its own, so an unchanged list shows that no refusal came after the
  // fund was made.
  expect(listActiveFunds(db)).toEqual(funds)
})

test('a gift counts once, under the name that its giver wants', async () => {
  const { db, context, collector, members, voluntary, give, page } = await aStreet()
  const id = createCampaign(context, { ...voluntary, minIdr: 5000 })
  // Tried as the collector: one rupiah below the minimum, a method that this officer may not use,
  // a label one letter too long, and a house outside block A.
  const cases: [Partial<Donation>, string][] = [
    [{ amount: 4999 }, 'Sumbangan paling sedikit Rp5.000'],
    [{ method: 'TRANSFER' }, 'Cara bayar ini tidak bisa dipakai'],
    [{ donorLabel: 'x'.repeat(61) }, 'Nama penyumbang paling banyak 60 huruf'],
    [{ memberId: members['C-1'].id }, 'Rumah ini di luar blok tugas Anda'],
  ]
  for (const [gift, refusal] of cases) expect(() => give(id, gift, collector)).toThrow(refusal)
  // The balance is refused for the main officer as well, who may use TRANSFER below.
  expect(() => give(id, { method: 'SALDO' })).toThrow('Cara bayar ini tidak bisa dipakai')

  const first = give(id, { key: 'once', memberId: members['A-1'].id }, collector)
  give(id, { memberId: members['C-1'].id, anonymous: true, method: 'TRANSFER' })
  give(id, { donorLabel: ' Toko Maju ' })
  give(id, { donorLabel: 'Haji Umar', anonymous: true })
  finishCampaign(context, id)
  // The repeated key still returns the first gift although the campaign is finished by now, while
  // a new gift is refused. A retry after a lost reply therefore gets its answer.
  expect(give(id, { key: 'once' })).toBe(first)
  expect(() => give(id, {})).toThrow('Vivov khusus ini sudah selesai')

  const { campaign, gifts } = await page(id)
  // Newest first. Anonymous hides both a member's code and a typed name.
  expect(gifts.map(gift => gift.donorLabel)).toEqual(['Tanpa nama', 'Toko Maju', 'Tanpa nama', 'A-1'])
  // Four gifts of 10,000 are collected, but just A-1 counts as a giver: one member gave
  // anonymously and two gifts have no member. There is no target, so none is named.
  expect(campaign.progress.text).toBe('Terkumpul Rp40.000 · 1 dari 4 rumah')
  expect(fundBalance(db, campaign.fundId!)).toBe(40_000)
  const sales = queryAll<Row<'sales'>>(db, 'SELECT * FROM sales ORDER BY at')
  expect(sales[0]).toMatchObject({
    note: 'Sumbangan: Santunan duka · A-1',
    customer_id: members['A-1'].customerId,
  })
  // The typed name must not reach the sale's note either.
  expect(sales[3].note).toBe('Sumbangan: Santunan duka · Tanpa nama')
})

test('what was voided or given back of a gift is not collected', async () => {
  const { db, context, members, voluntary, give, page } = await aStreet()
  const id = createCampaign(context, voluntary)
  // Voiding and refunding work on the sale, so each gift is traced to its sale item.
  const [voided, returned, halved] = ['A-1', 'C-1', 'C-2'].map(
    code =>
      queryOne<Row<'sale_items'>>(
        db,
        'SELECT i.* FROM vivov_contributions g JOIN sale_items i USING (sale_id) WHERE g.id = ?',
        [give(id, { memberId: members[code].id })],
      )!,
  )
  voidSale(context, { saleId: voided.sale_id, reason: 'salah catat' })
  // Quantities are in thousandths: 1000 gives back the whole gift of 10,000 and 500 half of it.
  for (const [item, qtyMilli] of [
    [returned, 1000],
    [halved, 500],
  ] as const)
    refundSale(context, {
      idempotencyKey: `given-back-${qtyMilli}`,
      saleId: item.sale_id,
      lines: [{ saleItemId: item.id, qtyMilli, restock: false }],
      method: 'CASH',
      reason: 'diminta lagi',
    })
  const { campaign, gifts, leftover } = await page(id)
  // Of 30,000 given, 5,000 remains. A giver whose gift went back entirely no longer counts, which
  // leaves 1 of 4 houses.
  expect(campaign.progress.text).toBe('Terkumpul Rp5.000 · 1 dari 4 rumah')
  expect(gifts).toMatchObject([{ donorLabel: 'C-2', amount: 5000 }])
  expect(leftover?.amount).toBe(5000)
  expect(loadClosingReport(context, '2025-01').campaigns).toMatchObject([{ collected: 5000 }])
})

test("what a bill got too much, since another phone lowered it, is its payer's and not collected", async () => {
  const { db, context, mandatory, page } = await aStreet()
  const { campaign, bills = [] } = await page(createCampaign(context, mandatory))
  const [id] = issueReadyBills(context, [bills[0].id])
  payMemberInvoices(context, { invoiceIds: [id], amount: 25_000, method: 'CASH', key: 'a' })
  // Written straight to the line, as a change from another phone would arrive, so the bill has to
  // be settled again by hand.
  updateRows(db, 'bill_invoice_lines', { amount_idr: 10_000 }, 'invoice_id = ?', [id])
  settleInvoice(context, id)
  // 25,000 was paid on a bill that is now 10,000. The 15,000 too much stays out of the fund, the
  // progress and the report alike.
  expect([
    fundBalance(db, campaign.fundId!),
    (await page(campaign.id)).campaign.progress.collected,
    loadClosingReport(context, '2025-01').campaigns[0].collected,
  ]).toEqual([10_000, 10_000, 10_000])
})

test('the leftover moves once, and finishes the campaign', async () => {
  const { db, context, voluntary, give, page } = await aStreet()
  const id = createCampaign(context, voluntary)
  const own = requireCampaign(db, id).fundId!
  const general = generalFundId(db)!
  const shift = (fromId: string, toId: string, amount: number) =>
    insertFundMove(context, { fromId, toId, amount, reason: 'pindah' })
  // Takes the empty fund to -1,000, and a negative balance can't be moved as leftover.
  shift(own, general, 1000)
  expect(() => moveCampaignLeftover(context, id, general)).toThrow('Saldo Santunan duka minus.')
  give(id, {})
  // Neither the campaign's own fund nor an unknown one can receive the leftover.
  for (const fundId of [own, 'unknown'])
    expect(() => moveCampaignLeftover(context, id, fundId)).toThrow('Pilih pos dana lain untuk sisa dana')

  // 10,000 given less the 1,000 taken out leaves 9,000, and the general fund ends at 1,000 +
  // 9,000.
  expect(moveCampaignLeftover(context, id, general)).toBe(9000)
  expect([fundBalance(db, own), fundBalance(db, general)]).toEqual([0, 10_000])
  // Puts 500 back into the fund, so it is the earlier move and not an empty balance that rules out
  // a second one.
  shift(general, own, 500)
  expect(await page(id)).toMatchObject({ campaign: { status: 'SELESAI' }, leftover: undefined })
  expect(() => moveCampaignLeftover(context, id, general)).toThrow(
    expect.objectContaining({ code: 'INVALID' }),
  )
  // With an empty fund there is nothing to move, and the call returns 0 instead of failing.
  expect(moveCampaignLeftover(context, createCampaign(context, voluntary), general)).toBe(0)
})

test('invitations go to whom the officer may reach, with a link where there is one', async () => {
  const { db, context, collector, voluntary } = await aStreet()
  const id = createCampaign(context, { ...voluntary, targetIdr: 50_000 })
  // The match also fixes the length: a collector for block A gets one invitation, and the unnamed
  // house a polite form of address.
  expect(buildCampaignInvites(collector, id)).toMatchObject([{ code: 'A-1', name: 'Bapak/Ibu', phone: null }])
  // Built anew at each call, so it picks up the settings changed in between. A-1 comes first,
  // which puts C-1 at index 1.
  const toBudi = () => buildCampaignInvites(context, id)[1].text
  expect(toBudi()).toMatch(
    / Budi, RT 05.* mengumpulkan Santunan duka untuk keluarga Pak Ali\.\nTerkumpul Rp0 dari Rp50\.000 · 0 dari 4 rumah\.\n/,
  )
  // The link takes three things: sync switched on, a public base address, and track codes for the
  // members.
  saveSyncSettings(db, { enabled: true, deviceCode: 'HP1' })
  putSetting(db, PUBLIC_BASE_SETTING, { baseUrl: 'https://warga.example' }, nowIso())
  ensureMemberTrackCodes(db)
  // With a link the text leaves out how many houses have given and ends in the invitation to give.
  expect(toBudi()).toMatch(
    /Terkumpul Rp0 dari Rp50\.000\. Bila berkenan ikut menyumbang: https:\S+\/c\/[\w-]+$/,
  )
  // Without a target the amount stands alone, with no "dari" after it.
  const [withoutTarget] = buildCampaignInvites(context, createCampaign(context, voluntary))
  expect(withoutTarget.text).toContain('Terkumpul Rp0. Bila berkenan')
})
