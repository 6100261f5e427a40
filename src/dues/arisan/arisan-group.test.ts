/*
 * Checks that a main group and its arisan group, which share one database, keep their money,
 * bills, campaigns, closings and announcements apart. Which books a call works on depends on the
 * location that is open, so the tests move between the two with switchGroupLocation or the
 * switchGroup request and then ask the same questions again. Several of them run on two phones
 * that work apart and exchange their data only in `together`; what they do before that call
 * happens without knowledge of the other. The order of switching, writing and exchanging is
 * therefore part of what each test proves.
 */
import { expect, test } from 'vitest'
import { addLocation } from '../../access/testing'
import { cancelBillPayment } from '../../billing/cancel-payment'
import { listInvoicePayments } from '../../billing/invoices'
import { generateDueDuesInvoices } from '../../billing/schedules/schedule-runs'
import { execute, queryAll, updateRows } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { putSetting } from '../../core/settings'
import { saveSyncSettings } from '../../core/sync-settings'
import { ensureMemberTrackCodes, ensureReportCode, refreshMemberLinkInfo } from '../../group/link-info'
import { PUBLIC_BASE_SETTING } from '../../group/resident-links'
import { saveDuesSettings } from '../../group/settings'
import { loadSalesList } from '../../sales/answers/sales-list'
import { runVivovSetup } from '../../setup/first-setup'
import { anArisan } from '../../testing/arisan'
import { together, twoPhones } from '../../testing/connected'
import { aTable } from '../../testing/files'
import { aGroup, moveClock } from '../../testing/group'
import { listOpenDuesInvoices } from '../bills/dues-invoices'
import { issueReadyBills } from '../bills/issue-bills'
import { payMemberInvoices } from '../bills/pay-member-invoices'
import { billWaText } from '../bills/whatsapp/bill-texts'
import { cashInHand } from '../cashbook/collectors/collector-cash'
import { saveFund } from '../cashbook/funds-and-accounts'
import { importOldCashBook } from '../cashbook/old-book/import-old-book'
import { saveOpeningBalances } from '../cashbook/opening-balances'
import { recordOtherIncome } from '../cashbook/other-income'
import { publishClosing, sendClosingForReview } from '../closings/closing-steps'
import { loadClosingReport } from '../closings/report/reports'
import { createAnnouncement } from '../community/announcements/announcements'
import { nextNoReplyMessage } from '../community/announcements/follow-up'
import { requireCampaign } from '../community/campaigns/campaigns'
import { createCampaign } from '../community/campaigns/create-campaign'
import { finishCampaign } from '../community/campaigns/end-campaign'
import { requestVivovRelief } from '../community/reliefs/request-relief'
import { computeVivovBalances } from '../ledger/balances'
import { listCashBookEntries } from '../ledger/cash-book'
import { generalFundId, listActiveFunds, listBookCashAccounts } from '../ledger/funds'
import { listMemberClasses } from '../members/fees/classes'
import { readPastedList, saveMembersFromPaste } from '../members/lists/paste-members'
import { createArisanGroup, otherGroupLocation, switchGroupLocation } from './arisan-group'
import { listArisanRounds } from './arisans'
import { issueArisanRoundDeposits, payArisanDepositsInCash } from './deposits'
import { payOutArisanRound } from './payouts'
import { drawArisanRound } from './turns'

