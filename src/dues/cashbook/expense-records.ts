/*
 * Reads expenses together with what the group's rules keep beside them, for the approval list and
 * for looking up one by id. Both go through a single query that differs only in its condition, and
 * its numeric flags become booleans on the way out. Whether an expense waits for the chair is
 * worked out from the stored columns at each read.
 */
import { type AppDatabase, queryAll } from '../../core/database'
import { inTheseBooks } from '../../group/group-kind'
import { newNotFoundError } from '../../shared/errors'

/** An expense of the group, as screens show it. */
export interface ExpenseRecord {
  id: string
  number: string
  at: string
  purpose: string
  amount: number
  accountName: string
  /**
   * The fund that was charged, not the one that lent; empty when no share was taken from a fund.
   */
  fundName: string
  payee: string | null
  note: string | null
  noReceiptReason: string | null
  /** Who recorded it. */
  userId: string | null
  /**
   * Null when the recorder's user row isn't found.
   */
  userName: string | null
  needsApproval: boolean
  approvedName: string | null
  voided: boolean
  /** For the chair's approval. */
  waits: boolean
}

/** The newest first. */
export const listExpensesAwaitingApproval = (db: AppDatabase): ExpenseRecord[] =>
  readExpenses(db, `${waiting} AND ${inTheseBooks(db, 'e.location_id')} ORDER BY e.at DESC, e.number DESC`)

/**
 * Finds voided expenses too, so callers that need an open one must look at `voided` or `waits`.
 */
export function loadExpenseRecord(db: AppDatabase, id: string): ExpenseRecord {
  const [expense] = readExpenses(db, 'e.id = ?', [id])
  if (!expense) throw newNotFoundError('Uang keluar')
  return expense
}

/**
 * Serves both as a filter and as the `waits` column, so list and record can't disagree. It relies
 * on the aliases `m` and `e` of the query below.
 */
const waiting = 'm.needs_approval = 1 AND m.approved_by IS NULL AND e.voided_at IS NULL'

/**
 * The query answers these as 0 or 1.
 */
type Flag = 'needsApproval' | 'voided' | 'waits'

/**
 * The inner join leaves out expenses without a `vivov_expense_meta` row. Cancelling an expense of
 * 100,000 adds a share of +100,000 beside the -100,000, so `fundName` looks at negative shares
 * only and still names the fund that paid. `condition` becomes part of the SQL as it stands;
 * values belong in `values`.
 */
const readExpenses = (db: AppDatabase, condition: string, values?: readonly string[]): ExpenseRecord[] =>
  queryAll<Omit<ExpenseRecord, Flag> & Record<Flag, number>>(
    db,
    `SELECT e.id, e.number, e.at, e.category AS purpose, e.amount, coalesce(account.name, '') AS accountName,
       coalesce((SELECT f.name FROM vivov_cash_links l JOIN vivov_funds f ON f.id = l.fund_id
         WHERE l.expense_id = e.id AND l.amount_idr < 0 AND l.deleted_at IS NULL
         ORDER BY l.at, l.id LIMIT 1), '') AS fundName,
       e.payee, e.note, m.no_receipt_reason AS noReceiptReason, e.user_id AS userId, recorder.name AS userName,
       m.needs_approval AS needsApproval, approver.name AS approvedName, e.voided_at IS NOT NULL AS voided,
       ${waiting} AS waits
     FROM expenses e JOIN vivov_expense_meta m ON m.expense_id = e.id
       LEFT JOIN cash_accounts account ON account.id = e.account_id
       LEFT JOIN users recorder ON recorder.id = e.user_id
       LEFT JOIN users approver ON approver.id = m.approved_by
     WHERE ${condition}`,
    values,
  ).map(expense => ({
    ...expense,
    needsApproval: expense.needsApproval === 1,
    voided: expense.voided === 1,
    waits: expense.waits === 1,
  }))
