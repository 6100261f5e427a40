/*
 * Plays two years of random decisions against the program and a simple notebook, and expects both
 * to ask for the same amounts on the same days. An act calls the program and writes the same
 * decision on the members' pages; `owed` then reads a month's amount from those pages and the
 * reliefs. `compareDrafts` checks the stored drafts against it, and `payAhead` the quotes. The
 * acts share `now`, `day`, `dueDay` and `newest`, so a decision that reaches only one of the two
 * sides shows up in the next comparison.
 */
import { expect, test } from 'vitest'
import { issueBillInvoice } from '../../billing/issue-invoices'
import { generateDueDuesInvoices } from '../../billing/schedules/schedule-runs'
import { queryAll } from '../../core/database'
import { saveDuesSettings } from '../../group/settings'
import type { GroupKind } from '../../shared/group-kinds'
import { aGroup, moveClock } from '../../testing/group'
import { randomNumbers } from '../../testing/random'
import { payMemberInvoices } from '../bills/pay-member-invoices'
import { quoteMemberPrepay } from '../bills/prepayment'
import { approveVivovRelief, endVivovRelief } from '../community/reliefs/decide-relief'
import { requestVivovRelief } from '../community/reliefs/request-relief'
import { listMemberClasses } from './classes'
import { applyDueDayToMembers, applyFeeChangeToMembers, saveFeeCatalogEntry } from './fees'
import { endMember, reactivateMember } from './member-end'
import { createMemberFromForm } from './save-member'
import { updateVivovMember } from './update-member'

/**
 * Months are plain numbers: 2025 * 12 = 24300 is January 2025, and adding 1 leads to the next
 * month, over the end of a year too.
 */
const FIRST = 2025 * 12
const MONTHS = 24

/*
 * A notebook beside the program: for each member a page for each month, with what holds in that month. Months are
 * counted from the year 0.
 */

interface Fee {
  /**
   * By class id. A class that is missing or has 0 isn't billed for the fee.
   */
  prices: Record<string, number>
  every: number
  /** Billed in this month of each year only. */
  yearlyIn?: number
  /** From when its turns count; nothing until it was applied. */
  start?: number
}

interface Page {
  classId: string
  dueDay: number
  /** By their names, each with the class by which it is paid. */
  fees: Record<string, { fee: Fee; classId: string }>
}

interface Relief {
  id: string
  fee: string
  percent: number
  from: number
  until: number
  approved: number
}

interface Member {
  id: string
  name: string
  classId: string
  first: number
  firstDueOn: string
  active: boolean
  /**
   * Means something only while `active` is false.
   */
  left: number
  /** No page: nobody is billed. */
  pages: Record<number, Page>
  reliefs: Relief[]
  /** The month with which the present class, or the return, begins. */
  begins: number
  /**
   * Months whose bill is out, also by paying ahead: neither drafts nor quotes may have them again.
   */
  issued: Set<number>
}

/**
 * 24301 becomes 2025-02: the whole part of 24301 / 12 is 2025, and the remainder 1 is February, as
 * January is 0.
 */
const key = (month: number) => `${Math.floor(month / 12)}-${String((month % 12) + 1).padStart(2, '0')}`
/**
 * Takes a whole day or only a month: 2025-02-10 gives 2025 * 12 + 2 - 1 = 24301.
 */
const monthOf = (day: string) => Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7)) - 1

/**
 * A fee for every 3 months that starts in 24301 is due in 24301, 24304 and so on. A yearly one
 * goes by the month of the year alone; its start isn't looked at.
 */
const isDue = ({ every, yearlyIn, start = 0 }: Fee, month: number) =>
  yearlyIn === undefined ? month >= start && (month - start) % every === 0 : month % 12 === yearlyIn

