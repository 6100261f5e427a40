/*
 * Tells stories of houses that change hands and checks which months are billed to whom, and at
 * what price. Most stories are entries of one table: each sets the clock, adds a house and moves
 * people in or out, by `changeMainContact` or by the member form. A shared runner then issues the
 * months up to June and compares the bills of the present contact with those of the people before.
 * The helpers share `group`, `house` and `promise`, so the order of calls matters: `add` must come
 * first, because the rest act on the house it stored. The tests after the table cover the
 * unchanged form, the texts shown before a move, reliefs and credit.
 */
import { beforeEach, expect, test } from 'vitest'
import { cancelBillPayment } from '../../billing/cancel-payment'
import { generateDueDuesInvoices } from '../../billing/schedules/schedule-runs'
import { execute, queryAll } from '../../core/database'
import { customerCreditBalance, postCustomerCreditEntry } from '../../customers/credit'
import { todayKeyInZone } from '../../group/settings'
import { AppError } from '../../shared/errors'
import { formatPeriodLabel } from '../../shared/periods'
import { aGroup, moveClock, type TestGroup } from '../../testing/group'
import { setUpPricedHouses } from '../../testing/priced-houses'
import { issueReadyBills } from '../bills/issue-bills'
import { payMemberInvoices } from '../bills/pay-member-invoices'
import { approveVivovRelief } from '../community/reliefs/decide-relief'
import { listVivovReliefs, reliefsEndingSoon } from '../community/reliefs/reliefs'
import { requestVivovRelief } from '../community/reliefs/request-relief'
import { loadMemberDetail } from './answers/member-detail'
import { addSecondContact } from './contacts'
import { defaultClassFor } from './fees/classes'
import { applyFeeChangeToMembers, listFeeCatalog, saveFeeCatalogEntry } from './fees/fees'
import type { MemberDraft } from './member-draft'
import { endMember, reactivateMember } from './member-end'
import { getVivovMember } from './members'
import { changeMainContact, tellNewBills } from './move-in'
import { createMemberFromForm } from './save-member'
import { updateVivovMember } from './update-member'

/** A neighbourhood whose bills are due on the 10th: 50,000 for a house that is lived in, 20,000 for an empty one. */
let group: TestGroup
/**
 * The id of the house added last. A second `add` turns the later helpers to the new house, so a
 * story that needs another house beside this one must create it without `add`.
 */
let house: string

beforeEach(async () => {
  group = await aGroup()
  // Without this, a text kept by an earlier story would be held against the bills of the next one.
  promise = undefined
  // Five days before January falls due, so January can still be billed to whoever comes in now.
  moveClock('2025-01-05')
  setUpPricedHouses(group.context)
})

const phone = '081234567890'
const family = { code: 'A-1', name: 'Budi', phone, firstBilledMonth: '2025-01' }
const emptyHouse = { code: 'A-1', occupancy: 'KOSONG', firstBilledMonth: '2025-01' }

const add = (draft: MemberDraft) => {
  house = createMemberFromForm(group.context, draft)
}
/**
 * The clock stays at `day` afterwards. Drafts are generated first and then issued, so months
 * forgotten until that day go out as well.
 */
const issue = (day: string) => {
  moveClock(day)
  issueReadyBills(group.context, generateDueDuesInvoices(group.context))
}
/** Whole months, at the price of a house that is lived in. */
const payAhead = (months: number) =>
  payMemberInvoices(group.context, {
    memberId: house,
    invoiceIds: [],
    monthsAhead: months,
    amount: months * 50_000,
    method: 'CASH',
    key: 'k',
  })
/** What "Warga baru" said before it was saved. */
let promise: string | undefined
/**
 * The text is taken before the move, as the move itself changes the terms and bills it is worked
 * out from. The newcomer brings the same number as `family`, so these stories also hold that a
 * shared number alone doesn't make Ani the one who left.
 */
const moveInto = (name: string) => {
  promise = tellNewBills(group.context, house)
  changeMainContact(group.context, house, { name, phone })
}

