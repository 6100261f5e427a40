/*
 * A neighbour with a notebook, who knows nothing of the program: for each member a page for each month, with the fees,
 * the due day and the class that hold in it. Months are counted from the year 0.
 */

export const monthKey = (month: number) =>
  `${Math.floor(month / 12)}-${String((month % 12) + 1).padStart(2, '0')}`
export const monthOfKey = (key: string) => Number(key.slice(0, 4)) * 12 + Number(key.slice(5, 7)) - 1

export interface NotedFee {
  /** By class. */
  prices: Record<string, number>
  every: number
  /** Asked in this month of each year only. */
  yearlyIn?: number
  /** From when its turns count; nothing until it was applied. */
  start?: number
}

/** A fee as one member pays it. */
type Charge = Pick<NotedFee, 'every' | 'yearlyIn' | 'start'> & { price: number }

interface Page {
  dueDay: number
  charges: Record<string, Charge | undefined>
}

interface NotedRelief {
  id: string
  fee: string
  percent: number
  from: number
  until: number
  approved: number
}

export interface NotedMember {
  id: string
  name: string
  classId: string
  /** The first month that is billed. */
  first: number
  /** The last one, of who left. */
  left?: number
  /** The month with which the present class, or the return, begins. */
  begins: number
  pages: Record<number, Page>
  reliefs: NotedRelief[]
  /** What the bills that are out asked for, by month, also those that were paid ahead. */
  billed: Map<number, Page['charges']>
}

export interface Notebook {
  now: number
  last: number
  dueDay: number
  /** As they were saved last, by name. */
  fees: Record<string, NotedFee>
  members: NotedMember[]
}

const pagesBetween = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, index) => first + index)

const pagesFrom = ({ last }: Notebook, from: number) => pagesBetween(from, last)

const isInCycle = (fee: Pick<NotedFee, 'every' | 'yearlyIn'>, stands: Charge | undefined) =>
  stands?.every === fee.every && stands.yearlyIn === fee.yearlyIn

/** Whoever pays the fee in the same cycle already goes on counting its turns. */
function chargeOf(fee: NotedFee, classId: string, stands: Charge | undefined): Charge | undefined {
  const { prices, every, yearlyIn, start = 0 } = fee
  const price = prices[classId]
  if (!price) return undefined
  const goesOn = isInCycle(fee, stands) ? (stands?.start ?? start) : start
  return { price, every, yearlyIn, start: yearlyIn === undefined ? Math.min(start, goesOn) : undefined }
}

/**
 * From when the fee is asked in its new cycle. A bill for three months covers them all: whoever has got it, or gets it
 * before the others begin, begins after them. A yearly fee that only moves is asked once in each year.
 */
function beginning(
  name: string,
  fee: NotedFee,
  start: number,
  { pages, billed }: Paid,
  step = 1,
  from = start,
): number {
  const askedIn = (month: number, charges = pages[month]?.charges) => {
    const charge = charges?.[name]
    return charge && isDue(charge, month) ? [{ month, ...charge }] : []
  }
  const asked = [
    ...new Set([...pagesBetween(Math.max(start, from) - 12, Math.max(start, from) - 1), ...billed.keys()]),
  ].flatMap(month => askedIn(month, billed.get(month)))
  const yearOf = (month: number) => Math.floor(month / 12)
  const isPaidFor = (month: number) => {
    const stands = pages[month]?.charges[name]
    if (isInCycle(fee, stands)) return false
    if (fee.every === 12) {
      const turn = month + (((fee.yearlyIn ?? month) + 12 - (month % 12)) % 12)
      if (asked.some(one => one.every === 12 && yearOf(one.month) >= yearOf(turn))) return true
      if (stands?.every === 12 && (yearOf(turn) > yearOf(month) || billed.has(turn))) return true
    }
    if (fee.yearlyIn !== undefined) return false
    if (stands && fee.every > 1 && billed.has(month)) return true
    return asked.some(one => one.yearlyIn === undefined && one.month + one.every > month)
  }
  let month = start
  for (; isPaidFor(month); month += step) if (step === 1) asked.push(...askedIn(month))
  return month
}

type Paid = Pick<NotedMember, 'pages' | 'billed'>

/** The first turn of one member, who may have paid ahead. */
const firstTurn = (name: string, fee: NotedFee, start: number, member: Paid, from: number) =>
  beginning(name, fee, start, member, fee.yearlyIn === undefined ? fee.every : 1, from)

/** As for all who haven't. */
const firstTurnOfAll = (name: string, fee: NotedFee, from: number, { pages }: Paid) =>
  beginning(name, fee, from, { pages, billed: new Map() })

/** Whoever is new or returns takes what is newest; but a fee that begins later stays as it is until then. */
export function takeNewest(book: Notebook, member: NotedMember, from: number): void {
  const before = JSON.stringify(member.pages)
  const chargesIn = newestCharges(book, member, from)
  for (const month of pagesFrom(book, from))
    member.pages[month] = { dueDay: book.dueDay, charges: chargesIn(month) }
  if (JSON.stringify(member.pages) !== before) member.begins = from
}

function newestCharges(
  book: Notebook,
  member: NotedMember,
  from: number,
): (month: number) => Page['charges'] {
  const fees = Object.entries(book.fees).map(([name, saved]) => {
    const start = saved.start ?? firstTurnOfAll(name, saved, from, member)
    const begins = firstTurn(name, saved, start, member, from)
    return { name, fee: { ...saved, start: saved.start ?? begins }, begins }
  })
  return month => {
    const known = member.pages[month]?.charges
    const charges = fees.map(({ name, fee, begins }) => {
      const stands = known?.[name]
      const waits = known && month < begins && !isInCycle(fee, stands) && fee.prices[member.classId]
      return [name, waits ? stands : chargeOf(fee, member.classId, stands)]
    })
    return Object.fromEntries(charges)
  }
}

