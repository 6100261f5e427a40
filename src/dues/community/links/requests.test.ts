/*
 * Follows proofs of transfer and gifts from the inbox to the decision, and checks the money, the
 * audit log and the request row after it. Most tests start from one house with three open bills
 * and insert requests straight into the table, as if they had arrived from a resident. The later
 * ones let two phones decide on the same request while apart, and then compare their books once
 * they are together.
 */
import { expect, test } from 'vitest'
import { cancelBillPayment } from '../../../billing/cancel-payment'
import { waiveLateFee } from '../../../billing/edit-invoice'
import { generateDueDuesInvoices } from '../../../billing/schedules/schedule-runs'
import { type AppDatabase, execute, insertRow, queryAll, queryOne, updateRows } from '../../../core/database'
import type { Row } from '../../../core/schema/rows'
import { customerCreditBalance } from '../../../customers/credit'
import { aBilledHouse } from '../../../testing/billed-house'
import { connect, sharedRows, together, twoPhones } from '../../../testing/connected'
import { aGroup, moveClock } from '../../../testing/group'
import { aLinkRequest } from '../../../testing/link-requests'
import { createArisanGroup, otherGroupLocation, switchGroupLocation } from '../../arisan/arisan-group'
import { issueReadyBills } from '../../bills/issue-bills'
import { payMemberInvoices } from '../../bills/pay-member-invoices'
import { computeVivovBalances } from '../../ledger/balances'
import { createMemberFromForm } from '../../members/save-member'
import { createCampaign } from '../campaigns/create-campaign'
import { recordCampaignDonation } from '../campaigns/donations'
import { loadLinkRequestInbox } from './inbox'
import { notedTransferText } from './noted-transfers'
import { acceptLinkGift, acceptLinkProof, rejectLinkGift, rejectLinkProof } from './review'

/** House C-1 owes 50.000 for each of January, February and March. */
async function aHouseWithBills() {
  const group = await aGroup()
  const { db, context } = group
  const house = { code: 'C-1', scheduleId: 's', startOn: '2025-01-10', fees: { keamanan: 50_000 } }
  const memberId = aBilledHouse(context, house)
  // Bills are generated for the date of the clock, so it moves month by month. It stays at 10
  // March 2025 afterwards, which is where the tests begin.
  for (const month of ['01', '02', '03']) {
    moveClock(`2025-${month}-10`)
    issueReadyBills(context, generateDueDuesInvoices(context))
  }
  const bills = queryAll<{ id: string }>(db, 'SELECT id FROM bill_invoices ORDER BY period').map(
    ({ id }) => id,
  )
  // `columns` comes last, so a test can replace the member, the time or the kind of the request.
  const send: (...request: Parameters<typeof aLinkRequest>) => void = (id, payload, columns) =>
    insertRow(db, 'vivov_link_requests', aLinkRequest(id, payload, { member_id: memberId, ...columns }))
  // The bill's own id serves as the key, so each bill gets a payment key of its own.
  const payInCash = (billId: string) =>
    payMemberInvoices(context, { invoiceIds: [billId], amount: 50_000, method: 'CASH', key: billId })
  return { ...group, memberId, bills, send, payInCash }
}

const waiting = (db: AppDatabase) => loadLinkRequestInbox(db).map(({ id }) => id)
/**
 * Ordered by period, so the three places stand for January, February and March.
 */
const statuses = (db: AppDatabase) =>
  queryAll(db, 'SELECT status FROM bill_invoices ORDER BY period').map(({ status }) => status)
const lastAudit = (db: AppDatabase) =>
  queryOne<Row<'audit_logs'>>(db, 'SELECT * FROM audit_logs ORDER BY rowid DESC LIMIT 1')!

/**
 * Replaces nothing in the row but adds the payload in readable form. It fails on a payload that is
 * not JSON, so it is for requests that a test wrote properly.
 */
function stored(db: AppDatabase, id: string) {
  const row = queryOne<Row<'vivov_link_requests'>>(db, 'SELECT * FROM vivov_link_requests WHERE id = ?', [
    id,
  ])!
  return { ...row, payload: JSON.parse(row.payload_json!) }
}