/** Saves the form, and answers the question if there is one. */
function type(draft: MemberDraft, isSamePerson: boolean): void {
  try {
    updateVivovMember(group.context, house, draft)
  } catch (error) {
    // Any other refusal must fail the story. Where no question is asked, the first save stands and
    // `isSamePerson` has no effect.
    if (!(error instanceof AppError && error.code === 'SAME_PERSON')) throw error
    updateVivovMember(group.context, house, draft, isSamePerson)
  }
}

/** "1 2 3: 50" for each price, of who lives there now, and of those before. */
function billedMonths() {
  const { customerId } = getVivovMember(group.db, house)
  // Reads the bills of the whole database, not of one house, so bills of a second house would show
  // up in the result. The inner ORDER BY puts the months in order before they are joined. A payer
  // with January at 20,000 and February to June at 50,000 gives two entries, "1: 20" and "2 3 4 5
  // 6: 50".
  const bills = queryAll<{ months: string; payer: string }>(
    group.db,
    `SELECT group_concat(ltrim(substr(period, 6), '0'), ' ') || ': ' || (subtotal_idr / 1000) AS months, customer_id AS payer
     FROM (SELECT * FROM bill_invoices WHERE deleted_at IS NULL AND status <> 'VOID' ORDER BY period)
     GROUP BY customer_id, subtotal_idr ORDER BY min(period)`,
  )
  // Who lives there now is told by the customer record, not by the name: somebody who gets his old
  // record back has his old bills under `now` again.
  const of = (isNow: boolean) =>
    bills.filter(({ payer }) => (payer === customerId) === isNow).map(({ months }) => months)
  return { now: of(true), before: of(false) }
}

