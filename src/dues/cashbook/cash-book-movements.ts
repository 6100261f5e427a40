/*
 * Turns a movement on a cash account into entries of the cash book. `readMovementFacts` loads the
 * lookups once, then `entriesOfMovement` picks a builder by `refType` and direction. Except for
 * cash differences, the builders go through `moneyEntry`, which holds the defaults, and override
 * what they know better. The facts aren't read-only: returns of one sale use up its shares in
 * `sharesToReturn`, so the order in which movements arrive decides which return takes from which
 * fund.
 */
import { type AppDatabase, queryAll } from '../../core/database'
import { localDatesOf } from '../group/days'
import type { CashBookEntry, FundShare, MoneyEntry } from './cash-book-entries'
import { cashBookTitles } from './cash-book-titles'
import { append, type FundLinks, isMoneyIn, isMoneyOut, sumLinksByFund } from './fund-links'
import { fallbackFundId } from './funds'

/** Money that moved on one cash account. */
export interface AccountMovement {
  id: string
  accountId: string
  at: string
  direction: 'IN' | 'OUT'
  /**
   * Carries no sign of its own: `direction` says which way it went, and `differenceEntry` negates
   * it for OUT.
   */
  amount: number
  note: string | null
  refType: string | null
  /**
   * What it points to depends on `refType`: a sale for `sale` and `sale_void`, a refund for
   * `refund`, an expense for `expense`, a bill payment for `vivov_titipan_void`.
   */
  refId: string | null
}

/** What the entries say beyond their movements. */
export type MovementFacts = ReturnType<typeof readMovementFacts>

/**
 * Build this anew for each pass over the movements. `sharesToReturn` starts empty and is drawn
 * down by `returnEntry`, so a second pass with the same facts would find shares that are already
 * spent.
 */
export const readMovementFacts = (db: AppDatabase, links: FundLinks) => ({
  links,
  /** Takes the money that has no shares. */
  fallback: fallbackFundId(db),
  titleOf: cashBookTitles(db),
  dayOf: localDatesOf(db),
  returnedSales: byRef(readReturnedSales(db)),
  /** What the funds still have to give back for each of them. */
  sharesToReturn: new Map<string, FundShare[]>(),
  expenses: byRef(readExpenses(db)),
  cancelledDeposits: byRef(readCancelledDeposits(db)),
})

export function entriesOfMovement(facts: MovementFacts, movement: AccountMovement): CashBookEntry[] {
  const comesIn = movement.direction === 'IN'
  // A type in an unexpected direction, such as a `sale` that goes OUT, breaks out of the switch
  // and becomes a plain entry instead of being dropped. A null or unknown type ends there too.
  switch (movement.refType) {
    case 'sale':
      if (comesIn) return saleEntries(facts, movement)
      break
    case 'refund':
    case 'sale_void':
      if (!comesIn) return [returnEntry(facts, movement)]
      break
    case 'expense':
      if (!comesIn) return [expenseEntry(facts, movement)]
      break
    case 'expense_void':
      if (comesIn) return [cancelledExpenseEntry(facts, movement)]
      break
    case 'vivov_titipan':
    case 'vivov_titipan_void':
      return [depositEntry(facts, movement)]
    case 'vivov_import':
      return [importedEntry(facts, movement)]
    // The one kind with a signed amount: 5,000 that goes OUT becomes -5,000.
    case 'vivov_close_diff':
      return [differenceEntry(facts, movement)]
    case 'shift_close':
      return [moneyEntry(facts, movement, { title: 'Selisih setoran penagih' })]
  }
  return [moneyEntry(facts, movement)]
}

/**
 * `details` is spread last, so it replaces any default, even `id` and `amount`. The default share
 * holds the movement's full amount, so a caller that changes `amount` must pass `shares` as well.
 * An empty `shares` list is kept and means that the money belongs to no fund.
 */
export function moneyEntry(
  { dayOf, fallback }: MovementFacts,
  { id, accountId, at, direction, amount, note }: AccountMovement,
  details?: Partial<MoneyEntry>,
): MoneyEntry {
  return {
    kind: direction,
    id: `tx:${id}`,
    date: dayOf(at),
    amount,
    accountId,
    title: 'Lain-lain',
    subtitle: note ?? '',
    shares: details?.shares ?? [{ amount, fundId: fallback }],
    ...details,
  }
}

