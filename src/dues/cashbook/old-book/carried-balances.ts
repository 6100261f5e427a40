import { compareByCodeUnits } from '../../../shared/text'
import { hasNoAmount, type Meanings, type PlacedRow, type RowMeaning } from './placed-rows'
import { saysOnlyBalance } from './row-names'

/** By fund; all of it under an empty name. */
type Held = Map<string, number>

interface Book {
  /** Of each fund's first entry. */
  readonly firstDays: ReadonlyMap<string, string>
  /** What each day's balances come to: cash and bank may be carried over in two rows. */
  readonly carried: ReadonlyMap<string, number>
  readonly heldBefore: Held
  readonly held: Held
  /** The funds that have had an entry by now. */
  readonly begun: ReadonlySet<string>
}

export function findBalances(oldestFirst: readonly PlacedRow[]): Meanings {
  const rows = [...oldestFirst].sort((a, b) => compareByCodeUnits(a.day, b.day))
  const firstDays = new Map<string, string>()
  const carried = new Map<string, number>()
  for (const row of rows) {
    if (row.kind === 'balance') add(carried, row.day, row)
    else if (!firstDays.has(row.fundId)) firstDays.set(row.fundId, row.day)
  }
  const found = new Map<PlacedRow, RowMeaning>()
  const held: Held = new Map()
  const begun = new Set<string>()
  let heldBefore: Held = new Map()
  for (const [index, row] of rows.entries()) {
    if (row.day !== rows[index - 1]?.day) heldBefore = new Map(held)
    const book = { firstDays, carried, heldBefore, held, begun }
    const meaning = row.kind === 'balance' ? meaningOfBalance(row, book) : undefined
    if (meaning) found.set(row, meaning)
    if (!meaning || !saysOnlyBalance(row.name)) begun.add(row.fundId)
    if (meaning && meaning !== 'OPENING') continue
    add(held, '', row)
    add(held, row.fundId, row)
  }
  return found
}

function add(sums: Map<string, number>, key: string, { moneyIn, moneyOut }: PlacedRow): void {
  sums.set(key, (sums.get(key) ?? 0) + moneyIn - moneyOut)
}

/** Nothing for money that came in after all. */
function meaningOfBalance(row: PlacedRow, book: Book): RowMeaning | undefined {
  const { day, fundId } = row
  const amounts = [row.moneyIn || row.moneyOut, book.carried.get(day)]
  const isReached = (held: Held) =>
    (row.namesFund ? [fundId] : [fundId, '']).some(
      place => held.get(place)! > 0 && amounts.includes(held.get(place)),
    )
  if (isReached(book.heldBefore) || (book.begun.size > 0 && isReached(book.held))) return 'BALANCE'
  if (book.begun.has(fundId) && hasNoAmount(row)) return 'BALANCE'
  if (row.mayOpenFile || day <= (book.firstDays.get(fundId) ?? day)) return 'OPENING'
  return saysOnlyBalance(row.name) ? 'ODD_BALANCE' : undefined
}