const stories = {
  'a house that was ended is billed again from this month on': {
    live() {
      add(family)
      issue('2025-01-06')
      endMember(group.context, house, 'PINDAH')
      // April falls due on this very day. `planBills` passes over a month only if its due day is
      // before today, so April is still billed; one day later, in the next story, billing begins
      // in May.
      moveClock('2025-04-10')
      moveInto('Ani')
    },
    now: ['4 5 6: 50'],
    before: ['1: 50'],
  },
  'so it is by the form, from the next month on when the due day has passed': {
    live() {
      add(family)
      issue('2025-01-06')
      endMember(group.context, house, 'BERHENTI')
      moveClock('2025-04-11')
      type({ name: 'Ani', occupancy: 'DIHUNI' }, false)
    },
    now: ['5 6: 50'],
    before: ['1: 50'],
  },
  'who comes back to the house that he had left keeps his debts, without a number, too': {
    live() {
      add({ ...family, phone: null })
      issue('2025-01-06')
      endMember(group.context, house, 'PINDAH')
      moveClock('2025-04-05')
      // "Pak Budi" is recognised as Budi by the name alone. He gets his old record back, and
      // January with it, while February and March, when the house was ended, are billed to nobody.
      changeMainContact(group.context, house, { name: 'Pak Budi' })
    },
    now: ['1 4 5 6: 50'],
    before: [],
  },
  'the first name of an empty house owes nothing for the time before, and pays as others do': {
    live() {
      add(emptyHouse)
      for (const day of ['2025-01-06', '2025-02-06', '2025-03-06']) issue(day)
      moveClock('2025-04-05')
      // The house was empty already, so KOSONG in the form isn't a fresh choice: `planMove` makes
      // it DIHUNI with the class for houses that are lived in. In the next story the same value is
      // a change from DIHUNI, and the house stays empty.
      type({ name: 'Ani', occupancy: 'KOSONG' }, false)
    },
    now: ['4 5 6: 50'],
    before: ['1 2 3: 20'],
  },
  'a new owner who leaves the house empty pays as for an empty one': {
    live() {
      add(family)
      issue('2025-01-06')
      // A-2 is there just to learn the class of empty houses. It is created without `add`, so
      // `house` remains A-1, and is billed from 2026 on, so none of its bills get into the result.
      const { classId } = getVivovMember(
        group.db,
        createMemberFromForm(group.context, { ...emptyHouse, code: 'A-2', firstBilledMonth: '2026-01' }),
      )
      type({ name: 'Ani', occupancy: 'KOSONG', classId }, false)
    },
    now: ['2 3 4 5 6: 20'],
    before: ['1: 50'],
  },
  'its owner keeps his debts': {
    live() {
      add(emptyHouse)
      issue('2025-01-06')
      type({ name: 'Budi', phone, occupancy: 'KOSONG' }, true)
    },
    now: ['1 2 3 4 5 6: 20'],
    before: [],
  },
  'its owner who comes to live there pays as others do': {
    live() {
      add(emptyHouse)
      issue('2025-01-06')
      moveClock('2025-02-05')
      type({ name: 'Budi', phone, occupancy: 'DIHUNI' }, true)
    },
    now: ['1: 20', '2 3 4 5 6: 50'],
    before: [],
  },
  'who lives there before anybody knows the name owes nothing for the time before': {
    live() {
      add(emptyHouse)
      issue('2025-01-06')
      moveClock('2025-02-05')
      type({ occupancy: 'DIHUNI' }, false)
      moveClock('2025-02-08')
      type({ name: 'Ani' }, true)
    },
    now: ['2 3 4 5 6: 50'],
    before: ['1: 20'],
  },
  'who was taken for the owner is put right by his own name': {
    live() {
      add(emptyHouse)
      issue('2025-01-06')
      type({ name: 'Budi', phone, occupancy: 'KOSONG' }, true)
      // Budi is the present contact and hasn't left, so `recordOf` makes a new record for the same
      // name and takes the number off the old one. January stays with that old record.
      moveInto('Pak Budi')
    },
    now: ['2 3 4 5 6: 50'],
    before: ['1: 20'],
  },
  'who was followed by mistake is back by his name, without a number': {
    live() {
      add({ ...family, phone: null })
      issue('2025-01-06')
      changeMainContact(group.context, house, { name: 'Ani' })
      changeMainContact(group.context, house, { name: 'Pak Budi' })
    },
    now: ['1 2 3 4 5 6: 50'],
    before: [],
  },
  'so he is by the form': {
    live() {
      add({ ...family, phone: null })
      issue('2025-01-06')
      changeMainContact(group.context, house, { name: 'Ani', phone })
      // The number is the one noted for Ani, but the name is Budi's, and the name decides.
      type({ name: 'Budi', phone }, false)
    },
    now: ['1 2 3 4 5 6: 50'],
    before: [],
  },
  'who was followed by mistake is put right by his name when bills are out, and has never left': {
    live() {
      add({ ...family, phone: null })
      changeMainContact(group.context, house, { name: 'Ani' })
      issue('2025-01-06')
      moveClock('2025-02-04')
      // `changeMainContact` refuses because a bill is out in Ani's name, but `moveInto` has kept
      // its text by then. That text begins with February, whereas the answer below brings January
      // back to Budi, so it is dropped before the runner compares.
      expect(() => moveInto('Pak Budi')).toThrow(
        'Ani tercatat di A-1 sejak 5 Januari 2025, dengan tagihan Rp50.000.',
      )
      promise = undefined
      changeMainContact(group.context, house, { name: 'Pak Budi' }, true)
    },
    now: ['1 2 3 4 5 6: 50'],
    before: [],
  },
  'so he is by the form, without a question for a month that was forgotten': {
    live() {
      add({ ...family, phone: null })
      changeMainContact(group.context, house, { name: 'Ani', phone })
      moveClock('2025-02-04')
      // Called directly and not through `type`, so that a question would fail the story. No bill
      // was issued in Ani's name, and there is nothing to ask about.
      updateVivovMember(group.context, house, { name: 'Budi', phone })
      expect(getVivovMember(group.db, house).contactPhone).toBeNull()
    },
    now: ['1 2 3 4 5 6: 50'],
    before: [],
  },
  'who comes back after some weeks leaves the bills of that time to whom they were sent': {
    live() {
      add(family)
      changeMainContact(group.context, house, { name: 'Ani' })
      issue('2025-01-06')
      moveClock('2025-02-04')
      // With the answer false, January stays with Ani, to whom it was issued, and Budi pays from
      // February on, which falls due six days from now.
      changeMainContact(group.context, house, { name: 'Budi' }, false)
    },
    now: ['2 3 4 5 6: 50'],
    before: ['1: 50'],
  },
  'what was paid in the wrong name stays as it is, and who is back isn’t taken for his wife': {
    live() {
      add({ ...family, name: 'Pak Oki', phone: null })
      addSecondContact(group.context, house, { name: 'Bu Oki', phone })
      const { customerId } = getVivovMember(group.db, house)
      changeMainContact(group.context, house, { name: 'Ani' })
      issue('2025-01-06')
      const [{ id }] = loadMemberDetail(group.context, house).bills
      // Part of the bill is paid, 20,000 of 50,000, so the bill may no longer change its payer
      // when Pak Oki is back.
      payMemberInvoices(group.context, { invoiceIds: [id], amount: 20_000, method: 'CASH', key: 'k' })
      changeMainContact(group.context, house, { name: 'Pak Oki', phone })
      // The number he gives is noted for his wife as second contact. He must still get his own
      // record, which had no number and now takes this one.
      expect(getVivovMember(group.db, house)).toMatchObject({ customerId, contactPhone: phone })
    },
    now: ['2 3 4 5 6: 50'],
    before: ['1: 50'],
  },
  'a month that was forgotten is still asked of who left': {
    live() {
      add(family)
      moveClock('2025-02-15')
      // February fell due on the 10th, so Ani starts in March. `moveIn` redrafts the bills before
      // it changes the payer; otherwise January and February, never issued until now, would be
      // drafted for Ani.
      moveInto('Ani')
    },
    now: ['3 4 5 6: 50'],
    before: ['1 2: 50'],
  },
  'what was paid ahead is paid': {
    live() {
      add(family)
      issue('2025-01-06')
      // January is issued already, so three months ahead are February to April. Ani's first month
      // is the first one without a bill, May.
      payAhead(3)
      moveInto('Ani')
    },
    now: ['5 6: 50'],
    before: ['1 2 3 4: 50'],
  },
  'a month ahead that was given back to who had left is theirs': {
    live() {
      add(family)
      const paid = payAhead(4)
      endMember(group.context, house, 'PINDAH')
      moveClock('2025-04-02')
      // The first payment, for January, stands; February to April are given back while the house
      // is ended. April is then free for Ani, and February and March are billed to nobody.
      for (const { paymentId } of paid.slice(1)) cancelBillPayment(group.context, paymentId, 'pindah')
      moveInto('Ani')
    },
    now: ['4 5 6: 50'],
    before: ['1: 50'],
  },
  'so is one that is given back once others live where he had left': {
    live() {
      add(family)
      const paid = payAhead(4)
      endMember(group.context, house, 'PINDAH')
      moveClock('2025-04-02')
      changeMainContact(group.context, house, { name: 'Ani' })
      // Here the refund comes after the move. April passes to Ani, but February and March stay
      // with who left, unlike in the story before.
      for (const { paymentId } of paid.slice(1)) cancelBillPayment(group.context, paymentId, 'pindah')
      expect(loadMemberDetail(group.context, house).bills).toHaveLength(1)
    },
    now: ['4 5 6: 50'],
    before: ['1 2 3: 50'],
  },
  'months ahead that are given back after the move are the newcomers’': {
    live() {
      add(family)
      issue('2025-01-06')
      const paid = payAhead(3)
      moveClock('2025-01-20')
      // January's due day is past, so Ani's schedule starts in February although her first unpaid
      // month is May. That is why February to April become hers once they are given back.
      changeMainContact(group.context, house, { name: 'Ani' })
      moveClock('2025-02-15')
      for (const { paymentId } of paid) cancelBillPayment(group.context, paymentId, 'pindah')
    },
    now: ['2 3 4 5 6: 50'],
    before: ['1: 50'],
  },
  'those that had begun by then stay his, also where an older version let the schedule go on': {
    live() {
      add(family)
      const paid = payAhead(4)
      moveClock('2025-03-03')
      changeMainContact(group.context, house, { name: 'Ani' })
      // Undoes the start that the move had set, 10 March. March had begun before Ani came on the
      // 3rd, so it must stay with Budi even with this earlier start.
      execute(group.db, "UPDATE bill_schedules SET start_on = '2025-01-10'")
      for (const { paymentId } of paid.slice(1)) cancelBillPayment(group.context, paymentId, 'pindah')
    },
    now: ['4 5 6: 50'],
    before: ['1 2 3: 50'],
  },
  'who came back for days only is followed at once': {
    live() {
      add(family)
      issue('2025-01-06')
      endMember(group.context, house, 'PINDAH')
      moveClock('2025-04-02')
      reactivateMember(group.context, house)
      moveInto('Ani')
    },
    now: ['4 5 6: 50'],
    before: ['1: 50'],
  },
  'a cleared name is nobody who moves in': {
    live() {
      add(family)
      issue('2025-01-06')
      endMember(group.context, house, 'PINDAH')
      // Without a name, and with nobody living there again, `planMove` leaves the house ended and
      // plans no bills.
      type({ name: '' }, false)
    },
    now: [],
    before: ['1: 50'],
  },
}

