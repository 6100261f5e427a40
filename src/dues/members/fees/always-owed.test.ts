/*
 * Plays two years of random decisions on the real services and, beside them, on a plain notebook
 * that works out what each member should owe. Each act changes both sides, so a later difference
 * between a draft and the notebook's page fails the test. Days are walked one by one: on a random
 * day of the month the drafts are compared and issued, and on some days an act is played and the
 * drafts are compared again. `book`, `day`, `isIssued` and `told` carry the state between the
 * steps; `told` is printed with a failed comparison, as the story that led to it.
 */
import { expect, test } from 'vitest'
import { issueBillInvoice } from '../../../billing/issue-invoices'
import { generateDueDuesInvoices } from '../../../billing/schedules/schedule-runs'
import { queryAll } from '../../../core/database'
import { saveDuesSettings } from '../../../group/settings'
import { padTwo } from '../../../shared/dates'
import {
  applyFees,
  changeClass,
  chargesDue,
  comeBack,
  monthKey,
  monthOfKey,
  type Notebook,
  type NotedMember,
  owed,
  owedAhead,
  takeNewest,
} from '../../../testing/dues-notebook'
import { aGroup, moveClock } from '../../../testing/group'
import { randomNumbers } from '../../../testing/random'
import { payMemberInvoices } from '../../bills/pay-member-invoices'
import { quoteMemberPrepay } from '../../bills/prepayment'
import { approveVivovRelief, endVivovRelief } from '../../community/reliefs/decide-relief'
import { requestVivovRelief } from '../../community/reliefs/request-relief'
import { endMember, reactivateMember } from '../member-end'
import { createMemberFromForm } from '../save-member'
import { updateVivovMember } from '../update-member'
import { listMemberClasses } from './classes'
import { applyDueDayToMembers, applyFeeChangeToMembers, listFeeCatalog, saveFeeCatalogEntry } from './fees'
import { loadFeesAhead } from './fees-ahead'

/**
 * Months are plain numbers here, so that `book.now + 3` crosses the end of a year by itself;
 * `monthKey` turns them back into text such as 2025-01.
 */
const FIRST = monthOfKey('2025-01')
const MONTHS = 24