test.each([
  ['10 minutes later', '01:10:00.000', {}, {}, ['first']],
  ['just within half an hour', '01:29:59.900', {}, {}, ['first']],
  ['30 minutes later', '01:30:00.000', {}, {}, ['first', 'second']],
  ['with another amount', '01:10:00.000', {}, { amount: 1 }, ['first', 'second']],
  ['after the first was accepted', '01:29:59.900', { decision: 'ACCEPTED' }, {}, []],
  ['after the first was rejected', '01:10:00.000', { decision: 'REJECTED' }, {}, ['second']],
])('a second proof for the same bills, %s', async (_, time, first, second, expected) => {
  const { db, bills, send } = await aHouseWithBills()
  const at = `2025-01-10T${time}Z`
  // The later request is inserted first, so the inbox must go by time and not by the order of the
  // rows. Its bills are reversed, since the same bills in another order are still the same
  // request.
  send('second', { invoiceIds: [...bills].reverse(), amount: 150_000, ...second }, { at })
  send('first', { invoiceIds: bills, amount: 150_000, ...first })
  expect(waiting(db)).toEqual(expected)
})

test('the inbox tells what stands in the way of each request, and only in its own books', async () => {
  const { db, context, bills, send, payInCash } = await aHouseWithBills()
  const [running, over] = ['Pos ronda', 'Reuni'].map(name =>
    createCampaign(context, { name, purpose: 'Untuk warga', mandatory: false }),
  )
  // A status other than 'AKTIF' makes the inbox report the campaign of request e as closed.
  execute(db, "UPDATE vivov_campaigns SET status = 'SELESAI' WHERE id = ?", [over])
  payInCash(bills[0])
  // February is named before January, and the labels must keep that order. One open bill among the
  // two is enough for the request to have no problem.
  send('a', { invoiceIds: [bills[1], bills[0]] })
  send('b', { invoiceIds: [bills[0]] })
  // Two bills are named and one is found, so the problem is UNKNOWN, though the label of March is
  // still shown.
  send('c', { invoiceIds: [bills[2], 'not here yet'] })
  // The campaign's present name wins over the one that was sent. In request f the campaign cannot
  // be found, and the sent name is what remains to show.
  send('d', { campaignId: running, campaignName: 'old name' }, { kind: 'SUMBANG' })
  send('e', { campaignId: over }, { kind: 'SUMBANG' })
  send('f', { campaignId: 'elsewhere', campaignName: 'HUT RI' }, { kind: 'SUMBANG', member_id: null })
  // Neither this nor the next may appear: the inbox takes the kinds BUKTI and SUMBANG, and no
  // deleted rows.
  send('another kind', {}, { kind: 'AMAN' })
  send('deleted', {}, { deleted_at: '2025-01-11' })
  expect(
    loadLinkRequestInbox(db).map(r => [r.memberCode, r.campaignName ?? r.periodLabels.join(), r.problem]),
  ).toEqual([
    ['C-1', 'Februari 2025,Januari 2025', undefined],
    ['C-1', 'Januari 2025', 'PAID'],
    ['C-1', 'Maret 2025', 'UNKNOWN'],
    ['C-1', 'Pos ronda', undefined],
    ['C-1', 'Reuni', 'CLOSED'],
    [undefined, 'HUT RI', 'UNKNOWN'],
  ])
  const arisanGroup = createArisanGroup(context, 'Arisan PKK')
  // Creating the group does not yet switch to its books, so the six requests are still in view.
  expect(waiting(db)).toHaveLength(6)
  switchGroupLocation(db, arisanGroup)
  const ofArisan = createMemberFromForm(context, { name: 'Ani' })
  // The giver belongs to the arisan group but the campaign to the main one, and the campaign
  // decides: the gift is out of sight here and appears after switching back. Accepting it from the
  // wrong books is refused too.
  send('g', { campaignId: running }, { kind: 'SUMBANG', member_id: ofArisan })
  expect(waiting(db)).toEqual([])
  expect(() => acceptLinkGift(context, 'g', 1000)).toThrow('Vivov khusus tidak ditemukan')
  switchGroupLocation(db, otherGroupLocation(db)!.id)
  expect(waiting(db)).toContain('g')
})