test.each(Object.entries(stories))('%s', (_, { live, now, before }) => {
  const { context } = group
  live()
  // Whatever is decided later.
  applyFeeChangeToMembers(context, '2025-01')
  // The 28th is after the due day, so each month is out by then. Days up to the story's own date
  // are skipped, or the clock would go back: a story that ends on 11 April goes on with 28 April.
  for (const month of ['02', '03', '04', '05', '06']) {
    const day = `2025-${month}-28`
    if (day > todayKeyInZone(group.db)) issue(day)
  }
  expect(billedMonths()).toEqual({ now, before })
  // "4 5 6: 50" gives month 4 and price 50, and so "mulai April 2025: Rumah dihuni, Rp50.000." An
  // empty `now` matches nothing and leaves both undefined.
  const [, month, price] = /^(\d+).*: (\d+)/.exec(now[0]) ?? []
  if (promise)
    expect(promise).toContain(`mulai ${formatPeriodLabel(`2025-0${month}`)}: Rumah dihuni, Rp${price}.000.`)
})

test.each([
  ['a house that is lived in', family, () => {}],
  ['an empty one', emptyHouse, () => {}],
  ['one that people left', family, () => endMember(group.context, house, 'PINDAH')],
  ['one that takes part no more', family, () => endMember(group.context, house, 'BERHENTI')],
])('whoever saves the form of %s as it was opened has changed nothing', async (_, draft, live) => {
  add(draft)
  issue('2025-01-06')
  live()
  moveClock('2025-03-05')
  // The note is blanked because it is the one thing the form changes. Schedules and bills are
  // compared too, since a save taken for a move would give them a new payer or start.
  const known = () => [
    { ...getVivovMember(group.db, house), note: null },
    queryAll(group.db, 'SELECT customer_id, start_on, end_on FROM bill_schedules'),
    queryAll(group.db, 'SELECT period, status, subtotal_idr, customer_id FROM bill_invoices'),
  ]
  // Drafts the months due by 5 March before the first snapshot, so that a difference can come from
  // the save alone.
  generateDueDuesInvoices(group.context)
  const before = known()
  const { member } = await group.ask('members', 'form', house)
  const { contactName: name, contactPhone, ...opened } = member!
  await group.ask('members', 'save', house, { ...opened, name, phone: contactPhone, note: 'Pagar hijau' })
  expect(known()).toEqual(before)
})

