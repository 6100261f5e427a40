/*
 * Lets households move in, out and back through six houses for a year, and checks that each bill
 * is asked of the right household and that money stays with whoever paid it. Acts go to the
 * program through `ask` and are noted in `book`, `houses` and `households`; `compare` then holds
 * the stored bills and credits against these notes. `householdOf` ties the program's records of
 * people to households, and `expectNoted` must keep it current when a contact changes, because
 * `compare` finds the payers through it. `day`, `book.now` and the clock have to move together.
 */
import { expect, test } from 'vitest'
import { execute, queryAll } from '../../core/database'
import { resolveMergedCustomerId } from '../../customers/families'
import { padTwo } from '../../shared/dates'
import { AppError } from '../../shared/errors'
import { formatRupiah } from '../../shared/money'
import { totalOf } from '../../shared/numbers'
import { formatPeriodLabel } from '../../shared/periods'
import {
  applyFees,
  changeClass,
  comeBack,
  monthKey,
  monthOfKey,
  moveIn,
  type Notebook,
  type NotedMember,
  owed,
  owedAhead,
  takeNewest,
} from '../../testing/dues-notebook'
import { aGroup, moveClock } from '../../testing/group'
import { randomNumbers } from '../../testing/random'
import { OWED } from '../ledger/owed-bills'
import type { MemberDraft } from './member-draft'
import { getVivovMember } from './members'
import { listJustReplaced } from './wrong-newcomer'

const FIRST = monthOfKey('2025-01')
const MONTHS = 12
const DUE_DAY = 10
const FEE = 'Keamanan'

/** Who shares a purse. Officers know them by a name, said in several ways, and some by a number. */
interface Household {
  name: string
  phone?: string
  /**
   * All they handed over, less what was given back. `compare` expects to find this sum again in
   * their bills and credits.
   */
  paid: number
  /** Whether their number stands in the books: without it, they are somebody new wherever they go. */
  isReachable?: boolean
}

interface House extends NotedMember {
  /** Who really has to pay for each month, be they known by name or not. */
  payers: Record<number, Household>
  /** Since when each household was the contact. */
  stays: { payer: Household; since: string }[]
  /** What was asked once, and of whom, stands. */
  bills: Record<number, { total: number; payer: Household }>
  /**
   * Must be set before `begin`, which picks the class by it.
   */
  stands: 'DIHUNI' | 'KOSONG' | 'DIKONTRAKKAN' | 'PINDAH'
  /** The month from which on its people are asked, but for what is billed already. */
  since: number
  /**
   * Until a name is noted, the program can't tell the present people from others, and several acts
   * expect something else then.
   */
  isNamed?: boolean
  /** When they were noted as gone. Who is back in that month was never away. */
  leftIn?: number
  /** Reliefs that the chair hasn't approved yet. */
  waiting: NotedMember['reliefs']
}

