/*
 * Follows reliefs from request through decision and monthly bills to their end, on a group set up
 * for the test. `aHouse` builds one billed house and hands out helpers; the tests then move the
 * clock and look at the discount lines and the officer's list. The clock is shared by all steps,
 * so the order of calls within a test matters.
 */
import { expect, test } from 'vitest'
import { generateDueDuesInvoices } from '../../../billing/schedules/schedule-runs'
import { queryAll } from '../../../core/database'
import { runVivovSetup } from '../../../setup/first-setup'
import { aGroup, moveClock, PIN } from '../../../testing/group'
import { loadVivovMembers } from '../../members/members'
import { loadReliefList } from './answers/relief-pages'
import { approveVivovRelief, endVivovRelief, rejectVivovRelief } from './decide-relief'
import { getVivovRelief } from './reliefs'
import { type ReliefRequest, requestVivovRelief } from './request-relief'

/** One house that pays 50,000 a month, in May 2025. */
async function aHouse() {
  const { db, context: owner, as } = await aGroup()
  // Set before the setup, so that May is the present month and a request without months starts in
  // June.
  moveClock('2025-05-20')
  runVivovSetup(owner, {
    address: '',
    area: '',
    fees: [{ code: 'keamanan', prices: { DIHUNI: 50_000 } }],
    houses: [{ block: 'A', first: 1, last: 1 }],
    startMonth: '2025-05',
  })
  const treasurer = as('CASHIER')
  // Half of the fee: 5000 hundredths of a percent is 50%, thus 25,000 of the 50,000.
  const half = {
    memberId: loadVivovMembers(db)[0].id,
    feeCode: 'keamanan',
    form: 'PERCENT',
    bps: 5000,
    reason: 'Sedang sakit',
  } as const
  return {
    db,
    owner,
    treasurer,
    as,
    // The treasurer asks unless another officer is given, and `change` replaces single fields of
    // the half-price request.
    request: (change: Partial<ReliefRequest> = {}, officer = treasurer) =>
      requestVivovRelief(officer, { ...half, ...change }),
    /** Goes on to that month, and drafts its bill. */
    discountsIn(month: string) {
      // Leaves the clock on the second of that month, which later steps of the test then start
      // from.
      moveClock(`${month}-02`)
      generateDueDuesInvoices(owner)
      return queryAll<{ label: string; amount_idr: number }>(
        db,
        `SELECT l.label, l.amount_idr FROM bill_invoice_lines l JOIN bill_invoices i ON i.id = l.invoice_id
         WHERE i.period = ? AND l.kind = 'DISCOUNT' AND l.deleted_at IS NULL`,
        [month],
      ).map(({ label, amount_idr }) => `${label} ${amount_idr}`)
    },
  }
}

test("a relief waits for the chair, then lowers its months' bills", async () => {
  const { db, treasurer, request, discountsIn } = await aHouse()
  const id = request()
  // Asked in May without months: it starts in June and runs six months, June included, so its last
  // is November.
  expect(getVivovRelief(db, id)).toMatchObject({
    fromPeriod: '2025-06',
    untilPeriod: '2025-11',
    status: 'MENUNGGU',
  })
  expect(() => approveVivovRelief(treasurer, id)).toThrow(
    'Keringanan perlu disetujui Ketua. Minta Ketua mengisi username dan PIN-nya.',
  )
  expect(() => endVivovRelief(treasurer, id)).toThrow('Hanya keringanan yang disetujui bisa diakhiri')
  // June is billed while the relief still waits, hence without a discount.
  expect(discountsIn('2025-06')).toEqual([])
  // The clock stands in June now, so the approval counts from June and also reaches the bill
  // drafted just before.
  approveVivovRelief(treasurer, id, { username: 'sari', pin: PIN })
  // The discount is a negative line, there in the first and last month and gone in the month
  // after.
  expect(['2025-06', '2025-11', '2025-12'].map(discountsIn)).toEqual([
    ['Keringanan vivov keamanan -25000'],
    ['Keringanan vivov keamanan -25000'],
    [],
  ])
  expect(() => rejectVivovRelief(treasurer, id, '')).toThrow('Keringanan ini sudah disetujui')
  // Sets the clock back to October first; nothing is billed here, just read.
  const shown = (month: string) => {
    moveClock(`${month}-02`)
    const { reliefs, ending } = loadReliefList(treasurer)
    return [reliefs[0].status, reliefs[0].canEnd, ending.length]
  }
  // October reminds because the end is next month, November because it is this month. In November
  // there is nothing left to end early, so `canEnd` is already false.
  expect(['2025-10', '2025-11', '2025-12'].map(shown)).toEqual([
    ['DISETUJUI', true, 1],
    ['DISETUJUI', false, 1],
    ['BERAKHIR', false, 0],
  ])
})