test('who gives a house up, or notes newcomers, reads what is true of that house', () => {
  const { context } = group
  const ending = () => loadMemberDetail(context, house).ending
  const emptyHouses = { className: 'Rumah kosong', price: 20_000 }
  const paidAhead = 'Sampai Desember 2025 sudah dibayar warga lama.'
  add({ code: 'A-4', firstBilledMonth: '2025-01' })
  expect(ending()).toMatchObject({ isBilledThisMonth: false, hasPaidAhead: false, emptyHouses })
  add(family)
  const paid = payAhead(12)
  expect(loadMemberDetail(context, house).bills).toHaveLength(12)
  expect(ending()).toEqual({
    isBilledThisMonth: true,
    issuedAhead: '2025-12',
    hasPaidAhead: true,
    emptyHouses,
  })
  expect(tellNewBills(context, house)).toContain(paidAhead)
  moveInto('Ani')
  // Ani has paid nothing ahead herself, yet whoever came after her would still find the months
  // paid until December.
  expect([ending()?.hasPaidAhead, tellNewBills(context, house).includes(paidAhead)]).toEqual([false, true])
  for (const { paymentId } of paid) cancelBillPayment(context, paymentId, 'pindah')
  // With the payments taken back, January still counts as billed, so the next newcomer would start
  // in February.
  expect(tellNewBills(context, house)).toBe('Ditagih mulai Februari 2025: Rumah dihuni, Rp50.000.')
  updateVivovMember(context, house, {
    name: 'Ani',
    occupancy: 'KOSONG',
    classId: defaultClassFor(group.db, 'RUMAH', 'KOSONG'),
  })
  expect(ending()?.emptyHouses).toBeUndefined()
})