test('each of the two groups has its own cash, shifts and bills', async () => {
  const { context, db, ask } = await aGroup()
  const fees = [{ code: 'keamanan', prices: { DIHUNI: 50_000 } }]
  runVivovSetup(context, {
    address: '',
    area: '',
    fees,
    houses: [{ block: 'C', first: 1, last: 1 }],
    startMonth: '2025-01',
  })
  issueReadyBills(context, generateDueDuesInvoices(context))
  const gift = {
    requestKey: 'k',
    amount: 1_000_000,
    fundId: generalFundId(db)!,
    kind: 'SUMBANGAN',
    method: 'CASH',
  }
  recordOtherIncome(context, gift)
  // Ties transfers to an account of the main group. The transfer paid in the arisan further down
  // must still land in "Rekening arisan", so this setting must not reach across.
  putSetting(db, 'finance.paymentAccounts', { TRANSFER: listBookCashAccounts(db)[1].id }, '')
  // Reads whatever books are open at the moment of the call, so the same function gives the
  // picture of either group.
  const books = async () => ({
    accounts: computeVivovBalances(db).accounts.map(({ name, balance }) => `${name} ${balance}`),
    entries: listCashBookEntries(db).map(entry => ('title' in entry ? entry.title : entry.kind)),
    inHand: cashInHand(context)?.amountIdr,
    open: listOpenDuesInvoices(context).map(({ invoice }) => invoice.number),
    owed: (await ask('home', 'page')).figures?.bills?.openAmount,
  })
  // Taken before the arisan group exists, to be compared with the same books after money has moved
  // in the arisan.
  const main = await books()

  // The spaces around and within the name are there on purpose: they must be reduced to single
  // ones before the name is stored.
  const id = createArisanGroup(context, '  Arisan   Keluarga ')
  expect(queryAll(db, 'SELECT name, code FROM locations WHERE id = ?', [id])).toEqual([
    { name: 'Arisan Keluarga', code: 'ARS' },
  ])
  await ask('arisan', 'switchGroup', id)
  expect(refreshMemberLinkInfo(db)).toBe(false)
  const terms = {
    name: 'Arisan Keluarga',
    firstOn: '2025-01-10',
    amount: 100_000,
    cut: 0,
    disclaimerAccepted: true,
  }
  const arisanId = await ask(
    'arisan',
    'quickSetUp',
    { ...terms, every: 'MONTH', order: 'KOCOK', lateRule: 'POTONG' },
    'Ani\nBudi\nCitra',
  )
  // Three members give three bills of 100,000. The first is paid in cash and the second by
  // transfer, which leaves the third open.
  const bills = issueArisanRoundDeposits(context, listArisanRounds(db, arisanId)[0].id)
  for (const [index, method] of ['CASH', 'TRANSFER'].entries())
    payMemberInvoices(context, { invoiceIds: [bills[index]], amount: 100_000, method, key: method })
  // Each account holds one deposit of 100,000, only the cash one counts as in hand, and the third
  // bill is all that is owed. The main group's gift of 1,000,000 shows up nowhere.
  expect(await books()).toEqual({
    accounts: ['Tunai arisan 100000', 'Rekening arisan 100000'],
    entries: ['Setoran arisan', 'Setoran arisan'],
    inHand: 100_000,
    open: [expect.stringContaining('ARISANKELUARGA1')],
    owed: 100_000,
  })

  // An id that is neither of the two groups is refused, and the way back to the main group still
  // works afterwards.
  expect(() => switchGroupLocation(db, 'elsewhere')).toThrow('Kelompok tidak ditemukan')
  switchGroupLocation(db, otherGroupLocation(db)!.id)
  expect(await books()).toEqual(main)
  expect(main.inHand).toBe(1_000_000)
})

