import { editionConfig } from '../../core/config'
import { type AppDatabase, queryAll, queryOne } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { localDatesOf } from '../../group/days'
import { add } from './balance-sums'
import { type CashBookEntry, differenceEntryId, type FundShare, type MoneyEntry } from './cash-book-entries'
import { cashBookTitles } from './cash-book-titles'
import type { FundPortion } from './cash-links'
import { fallbackFundId } from './funds'

/** Money that moved on one cash account. */
export interface AccountMovement {
  id: string
  accountId: string
  at: string
  direction: 'IN' | 'OUT'
  amount: number
  note: string | null
  refType: string | null
  refId: string | null
  /** Of a sale: its shares, as a JSON list of `SaleShare`. */
  saleShares: string
  /** How many like payments it stands for, when it isn't one. */
  count?: number
}

type SaleShare = [amount: number, fundId: string, feeCode: string | null]

/**
 * Of a query over `account_transactions t`. Nearly every movement is a sale: its shares come along as one text, which
 * is read three times as fast as rows of their own.
 */
export const movementColumns = `t.id, t.account_id AS accountId, t.at, t.direction, t.amount, t.note,
  t.ref_type AS refType, t.ref_id AS refId,
  (SELECT json_group_array(json_array(s.amount_idr, s.fund_id, s.fee_code) ORDER BY s.at, s.id)
   FROM vivov_cash_links s WHERE s.sale_id = t.ref_id AND s.deleted_at IS NULL) AS saleShares`

/**
 * Of a query with those columns. Whatever decides how a payment is split must stand in the grouping; the other columns
 * are those of the first payment, as SQLite takes them from the row with the `min`. The count of a donation box stands
 * alone, as it may have been corrected.
 */
export const likePaymentsAsOne = (movements: string): string =>
  `SELECT *, min(at), count(*) AS count FROM (${movements})
   GROUP BY accountId, amount, saleShares, CASE WHEN refType = 'sale' AND direction = 'IN'
     AND refId NOT IN (SELECT sale_id FROM vivov_box_counts WHERE sale_id > '') THEN '' ELSE id END`

/** What holds for the whole book. */
export type BookFacts = ReturnType<typeof readBookFacts>

export const readBookFacts = (db: AppDatabase) => ({
  db,
  /** The fund that takes money without shares. */
  fallback: fallbackFundId(db),
  titleOf: cashBookTitles(db),
  dayOf: localDatesOf(db),
  /** The funds of this location, also those out of use. */
  funds: new Set(
    queryAll<{ id: string }>(db, 'SELECT id FROM vivov_funds WHERE location_id = ?', [
      requireStoreLocationId(db),
    ]).map(({ id }) => id),
  ),
})

export function entriesOfMovement(book: BookFacts, movement: AccountMovement): CashBookEntry[] {
  const comesIn = movement.direction === 'IN'
  switch (movement.refType) {
    case 'sale':
      if (comesIn) return saleEntries(book, movement).map(entry => timesOver(entry, movement.count))
      break
    case 'refund':
    case 'sale_void':
      if (!comesIn) return [returnEntry(book, movement)]
      break
    case 'expense':
      if (!comesIn) return [expenseEntry(book, movement)]
      break
    case 'expense_void':
      if (comesIn) return [cancelledExpenseEntry(book, movement)]
      break
    case 'vivov_titipan':
    case 'vivov_titipan_void':
      return [depositEntry(book, movement)]
    case 'vivov_import':
      return [importedEntry(book, movement)]
    case 'vivov_close_diff':
      return [differenceEntry(book, movement)]
    case 'vivov_close_diff_void':
    case 'shift_close':
      return [countEntry(book, movement)]
  }
  return [moneyEntry(book, movement)]
}

/** Where no rule says more, the money has no purpose and goes to the fallback fund. */
export const moneyEntry = (
  { dayOf, fallback }: BookFacts,
  { id, accountId, at, direction, amount, note }: AccountMovement,
  details: Partial<MoneyEntry> = {},
): MoneyEntry => ({
  kind: direction,
  id: `tx:${id}`,
  date: dayOf(at),
  at,
  amount,
  accountId,
  title: 'Lain-lain',
  subtitle: note ?? '',
  shares: [{ amount, fundId: fallback }],
  ...details,
})

export type DatedPortion = FundPortion & { at: string }