/** One entry for each purpose of the money, and one for what the payer left with the group. */
function saleEntries(facts: MovementFacts, movement: AccountMovement): MoneyEntry[] {
  const links = (facts.links.ofSale.get(movement.refId!) ?? []).filter(isMoneyIn)
  if (links.length === 0) return [moneyEntry(facts, movement)]
  const groups = new Map<string, FundShare[]>()
  // Grouped by title, not by fee code: two codes with the same title end up in one entry.
  for (const link of links) append(groups, facts.titleOf(link.feeCode), link)
  const entries: MoneyEntry[] = []
  // What the payment still has to cover. With 70,000 paid for groups of 50,000 and 30,000, the
  // entries get 50,000 and 20,000, and nothing is left over.
  let rest = movement.amount
  for (const [title, group] of groups) {
    const shares = sumLinksByFund(group)
    const asked = shares.reduce((sum, share) => sum + share.amount, 0)
    // When the money doesn't cover the group, its shares would add up to more than the entry, so
    // the whole amount goes to the fallback fund instead.
    const amount = Math.min(asked, rest)
    // Skipped before the push, so the numbers in the ids, taken from `entries.length`, have no
    // gaps.
    if (amount < 1) continue
    entries.push(
      moneyEntry(facts, movement, {
        id: `tx:${movement.id}:${entries.length}`,
        title,
        amount,
        shares: amount === asked ? shares : [{ amount, fundId: facts.fallback }],
        sourceRef: `sale:${movement.refId}`,
      }),
    )
    rest -= amount
  }
  // With 70,000 paid for links of 50,000, the remaining 20,000 belongs to no fund, hence the empty
  // shares. The ending `:t` keeps this id apart from the numbered ones.
  if (rest > 0) {
    entries.push(
      moneyEntry(facts, movement, {
        id: `tx:${movement.id}:t`,
        title: 'Titipan warga',
        subtitle: 'Kelebihan bayar',
        amount: rest,
        shares: [],
      }),
    )
  }
  return entries
}

/** A sale may be given back in parts: each takes from the funds no more than its own amount. */
function returnEntry(facts: MovementFacts, movement: AccountMovement): MoneyEntry {
  const sale = facts.returnedSales.get(movement.refId!)
  const links = facts.links.ofSale.get(sale?.saleId ?? '') ?? []
  // OUT links have negative amounts; the factor -1 makes them positive shares.
  const takenBack = sumLinksByFund(links.filter(isMoneyOut), -1)
  // First choice is what an earlier return of this sale left over, then the shares that the OUT
  // links name, and last what the sale once brought in.
  const toReturn =
    facts.sharesToReturn.get(sale?.saleId ?? '') ??
    (takenBack.length > 0 ? takenBack : sumLinksByFund(links.filter(isMoneyIn)))
  // Stored before `takeShares` changes the same objects, so the next return starts from the
  // remainder. With shares of 30,000 and 20,000, a return of 40,000 takes 30,000 and 10,000, and a
  // later one of 10,000 takes the rest of the second fund.
  if (sale) facts.sharesToReturn.set(sale.saleId, toReturn)
  return moneyEntry(facts, movement, {
    title: links.length > 0 ? facts.titleOf(links[0].feeCode) : 'Lain-lain',
    subtitle: `Batal bayar ${sale?.number ?? ''}`.trim(),
    shares: takeShares(toReturn, movement.amount),
    reversedDate: sale?.at ? facts.dayOf(sale.at) : undefined,
  })
}

/** Takes the amount out of the given shares, from the first on. */
function takeShares(shares: FundShare[], amount: number): FundShare[] {
  // Changes the given shares in place. Funds that give nothing are left out, and an amount beyond
  // the sum of the shares gets no share for the excess.
  let rest = amount
  return shares.flatMap(share => {
    const taken = Math.min(share.amount, rest)
    share.amount -= taken
    rest -= taken
    return taken > 0 ? { amount: taken, fundId: share.fundId } : []
  })
}

function expenseEntry(facts: MovementFacts, movement: AccountMovement): MoneyEntry {
  const expense = facts.expenses.get(movement.refId!)
  const links = facts.links.ofExpense.get(movement.refId!) ?? []
  // `||` gives the standard title for an empty category as well as for an expense that isn't
  // found.
  return moneyEntry(facts, movement, {
    title: expense?.category || 'Uang keluar',
    subtitle: [expense?.note, expense?.payee].filter(Boolean).join(' · '),
    ...sharesUnlessEmpty(sumLinksByFund(links.filter(isMoneyOut), -1)),
    hasReceipt: expense?.hasReceipt === 1,
    sourceRef: `expense:${movement.refId}`,
  })
}