/** What is owed for a month, by the fees on another month's page; nothing where no fee is due. */
function owed(member: Member, month: number, feesOf = month): number | undefined {
  // The month of leaving itself is still owed.
  if (!member.active && month > member.left) return undefined
  // The page of `feesOf` gives the fee and the class, but whether it is due and which relief holds
  // is judged for `month`.
  const due = Object.entries(member.pages[feesOf]?.fees ?? {}).flatMap(([name, { fee, classId }]) => {
    const price = isDue(fee, month) ? (fee.prices[classId] ?? 0) : 0
    if (price === 0) return []
    // Only one relief counts for a fee: the one that begins last or, where two begin together, the
    // one noted later. With 20% from January and 50% from February, 30,000 becomes 15,000 in
    // February.
    const [relief] = member.reliefs
      .filter(
        ({ fee, from, until, approved }) =>
          fee === name && Math.max(from, approved) <= month && month <= until,
      )
      .sort((a, b) => b.from - a.from || member.reliefs.indexOf(b) - member.reliefs.indexOf(a))
    return price * (1 - (relief?.percent ?? 0) / 100)
  })
  // A full relief leaves 0, which is still a bill; undefined means that there is none.
  return due.length > 0 ? due.reduce((sum, amount) => sum + amount) : undefined
}

/**
 * SEEDS=5 with FROM=10 plays the seeds 11 to 15, so that a single failing seed can be played
 * again.
 */
const seeds = process.env.SEEDS
  ? Array.from({ length: Number(process.env.SEEDS) }, (_, i) => i + 1 + Number(process.env.FROM ?? 0))
  : [1, 2, 3]