/** Another class costs something else from next month on, or from the first one that is owed where none is billed yet. */
export function changeClass(book: Notebook, member: NotedMember, classId: string, isBilled: boolean): void {
  const { first } = member
  const owing = pagesFrom(book, first).find(month => month > book.now || owed(member, month) !== undefined)!
  const unbilled = first < book.now ? owing : first
  const from = isBilled ? Math.max(book.now + 1, first) : unbilled
  member.classId = classId
  const before = JSON.stringify(member.pages)
  const chargesIn = newestCharges(book, member, from)
  for (const month of pagesFrom(book, from)) {
    const page = member.pages[month]
    if (page) page.charges = chargesIn(month)
  }
  if (from > book.now && JSON.stringify(member.pages) !== before) member.begins = from
}

/** The fee that was just saved, and those that were put off. One that is on the last page already waits for its month. */
export function applyFees(book: Notebook, saved: string, from: number, isIssued: boolean): void {
  const active = book.members.filter(({ left }) => left === undefined)
  const open = isIssued ? from + 1 : from
  for (const [name, fee] of Object.entries(book.fees)) {
    const starts = active
      .filter(({ pages }) => pages[open]?.charges[name])
      .map(member => firstTurnOfAll(name, fee, open, member))
      .sort((a, b) => a - b)
    const first = starts.at(starts.length / 2) ?? open // of most
    const start = first > open || (fee.every > 1 && fee.yearlyIn === undefined) ? first : from
    if (fee.start === undefined || (name === saved && start < fee.start)) fee.start = start
  }
  for (const member of active) {
    const { classId, pages } = member
    const last = { ...pages[book.last].charges }
    for (const [name, fee] of Object.entries(book.fees)) {
      const isKnown = JSON.stringify(last[name]) === JSON.stringify(chargeOf(fee, classId, last[name]))
      if (name !== saved && isKnown) continue
      const begins = firstTurn(name, fee, fee.start!, member, from)
      for (const month of pagesFrom(book, from)) {
        const page = pages[month]
        if (!page || month < member.first) continue
        const stands = page.charges[name]
        const charge = chargeOf(fee, classId, stands)
        const hasBegun = month >= begins || isInCycle(fee, stands)
        if (!charge || hasBegun) page.charges[name] = charge
      }
    }
  }
}

/** Nothing is owed for the months away; who returns in the same month was never away. */
export function comeBack(book: Notebook, member: NotedMember): void {
  const { left = book.now } = member
  member.left = undefined
  for (const month of pagesFrom(book, left + 1))
    if (month <= book.now) delete member.pages[month]
    else if (left < book.now && member.pages[month])
      member.pages[month] = { dueDay: book.dueDay, charges: {} }
  takeNewest(book, member, Math.max(book.now + 1, member.first))
}

const isDue = ({ every, yearlyIn, start = 0 }: Charge, month: number) =>
  yearlyIn === undefined ? month >= start && (month - start) % every === 0 : month % 12 === yearlyIn

export const chargesDue = ({ pages }: Paid, month: number): [fee: string, Charge][] =>
  Object.entries(pages[month]?.charges ?? {}).flatMap(([name, charge]) =>
    charge && isDue(charge, month) ? [[name, charge]] : [],
  )

/** What a month asks for, by the prices on another month's page; nothing where no fee has its turn. */
export function owed(member: NotedMember, month: number, pricesOf = month): number | undefined {
  if (month > (member.left ?? month)) return undefined
  const due = Object.entries(member.pages[pricesOf]?.charges ?? {}).flatMap(([name, priced]) => {
    const own = member.pages[month]?.charges[name]
    const charge = priced && own && !isInCycle(own, priced) ? own : priced
    if (!charge || !isDue(charge, month)) return []
    const relief = member.reliefs
      .filter(({ fee, from, until }) => fee === name && from <= month && month <= until)
      .filter(({ approved }) => approved <= month)
      .reduce<NotedRelief | undefined>(
        (best, next) => (best && best.from > next.from ? best : next),
        undefined,
      )
    return charge.price * (1 - (relief?.percent ?? 0) / 100)
  })
  return due.length > 0 ? due.reduce((sum, amount) => sum + amount) : undefined
}

/** Each month ahead by the prices of this one, or of the first by the member's class, as long as the cycle is the same. */
export const owedAhead = ({ now }: Notebook, member: NotedMember, month: number): number | undefined =>
  owed(member, month, Math.min(month, Math.max(now, member.begins)))

/**
 * Others live in the house from then on, and no decision reaches the months before. It pays as before, without its reliefs;
 * where it was given up until this month, or gets another class, they take what is newest.
 */
export function moveIn(book: Notebook, member: NotedMember, first: number, classId = member.classId): void {
  for (const relief of member.reliefs) relief.until = Math.min(relief.until, first - 1)
  const { left, pages } = member
  const goesOn = left === undefined && classId === member.classId && pages[Math.max(book.now, member.first)]
  Object.assign(member, { first, begins: Math.max(first, member.begins), left: undefined, classId })
  if (goesOn) return
  for (const month of pagesFrom(book, Math.min(first, (left ?? first) + 1)))
    if (month < first) delete pages[month]
    else if (pages[month]) pages[month].charges = {}
  takeNewest(book, member, first)
}