test('a proof is read beside the transfers of its house that were noted since the day before', async () => {
  const { db, context, memberId, bills, send } = await aHouseWithBills()
  const pay = (key: string, invoiceIds: string[], amount: number, method = 'TRANSFER') =>
    payMemberInvoices(context, { invoiceIds, amount, method, key })
  // Reads the inbox and the payments anew at each call, so it shows the state at that moment.
  const noted = () => notedTransferText(db, loadLinkRequestInbox(db)[0])
  // The proof is from 12 March, so transfers count from the start of 11 March.
  send('proof', { invoiceIds: bills, amount: 60_000 }, { at: '2025-03-12T03:00:00.000Z' })
  // An hour before that start, so this transfer is too old to be mentioned.
  moveClock('2025-03-10T23:00')
  pay('old', [bills[0]], 20_000)
  moveClock('2025-03-11T00:30')
  // On the right day but in cash, which cannot be the transfer that the proof shows. The next
  // payment is a transfer, but it is cancelled and must drop out as well.
  pay('cash', [bills[0]], 20_000, 'CASH')
  const [mistake] = pay('mistake', [bills[0]], 5000)
  cancelBillPayment(context, mistake.paymentId, 'salah catat')
  expect(noted()).toBeUndefined()

  const advice = 'Uang yang sama jangan dicatat dua kali.'
  // January has 40,000 of its 50,000 paid, so this transfer puts 10,000 there and 50,000 on
  // February. The text must give the one sum of 60,000 that the bank shows, and not the two parts.
  pay('for two', bills.slice(0, 2), 60_000)
  expect(noted()).toBe(`Transfer Rp60.000 dari C-1 sudah dicatat. ${advice}`)
  moveClock('2025-03-13')
  const campaignId = createCampaign(context, { name: 'Pos ronda', purpose: 'Atap', mandatory: false })
  // A gift by transfer is listed beside the bill payments. It is noted a day after the proof, as
  // the search has a beginning but no end.
  recordCampaignDonation(context, { campaignId, key: 'k', amount: 25_000, method: 'TRANSFER', memberId })
  expect(noted()).toBe(`Transfer Rp60.000 dan Rp25.000 dari C-1 sudah dicatat. ${advice}`)
})

test('rows that make no sense break nothing, record no money, and can be rejected', async () => {
  const { db, context, bills, send } = await aHouseWithBills()
  // Right field names with values of the wrong type. The other payloads are broken JSON, JSON that
  // is no object, no payload at all, and a number too large to be finite.
  const nonsense = { invoiceIds: [7, {}], amount: '5', campaignId: [], campaignName: {}, note: {} }
  const payloads = ['{', 'null', '[1]', null, JSON.stringify(nonsense), '{"invoiceIds":"x","amount":1e400}']
  const ids = payloads.flatMap((payload_json, place) =>
    ['BUKTI', 'SUMBANG'].map(kind => {
      // 'kemarin' is no date. It sorts after a time that begins with a digit, so the good request
      // comes first, and without a readable time none of these can be hidden as a repetition,
      // although many of them look alike.
      send(kind + place, {}, { kind, payload_json, file_ids_json: payload_json, at: 'kemarin' })
      return kind + place
    }),
  )
  send('good', { invoiceIds: bills, amount: 1000 })
  const [good, ...bad] = loadLinkRequestInbox(db)
  expect([good.id, bad.length]).toEqual(['good', ids.length])
  for (const request of bad) {
    expect(request).toMatchObject({ amount: 0, fileIds: [], note: undefined, campaignName: undefined })
    const isProof = request.kind === 'BUKTI'
    // Without a bill that could be read there is nothing left to pay, and without a campaign there
    // is nothing to give to, so both kinds are refused with an amount that would otherwise do.
    const accept = () => (isProof ? acceptLinkProof : acceptLinkGift)(context, request.id, 1000)
    expect(accept).toThrow(isProof ? 'sudah lunas' : 'tidak ditemukan')
    ;(isProof ? rejectLinkProof : rejectLinkGift)(context, request.id, 'tidak jelas')
  }
  // The rejections took effect on unreadable payloads too, and no money was booked on the way.
  expect([waiting(db), computeVivovBalances(db).total]).toEqual([['good'], 0])
})