function cancelledExpenseEntry(facts: MovementFacts, movement: AccountMovement): MoneyEntry {
  const expense = facts.expenses.get(movement.refId!)
  const links = facts.links.ofExpense.get(movement.refId!) ?? []
  // The entry has the day of the cancellation, and `reversedDate` the day of the expense. Both
  // entries carry the same `sourceRef`, which ties them together.
  return moneyEntry(facts, movement, {
    title: expense?.category || 'Uang keluar',
    subtitle: `Batal ${expense?.number ?? ''}`.trim(),
    ...sharesUnlessEmpty(sumLinksByFund(links.filter(isMoneyIn))),
    reversedDate: expense && facts.dayOf(expense.at),
    sourceRef: `expense:${movement.refId}`,
  })
}

/**
 * Leaves the key out instead of passing an empty list, so that the fallback share of `moneyEntry`
 * survives the spread.
 */
const sharesUnlessEmpty = (shares: FundShare[]) => (shares.length > 0 ? { shares } : {})

function depositEntry(facts: MovementFacts, movement: AccountMovement): MoneyEntry {
  // A deposit belongs to no fund until a sale uses it. Just the void type looks up an earlier day,
  // so a plain deposit has no `reversedDate`.
  const cancelled =
    movement.refType === 'vivov_titipan_void' ? facts.cancelledDeposits.get(movement.refId!) : undefined
  return moneyEntry(facts, movement, {
    title: 'Titipan warga',
    shares: [],
    reversedDate: cancelled && facts.dayOf(cancelled.at),
  })
}

const importedEntry = (facts: MovementFacts, movement: AccountMovement): MoneyEntry =>
  moneyEntry(facts, movement, {
    title: movement.note ?? '',
    shares: [
      {
        amount: movement.amount,
        fundId: facts.links.importedFunds.get(movement.refId!) ?? facts.fallback,
      },
    ],
    imported: true,
  })

/** A published closing names the reason, behind the words that say what it is. */
const differenceEntry = (
  { dayOf, fallback }: MovementFacts,
  { accountId, at, direction, amount, note, refId }: AccountMovement,
): CashBookEntry => ({
  kind: 'DIFF',
  id: `diff:${refId}:${accountId}`,
  date: dayOf(at),
  amount: direction === 'IN' ? amount : -amount,
  accountId,
  diffFundId: fallback,
  reason: (note ?? '').replace(/^Selisih kas: /, ''),
})

/**
 * For a repeated `refId` the last row wins. A refund paid from two accounts comes twice from
 * `readReturnedSales`, but with equal values, so nothing is lost.
 */
const byRef = <R extends { refId: string }>(rows: readonly R[]): ReadonlyMap<string, R> =>
  new Map(rows.map(row => [row.refId, row]))

/** The sale behind each refund and each cancelled sale. */
const readReturnedSales = (db: AppDatabase) =>
  queryAll<{ refId: string; saleId: string; number: string | null; at: string | null }>(
    db,
    `SELECT t.ref_id AS refId, coalesce(r.sale_id, t.ref_id) AS saleId, s.number, s.at
     FROM account_transactions t LEFT JOIN refunds r ON r.id = t.ref_id
       LEFT JOIN sales s ON s.id = coalesce(r.sale_id, t.ref_id)
     WHERE t.ref_type IN ('refund', 'sale_void')`,
  )

const readExpenses = (db: AppDatabase) =>
  queryAll<{
    refId: string
    at: string
    number: string
    category: string
    note: string | null
    payee: string | null
    /**
     * SQLite has no boolean type: the OR in the query yields 0 or 1, which is why `expenseEntry`
     * compares with 1.
     */
    hasReceipt: number
  }>(
    db,
    `SELECT e.id AS refId, e.at, e.number, e.category, e.note, e.payee,
       coalesce(e.photo_url, '') <> '' OR EXISTS (SELECT 1 FROM vivov_photos p
         WHERE p.owner_type = 'EXPENSE' AND p.owner_id = e.id AND p.deleted_at IS NULL) AS hasReceipt
     FROM expenses e`,
  )

/** The bill payments whose overpayment was given back. */
const readCancelledDeposits = (db: AppDatabase) =>
  queryAll<{ refId: string; at: string }>(
    db,
    `SELECT p.id AS refId, p.at FROM account_transactions t JOIN bill_payments p ON p.id = t.ref_id
     WHERE t.ref_type = 'vivov_titipan_void'`,
  )