test.each(seeds.flatMap(seed => (['LINGKUNGAN', 'KOMUNITAS'] as const).map(kind => [kind, seed] as const)))(
  'whatever is decided in two years, every bill and every month ahead asks for what holds in its month (%s, %i)',
  async (kind: GroupKind, seed) => {
    const { db, context } = await aGroup({ kind })
    // All chance comes from here. A seed repeats its story only while the number and order of the
    // draws stay the same, so another draw anywhere changes what follows.
    const random = randomNumbers(seed * 7919)
    const upTo = (limit: number) => Math.floor(random() * limit)
    // An empty list gives undefined, which `comeBack` and `endRelief` count on.
    const oneOf = <V>(values: readonly V[]): V => values[upTo(values.length)]
    const classes = listMemberClasses(db).map(({ id }) => id)
    const newest: Record<string, Fee & { id: string }> = {}
    const members: Member[] = []
    const log: string[] = []
    let now = FIRST
    let day = 1
    let dueDay = 10
    // Up to 15 months after the last month that is played, so that months paid ahead have a page
    // too. In January 2025 these are 40 months.
    const months = () => Array.from({ length: FIRST + MONTHS + 16 - now }, (_, index) => now + index)
    const activeMember = () => oneOf(members.filter(({ active }) => active))

    /** What the member would be billed by, as a text to compare. */
    const formOf = (fee: Fee | undefined, classId: string) => {
      // No price and a price of 0 both give an empty text, so a fee that costs this class nothing
      // counts as unchanged.
      const price = fee?.prices[classId]
      return price
        ? JSON.stringify([price, fee.every, fee.yearlyIn, fee.yearlyIn === undefined && fee.start])
        : ''
    }
    /** Whoever is new, returns or changes class takes what is newest. */
    function takeNewest(member: Member, from: number) {
      for (const month of months().filter(month => month >= from)) {
        const before = member.pages[month]?.fees
        const fees = Object.entries(newest).map(([name, fee]) => {
          const stands = before?.[name]
          // The old turns go on only where the member did pay this fee, in the same rhythm and not
          // yearly.
          const goesOn =
            formOf(stands?.fee, stands?.classId ?? '') &&
            stands?.fee.every === fee.every &&
            stands.fee.yearlyIn === undefined
          // A start that holds for everybody goes first, then the member's own earlier one, then
          // the month of the change.
          const begun = { ...fee, start: fee.start ?? (goesOn ? stands.fee.start! : from) }
          // Until the turns of the new fee begin, the page keeps what it had, if anything.
          return [
            name,
            before && begun.start > month ? before[name] : { fee: begun, classId: member.classId },
          ]
        })
        member.pages[month] = {
          classId: member.classId,
          dueDay,
          fees: Object.fromEntries(fees.filter(([, fee]) => fee)),
        }
      }
      member.begins = from
    }

    const acts = {
      saveFee() {
        const name = oneOf(['Keamanan', 'Sampah', 'Kas'])
        const known = newest[name]
        const prices = Object.fromEntries(classes.map(id => [id, oneOf([0, 10, 20, 30, 40, 50]) * 1000]))
        const every = oneOf([1, 1, 1, 3, 6, 12])
        const yearlyIn = every === 12 && random() < 0.5 ? upTo(12) : undefined
        const keeps = known && random() < 0.6
        // A known fee often keeps its rhythm, so that changes of the price alone are played as
        // well.
        const cycle = keeps ? { every: known.every, yearlyIn: known.yearlyIn } : { every, yearlyIn }
        const isSame = known && known.every === cycle.every && known.yearlyIn === cycle.yearlyIn
        const input = {
          label: name,
          mandatory: true,
          prices,
          everyMonths: cycle.every,
          months: cycle.yearlyIn === undefined ? [] : [cycle.yearlyIn + 1],
        }
        const id = saveFeeCatalogEntry(context, input, known?.id)
        // A new rhythm has no start until it is applied to the members.
        newest[name] = { id, prices, ...cycle, start: isSame ? known.start : undefined }
        const from = now + upTo(4)
        const isPutOff = random() < 0.25
        log.push(`${name} ${JSON.stringify(cycle)} ${isPutOff ? 'nanti' : key(from)}`)
        // The catalogue is changed but no page is: the fee waits for the next change that is
        // applied, or for a member who takes what is newest.
        if (isPutOff) return
        applyFeeChangeToMembers(context, key(from), id)
        const isOut = members.some(({ issued }) => issued.has(from)) && from === now && monthIsOut
        for (const [other, fee] of Object.entries(newest)) {
          // Once this month's bills are out, turns of several months begin a month later: a
          // quarterly fee applied from April after April was issued is due in May, August and so
          // on.
          const start = fee.every > 1 && fee.yearlyIn === undefined && isOut ? from + 1 : from
          // Fees that were put off get their start here too. The fee that is applied may move to
          // an earlier start, not to a later one.
          if (fee.start === undefined || (other === name && start < fee.start)) fee.start = start
        }
        for (const member of members.filter(({ active }) => active)) {
          const last = member.pages[FIRST + MONTHS + 15]
          for (const [other, fee] of Object.entries(newest)) {
            // Another fee is written only where it differs from the member's last page. That is
            // how a change that was put off reaches the members.
            if (
              other !== name &&
              formOf(fee, member.classId) === formOf(last.fees[other]?.fee, member.classId)
            )
              continue
            for (const month of months()) {
              const page = member.pages[month]
              // The fee is copied, since `newest` can get another start later while this page must
              // keep its own. The class is the page's: after a change of class, this month still
              // has the old one.
              if (page && month >= Math.max(from, fee.start!))
                page.fees[other] = { fee: { ...fee }, classId: page.classId }
            }
          }
        }
      },
      addMember() {
        if (members.length > 7) return
        const first = now + upTo(3)
        const classId = oneOf(classes)
        const name = `Warga ${members.length}`
        const draft = { code: `A-${members.length + 1}`, name, classId, firstBilledMonth: key(first) }
        const id = createMemberFromForm(context, draft)
        // Stays as it is when the due day is moved later; only the pages follow that.
        const firstDueOn = `${key(first)}-${String(dueDay).padStart(2, '0')}`
        const member = {
          id,
          name,
          classId,
          first,
          firstDueOn,
          active: true,
          left: 0,
          pages: {},
          reliefs: [],
          begins: first,
          issued: new Set<number>(),
        }
        members.push(member)
        takeNewest(member, first)
        log.push(`${name} new ${key(first)}`)
      },
      changeClass() {
        const member = activeMember()
        const classId = oneOf(classes)
        updateVivovMember(context, member.id, { name: member.name, classId })
        // Saving the same class must not bring in fees that were put off.
        if (classId === member.classId) return
        member.classId = classId
        takeNewest(member, Math.max(now + 1, member.first))
        log.push(`${member.name} class ${classes.indexOf(classId)}`)
      },
      leave() {
        const member = activeMember()
        endMember(context, member.id, 'BERHENTI')
        member.active = false
        member.left = now
        log.push(`${member.name} leaves`)
      },
      comeBack() {
        const member = oneOf(members.filter(({ active }) => !active))
        if (!member) return
        reactivateMember(context, member.id)
        member.active = true
        // Left in March and back in June: April to June lose their pages, and from July on no old
        // fee goes on. For a return in the month of leaving, nothing is removed.
        for (const month of Object.keys(member.pages).map(Number))
          if (month > member.left && month <= now) delete member.pages[month]
          else if (now > member.left && month > now) member.pages[month].fees = {}
        const { begins } = member
        takeNewest(member, Math.max(now + 1, member.first))
        // Who returns in the month of leaving wasn't away, so months ahead are still priced from
        // the earlier beginning.
        if (now === member.left) member.begins = begins
        log.push(`${member.name} returns`)
      },
      relieve() {
        const member = activeMember()
        const fee = oneOf(Object.keys(newest))
        // Both ends count: 3 months from March last until May.
        const [from, length, percent] = [now + upTo(3), oneOf([1, 3, 6]), oneOf([20, 50, 100])]
        const id = requestVivovRelief(context, {
          memberId: member.id,
          feeCode: fee.toLowerCase(),
          reason: 'Sakit',
          fromPeriod: key(from),
          untilPeriod: key(from + length - 1),
          ...(percent === 100 ? { form: 'FREE' } : { form: 'PERCENT', bps: percent * 100 }),
        })
        approveVivovRelief(context, id)
        member.reliefs.push({ id, fee, percent, from, until: from + length - 1, approved: now })
        log.push(`${member.name} ${fee} ${percent}% ${key(from)} ${length}`)
      },
      endRelief() {
        const member = activeMember()
        const relief = oneOf(member.reliefs.filter(({ until }) => until > now))
        if (!relief) return
        endVivovRelief(context, relief.id)
        // This month keeps its relief.
        relief.until = now
        if (relief.from > now) member.reliefs.splice(member.reliefs.indexOf(relief), 1)
        log.push(`${member.name} relief of ${relief.fee} ends`)
      },
      moveDueDay() {
        // Who joins or changes class afterwards takes the new day at once; the pages of the others
        // change only from `from` on.
        dueDay = oneOf([3, 10, 20])
        const from = now + upTo(2)
        saveDuesSettings(db, { dueDay })
        applyDueDayToMembers(context, key(from))
        for (const { active, pages } of members)
          for (const month of months())
            if (active && month >= from && pages[month]) pages[month].dueDay = dueDay
        log.push(`due ${dueDay} from ${key(from)}`)
      },
      payAhead() {
        const member = activeMember()
        const count = oneOf([1, 3, 6])
        // Months ahead are priced by this month's page, or by the one where the present class
        // begins, even where a later page has another price already.
        const feesOf = Math.max(now, member.begins)
        const quote = quoteMemberPrepay(context, member.id, count)
        // A month lasts until the next due day.
        const first = day < (member.pages[now]?.dueDay ?? 0) ? now - 1 : now
        // Reaches to two months past `now + count`, to make up for months that are billed already
        // or have no fee due.
        const open = Array.from({ length: count + 3 + now - first }, (_, index) => first + index).flatMap(
          month => {
            const amount = owed(member, month, Math.min(month, feesOf))
            return amount === undefined || member.issued.has(month) ? [] : { period: key(month), amount }
          },
        )
        expect(quote.periods, [...log, `${key(now)}-${day} ${member.name} pays ahead`].join('\n')).toEqual(
          open.slice(0, count),
        )
        if (quote.total === 0 || random() < 0.6) return
        // A log line follows each payment, so the length of the log is a key that no other payment
        // of this run has.
        payMemberInvoices(context, {
          memberId: member.id,
          invoiceIds: [],
          monthsAhead: count,
          amount: quote.total,
          method: 'CASH',
          key: `${log.length}`,
        })
        const bills = queryAll<{ period: string }>(
          db,
          "SELECT period FROM bill_invoices i JOIN vivov_members m ON m.schedule_id = i.schedule_id WHERE i.status NOT IN ('DRAFT') AND i.deleted_at IS NULL AND m.id = ?",
          [member.id],
        )
        for (const { period } of bills) member.issued.add(monthOf(period))
        log.push(`${member.name} pays ahead ${count}`)
      },
    }

    let monthIsOut = false
    /** The drafts are those of the notebook. */
    function compareDrafts() {
      const drafts = queryAll<{ id: string; member: string; period: string; total: number; due: string }>(
        db,
        `SELECT i.id, m.id AS member, period, subtotal_idr AS total, due_on AS due FROM bill_invoices i
         JOIN vivov_members m ON m.schedule_id = i.schedule_id WHERE i.status = 'DRAFT' AND i.deleted_at IS NULL`,
      )
      const found = members.map(({ id, name }) => [
        name,
        ...drafts
          .filter(({ member }) => member === id)
          .map(({ period, total, due }) => `${period} ${total} ${due}`)
          .sort(),
      ])
      const expected = members.map(member => [
        member.name,
        ...Array.from({ length: now + 2 - FIRST }, (_, index) => FIRST + index).flatMap(month => {
          const amount = owed(member, month)
          if (amount === undefined || member.issued.has(month)) return []
          const due =
            month === member.first
              ? member.firstDueOn
              : `${key(month)}-${String(member.pages[month].dueDay).padStart(2, '0')}`
          const isDrafted = drafts.some(draft => draft.member === member.id && draft.period === key(month))
          // A draft must be there from nine days before it is due: for the 20th from the 11th on.
          // One that is there earlier is accepted, but its amount and day must be right too.
          const isTime = month < now || (month === now && day >= Number(due.slice(8)) - 9)
          return isTime || isDrafted ? [`${key(month)} ${amount} ${due}`] : []
        }),
      ])
      expect(found, [key(now), ...log].join('\n')).toEqual(expected)
      return drafts
    }
    const today = () => moveClock(`${key(now)}-${String(day).padStart(2, '0')}`)

    moveClock('2025-01-01T08:00')
    // Without prices nobody is billed until an act sets some.
    saveFeeCatalogEntry(context, { label: 'Keamanan', mandatory: true, everyMonths: 1, prices: {} })
    newest.Keamanan = {
      id: queryAll<{ id: string }>(db, 'SELECT id FROM vivov_fee_catalog')[0].id,
      prices: {},
      every: 1,
    }
    for (let count = 0; count < 4; count++) acts.addMember()
    for (; now < FIRST + MONTHS; now++) {
      monthIsOut = false
      const issueDay = 1 + upTo(25)
      // Each month has a 28th, so no month needs an end of its own.
      for (day = 1; day <= 28; day++) {
        today()
        // In some months nothing is issued, so the next issue finds drafts of several months.
        if (day === issueDay && random() < 0.85) {
          generateDueDuesInvoices(context)
          for (const { id, member, period } of compareDrafts()) {
            if (monthOf(period) > now) continue
            issueBillInvoice(context, id)
            members.find(({ id }) => id === member)!.issued.add(monthOf(period))
            if (monthOf(period) === now) monthIsOut = true
          }
          log.push(`${key(now)}-${day} issued`)
        }
        if (random() > 0.15) continue
        // Most acts need an active member. Fee changes and payments ahead stand in the list twice,
        // to be drawn more often.
        if (members.some(({ active }) => active))
          oneOf([...Object.values(acts), acts.saveFee, acts.payAhead])()
        // The drafts must follow a decision on the same day, not only at the next issue.
        generateDueDuesInvoices(context)
        compareDrafts()
      }
    }
  },
)