test('an active house keeps its prices, but its reliefs end with who had them', () => {
  const { db, context } = group
  add(family)
  issue('2025-01-06')
  const half = { memberId: house, feeCode: 'keamanan', form: 'PERCENT', bps: 5000, reason: 'Sakit' } as const
  approveVivovRelief(context, requestVivovRelief(context, half))
  // A second request is left undecided, to show that the move ends open requests as well as
  // approved reliefs.
  requestVivovRelief(context, half)
  const [{ id, prices, ...fee }] = listFeeCatalog(db)
  const dearer = Object.fromEntries(Object.keys(prices).map(classId => [classId, 60_000]))
  saveFeeCatalogEntry(context, { ...fee, prices: dearer, everyMonths: 1 }, id)
  applyFeeChangeToMembers(context, '2025-04', id)

  moveClock('2025-02-10')
  // The full 50,000 is named, not half of it, because the relief ends with who had it.
  expect(tellNewBills(context, house)).toBe(
    'Ditagih mulai Februari 2025: Rumah dihuni, Rp50.000. Keringanan berakhir.',
  )
  moveInto('Ani')
  expect(listVivovReliefs(db).map(({ status, wasEnded }) => [status, wasEnded])).toEqual([
    ['BERAKHIR', 1],
    ['BERAKHIR', 1],
  ])
  expect(reliefsEndingSoon(db)).toEqual([])
  for (const day of ['2025-02-11', '2025-03-06', '2025-04-06']) issue(day)
  // The house was active and keeps its class, so `planBills` stays with the standing terms: 50,000
  // in February and March, and the new 60,000 from April, the month it was set for.
  expect(billedMonths()).toEqual({ now: ['2 3: 50', '4: 60'], before: ['1: 50'] })
})

test('who moves to another house takes his credit along, and the next one there is named at the house itself', () => {
  const { db, context } = group
  add(family)
  const customerId = getVivovMember(db, house).customerId!
  postCustomerCreditEntry(context, { customerId, amount: 80_000, kind: 'TOPUP', note: '' })
  endMember(context, house, 'PINDAH')
  // The refused `add` throws before it stores an id, so `house` is still A-1 until A-2 is added
  // below.
  expect(() => add(family)).toThrow('buka A-1, lalu pakai "Warga baru".')
  add({ code: 'A-2', name: 'Tuti' })
  moveInto('Pak Budi')
  // Tuti's house now has Pak Budi as its contact. He was recognised, and the credit hangs on his
  // customer record, so the 80,000 is found from A-2 without being moved.
  expect(customerCreditBalance(context, getVivovMember(db, house).customerId!)).toBe(80_000)
})