test('a request is checked, and keeps only what belongs to its form', async () => {
  const { db, request } = await aHouse()
  // Each case spoils one field of a good request. ' ok ' has two letters once trimmed, and 10,001
  // is one above 100%.
  const cases: [Partial<ReliefRequest>, string][] = [
    [{ feeCode: 'parkir' }, 'Jenis vivov tidak dikenal'],
    [{ form: 'HALF' as never }, 'Bentuk keringanan tidak dikenal'],
    [{ form: 'AMOUNT' }, 'Isi potongan rupiah'],
    [{ bps: 0 }, 'Potongan persen dari 1 sampai 100'],
    [{ bps: 10_001 }, 'Potongan persen dari 1 sampai 100'],
    [{ reason: ' ok ' }, 'Isi alasan keringanan'],
    [{ fromPeriod: '2025-13' }, 'Bulan keringanan tidak valid'],
    [{ untilPeriod: '2025-05' }, 'Bulan akhir tidak boleh sebelum bulan mulai'],
  ]
  for (const [change, refusal] of cases) expect(() => request(change)).toThrow(refusal)
  // Sixteen digits are found in a reason even when spaces and a dot split them.
  for (const reason of ['KTP 3201234567890001', 'KTP 3201 2345.6789 0001'])
    expect(() => request({ reason })).toThrow(expect.objectContaining({ code: 'VIVOV_NIK' }))
  // The amount is dropped because the form is "FREE", and the last month because `openEnded` goes
  // before it.
  const free = request({ form: 'FREE', amount: 7, untilPeriod: '2025-07', openEnded: true })
  expect(getVivovRelief(db, free)).toMatchObject({ amount: 0, bps: null, untilPeriod: null })
})

test('who asked may withdraw, and approves alone only while there is no other chair', async () => {
  const { db, owner, treasurer, as, request } = await aHouse()
  const offered = (officer = owner) => loadReliefList(officer).reliefs[0]
  const first = request({}, owner)
  // The owner asked for it and still approves alone, as no second chair exists yet.
  expect(offered()).toMatchObject({ approvesAlone: true })
  approveVivovRelief(owner, first)

  // From here on another officer can approve, which takes from the owner the right to decide on
  // their own requests.
  const chair = as('SUPERVISOR')
  const second = request({}, owner)
  expect(offered()).toMatchObject({ approvesAlone: false, rejectsAlone: true })
  expect(offered(treasurer)).toMatchObject({ approvesAlone: false, rejectsAlone: false })
  expect(offered(chair)).toMatchObject({ approvesAlone: true, rejectsAlone: true })
  // The username and PIN that served the treasurer in the first test don't help the one who asked.
  expect(() => approveVivovRelief(owner, second, { username: 'sari', pin: PIN })).toThrow(
    'Yang mengajukan tidak bisa menyetujui sendiri',
  )
  expect(() => rejectVivovRelief(treasurer, second, '')).toThrow('Keringanan perlu disetujui Ketua')

  // The treasurer takes back their own request with neither credentials nor a reason, and is
  // recorded as the decider.
  const third = request()
  rejectVivovRelief(treasurer, third, '')
  expect(getVivovRelief(db, third)).toMatchObject({ status: 'DITOLAK', approvedBy: treasurer.user.id })
})

// Each row gives the month of ending, the stored status and last month, and the discount lines
// expected per billed month. The relief would run from 2025-06 to 2025-11. Ended before it began,
// it covers nothing; ended after its time, it keeps its own last month.
test.each([
  ['before it began', '2025-05', 'BERAKHIR', '2025-06', { '2025-06': 0 }],
  ['while it runs', '2025-07', 'DISETUJUI', '2025-07', { '2025-07': 1, '2025-08': 0 }],
  ['when it is over', '2026-02', 'DISETUJUI', '2025-11', { '2026-02': 0 }],
])('a relief is ended %s', async (_, month, status, untilPeriod, discounts) => {
  const { db, owner, treasurer, request, discountsIn } = await aHouse()
  const id = request()
  approveVivovRelief(owner, id)
  moveClock(`${month}-25`)
  endVivovRelief(treasurer, id)
  expect(getVivovRelief(db, id)).toMatchObject({ status, untilPeriod })
  // Whatever status is stored, the officer sees it as over. This is read before billing, since
  // `discountsIn` moves the clock.
  expect(loadReliefList(owner)).toMatchObject({
    reliefs: [{ status: 'BERAKHIR', canEnd: false }],
    ending: [],
  })
  for (const [billed, count] of Object.entries(discounts)) expect(discountsIn(billed)).toHaveLength(count)
})