test.each([
  ['LINGKUNGAN', 20250110],
  ['LINGKUNGAN', 20250115],
  ['KOMUNITAS', 20250112],
  ['KOMUNITAS', 20250128],
] as const)(
  'whatever is decided in two years, every bill and every month ahead asks for what holds in its month (%s, %i)',
  async (kind, seed) => {
    const { db, context } = await aGroup({ kind })
    // All choices come from this one seeded source, so a failing row plays the same story again.
    // One draw more or less shifts all that follow it.
    const random = randomNumbers(seed)
    const upTo = (limit: number) => Math.floor(random() * limit)
    // From an empty list this gives undefined, as `upTo(0)` is 0: `comeBack` and `endRelief` check
    // for it, and the main loop checks `active()` before it plays an act.
    const oneOf = <V>(values: readonly V[]): V => values[upTo(values.length)]
    const classes = listMemberClasses(db).map(({ id }) => id)
    // The notebook reaches to FIRST + 39, past the last month that is played, FIRST + 23. At the
    // latest `payAhead` looks at FIRST + 31: 23 months on, plus 6 + 2.
    const book: Notebook = { now: FIRST, last: FIRST + MONTHS + 15, dueDay: 10, fees: {}, members: [] }
    let day = 1
    const told: string[] = []
    const active = () => oneOf(book.members.filter(({ left }) => left === undefined))

    const acts = {
      changeFee() {
        const [name, from] = [oneOf(['Keamanan', 'Sampah', 'Kas']), book.now + upTo(4)]
        const known = book.fees[name]
        // Six times in ten a known fee keeps its cycle, so that changes of price alone are played
        // too. Otherwise the cycle is drawn anew and may come out the same.
        const cycle =
          known && random() < 0.6
            ? { every: known.every, yearlyIn: known.yearlyIn }
            : oneOf([
                { every: 1 },
                { every: 3 },
                { every: 6 },
                { every: 12 },
                { every: 12, yearlyIn: upTo(12) },
              ])
        const isSameCycle = known?.every === cycle.every && known.yearlyIn === cycle.yearlyIn
        const prices = Object.fromEntries(classes.map(id => [id, oneOf([0, 10, 20, 30, 40, 50]) * 1000]))
        const id = listFeeCatalog(db).find(({ label }) => label === name)?.id
        // `yearlyIn` counts months from 0 and the catalog from 1: 7 becomes [8], August. A fee
        // without a month of its own sends an empty list.
        const months = cycle.yearlyIn === undefined ? [] : [cycle.yearlyIn + 1]
        const saved = saveFeeCatalogEntry(
          context,
          { label: name, mandatory: true, prices, everyMonths: cycle.every, months },
          id,
        )
        // The notebook takes the fee as saved even when it is put off below, since a later change
        // may bring it along. `start` is kept only while the cycle stays the same.
        book.fees[name] = { prices, ...cycle, start: isSameCycle ? known.start : undefined }
        if (random() < 0.25) return `${name} put off`
        applyFeeChangeToMembers(context, monthKey(from), saved)
        // The last argument is true only if the fee is to hold from this month on and a bill of
        // this month has already been issued.
        applyFees(book, name, from, from === book.now && isIssued)
        return `${name} ${JSON.stringify(cycle)} from ${monthKey(from)}`
      },
      addMember() {
        const [first, classId, number] = [book.now + upTo(3), oneOf(classes), book.members.length + 1]
        if (number > 8) return
        const draft = {
          code: `A-${number}`,
          name: `Warga ${number}`,
          classId,
          firstBilledMonth: monthKey(first),
        }
        const id = createMemberFromForm(context, draft)
        const member = {
          id,
          name: draft.name,
          classId,
          first,
          begins: first,
          pages: {},
          reliefs: [],
          billed: new Map(),
        }
        book.members.push(member)
        takeNewest(book, member, first)
        return `${draft.name} from ${monthKey(first)}`
      },
      changeClass() {
        const [member, classId] = [active(), oneOf(classes)]
        // Read before the update, and from issued bills only: the notebook has to know whether the
        // member was billed since `first` at the moment of the change.
        const isBilled = billsOf(member).some(({ period }) => monthOfKey(period) >= member.first)
        // Also called with the class that the member already has. That must change no bill, so the
        // notebook is then left as it is.
        updateVivovMember(context, member.id, { name: member.name, classId })
        if (classId === member.classId) return
        changeClass(book, member, classId, isBilled)
        return `${member.name} gets class ${classes.indexOf(classId)}`
      },
      leave() {
        const member = active()
        endMember(context, member.id, 'BERHENTI')
        member.left = book.now
        return `${member.name} leaves`
      },
      comeBack() {
        const member = oneOf(book.members.filter(({ left }) => left !== undefined))
        if (!member) return
        reactivateMember(context, member.id)
        comeBack(book, member)
        return `${member.name} returns`
      },
      relieve() {
        const [member, fee, percent] = [active(), oneOf(Object.keys(book.fees)), oneOf([20, 50, 100])]
        const from = book.now + upTo(3)
        const until = from + oneOf([0, 2, 5])
        // A relief of 20 percent is sent as 2000 basis points and a full one as FREE. The fee's
        // code is its label in lower case, which holds for the three labels used here.
        const id = requestVivovRelief(context, {
          memberId: member.id,
          feeCode: fee.toLowerCase(),
          reason: 'Sakit',
          fromPeriod: monthKey(from),
          untilPeriod: monthKey(until),
          ...(percent === 100 ? { form: 'FREE' } : { form: 'PERCENT', bps: percent * 100 }),
        })
        approveVivovRelief(context, id)
        member.reliefs.push({ id, fee, percent, from, until, approved: book.now })
        return `${member.name} gets ${percent}% off ${fee}, ${monthKey(from)} to ${monthKey(until)}`
      },
      endRelief() {
        const { name, reliefs } = active()
        // A relief whose last month is this one or an earlier one has nothing left to end. One
        // that is ended keeps the current month as its last.
        const relief = oneOf(reliefs.filter(({ until }) => until > book.now))
        if (!relief) return
        endVivovRelief(context, relief.id)
        relief.until = book.now
        return `${name} loses the relief of ${relief.fee}`
      },
      moveDueDay() {
        const from = book.now + upTo(2)
        // The setting is saved before it is applied, as `applyDueDayToMembers` is given only the
        // month. In the notebook, pages before that month and those of members who left keep their
        // due day.
        book.dueDay = oneOf([3, 10, 20])
        saveDuesSettings(db, { dueDay: book.dueDay })
        applyDueDayToMembers(context, monthKey(from))
        for (const { left, pages } of book.members)
          for (const [month, page] of Object.entries(pages))
            if (left === undefined && Number(month) >= from) page.dueDay = book.dueDay
        return `due on ${book.dueDay} from ${monthKey(from)}`
      },
      payAhead() {
        const [member, count] = [active(), oneOf([1, 3, 6])]
        const { periods, total } = quoteMemberPrepay(context, member.id, count)
        // A month lasts until the next due day.
        const first = day < (member.pages[book.now] ?? book).dueDay ? book.now - 1 : book.now
        const billed = new Set(billsOf(member).map(({ period }) => period))
        // With `first` at the current month and a count of 3, six months are looked at. Those
        // already billed or without a bill drop out, and the first three left must be the ones
        // quoted. If more than three drop out, fewer than the count are expected.
        const open = Array.from({ length: book.now + count + 3 - first }, (_, index) => first + index)
          .map(month => ({ period: monthKey(month), amount: owedAhead(book, member, month) }))
          .filter(({ period, amount }) => amount !== undefined && !billed.has(period))
        expect(periods, [...told, `${member.name} asks for ${count} months`].join('\n')).toEqual(
          open.slice(0, count),
        )
        if (total === 0 || random() < 0.6) return
        const payment = { memberId: member.id, invoiceIds: [], monthsAhead: count, amount: total }
        // `told` gets an entry after each act, even after one that did nothing, so its length
        // gives each payment a key of its own.
        payMemberInvoices(context, { ...payment, method: 'CASH', key: `${told.length}` })
        // The money is laid over the quoted months in order. Of 30,000, 0 and 20,000 all three are
        // noted, as 20,000 is left at the free one; a free month at the end finds 0 left and isn't
        // noted.
        let left = total
        for (const { period, amount } of periods) {
          if (left > 0) noteBill(member, monthOfKey(period)) // a free month is billed in its time
          left -= amount
        }
        return `${member.name} pays ${count} months`
      },
    }

    const billsOf = ({ id }: NotedMember, isDraft = false) =>
      queryAll<{ id: string; period: string; total: number; due: string }>(
        db,
        `SELECT i.id, period, subtotal_idr AS total, due_on AS due FROM bill_invoices i
         JOIN bill_schedules s ON s.id = i.schedule_id
         WHERE s.ref_id = ? AND (i.status = 'DRAFT') = ? AND i.deleted_at IS NULL ORDER BY period`,
        [id, Number(isDraft)],
      )

    /** For which months and years of a fee each member was asked. */
    const asked = new Set<string>()

    /** Whatever cycles a fee has had: who paid for three months isn't asked for one of them, nor twice in a year for a yearly one. */
    function noteBill(member: NotedMember, month: number): void {
      // A copy, so that the note of what was billed stays as it is when the page gets other
      // charges later.
      member.billed.set(month, { ...member.pages[month].charges })
      for (const [fee, { every, yearlyIn }] of chargesDue(member, month)) {
        const year = `${member.name}, ${fee}, ${monthKey(month).slice(0, 4)}`
        const covered = Array.from(
          { length: every },
          (_, index) => `${member.name}, ${fee}, ${monthKey(month + index)}`,
        )
        // A fee with a month of its own is checked by year and a monthly one by month; other
        // cycles are only noted. Asked in 2025-02, a quarterly fee marks 02, 03 and 04, so as a
        // monthly one it may not ask before 05.
        const isAgain = yearlyIn === undefined ? every === 1 && asked.has(covered[0]) : asked.has(year)
        expect(isAgain, [...told, `${covered[0]} again`].join('\n')).toBe(false)
        if (every === 12) asked.add(year)
        if (yearlyIn === undefined) for (const one of covered) asked.add(one)
      }
    }

    /** Every draft asks for what its month's page says, and none is missing. */
    function draftAndCompare(): void {
      generateDueDuesInvoices(context)
      for (const member of book.members) {
        const drafts = billsOf(member, true)
        const billed = new Set(billsOf(member).map(({ period }) => period))
        // Number-like keys come in ascending order, so this list has the order of the drafts,
        // which are sorted by period.
        const expected = Object.keys(member.pages).flatMap(page => {
          const [month, period] = [Number(page), monthKey(Number(page))]
          const total = owed(member, month)
          const { dueDay } = member.pages[month]
          const isFirst = month === member.first
          // Past months must have a draft, and the current one from nine days before its due day:
          // for the 20th from the 11th on, for the 3rd or 10th from day 1. A first month isn't
          // demanded while it is current, but a draft that is there must still match.
          const isTime = month < book.now || (month === book.now && day >= dueDay - 9 && !isFirst)
          const isDrafted = drafts.some(draft => draft.period === period)
          if (total === undefined || billed.has(period) || !(isTime || isDrafted)) return []
          // The first keeps the due day with which it was planned.
          const due = isFirst ? expect.any(String) : `${period}-${padTwo(dueDay)}`
          return { id: expect.any(String), period, total, due }
        })
        expect(drafts, [...told, `${monthKey(book.now)}: ${member.name}`].join('\n')).toEqual(expected)
      }
    }

    /** Be it for a typo: a fee that is saved again changes nothing, as the dialog begins with the month that it waits for. */
    function saveFeesAgain(): void {
      const [fees, ahead] = [listFeeCatalog(db), loadFeesAhead(db)]
      // One that was put off would come along.
      if (fees.some(({ id, startPeriod }) => !startPeriod || ahead.get(id)?.isPutOff)) return
      for (const { id, cycle, ...fee } of fees) {
        // A fee that waits is applied from its own month again, one that is already in the bills
        // from next month on.
        const from = ahead.get(id)?.startsIn ?? monthKey(book.now + 1)
        const { every_months: everyMonths = 1, months } = cycle
        saveFeeCatalogEntry(context, { ...fee, everyMonths, months }, id)
        const { members } = applyFeeChangeToMembers(context, from, id)
        expect(members, [...told, `${fee.label} saved again from ${from}`].join('\n')).toBe(0)
      }
    }

    let isIssued = false
    moveClock('2025-01-01T08:00')
    // A fee comes before the members and acts, so that `relieve` finds at least one name in the
    // notebook, even if that fee was put off.
    acts.changeFee()
    for (let count = 0; count < 4; count++) acts.addMember()
    for (; book.now < FIRST + MONTHS; book.now++) {
      isIssued = false
      const issueDay = 1 + upTo(28)
      // Days stop at 28, which every month has. `day` and `book.now` are advanced in place, as the
      // acts and `draftAndCompare` read them.
      for (day = 1; day <= 28; day++) {
        moveClock(`${monthKey(book.now)}-${padTwo(day)}`)
        if (day === issueDay) {
          draftAndCompare()
          for (const member of book.members)
            for (const { id, period } of billsOf(member, true)) {
              // A draft for a later month stays a draft until that month has come.
              if (monthOfKey(period) > book.now) continue
              issueBillInvoice(context, id)
              noteBill(member, monthOfKey(period))
              isIssued ||= monthOfKey(period) === book.now
            }
          told.push(`${monthKey(book.now)} issued`)
          saveFeesAgain()
        }
        // About four acts fall in a month, 28 days times 0.15. None is played while no member is
        // active.
        if (random() > 0.15 || !active()) continue
        // Listed a second time, `changeFee` and `payAhead` each come up 2 times in 11, every other
        // act once.
        told.push(oneOf([...Object.values(acts), acts.changeFee, acts.payAhead])() ?? '-')
        draftAndCompare()
      }
    }
  },
)