test.each([25, 36, 85, 99])(
  'whoever moves in, out and back, they are asked for their own months and pay with their own money (%i)',
  async seed => {
    const { db, ask } = await aGroup()
    // The seed decides the whole story, so a draw that is added or moved anywhere gives these
    // seeds other stories.
    const random = randomNumbers(seed * 20_250_115)
    const upTo = (limit: number) => Math.floor(random() * limit)
    const oneOf = <V>(values: readonly V[]): V => values[upTo(values.length)]
    const told: string[] = []
    let day = 1
    const today = () => `${monthKey(book.now)}-${padTwo(day)}`
    const tell = (what: string) => told.push(`${today()}: ${what}`)
    const soFar = (what: string) => [...told, what].join('\n')

    // The notebook reaches two years past the months that are played, so months paid ahead still
    // find a page and a payer.
    const book: Notebook = { now: FIRST, last: FIRST + 3 * MONTHS, dueDay: DUE_DAY, fees: {}, members: [] }
    const households: Household[] = []
    // Two of five draws have no number, so that people who can be told apart by nothing but a name
    // come up often.
    const phones = ['081234567801', '081234567802', '081234567803', undefined, undefined]
    const taken = new Set<string>()
    /** Families of one name are told apart by their numbers, and families of one number by their names. */
    function aName(): Pick<Household, 'name' | 'phone'> {
      const some = {
        name: oneOf(['Adi', 'Budi', 'Joko', 'Sari', 'Tono', 'Umar', 'Wati']),
        phone: oneOf(phones),
      }
      // Only a name with a number has to be unique. Draws without a number are never refused, so
      // the search ends even when all 21 pairs are taken.
      const key = some.phone && some.name + some.phone
      if (key && taken.has(key)) return aName()
      if (key) taken.add(key)
      return some
    }
    function aHousehold(): Household {
      households.push({ ...aName(), paid: 0 })
      return households.at(-1)!
    }
    // The position in the list tells households of the same name apart when a comparison fails.
    const known = (one: Household) =>
      `${one.name} ${one.phone?.slice(-1) ?? '-'} (${households.indexOf(one)})`
    // The same person is typed with or without a title, so the program has to recognise "Pak Budi"
    // as "Budi".
    const typed = ({ name, phone = '' }: Household) => ({
      name: `${oneOf(['', 'Pak ', 'Bu ', 'Bpk. '])}${name}`,
      phone,
    })

    moveClock(today())
    const ids = await ask('setup', 'setUp', {
      address: '',
      area: '',
      fees: [{ code: 'keamanan', prices: { DIHUNI: 50_000, KOSONG: 20_000 } }],
      houses: [{ block: 'A', first: 1, last: 6 }],
      startMonth: monthKey(FIRST),
      dueDay: DUE_DAY,
    })
    const { fees, classes } = await ask('members', 'fees')
    const [livedIn, empty] = ['Rumah dihuni', 'Rumah kosong'].map(
      name => classes.find(known => known.name === name)!.id,
    )
    book.fees[FEE] = { prices: fees[0].prices, every: 1, start: FIRST }
    const houses = ids.map((id, index): House => {
      // Made anew for each house: with one shared map or list, a note on one house would appear on
      // all of them.
      const begins = { classId: livedIn, since: FIRST, first: FIRST, begins: FIRST, billed: new Map() }
      const nothing = { pages: {}, payers: {}, stays: [], bills: {}, reliefs: [], waiting: [] }
      return { id, name: `A-${index + 1}`, stands: 'DIHUNI', ...begins, ...nothing }
    })
    book.members = houses

    /** By the id of the payer's record. */
    const householdOf = new Map<string, Household>()
    // Records can be merged, so an id is followed to the record that is left before its household
    // is looked up.
    const ownerOf = (record: string) => householdOf.get(resolveMergedCustomerId(db, record))
    // Ids that lead to the same record after a merge count once. More than one result means that
    // the household really has several records.
    const recordsOf = (household: Household) => [
      ...new Set(
        [...householdOf].flatMap(([id, one]) => (one === household ? resolveMergedCustomerId(db, id) : [])),
      ),
    ]
    function beBack(house: House): void {
      // `leave` may have put `left` before the first month. For a return within the same month it
      // is set to the present one, so that no absence is counted.
      if (house.leftIn === book.now) house.left = book.now
      comeBack(book, house)
    }
    // `letPay` fills the months up to `book.last`, so the entry there is whoever was noted last.
    const payerOf = ({ payers }: House) => payers[book.last]
    const isMember = ({ left }: House) => left === undefined
    // Earlier months keep their payer. With newcomers noted on 12 April, past the due day, April
    // stays with those before them and May is the first of their own.
    function letPay(house: House, payer: Household, from: number): void {
      house.stays.push({ payer, since: today() })
      for (let month = from; month <= book.last; month++) house.payers[month] = payer
    }
    for (const house of houses) {
      takeNewest(book, house, FIRST)
      letPay(house, aHousehold(), FIRST)
      householdOf.set((await ask('members', 'detail', house.id)).member.customerId!, payerOf(house))
    }

    // Bills that went out or credit tie a record to its household; drafts alone don't.
    const hasMoney = (record: string) =>
      queryAll(
        db,
        `SELECT 1 FROM bill_invoices WHERE customer_id = ?1 AND status IN ('ISSUED', 'PART', 'PAID')
         UNION ALL SELECT 1 FROM customer_credits WHERE customer_id = ?1`,
        [record],
      ).length > 0
    /** Nobody gets the record or the number of somebody else, unless nothing was noted of them but a name. */
    async function expectNoted(house: House): Promise<void> {
      const { member } = await ask('members', 'detail', house.id)
      const payer = payerOf(house)
      const before = householdOf.get(member.customerId!)
      // A record without money may pass to the newcomers. Its former household then loses it and
      // counts as somebody new from now on.
      if (before && before !== payer && !hasMoney(member.customerId!)) {
        householdOf.delete(member.customerId!)
        before.isReachable = false
      }
      // A record that isn't known yet passes as the payer's own; one that belongs to another
      // household fails here.
      expect(
        [known(householdOf.get(member.customerId!) ?? payer), member.status, member.occupancy],
        soFar(`record of ${house.name}`),
      ).toEqual([known(payer), isMember(house) ? 'AKTIF' : 'PINDAH', house.stands])
      // The number may be missing in the books, but it may not be somebody else's.
      expect([payer.phone, null], soFar(`number of ${house.name}`)).toContain(member.contactPhone)
      // Credit goes along.
      if (payer.isReachable)
        expect(recordsOf(payer), soFar(`second record of ${known(payer)}`)).toContain(member.customerId)
      // Noted only after the checks: earlier, each record would seem to be the right one.
      householdOf.set(member.customerId!, payer)
      payer.isReachable = member.contactPhone !== null
      house.isNamed = !member.contactName.startsWith('Nama belum')
    }

    /** Opens the form, changes something and saves it; answers whether anything was asked. */
    async function fillIn(house: House, changes: MemberDraft, isSame: boolean): Promise<boolean> {
      // The whole form goes back as it was read, with only the changes replaced, as it does from
      // the screen.
      const { member } = await ask('members', 'form', house.id)
      const { code, contactName, contactPhone, classId, occupancy, billTo, note } = member!
      const before = { code, name: contactName, phone: contactPhone ?? '', classId, occupancy, billTo, note }
      const draft = { ...before, ...changes }
      try {
        await ask('members', 'save', house.id, draft)
        return false
      } catch (error) {
        // Only the question whether it is the same person is answered. Any other refusal is an
        // error of the story and goes on up.
        if (!(error instanceof AppError && error.code === 'SAME_PERSON')) throw error
        tell(`  ${error.message} ${isSame ? 'the same' : 'others'}`)
        // The same draft once more, now with the answer.
        await ask('members', 'save', house.id, draft, isSame)
        return true
      }
    }

    /** From this month on until its due day, unless its bill is out. */
    const openMonth = () => (day > DUE_DAY ? book.now + 1 : book.now)
    function firstMonth({ bills }: House): number {
      // Months that are billed already are passed over: on 5 April, with April and May paid ahead,
      // the answer is June.
      let month = openMonth()
      while (bills[month]) month++
      return month
    }

    async function noteNewcomers(house: House, newcomers: Household, changes: MemberDraft = {}) {
      const before = payerOf(house)
      // Who is the contact of several houses isn't used for the wrong answer, as renaming that
      // person would reach the other houses too.
      const isOwnerOfMore = houses.some(other => other !== house && payerOf(other) === before)
      const ways = ['"Warga baru"']
      if (house.left !== undefined) ways.push('"Aktif lagi", "Warga baru"')
      // Where somebody without a name lived, the first name that is typed is theirs.
      const isTold = house.isNamed ? newcomers.name !== before.name : house.stands === 'KOSONG'
      // Stands in the list twice, to be drawn more often.
      if (isTold) ways.push('the form', 'the form')
      if (isTold && !isOwnerOfMore && !newcomers.isReachable) ways.push('the form, with a wrong answer')
      const way = changes.occupancy ? 'the form' : oneOf(ways)
      tell(`${known(newcomers)} to ${house.name} (${house.stands}, ${known(before)}) by ${way}`)

      if (way.startsWith('"Aktif lagi"')) {
        await ask('members', 'reactivate', house.id)
        beBack(house)
      }
      // Asked for before anything is saved, as the officer sees it, and compared only after
      // `begin` has brought the notebook up to date.
      const promised = await ask('members', 'newBills', house.id)
      const isWrong = way.endsWith('wrong answer')
      const occupancy = house.stands === 'DIKONTRAKKAN' ? house.stands : 'DIHUNI'
      if (way.startsWith('the form'))
        await fillIn(house, { ...typed(newcomers), occupancy, ...changes }, isWrong)
      // After the wrong yes, the old record bears the newcomers' name, so the old household can't
      // be expected to be recognised by it.
      if (isWrong) before.isReachable = false
      // After a wrong answer this is the second step, which tells the program that they are other
      // people after all.
      if (way.endsWith('"Warga baru"') || isWrong)
        await ask('members', 'changeMainContact', house.id, typed(newcomers))

      house.stands = changes.occupancy ? 'DIKONTRAKKAN' : occupancy
      await begin(house, newcomers)
      expect(promised, soFar('promised')).toContain(newBills(house))
      // Two stays mean that this is the first change of people in the house.
      if (way === '"Warga baru"' && house.stays.length === 2 && random() < 0.5) forgetBeginning(house)
      await expectNoted(house)
    }
    /** As versions did that let people move into a schedule which went on: here, where no month was left out. */
    function forgetBeginning(house: House): void {
      // One month without a bill is enough to leave the schedule as it is, since an earlier start
      // would ask for that month as well.
      for (let month = FIRST; month < openMonth(); month++) if (!house.bills[month]) return
      tell('  by an older version')
      house.since = FIRST
      execute(db, 'UPDATE bill_schedules SET start_on = ? WHERE ref_id = ?', [
        `${monthKey(FIRST)}-${DUE_DAY}`,
        house.id,
      ])
    }
    /** "Ditagih mulai April 2025: Rumah dihuni, Rp50.000." */
    function newBills(house: House): string {
      // The price is that of the first month not billed yet, which can differ from today's when a
      // change of price is noted for later.
      const first = firstMonth(house)
      const price = house.pages[first].charges[FEE]!.price
      const className = house.classId === empty ? 'Rumah kosong' : 'Rumah dihuni'
      return `Ditagih mulai ${formatPeriodLabel(monthKey(first))}: ${className}, ${formatRupiah(price)}.`
    }
    async function begin(house: House, payer: Household): Promise<void> {
      house.since = openMonth()
      // A house of the empty class gets the class for lived-in houses, unless it goes on standing
      // empty.
      moveIn(
        book,
        house,
        openMonth(),
        house.classId === empty && house.stands !== 'KOSONG' ? livedIn : undefined,
      )
      letPay(house, payer, openMonth())
      // What the chair hasn't approved by then is over.
      for (const { id } of house.waiting.splice(0))
        await expect(ask('reliefs', 'approve', id), soFar('relief')).rejects.toThrow('berakhir')
    }
    /** Under the name of who was the contact until some weeks ago, everybody would be taken for them. */
    const isTaken = ({ id }: House, name: string) =>
      listJustReplaced(db, getVivovMember(db, id)).some(contact => contact.name.endsWith(name))
    // Half of the time a household that the books know moves on to another house, which has to
    // find its old record and credit. A new one that is drawn in vain stays in the list and counts
    // as having paid nothing.
    function newcomersFor(house: House): Household {
      const others = households.filter(one => one.isReachable && one !== payerOf(house))
      const some = random() < 0.5 && others.length > 0 ? oneOf(others) : aHousehold()
      return isTaken(house, some.name) ? newcomersFor(house) : some
    }

    // An act that doesn't fit the state of the house returns without doing anything. The others
    // call `tell` before they ask, so that the story shows the step that failed.
    const acts: Record<string, (house: House) => unknown> = {
      newcomers: house => noteNewcomers(house, newcomersFor(house)),
      /** Often with the owner's number. */
      async letOut(house) {
        if (!isMember(house) || !house.isNamed || house.stands !== 'DIHUNI') return
        const tenants = newcomersFor(house)
        // Tenants of the owner's name would be taken for the owner.
        if (tenants.name === payerOf(house).name) return
        await noteNewcomers(house, tenants, { occupancy: 'DIKONTRAKKAN', billTo: 'PENYEWA' })
      },
      async leave(house) {
        if (!isMember(house)) return
        tell(`${house.name} is given up`)
        await ask('members', 'end', house.id, 'PINDAH')
        // Where nobody was ever known or billed, there may be no house.
        const isUnknown = !house.isNamed && Object.keys(house.bills).length === 0
        // For such a house even the present month isn't owed, so it ends before its first one.
        const left = isUnknown ? house.first - 1 : book.now
        Object.assign(house, { left, leftIn: book.now, stands: 'PINDAH' })
      },
      async comeBack(house) {
        if (isMember(house)) return
        tell(`${house.name} is back`)
        await ask('members', 'reactivate', house.id)
        beBack(house)
        house.stands = 'DIHUNI'
      },
      async standEmpty(house) {
        if (!isMember(house) || house.stands !== 'DIHUNI') return
        tell(`${house.name} stands empty`)
        await fillIn(house, { occupancy: 'KOSONG', classId: empty }, true)
        // Bills from before `since` are those of earlier people and don't count for the present
        // ones.
        const isBilled = Object.keys(house.bills).some(month => Number(month) >= house.since)
        if (house.classId !== empty) changeClass(book, house, empty, isBilled)
        house.stands = 'KOSONG'
      },
      /** The owner comes to live in his empty house, or others do whose name isn't known yet. */
      async liveAgain(house) {
        if (!isMember(house) || house.stands !== 'KOSONG') return
        const owner = payerOf(house)
        const { member, openTotal } = await ask('members', 'detail', house.id)
        // Where the house has a name, only its owner moves back in; without one, it is the owner
        // or somebody else by chance.
        const isOwner = house.isNamed || random() < 0.5
        // An owner who isn't known by name may give it now if something is still open.
        const isNamed = house.isNamed || (isOwner && openTotal > 0 && random() < 0.5)
        const draft = { ...(isNamed ? typed(owner) : { name: '', phone: '' }), occupancy: 'DIHUNI' }
        tell(
          `${isOwner ? known(owner) : 'somebody'} lives in ${house.name}${isNamed ? '' : ', without a name'}`,
        )
        // The answer to a question decides below whether the people stay the same.
        const isAsked = await fillIn(house, draft, isOwner)
        house.stands = 'DIHUNI'
        // Where nothing was asked, nothing hangs on who they are.
        if (!isOwner || (!isNamed && !isAsked)) await begin(house, aHousehold())
        else if (house.classId === empty && draft.name !== member.contactName) {
          // The form was saved with the class for empty houses. Where the typed name differs from
          // the noted one, the notebook expects the other class, from next month at the latest:
          // with two months paid ahead it is still next month.
          house.classId = livedIn
          takeNewest(book, house, Math.min(firstMonth(house), book.now + 1))
        }
        await expectNoted(house)
      },
      async learnName(house) {
        const payer = payerOf(house)
        // The payer stays the same, so there is no new beginning here: the name is only added to
        // who has lived there all along.
        if (!isMember(house) || house.isNamed || isTaken(house, payer.name)) return
        tell(`${house.name} has always been of ${known(payer)}`)
        await fillIn(house, typed(payer), true)
        await expectNoted(house)
      },
      /** The wife's name, or another number. Who errs and says that it is somebody else notes the old name once more. */
      async mend(house) {
        const payer = payerOf(house)
        // With several records it would be open which of them gets the new name.
        const isKnown = house.isNamed && recordsOf(payer).length === 1
        if (!isKnown || !isMember(house) || house.stands === 'KOSONG') return
        const mended = aName()
        if (isTaken(house, mended.name)) return
        // The question is expected only for another name on a record with money, and only then can
        // it be answered wrongly.
        const isAsked = mended.name !== payer.name && hasMoney(recordsOf(payer)[0])
        const isWrong = payer.isReachable && isAsked && random() < 0.5
        tell(
          `${known(payer)} of ${house.name} is ${mended.name} ${mended.phone}${isWrong ? ', answered wrongly' : ''}`,
        )
        await fillIn(house, typed({ ...mended, paid: 0 }), !isWrong)
        // After the wrong answer the old household begins anew in this house. Otherwise the
        // household itself is changed, not replaced, so its months, bills and stays go along with
        // the new name.
        if (isWrong) {
          await ask('members', 'changeMainContact', house.id, typed(payer))
          await begin(house, payer)
        } else Object.assign(payer, mended)
        await expectNoted(house)
      },
      /** "Warga baru" on the wrong house, put right by the old name some days later. Its bill may be out by then. */
      async mistakeHouse(house) {
        if (!isMember(house) || !house.isNamed || house.stands !== 'DIHUNI' || isTaken(house, 'Ani')) return
        const payer = payerOf(house)
        tell(`Ani in place of ${known(payer)} in ${house.name} by mistake`)
        await ask('members', 'changeMainContact', house.id, { name: 'Ani' })
        // Ani never becomes a household of the notebook: the bills written in the meantime are
        // expected from the payer, and putting the name right must bring them back.
        await begin(house, payer)
        // This moves the day of the main loop as well, so the days in between are not played. It
        // stops at the 28th, the last day of the loop.
        day = Math.min(28, day + upTo(20))
        moveClock(today())
        await ask('bills', 'writeDrafts')
        if (random() < 0.5) await issueBills()
        tell(`${known(payer)} has never left ${house.name}`)
        const { name } = typed(payer)
        // Both ways of putting it right must lead back to the old record, so one is drawn.
        if (random() < 0.5) await fillIn(house, { name }, true)
        else await ask('members', 'changeMainContact', house.id, { name }, true)
        await expectNoted(house)
      },
      /** Nobody knows any more whose the empty house is. */
      async forgetName(house) {
        if (!house.isNamed || !['KOSONG', 'PINDAH'].includes(house.stands) || isTaken(house, house.name))
          return
        tell(`nobody is known in ${house.name}`)
        await fillIn(house, { name: '', phone: '' }, false)
        // A house in use gets an unknown household from the open month on. For one that was given
        // up, only the payer of later months changes.
        if (isMember(house)) await begin(house, aHousehold())
        else letPay(house, aHousehold(), book.now + 1)
        await expectNoted(house)
      },
      async changePrice() {
        // The id goes to `saveFee` on its own, and the rest of the fee goes back with other
        // prices.
        const { id, ...fee } = (await ask('members', 'fees')).fees[0]
        // From next month at the earliest, so no month that has begun changes its price.
        const from = book.now + 1 + upTo(3)
        const prices = { [livedIn]: 1000 * (50 + upTo(50)), [empty]: 1000 * (10 + upTo(30)) }
        const saved = await ask('members', 'saveFee', { ...fee, prices, everyMonths: 1, months: [] }, id)
        await ask('members', 'applyFees', monthKey(from), saved)
        book.fees[FEE] = { ...book.fees[FEE], prices }
        applyFees(book, FEE, from, false)
        tell(`${Object.values(prices).join(' and ')} from ${monthKey(from)}`)
      },
      async relieve(house) {
        if (!isMember(house)) return
        const [from, until] = [book.now + upTo(2), book.now + 2 + upTo(6)]
        const id = await ask('reliefs', 'request', {
          memberId: house.id,
          feeCode: 'keamanan',
          reason: 'Janda',
          form: 'PERCENT',
          bps: 5000,
          fromPeriod: monthKey(from),
          untilPeriod: monthKey(until),
        })
        tell(`${house.name} asks for half price from ${monthKey(from)} to ${monthKey(until)}`)
        // Counts for no bill until `approve` moves it to the reliefs; `begin` drops what still
        // waits.
        house.waiting.push({ id, fee: FEE, percent: 50, from, until, approved: 0 })
      },
      async approve(house) {
        const relief = house.waiting.pop()
        if (!relief || !isMember(house)) return
        tell(`half price for ${house.name}`)
        await ask('reliefs', 'approve', relief.id)
        // Newcomers can't get a relief for months before their own first one.
        house.reliefs.push({ ...relief, from: Math.max(relief.from, house.first), approved: book.now })
      },
      async pay(house) {
        const { bills, ticked, monthsAhead } = await ask('bills', 'paymentForm', { memberId: house.id })
        // Only the bills that the form has ticked by itself are paid here.
        const rest = totalOf(bills.filter(({ id }) => ticked.includes(id)).map(bill => bill.rest))
        const ahead =
          isMember(house) && random() < 0.3
            ? oneOf(monthsAhead.filter(({ periods }) => periods.length > 0))
            : undefined
        // The exact rest, a fixed 20,000, or 70,000 too much: with a rest of 50,000, 120,000 are
        // paid, and what is over must turn up as credit.
        const amount = ahead ? rest + ahead.total : oneOf([rest, rest, 20_000, rest + 70_000])
        if (amount === 0 || (ticked.length === 0 && !ahead)) return
        tell(`${house.name} pays ${amount} of ${rest}${ahead ? `, and ${ahead.months} months` : ''}`)
        if (ahead) {
          // A month lasts until its due day, so on the 5th last month can still be among those
          // paid ahead.
          const first = day < DUE_DAY ? book.now - 1 : book.now
          const ofOthers = Object.entries(house.bills).filter(([, { payer }]) => payer !== payerOf(house))
          // The month after the last bill of other people, if it comes later than the house's own
          // beginning. Where former people paid up to June, the present ones are priced from July.
          const begins = Math.max(house.begins, ...ofOthers.map(([month]) => Number(month) + 1))
          const open = Array.from(
            { length: book.now + ahead.months + 3 - first },
            (_, index) => first + index,
          )
            .filter(month => !house.bills[month] && month >= house.first)
            .map(month => ({ month, amount: owedAhead(book, { ...house, begins }, month) }))
            .filter(({ amount }) => amount !== undefined)
            .slice(0, ahead.months)
          expect(ahead.periods, soFar('ahead')).toEqual(
            open.map(({ month, amount }) => ({ period: monthKey(month), amount })),
          )
          // Noted as asked of the present payer, so these months stay theirs when others move in
          // later.
          for (const { month, amount } of open) {
            house.bills[month] = { total: amount!, payer: payerOf(house) }
            // A copy, so that a later change of the page doesn't alter what was paid for.
            house.billed.set(month, { ...house.pages[month].charges })
          }
        }
        await pay(house, payerOf(house), { invoiceIds: ticked, amount, monthsAhead: ahead?.months })
      },
      /** What was paid ahead, be it by who has left since. A month that had begun is asked of who lived there then. */
      async giveBack(house) {
        if (house.billed.size === 0 || !isMember(house) || house.reliefs.length > 0) return
        const month = oneOf([...house.billed.keys()])
        const { payer, total } = house.bills[month]
        const [first] = house.stays
        // The last household that was the contact before the month began: one that came on 12
        // March isn't it for March, but is for April. Days in this form sort as texts.
        const livedThere = (house.stays.findLast(({ since }) => since < `${monthKey(month)}-01`) ?? first)
          .payer
        if (livedThere !== payer && (livedThere !== payerOf(house) || month < house.first)) return
        const [bill] = queryAll<{ id: string }>(
          db,
          `SELECT i.id FROM bill_invoices i JOIN bill_schedules s ON s.id = i.schedule_id
           WHERE s.ref_id = ? AND i.period = ?`,
          [house.id, monthKey(month)],
        )
        const [payment, ...others] = (await ask('bills', 'detail', bill.id)).payments
        // Only a payment that covers this one bill exactly, or else more than its total would go
        // back.
        if (payment.amount !== total || others.length > 0) return
        tell(`${known(payer)} gets ${monthKey(month)} back for ${house.name}`)
        await ask('bills', 'cancelPayment', payment.id, 'salah catat')
        payer.paid -= total
        house.billed.delete(month)
        // A payment of 2025-04-20 sorts before 2025-05 and was ahead of May; one of 2025-05-01
        // sorts after it and wasn't.
        const wasAhead = payment.at < monthKey(month)
        // A month still to come, or one of other people, is open again and can be billed anew.
        // Otherwise the bill stays and is owed once more.
        if (wasAhead && (month > book.now || livedThere !== payer)) delete house.bills[month]
      },
      async payAsFormer(house) {
        const { bills } = await ask('bills', 'paymentForm', { memberId: house.id })
        // The form says that a bill is of former people; the notebook says of which ones.
        const owing = bills.map(bill => ({ ...bill, by: house.bills[monthOfKey(bill.period)].payer }))
        // No bill of former people leaves `by` undefined, and the act ends.
        const { by } = oneOf(owing.filter(({ former }) => former)) ?? {}
        if (!by) return
        const own = owing.filter(bill => bill.by === by)
        // What is over must become credit of the former household, not of those who live there
        // now.
        const amount = totalOf(own.map(({ rest }) => rest)) + oneOf([0, 30_000])
        tell(`${known(by)} pays ${amount} for ${house.name}`)
        await pay(house, by, { invoiceIds: own.map(({ id }) => id), amount })
      },
    }

    type Payment = { invoiceIds: string[]; amount: number; monthsAhead?: number }
    async function pay({ id }: House, payer: Household, payment: Payment): Promise<void> {
      // Each payment is told just before, so the length of the story gives it a key of its own.
      await ask('bills', 'pay', { ...payment, memberId: id, method: 'CASH', key: `${told.length}` })
      payer.paid += payment.amount
    }

    /** Also what was forgotten in earlier months. */
    async function issueBills(): Promise<void> {
      tell('bills')
      const { months } = await ask('bills', 'ofMonth')
      for (const month of months.filter(month => month <= monthKey(book.now)).sort())
        for (const { id, status } of (await ask('bills', 'ofMonth', month)).bills)
          if (status === 'READY' || status === 'CHECK') await ask('bills', 'issue', id)
      for (const house of houses)
        for (let month = FIRST; month <= book.now; month++) {
          // Where nothing is due, no bill is noted, so the stored ones must lack that month too.
          const total = owed(house, month)
          // What is noted already stays, be it paid ahead or issued earlier, even if the price or
          // the payer has changed since.
          if (total !== undefined) house.bills[month] ??= { total, payer: house.payers[month] }
        }
    }

    async function compare(): Promise<void> {
      // Paid bills and owed ones. What nobody owes drops out on this side, so the notebook must
      // not have it either.
      const stored = queryAll<{ id: string; period: string; total: number; paid: number; payer: string }>(
        db,
        `SELECT s.ref_id AS id, period, subtotal_idr AS total, paid_idr AS paid, i.customer_id AS payer
         FROM bill_invoices i JOIN bill_schedules s ON s.id = i.schedule_id
         WHERE (i.status = 'PAID' OR ${OWED}) AND i.deleted_at IS NULL ORDER BY period`,
      ).map(bill => ({ ...bill, payer: ownerOf(bill.payer)! }))
      for (const house of houses) {
        const bills = stored.filter(({ id }) => id === house.id)
        expect(
          bills.map(({ period, total, payer }) => `${period} ${total} ${known(payer)}`),
          soFar(`bills of ${house.name}`),
        ).toEqual(
          Object.entries(house.bills).map(
            ([month, { total, payer }]) => `${monthKey(Number(month))} ${total} ${known(payer)}`,
          ),
        )
        // Debts of former people must not appear in what the present ones are asked for.
        const own = bills.filter(({ payer }) => payer === payerOf(house))
        expect(
          (await ask('members', 'detail', house.id)).openTotal,
          soFar(`asked of ${known(payerOf(house))} in ${house.name}`),
        ).toBe(totalOf(own.map(({ total, paid }) => total - paid)))
      }
      const credits = queryAll<{ payer: string; amount: number }>(
        db,
        'SELECT customer_id AS payer, amount FROM customer_credits',
      )
      // No money is lost or changes hands: who paid 120,000 for a bill of 50,000 must have 50,000
      // in bills and 70,000 in credit, whichever houses and records these belong to.
      for (const household of households) {
        const spent = stored.filter(({ payer }) => payer === household).map(({ paid }) => paid)
        const left = credits.filter(({ payer }) => ownerOf(payer) === household).map(({ amount }) => amount)
        expect(totalOf([...spent, ...left]), soFar(`money of ${known(household)}`)).toBe(household.paid)
      }
    }

    const names = Object.keys(acts)
    for (; book.now < FIRST + MONTHS; book.now++) {
      // In some months no bills go out, so the next issue has to catch up.
      const issueDay = random() < 0.2 ? undefined : 1 + upTo(28)
      for (day = 1; day <= 28; day++) {
        const isBusy = random() < 0.2
        if (day !== issueDay && !isBusy) continue
        moveClock(today())
        // The drafts are brought up to date before the act, so it meets what an officer would see
        // on that day.
        await ask('bills', 'writeDrafts')
        if (day === issueDay) await issueBills()
        // Newcomers and payments are added twice, which gives each of them 3 of 20 draws.
        const act = acts[oneOf([...names, 'newcomers', 'newcomers', 'pay', 'pay'])]
        if (isBusy)
          try {
            await act(oneOf(houses))
          } catch (error) {
            // A refusal by the program gets the story so far as its message; other errors go on as
            // they are.
            throw error instanceof AppError ? new Error(soFar(error.message)) : error
          }
        // Compared after each day that is played, so a difference shows up right behind the step
        // that caused it.
        await compare()
      }
    }
  },
)