test('a proof pays what arrived on its open bills, keeps the rest as credit, and is decided once', async () => {
  const { db, context, as, bills, send, payInCash } = await aHouseWithBills()
  payInCash(bills[0])
  // January is already paid in cash, so February is the one open bill of this proof. The second
  // request names January alone and has nothing left to pay.
  send('r', { invoiceIds: [bills[0], bills[1]], amount: 100_000, note: 'dari istri' })
  send('paid', { invoiceIds: [bills[0]] })
  expect(() => acceptLinkProof(as('PETUGAS'), 'r', 1)).toThrow('Bukti transfer dicek Bendahara atau Ketua')
  expect(() => acceptLinkProof(context, 'r', 0)).toThrow('Isi jumlah yang masuk di rekening')
  expect(() => acceptLinkProof(context, 'paid', 1)).toThrow('Tagihan ini sudah lunas. Cek dulu')
  expect(() => acceptLinkGift(context, 'r', 1)).toThrow('Sumbangan tidak ditemukan')

  // The officer's 70,000 counts and not the 100,000 that the resident claimed: February takes
  // 50,000 and 20,000 becomes credit.
  acceptLinkProof(context, 'r', 70_000)
  expect(statuses(db)).toEqual(['PAID', 'PAID', 'ISSUED'])
  expect(queryOne(db, 'SELECT sum(amount) AS credit FROM customer_credits')).toEqual({ credit: 20_000 })
  expect(queryOne(db, 'SELECT method FROM bill_payments WHERE invoice_id = ?', [bills[1]])).toEqual({
    method: 'TRANSFER',
  })
  // The decision is added to the payload, where the resident's note must survive.
  const { payload, version, updated_at } = stored(db, 'r')
  expect({ ...payload, version }).toMatchObject({
    note: 'dari istri',
    decision: 'ACCEPTED',
    acceptedAmount: 70_000,
    decided_at: updated_at,
    decided_by: context.user.id,
    version: 2,
  })
  // The log names the bill that received money and leaves out January, which the proof named too.
  expect(JSON.parse(lastAudit(db).after_json!)).toEqual({ amount: 70_000, invoices: [bills[1]] })

  // Once decided, a request refuses a second acceptance and a rejection alike, with the same
  // error.
  const decided = expect.objectContaining({ code: 'ALREADY_DECIDED', message: 'Sudah diputuskan di HP lain' })
  expect(() => acceptLinkProof(context, 'r', 70_000)).toThrow(decided)
  expect(() => rejectLinkProof(context, 'r', 'keliru')).toThrow(decided)
  // 50,000 in cash and 70,000 by proof make 120,000, credit included. The refused request for the
  // paid bill still waits for its rejection.
  expect([waiting(db), computeVivovBalances(db).total]).toEqual([['paid'], 120_000])
})

// Ids that a careless search for earlier payments would confuse: '%' and '_' are wildcards of
// LIKE, and 'a' is the beginning of 'a|b'. If the second request were taken for paid already,
// February would stay open.
test.each([
  ['abc', '%'],
  ['abc', 'a_c'],
  ['a|b', 'a'],
])('the payment of request %s is not taken for that of request %s', async (first, second) => {
  const { db, context, bills, send } = await aHouseWithBills()
  for (const [place, id] of [first, second].entries()) {
    send(id, { invoiceIds: [bills[place]] })
    acceptLinkProof(context, id, 50_000)
  }
  expect(statuses(db)).toEqual(['PAID', 'PAID', 'ISSUED'])
})

test('a proof cannot pay the bills of another house', async () => {
  const { db, context, bills, send } = await aHouseWithBills()
  // The bills are those of C-1, but the sender is another member.
  send('r', { invoiceIds: bills }, { member_id: 'a neighbour' })
  expect(() => acceptLinkProof(context, 'r', 50_000)).toThrow('satu rumah')
  // The refusal must leave the request undecided, so that it can still be rejected.
  expect(waiting(db)).toEqual(['r'])
})