test('an officer of the main outlet sees and corrects what he takes in the arisan group', async () => {
  const { context, db, as } = await aGroup()
  const admin = as('ADMIN')
  // Rewrites the places stored for the user, while the `admin` context made above stays in use.
  const workAt = (id: string) =>
    updateRows(db, 'users', { location_ids_json: JSON.stringify([id]) }, 'id = ?', [admin.user.id])
  // Has to come before the switch: the admin is to be tied to the main outlet, not to the arisan
  // group's own place.
  workAt(requireStoreLocationId(db))
  switchGroupLocation(db, createArisanGroup(context, 'Arisan PKK'))
  const members = saveMembersFromPaste(context, readPastedList(context, 'Ani\nBudi\nCitra').rows)
  const [bill] = issueArisanRoundDeposits(context, anArisan(context, members).rounds[0])
  payMemberInvoices(admin, { invoiceIds: [bill], amount: 50_000, method: 'CASH', key: 'k' })
  // The money was taken in the arisan group, yet the admin, whose only place is the main outlet,
  // finds it in his list.
  expect(loadSalesList(admin, 'today', '').total).toBe(50_000)

  const [payment] = listInvoicePayments(db, bill)
  cancelBillPayment(admin, payment.id, 'Salah orang')
  // The cancelled 50,000 has left the arisan's accounts again, so both are back at 0.
  expect(computeVivovBalances(db).accounts.map(({ balance }) => balance)).toEqual([0, 0])
  // Once he works only at another branch, the same list has no rows for him.
  workAt(addLocation(db, 'Cabang Timur'))
  expect(loadSalesList(admin, 'today', '').rows).toEqual([])
})

test("the main group's money neither asks the arisan group for a closing nor shuts out its old cash book", async () => {
  const { context, db, ask } = await aGroup()
  // `remainder` is what the old book says is left, and the rows given in the calls add up to it:
  // 90,000 and 5,000 make 95,000.
  const importBook = (remainder: number, ...rows: string[]) =>
    importOldCashBook(
      context,
      aTable('tanggal;keterangan;masuk;keluar', ...rows),
      listBookCashAccounts(db)[0].id,
      { remainder },
    )
  importBook(95_000, '01/12/2024;Saldo awal;90.000;', '02/12/2024;Bazar;5.000;')
  recordOtherIncome(context, {
    requestKey: 'k',
    amount: 1000,
    fundId: generalFundId(db)!,
    kind: 'LAIN',
    method: 'CASH',
  })
  // January has to be over before a closing for it can be due.
  moveClock('2025-02-10')
  expect(await ask('cashbook', 'tab')).toMatchObject({ closingDue: '2025-01', canImportOldBook: false })

  switchGroupLocation(db, createArisanGroup(context, 'Arisan PKK'))
  // Must be asked before the arisan has entries of its own: the main group's income makes no
  // closing due here, and its imported book doesn't use up the arisan's import.
  expect(await ask('cashbook', 'tab')).toMatchObject({ closingDue: undefined, canImportOldBook: true })
  expect(importBook(7_000, '20/01/2025;Sisa konsumsi;7.000;')).toBe(1)
  // The row of 20 January is now the arisan's own entry, so January is due here too and a second
  // import is no longer offered.
  expect(await ask('cashbook', 'tab')).toMatchObject({ closingDue: '2025-01', canImportOldBook: false })
})

/** Two phones that are offline: the first in the main group, the second in its arisan group, each with two members. */
async function aPhoneInEachGroup() {
  // The arisan group is made before the second phone joins, so both know it under the same id.
  // Only `b` is switched to it; `a` stays in the main group.
  const group = await aGroup({ kind: 'KOMUNITAS' })
  const arisanGroup = createArisanGroup(group.context, 'Arisan PKK')
  const { a, b } = await twoPhones(group)
  switchGroupLocation(b.db, arisanGroup)
  return [a, b].map(phone => {
    // Members are saved through each phone's own context and so belong to the group open on it.
    // Both groups get an Ani and a Budi, who are different members.
    const members = saveMembersFromPaste(phone.context, readPastedList(phone.context, 'Ani\nBudi').rows)
    return { ...phone, members }
  })
}

