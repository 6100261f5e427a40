import { type AppDatabase, queryAll } from '../../core/database'
import { groupedBy } from '../../shared/grouped'
import { add, type BalanceSums } from './balance-sums'
import { type CashBookEntry, type MoneyEntry, sourceOfEntry } from './cash-book-entries'
import { moveIdsOfExpense } from './fund-moves'

/*
 * What came to an account and was soon taken back from it was mostly noted by mistake: nobody should read that money came
 * and went. What was given back in part, or from another account, did come.
 */

export interface UndoneMoney {
  /** Movements on accounts, moves between funds, and sales that were paid from credit. */
  ids: ReadonlySet<string>
  /** Of donation boxes that held less than was counted first, by the movement of that count. */
  correctedCounts: ReadonlyMap<string, CorrectedCount>
}

interface CorrectedCount {
  /** What the box held. */
  amount: number
  /** The movements that put the count right. */
  corrections: readonly string[]
}

/** From the first instant to before the second. */
export type Span = readonly [from: string, before: string]

/** What was undone within these days. Where one half was `told` before, the other must be told too. */
export function findUndoneMoney(db: AppDatabase, span: Span, told: readonly string[] = []): UndoneMoney {
  const parts = [
    ...partsOfUndone(db, span, ['refund', 'sale_void', 'expense_void', 'vivov_titipan_void', DIFFERENCE]),
    ...partsOfPublishedDifferences(db, span),
    ...partsOfCreditUse(db, span),
    ...partsOfCorrectedBoxes(db, span),
  ]
  const toldSources = new Set(parts.length > 0 ? told.map(sourceOfEntry) : [])
  return findUndone(parts.filter(({ id }) => !toldSources.has(id)))
}

/** Of it only the differences that a count of cash had booked. */
export const findUndoneDifferences = (db: AppDatabase, span: Span): UndoneMoney =>
  findUndone(partsOfUndone(db, span, [DIFFERENCE]))

export function leaveOut({ ids, correctedCounts }: UndoneMoney, entries: CashBookEntry[]): CashBookEntry[] {
  if (ids.size === 0) return entries
  return entries.flatMap(entry => {
    const source = sourceOfEntry(entry.id)
    const count = correctedCounts.get(source)
    if (count) return correctedEntry(entry as MoneyEntry, count)
    return ids.has(source) ? [] : entry
  })
}

/** All of a box's money is one fund's. */
const correctedEntry = (entry: MoneyEntry, { amount, corrections }: CorrectedCount): MoneyEntry => ({
  ...entry,
  amount,
  shares: entry.shares.map(share => ({ ...share, amount })),
  count: 1 + corrections.length,
  corrections: corrections.map(id => `tx:${id}`),
})

const DIFFERENCE = 'shift_close'

/** What one record has moved, or what undid it. */
interface Part {
  record: string
  kind: 'FIRST_COUNT' | 'EXPENSE' | null
  id: string
  /** The account; of credit, the fund. */
  place: string
  amount: number
}

function findUndone(parts: readonly Part[]): UndoneMoney {
  const undone: string[] = []
  const correctedCounts = new Map<string, CorrectedCount>()
  for (const record of groupedBy(parts, part => part.record).values()) {
    const left = [...amountsByPlace(record).values()]
    const [first, ...others] = record
    if (left.every(amount => amount === 0)) undone.push(...record.flatMap(withItsMoves))
    else if (first.kind === 'FIRST_COUNT' && left.length === 1 && left[0] > 0) {
      const corrections = others.map(({ id }) => id)
      correctedCounts.set(first.id, { amount: left[0], corrections })
      undone.push(...corrections)
    }
  }
  return { ids: new Set(undone), correctedCounts }
}

function amountsByPlace(parts: readonly Part[]): BalanceSums {
  const amounts: BalanceSums = new Map()
  for (const { place, amount } of parts) add(amounts, place, amount)
  return amounts
}

const withItsMoves = ({ id, record, kind }: Part): string[] =>
  kind === 'EXPENSE' ? [id, ...moveIdsOfExpense(record)] : [id]