test('a rejection needs a reason, of which the resident sees the beginning', async () => {
  const { db, context, bills, send } = await aHouseWithBills()
  send('r', { invoiceIds: bills })
  // Two letters remain after trimming, too few for a reason.
  expect(() => rejectLinkProof(context, 'r', ' ab ')).toThrow('Tulis alasan singkat')
  const reason = 'x'.repeat(150)
  rejectLinkProof(context, 'r', ` ${reason} `)
  // The payload, which the resident's page reads, gets the first 120 of the 150 characters, and
  // the audit log keeps the full reason.
  expect(stored(db, 'r').payload).toMatchObject({ decision: 'REJECTED', reason: reason.slice(0, 120) })
  expect(lastAudit(db)).toMatchObject({ action: 'VIVOV_PROOF_REJECT', entity_id: 'r', note: reason })
})

test('a donation becomes a contribution; one that its campaign refuses goes on waiting', async () => {
  const { db, context, memberId, send } = await aHouseWithBills()
  const campaign = { name: 'Pos ronda', purpose: 'Untuk warga', mandatory: false, minIdr: 5000 }
  const campaignId = createCampaign(context, campaign)
  // The two amounts differ so that the second gift is not hidden as a repetition of the first.
  // They are not what gets booked: the accepted 10,000 and 20,000 are.
  send('a', { campaignId, amount: 1, anonymous: true }, { kind: 'SUMBANG' })
  // Text instead of a boolean does not make a gift anonymous, so this one is stored with 0.
  send('b', { campaignId, amount: 2, anonymous: 'true' }, { kind: 'SUMBANG' })
  // 4000 is below the campaign's minimum of 5000, and the request must stay in the inbox after the
  // refusal.
  expect(() => acceptLinkGift(context, 'a', 4000)).toThrow('paling sedikit')
  expect(waiting(db)).toEqual(['a', 'b'])
  acceptLinkGift(context, 'a', 10_000)
  acceptLinkGift(context, 'b', 20_000)
  expect(waiting(db)).toEqual([])
  expect(queryAll(db, 'SELECT * FROM vivov_contributions ORDER BY amount_idr')).toMatchObject([
    { amount_idr: 10_000, anonymous: 1, member_id: memberId, source: 'TAUTAN' },
    { amount_idr: 20_000, anonymous: 0 },
  ])
})

test('money that an officer has seen on the account waits for no further check', async () => {
  const { db, context, bills, send } = await aHouseWithBills()
  const campaignId = createCampaign(context, { name: 'Pos ronda', purpose: 'Untuk warga', mandatory: false })
  send('proof', { invoiceIds: bills, amount: 100_000 })
  send('gift', { campaignId, amount: 5000 }, { kind: 'SUMBANG' })
  // 100,000 covers January and February, which makes two payments. With the gift they are the
  // three verified ones; the transfer entered by hand on March is the fourth and stays pending.
  acceptLinkProof(context, 'proof', 100_000)
  acceptLinkGift(context, 'gift', 5000)
  payMemberInvoices(context, { invoiceIds: [bills[2]], amount: 1000, method: 'TRANSFER', key: 'by-hand' })
  expect(queryAll(db, 'SELECT verification_status AS status FROM payments ORDER BY rowid')).toEqual([
    { status: 'VERIFIED' },
    { status: 'VERIFIED' },
    { status: 'VERIFIED' },
    { status: 'PENDING' },
  ])
})