test('opening balances that two phones typed for the arisan agree again while the main group is open', async () => {
  const group = await aGroup()
  switchGroupLocation(group.db, createArisanGroup(group.context, 'Arisan PKK'))
  saveFund(group.context, { name: 'Konsumsi', target: 0 })
  const { a, b } = await twoPhones(group)
  const openOther = ({ db }: Pick<typeof a, 'db'>) => switchGroupLocation(db, otherGroupLocation(db)!.id)
  // Brings `b` into the arisan's books, so that both phones type opening balances for the same
  // group.
  openOther(b)
  // Each phone gives a different amount to a different fund: `a` puts 100,000 into the first and
  // `b` 200,000 into the second, each with the same sum in the cash account.
  for (const [place, { context, db }] of [a, b].entries()) {
    const amount = [100_000, 200_000][place]
    const [drawer] = listBookCashAccounts(db)
    saveOpeningBalances(context, { [drawer.id]: amount }, { [listActiveFunds(db)[place].id]: amount })
  }
  // Both phones have the main group open while they exchange, so the arisan's balances must be
  // brought into line without its books being the open ones.
  for (const phone of [a, b]) openOther(phone)
  await together(a, b)
  for (const phone of [a, b]) {
    openOther(phone)
    const { funds, total } = computeVivovBalances(phone.db)
    // One phone's entry has to win as a whole. Keeping 100,000 in the first fund beside 200,000 in
    // the second would make the funds 300,000 against 200,000 in cash.
    expect([total, funds.map(({ balance }) => balance)]).toEqual([200_000, [0, 200_000]])
  }
})

test("the arisan's account for transfers stays when another phone sets the arisan up", async () => {
  const group = await aGroup()
  const arisanGroup = createArisanGroup(group.context, 'Arisan PKK')
  const { a, b } = await twoPhones(group)
  for (const { db } of [a, b]) switchGroupLocation(db, arisanGroup)
  await b.ask('group', 'addTransferAccount', { bank: 'BRI', number: '222', holder: '' })
  // This phone hasn't heard of the account 222 yet. What its setup writes for the arisan must not
  // displace that account when the two exchange.
  runVivovSetup(a.context, { address: '', area: '', fees: [], houses: [], startMonth: '2025-01' })
  await together(b, a)
  for (const { ask } of [a, b])
    expect((await ask('group', 'payments')).transferAccounts).toMatchObject([{ number: '222' }])
})

test('two circles of one name, made in both groups by phones that had not met, hand over their own money', async () => {
  const makers = await aPhoneInEachGroup()
  const rounds = makers.map(({ context, members }, place) => {
    // The names differ only in a hyphen and a space, and the amounts differ so that money counted
    // for the wrong circle would show.
    const terms = [
      { name: 'Arisan RT-5', amount: 50_000 },
      { name: 'Arisan RT 5', amount: 20_000 },
    ]
    return anArisan(context, members, terms[place]).rounds[0]
  })
  await together(...makers)
  // Each goes on in the other's books, and has known the circle of its own for longer.
  for (const { db } of makers) switchGroupLocation(db, otherGroupLocation(db)!.id)
  // The phones have just changed groups, so each place now pairs the other maker's phone with the
  // members and round of the group open on it. Place 0 is the main group with 50,000 per member,
  // place 1 the arisan group with 20,000.
  const phones = makers.map(({ members }, place) => ({ ...makers[1 - place], members }))
  const billed = phones.map(({ context, members }, place) => {
    issueArisanRoundDeposits(context, rounds[place])
    const [{ periodLabel }] = listOpenDuesInvoices(context)
    payArisanDepositsInCash(context, rounds[place], members)
    drawArisanRound(context, rounds[place])
    return periodLabel
  })
  expect(billed).toEqual(['Setoran Arisan RT-5 putaran 1', 'Setoran Arisan RT 5 putaran 1'])
  await together(...phones)

  // Collected and payout are those of the round, while `left` is the total of the books open on
  // that phone. A payout booked to the wrong group would show in `left`.
  const pots = async () =>
    Promise.all(
      phones.map(async ({ db, ask }, place) => {
        const { collected, payout } = await ask('arisan', 'round', rounds[place])
        return { collected, payout, left: computeVivovBalances(db).total }
      }),
    )
  payOutArisanRound(phones[0].context, rounds[0])
  await together(...phones)
  // Two members at 50,000 make 100,000, which is paid out in full. The other circle's two deposits
  // of 20,000 stay untouched until its own payout.
  expect(await pots()).toEqual([
    { collected: 100_000, payout: 100_000, left: 0 },
    { collected: 40_000, payout: undefined, left: 40_000 },
  ])
  payOutArisanRound(phones[1].context, rounds[1])
  expect((await pots())[1]).toEqual({ collected: 40_000, payout: 40_000, left: 0 })
})