/** A reversal names the record that it undoes; a refund names its own, which leads to the sale. */
const partsOfUndone = (db: AppDatabase, span: Span, reversals: readonly string[]): Part[] =>
  queryAll(
    db,
    `WITH undone AS (
       SELECT DISTINCT coalesce(r.sale_id, t.ref_id) AS record
       FROM account_transactions t LEFT JOIN refunds r ON t.ref_type = 'refund' AND r.id = t.ref_id
       WHERE t.ref_type IN (SELECT value FROM json_each(?3)) AND t.at >= ?1 AND t.at < ?2),
     acts AS (
       SELECT record, record AS id FROM undone
       UNION ALL SELECT record, r.id FROM undone CROSS JOIN refunds r ON r.sale_id = record)
     SELECT record, iif(t.ref_type = 'expense', 'EXPENSE', NULL) AS kind, t.id, t.account_id AS place, ${signed}
     FROM acts CROSS JOIN account_transactions t ON t.ref_id = acts.id AND t.ref_type IN (
       'sale', 'expense', 'vivov_titipan', 'refund', 'sale_void', 'expense_void', 'vivov_titipan_void', '${DIFFERENCE}')
     WHERE t.at >= ?1 AND t.at < ?2`,
    [...span, JSON.stringify(reversals)],
  )

const signed = "iif(t.direction = 'IN', t.amount, -t.amount) AS amount"

/** A closing may have found something on several accounts. */
const partsOfPublishedDifferences = (db: AppDatabase, span: Span): Part[] =>
  queryAll(
    db,
    `SELECT record, NULL AS kind, iif(t.ref_type = 'vivov_close_diff', record, t.id) AS id, t.account_id AS place, ${signed}
     FROM (SELECT *, ref_id || ':' || account_id AS record FROM account_transactions) t
     WHERE t.ref_type IN ('vivov_close_diff', 'vivov_close_diff_void') AND t.at >= ?1 AND t.at < ?2 AND t.ref_id IN (
       SELECT ref_id FROM account_transactions WHERE ref_type = 'vivov_close_diff_void')`,
    span,
  )

const partsOfCreditUse = (db: AppDatabase, span: Span): Part[] =>
  queryAll(
    db,
    `SELECT l.sale_id AS record, NULL AS kind, l.sale_id AS id, l.fund_id AS place, l.amount_idr AS amount
     FROM vivov_cash_links l
     WHERE l.deleted_at IS NULL AND l.at >= ?1 AND l.at < ?2 AND l.sale_id IN (
       SELECT sale_id FROM refunds r WHERE r.method = 'STORE_CREDIT' AND r.at >= ?1 AND r.at < ?2
         AND NOT EXISTS (SELECT 1 FROM account_transactions WHERE ref_type = 'sale' AND ref_id = r.sale_id))`,
    span,
  )

/** What a box held less than was counted is an expense. The first count stands first. */
const partsOfCorrectedBoxes = (db: AppDatabase, span: Span): Part[] =>
  queryAll(
    db,
    `SELECT wrong.id AS record, iif(c.id = wrong.id, 'FIRST_COUNT', NULL) AS kind, t.id, t.account_id AS place, ${signed}
     FROM (
       SELECT DISTINCT denoms_json ->> 'correctionOf' AS id FROM vivov_box_counts
       WHERE amount_idr < 0 AND deleted_at IS NULL AND at >= ?1 AND at < ?2) wrong
     CROSS JOIN vivov_box_counts c ON wrong.id IN (c.id, c.denoms_json ->> 'correctionOf') AND c.deleted_at IS NULL
     LEFT JOIN vivov_cash_links l ON l.box_count_id = c.id AND l.expense_id > ''
     CROSS JOIN account_transactions t
       ON t.ref_type IN ('sale', 'expense') AND t.ref_id = coalesce(c.sale_id, l.expense_id)
     WHERE t.at >= ?1 AND t.at < ?2 ORDER BY kind IS NULL`,
    span,
  )