test('what two offline phones both accept counts once', async () => {
  const group = await aHouseWithBills()
  const campaignId = createCampaign(group.context, {
    name: 'Reuni',
    purpose: 'Untuk warga',
    mandatory: false,
  })
  const { a, b, server } = await twoPhones(group)
  const member_id = group.memberId
  // Written to the server's log, so that both phones receive the same request when they
  // synchronise.
  server.log.write(
    'vivov_link_requests',
    aLinkRequest('proof', { invoiceIds: [group.bills[0]] }, { member_id }),
  )
  server.log.write(
    'vivov_link_requests',
    aLinkRequest('gift', { campaignId }, { member_id, kind: 'SUMBANG' }),
  )
  await together(a, b)
  // `slip` is 0 on the first phone and 1 on the second, so the sums differ by one rupiah and show
  // whose acceptance counted.
  for (const [slip, { context }] of [a, b].entries()) {
    acceptLinkProof(context, 'proof', 70_000 + slip)
    acceptLinkGift(context, 'gift', 5000 + slip)
  }
  await together(a, b)
  expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
  const { total, funds } = computeVivovBalances(b.db)
  // The first phone's 70,000 and 5000 remain. The funds must add up to the same 75,000, or the
  // second acceptance would have left a trace in them.
  expect([total, funds.reduce((sum, { balance }) => sum + balance, 0)]).toEqual([75_000, 75_000])
  expect(queryAll(b.db, 'SELECT amount_idr FROM vivov_contributions')).toEqual([{ amount_idr: 5000 }])
})

test('of a proof that two phones spread over different bills, also the part that became credit counts once', async () => {
  const group = await aHouseWithBills()
  const [january, february] = group.bills
  // A late fee of 7000, charged once, which one phone collects and the other waives while they are
  // apart.
  const rule = JSON.stringify({ mode: 'ONCE', amount_idr: 7000 })
  updateRows(group.db, 'bill_invoices', { late_rule_json: rule }, 'id = ?', [january])
  group.payInCash(january)
  group.send('proof', { invoiceIds: [january, february] })
  const { a, b } = await twoPhones(group)
  const lateFee = { invoiceIds: [january], amount: 7000, method: 'CASH', key: 'late fee' }
  payMemberInvoices(a.context, lateFee)
  acceptLinkProof(a.context, 'proof', 57_000)
  waiveLateFee(b.context, january, 7000, 'sakit')
  acceptLinkProof(b.context, 'proof', 57_000)
  await together(a, b)
  expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
  // The cash for January, the late fee and a single 57,000 for the proof: 114,000 in all.
  expect(computeVivovBalances(b.db).total).toBe(50_000 + 7000 + 57_000)
  // With the fee waived, the two bills take 100,000 of the 114,000, and 14,000 is left as credit:
  // 7000 from the proof and 7000 from the fee that was paid.
  expect(customerCreditBalance(b.context, 'payer-C-1')).toBe(7000 + 7000)
})

test('a proof that one offline phone accepts stays accepted, though another rejects it later', async () => {
  const group = await aHouseWithBills()
  group.send('proof', { invoiceIds: [group.bills[0]] })
  const { a, b } = await twoPhones(group)
  acceptLinkProof(a.context, 'proof', 50_000)
  // The rejection gets the later time, so a rule by which the latest change wins would undo the
  // acceptance.
  moveClock('2025-03-11')
  rejectLinkProof(b.context, 'proof', 'Belum masuk')
  await together(a, b)
  const decisions = "SELECT payload_json ->> 'decision' AS decision FROM vivov_link_requests"
  for (const { db } of [a, b]) expect(queryAll(db, decisions)).toEqual([{ decision: 'ACCEPTED' }])
})

test('the id of a picture is one step of the address, whatever it holds', async () => {
  const group = await aGroup()
  const server = connect(group)
  await group.ask('sync', 'switchOn')
  await together(group)
  server.files.addLinkFile('f1', new Uint8Array([1, 2]))
  expect(await group.ask('links', 'file', 'f1')).toEqual(new Uint8Array([1, 2]))

  const asked: string[] = []
  // Keeps the part of each address after the version, to show what really left the phone.
  server.before = (_, { url }) => void asked.push(url.split('/api/v1/')[1])
  for (const id of ['', '.', '..', '%2e%2e', '../../sync/pull?cursor=0#'])
    await expect(group.ask('links', 'file', id)).rejects.toThrow('tidak ditemukan')
  // Five ids were refused but two requests went out: the empty id and the dots end before the
  // network, since encoding would leave dots as they are. In the other two the percent signs and
  // slashes are encoded, so that the id stays a single step and cannot add a query.
  expect(asked).toEqual([
    'vivov/link-files/%252e%252e',
    'vivov/link-files/..%2F..%2Fsync%2Fpull%3Fcursor%3D0%23',
  ])
})