test('of two campaigns of one name in the two groups, each counts and ends its own bills', async () => {
  const phones = await aPhoneInEachGroup()
  const campaigns = phones.map(({ context, db }) => {
    // Every member class gets a price, so both members of each group are billed.
    const classPrices = Object.fromEntries(listMemberClasses(db).map(({ id }) => [id, 10_000]))
    const terms = { name: 'Seragam', purpose: 'Baju', mandatory: true, classPrices, dueOn: '2025-02-01' }
    return createCampaign(context, terms)
  })
  await together(...phones)
  finishCampaign(phones[0].context, campaigns[0])
  await together(...phones)
  const [, { context, db }] = phones
  // The query asks for no location, so it finds drafts of both groups. Any that the finished
  // campaign had left behind would be issued below and make more than 2.
  const drafts = queryAll<{ id: string }>(db, 'SELECT id FROM bill_invoices WHERE deleted_at IS NULL')
  expect(
    issueReadyBills(
      context,
      drafts.map(({ id }) => id),
    ),
  ).toHaveLength(2)
  await together(...phones)
  const shown = await Promise.all(
    phones.map(({ ask }, place) => ask('campaigns', 'detail', campaigns[place])),
  )
  // The finished campaign counts no bills and the other counts its own two, although both have the
  // same name.
  expect(shown.map(({ campaign }) => campaign.progress.base)).toEqual([0, 2])
})

test("a campaign of the arisan group doesn't take the bills of the main group's with that name", async () => {
  const { context, db } = await aGroup()
  // Creates the campaign in the books that are open and reads back its code, which is made from
  // the name: "HUT RI" becomes "hutri", and the second gets a number.
  const create = () =>
    requireCampaign(db, createCampaign(context, { name: 'HUT RI', purpose: 'Lomba', mandatory: false })).code
  const main = create()
  switchGroupLocation(db, createArisanGroup(context, 'Arisan PKK'))
  expect([main, create()]).toEqual(['hutri', 'hutri2'])
})