/** The shares of a sale or an expense. Those of another location's funds don't count here. */
export const readPortions = (
  { db, funds }: BookFacts,
  column: 'sale_id' | 'expense_id',
  id: string | null,
): DatedPortion[] =>
  queryAll<DatedPortion>(
    db,
    `SELECT amount_idr AS amount, fund_id AS fundId, fee_code AS feeCode, at
     FROM vivov_cash_links WHERE ${column} = ? AND deleted_at IS NULL ORDER BY at, id`,
    [id],
  ).filter(({ fundId }) => funds.has(fundId))

/** One share per fund, of what the portions gave (1) or took (-1). */
function sumLinksByFund(portions: readonly FundPortion[], sign: 1 | -1): FundShare[] {
  const sums = new Map<string, number>()
  for (const { fundId, amount } of portions) if (amount * sign > 0) add(sums, fundId, amount * sign)
  return [...sums].map(([fundId, amount]) => ({ amount, fundId }))
}

/** One entry for each purpose of the money, and one for what the payer left with the group. */
function saleEntries(book: BookFacts, movement: AccountMovement): MoneyEntry[] {
  const byTitle = new Map<string, FundPortion[]>()
  for (const [amount, fundId, feeCode] of JSON.parse(movement.saleShares) as SaleShare[]) {
    if (amount < 1 || !book.funds.has(fundId)) continue
    const portion = { amount, fundId, feeCode }
    const title = book.titleOf(feeCode)
    const sameTitle = byTitle.get(title)
    if (sameTitle) sameTitle.push(portion)
    else byTitle.set(title, [portion])
  }
  if (byTitle.size === 0) return [moneyEntry(book, movement)]
  const entries: MoneyEntry[] = []
  let rest = movement.amount
  for (const [title, portions] of byTitle) {
    const shares = sumLinksByFund(portions, 1)
    const asked = shares.reduce((sum, share) => sum + share.amount, 0)
    const amount = Math.min(asked, rest)
    if (amount < 1) break
    rest -= amount
    entries.push(
      moneyEntry(book, movement, {
        id: `tx:${movement.id}:${entries.length}`,
        title,
        amount,
        shares: amount === asked ? shares : [{ amount, fundId: book.fallback }],
        sourceRef: `sale:${movement.refId}`,
      }),
    )
  }
  if (rest > 0) {
    entries.push(
      moneyEntry(book, movement, {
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

const timesOver = (entry: MoneyEntry, count = 1): MoneyEntry =>
  count === 1
    ? entry
    : {
        ...entry,
        count,
        amount: entry.amount * count,
        shares: entry.shares.map(({ fundId, amount }) => ({ fundId, amount: amount * count })),
      }

function returnEntry(book: BookFacts, movement: AccountMovement): MoneyEntry {
  const { db, dayOf, titleOf } = book
  const saleId =
    movement.refType === 'refund'
      ? queryOne<{ sale_id: string }>(db, 'SELECT sale_id FROM refunds WHERE id = ?', [movement.refId])
          ?.sale_id
      : movement.refId
  const sale = queryOne<{ at: string; number: string }>(db, 'SELECT at, number FROM sales WHERE id = ?', [
    saleId,
  ])
  const portions = readPortions(book, 'sale_id', saleId ?? null)
  return moneyEntry(book, movement, {
    title: portions.length > 0 ? titleOf(portions[0].feeCode) : 'Lain-lain',
    subtitle: `Batal bayar ${sale?.number ?? ''}`.trim(),
    shares: sharesToTakeBack(book, saleId ?? null, movement.amount, portions),
    reversedDate: sale && dayOf(sale.at),
  })
}

/** The funds that pay for what is given back of a sale: those that its money went to. */
export function sharesToTakeBack(
  book: BookFacts,
  saleId: string | null,
  amount: number,
  portions = readPortions(book, 'sale_id', saleId),
): FundShare[] {
  if (portions.length === 0)
    return upToAmount([{ amount: receivedOnAccounts(book.db, saleId), fundId: book.fallback }], amount)
  const taken = sumLinksByFund(portions, -1)
  return upToAmount(taken.length > 0 ? taken : sumLinksByFund(portions, 1), amount)
}

const receivedOnAccounts = (db: AppDatabase, saleId: string | null): number =>
  queryOne<{ amount: number }>(
    db,
    "SELECT coalesce(sum(amount), 0) AS amount FROM account_transactions WHERE ref_type = 'sale' AND ref_id = ? AND direction = 'IN'",
    [saleId],
  )!.amount

/** A sale can be given back in part: the funds then keep the rest. */
function upToAmount(shares: readonly FundShare[], amount: number): FundShare[] {
  let rest = amount
  return shares.flatMap(share => {
    const taken = Math.min(share.amount, rest)
    rest -= taken
    return taken > 0 ? { amount: taken, fundId: share.fundId } : []
  })
}

function expenseEntry(book: BookFacts, movement: AccountMovement): MoneyEntry {
  const expense = queryOne<{ category: string; note: string | null; payee: string | null; receipt: number }>(
    book.db,
    `SELECT category, note, payee, coalesce(photo_url, '') <> '' OR EXISTS (SELECT 1 FROM vivov_photos p
       WHERE p.owner_type = 'EXPENSE' AND p.owner_id = e.id AND p.deleted_at IS NULL) AS receipt
     FROM expenses e WHERE id = ?`,
    [movement.refId],
  )
  return moneyEntry(book, movement, {
    title: expense?.category || 'Uang keluar',
    subtitle: [expense?.note, expense?.payee].filter(Boolean).join(' · '),
    hasReceipt: expense?.receipt === 1,
    ...expenseShares(book, movement),
  })
}

function cancelledExpenseEntry(book: BookFacts, movement: AccountMovement): MoneyEntry {
  const expense = queryOne<{ at: string; category: string; number: string }>(
    book.db,
    'SELECT at, category, number FROM expenses WHERE id = ?',
    [movement.refId],
  )
  return moneyEntry(book, movement, {
    title: expense?.category || 'Uang keluar',
    subtitle: `Batal ${expense?.number ?? ''}`.trim(),
    reversedDate: expense && book.dayOf(expense.at),
    ...expenseShares(book, movement),
  })
}

function expenseShares(book: BookFacts, { refId, direction }: AccountMovement): Partial<MoneyEntry> {
  const shares = sumLinksByFund(readPortions(book, 'expense_id', refId), direction === 'IN' ? 1 : -1)
  return { sourceRef: `expense:${refId}`, ...(shares.length > 0 && { shares }) }
}

function depositEntry(book: BookFacts, movement: AccountMovement): MoneyEntry {
  const payment =
    movement.refType === 'vivov_titipan_void'
      ? queryOne<{ at: string }>(book.db, 'SELECT at FROM bill_payments WHERE id = ?', [movement.refId])
      : undefined
  return moneyEntry(book, movement, {
    title: 'Titipan warga',
    shares: [],
    reversedDate: payment && book.dayOf(payment.at),
  })
}

/** An entry of the old cash book names the share that says its fund. */
function importedEntry(book: BookFacts, movement: AccountMovement): MoneyEntry {
  const link = queryOne<{ fund_id: string }>(
    book.db,
    'SELECT fund_id FROM vivov_cash_links WHERE id = ? AND deleted_at IS NULL',
    [movement.refId],
  )
  const fundId = link && book.funds.has(link.fund_id) ? link.fund_id : book.fallback
  return moneyEntry(book, movement, {
    title: movement.note ?? '',
    shares: [{ amount: movement.amount, fundId }],
    imported: true,
  })
}

/** What the count of a shift found too little or too much; or the correction of that, or of what a closing has booked. */
function countEntry(book: BookFacts, movement: AccountMovement): MoneyEntry {
  const { countedAt, isCollectors } = queryOne<{ countedAt: string; isCollectors: 0 | 1 }>(
    book.db,
    `SELECT min(at) AS countedAt, EXISTS (
       SELECT 1 FROM shifts s JOIN users u ON u.id = s.user_id JOIN roles r ON r.id = u.role_id
       WHERE s.id = ?1 AND r.system_role = ?2) AS isCollectors
     FROM account_transactions WHERE ref_type IN ('shift_close', 'vivov_close_diff') AND ref_id IS ?1`,
    [movement.refId, editionConfig.collector.role],
  )!
  return moneyEntry(book, movement, {
    title: isCollectors ? 'Selisih setoran penagih' : 'Selisih kas',
    reversedDate: countedAt < movement.at ? book.dayOf(countedAt) : undefined,
  })
}

/** Booked when a closing is published. Its note says "Selisih kas" before the reason. */
const differenceEntry = (
  { dayOf, fallback }: BookFacts,
  { accountId, at, direction, amount, note, refId }: AccountMovement,
): CashBookEntry => ({
  kind: 'DIFF',
  id: differenceEntryId(refId, accountId),
  date: dayOf(at),
  at,
  amount: direction === 'IN' ? amount : -amount,
  accountId,
  diffFundId: fallback,
  reason: (note ?? '').replace(/^Selisih kas: /, ''),
})
