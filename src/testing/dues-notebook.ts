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
  /** The months that were paid ahead. */
  ahead: Set<number>
}

export interface Notebook {
  now: number
  last: number
  dueDay: number
  /** As they were saved last, by name. */
  fees: Record<string, NotedFee>
  members: NotedMember[]
}

const pagesFrom = ({ last }: Notebook, from: number) =>
  Array.from({ length: last - from + 1 }, (_, index) => from + index)

const isInCycle = (fee: NotedFee, stands: Charge | undefined) =>
  stands?.every === fee.every && stands.yearlyIn === fee.yearlyIn

/** Whoever pays the fee in the same cycle already goes on counting its turns. */
function chargeOf(fee: NotedFee, classId: string, stands: Charge | undefined): Charge | undefined {
  const { prices, every, yearlyIn, start = 0 } = fee
  const price = prices[classId]
  if (!price) return undefined
  const goesOn = isInCycle(fee, stands) ? (stands?.start ?? start) : start
  return { price, every, yearlyIn, start: yearlyIn === undefined ? Math.min(start, goesOn) : undefined }
}

/** Until a fee begins in a new cycle, the old one goes on; where months are paid ahead, until its first turn that isn't. */
function hasBegun(fee: NotedFee, start: number, { ahead }: NotedMember, month: number, stands?: Charge) {
  const { every, yearlyIn } = fee
  let turn = start
  if (stands && every > 1 && yearlyIn === undefined) while (ahead.has(turn)) turn += every
  return month >= turn || isInCycle(fee, stands)
}

/** Whoever is new or returns takes what is newest; but a fee that begins later stays as it is until then. */
export function takeNewest(book: Notebook, member: NotedMember, from: number): void {
  const before = JSON.stringify(member.pages)
  for (const month of pagesFrom(book, from))
    member.pages[month] = { dueDay: book.dueDay, charges: newestCharges(book, member, month, from) }
  if (JSON.stringify(member.pages) !== before) member.begins = from
}

function newestCharges(book: Notebook, member: NotedMember, month: number, from: number): Page['charges'] {
  const known = member.pages[month]?.charges
  const charges = Object.entries(book.fees).map(([name, fee]) => {
    const stands = known?.[name]
    const start = fee.start ?? from
    const waits = known && !hasBegun(fee, start, member, month, stands) && fee.prices[member.classId]
    return [name, waits ? stands : chargeOf({ ...fee, start }, member.classId, stands)]
  })
  return Object.fromEntries(charges)
}

/** Another class costs something else from next month on, or from the first one that is owed where none is billed yet. */
export function changeClass(book: Notebook, member: NotedMember, classId: string, isBilled: boolean): void {
  const { first } = member
  const owing = pagesFrom(book, first).find(month => month > book.now || owed(member, month) !== undefined)!
  const unbilled = first < book.now ? owing : first
  const from = isBilled ? Math.max(book.now + 1, first) : unbilled
  member.classId = classId
  const before = JSON.stringify(member.pages)
  for (const month of pagesFrom(book, from)) {
    const page = member.pages[month]
    if (page) page.charges = newestCharges(book, member, month, from)
  }
  if (from > book.now && JSON.stringify(member.pages) !== before) member.begins = from
}

/** The fee that was just saved, and those that were put off. One that is on the last page already waits for its month. */
export function applyFees(book: Notebook, saved: string, from: number, isIssued: boolean): void {
  for (const [name, fee] of Object.entries(book.fees)) {
    const start = fee.every > 1 && fee.yearlyIn === undefined && isIssued ? from + 1 : from
    if (fee.start === undefined || (name === saved && start < fee.start)) fee.start = start
  }
  for (const member of book.members) {
    const { left, classId, pages } = member
    if (left !== undefined) continue
    const last = { ...pages[book.last].charges }
    for (const [name, fee] of Object.entries(book.fees)) {
      const isKnown = JSON.stringify(last[name]) === JSON.stringify(chargeOf(fee, classId, last[name]))
      if (name !== saved && isKnown) continue
      for (const month of pagesFrom(book, from)) {
        const page = pages[month]
        if (!page || month < member.first) continue
        const stands = page.charges[name]
        const charge = chargeOf(fee, classId, stands)
        if (!charge || hasBegun(fee, fee.start!, member, month, stands)) page.charges[name] = charge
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
    else if (left < book.now && member.pages[month]) member.pages[month].charges = {}
  takeNewest(book, member, Math.max(book.now + 1, member.first))
}

const isDue = ({ every, yearlyIn, start = 0 }: Charge, month: number) =>
  yearlyIn === undefined ? month >= start && (month - start) % every === 0 : month % 12 === yearlyIn

/** What a month asks for, by the prices on another month's page; nothing where no fee has its turn. */
export function owed(member: NotedMember, month: number, pricesOf = month): number | undefined {
  if (month > (member.left ?? month)) return undefined
  const due = Object.entries(member.pages[pricesOf]?.charges ?? {}).flatMap(([name, charge]) => {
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

/** Each month ahead by the prices of this one, or of the first by the member's class. */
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