test('what a group says, asks for and waits for is its own, whichever books are open', async () => {
  const { context, db, ask, as, env } = await aGroup()
  const [treasurer, chair] = [as('CASHIER'), as('SUPERVISOR')]
  const account = (number: string) => ask('group', 'addTransferAccount', { bank: 'BRI', number, holder: '' })
  // Publishes December for whichever group is open, with a reason for skipping the review. It is
  // called once in each group, for the same month.
  const publish = () => publishClosing(treasurer, '2024-12', { skipReason: 'Ketua sedang pergi' })
  const isFromElsewhere = async () => (await ask('closings', 'page', '2024-12')).publishedElsewhere

  const [house] = runVivovSetup(context, {
    address: '',
    area: '',
    fees: [{ code: 'keamanan', prices: { DIHUNI: 50_000 } }],
    houses: [{ block: 'C', first: 1, last: 1 }],
    startMonth: '2025-01',
  })
  await account('111')
  // Left undecided in the main group. It must neither be listed in the arisan group nor be counted
  // there as something that waits.
  requestVivovRelief(treasurer, { memberId: house, feeCode: 'keamanan', form: 'FREE', reason: 'sakit' })
  const flood = { title: 'Banjir', body: 'Air naik.', level: 'DARURAT' } as const
  const emergency = createAnnouncement(context, flood)
  publish()

  await ask('arisan', 'switchGroup', createArisanGroup(context, 'Arisan PKK'))
  const members = saveMembersFromPaste(context, readPastedList(context, 'Ani\nBeni').rows)
  // The announcement belongs to the main group. Read from the arisan group, it still waits for the
  // house alone and not for Ani or Beni, and carries the main group's name.
  const { replies, groupText } = await ask('announcements', 'detail', emergency)
  expect([replies.map(({ memberId }) => memberId), groupText]).toEqual([
    [house],
    expect.stringContaining('DARURAT RT 05 Griya Melati'),
  ])
  expect(nextNoReplyMessage(context, emergency, [])?.text).toContain('DARURAT dari RT 05 Griya Melati')
  expect((await ask('reliefs', 'list')).reliefs).toEqual([])

  const [bill] = issueArisanRoundDeposits(context, anArisan(context, members).rounds[0])
  // With sync on, an address set and the codes made, the settings for a link are in place. That
  // the bill text has none is then due to the group and not to a setting left out.
  saveSyncSettings(db, { enabled: true })
  putSetting(db, PUBLIC_BASE_SETTING, { baseUrl: 'https://warga.example' }, '')
  ensureMemberTrackCodes(db)
  ensureReportCode(db)
  // The residents' pages name the main group's account.
  expect(billWaText(context, bill)).not.toMatch(/Transfer|Griya|https/)
  await account('222')
  // Only an account added in the arisan itself appears in its bills; the main group's 111 didn't.
  expect(billWaText(context, bill)).toMatch(/Vivov Arisan PKK .*Transfer ke BRI 222\./s)
  publish()
  expect(loadClosingReport(context, '2024-12').group).toBe('Arisan PKK')
  // The main group's closing of the same month must not pass for this group's closing published by
  // another phone.
  expect(await isFromElsewhere()).toBe(false)
  moveClock('2025-02-10')
  // Sent by the treasurer and left without an answer, so that one thing waits for the chair in the
  // arisan group.
  sendClosingForReview(treasurer, '2025-01')

  await ask('arisan', 'switchGroup', otherGroupLocation(db)!.id)
  expect(await isFromElsewhere()).toBe(false)
  expect((await ask('group', 'payments')).transferAccounts).toMatchObject([{ number: '111' }])
  const waiting = async () => (await ask('home', 'page')).figures?.arisanGroup.waiting
  // `ask` answers for the user in the session, so the same page is asked for first as the
  // treasurer and then as the chair.
  env.session = treasurer.user
  expect(await waiting()).toBe(0)
  env.session = chair.user
  // Only January's closing in the arisan is counted. The relief request also waits, but in the
  // main group, whose books are the open ones.
  expect(await waiting()).toBe(1)
})

test('a group has one arisan group, however often it is made, until that is switched off', async () => {
  const { context, db } = await aGroup()
  expect(() => switchGroupLocation(db, 'any')).toThrow('Belum ada kelompok Arisan')
  const id = createArisanGroup(context, 'Arisan PKK')
  // Overwrites the remembered id with one that no location has. The existing group must be found
  // all the same, and not made a second time.
  saveDuesSettings(db, { arisanGroup: { id: 'lost on another phone' } })
  expect(createArisanGroup(context, 'Arisan lain')).toBe(id)
  // The name given in the second call is ignored: the group keeps the one it was made with.
  expect(otherGroupLocation(db)).toEqual({ id, name: 'Arisan PKK' })
  execute(db, 'UPDATE locations SET active = 0 WHERE id = ?', [id])
  const next = createArisanGroup(context, 'Arisan baru')
  // The group that was switched off keeps its row and its code ARS, so the new one gets AR2.
  expect(queryAll(db, 'SELECT code FROM locations WHERE id = ?', [next])).toEqual([{ code: 'AR2' }])
})
