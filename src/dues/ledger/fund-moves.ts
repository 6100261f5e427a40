import { type AppDatabase, insertRow, queryOne } from '../../core/database'
import { newId, stableIdFromKey } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { activeDeviceCode } from '../../core/sync-settings'
import { nowIso } from '../../core/time'
import { generalFundId, TITIPAN } from './funds'

interface NewFundMove {
  /** A fixed one where two phones may make the same move. */
  id?: string
  fromId: string
  toId: string
  amount: number
  reason: string
  approvedBy?: string | null
}

/** Passes a share from one fund to another; no money changes its place. */
export function insertFundMove(
  { db, user }: ServiceContext,
  { id = newId(), fromId, toId, amount, reason, approvedBy }: NewFundMove,
): string {
  const now = nowIso()
  insertRow(db, 'vivov_fund_moves', {
    id,
    from_fund_id: fromId,
    to_fund_id: toId,
    amount_idr: amount,
    reason,
    approved_by: approvedBy,
    user_id: user.id,
    device_code: activeDeviceCode(db),
    at: now,
    created_at: now,
    updated_at: now,
  })
  return id
}

/** What an expense brings with it from one fund to another, and can give back once. */
const movesOfExpenses = { loan: 'vivov-borrow', arisanCut: 'vivov-arisan-cut' } as const

type MoveOfExpense = keyof typeof movesOfExpenses

export const expenseMoveId = (move: MoveOfExpense, expenseId: string): string =>
  stableIdFromKey(`${movesOfExpenses[move]}|${expenseId}`)

const returnId = (move: MoveOfExpense, expenseId: string): string =>
  stableIdFromKey(`${movesOfExpenses[move]}-back|${expenseId}`)

/** Those that gave something back are among them. */
export const moveIdsOfExpense = (expenseId: string): string[] =>
  (Object.keys(movesOfExpenses) as MoveOfExpense[]).flatMap(move => [
    expenseMoveId(move, expenseId),
    returnId(move, expenseId),
  ])

/** Nothing where it wasn't made, or is given back. */
export function findExpenseMove(
  db: AppDatabase,
  move: MoveOfExpense,
  expenseId: string,
): Row<'vivov_fund_moves'> | undefined {
  const find = (id: string) =>
    queryOne<Row<'vivov_fund_moves'>>(
      db,
      'SELECT * FROM vivov_fund_moves WHERE id = ? AND deleted_at IS NULL',
      [id],
    )
  return find(returnId(move, expenseId)) ? undefined : find(expenseMoveId(move, expenseId))
}

export function returnExpenseMove(
  context: ServiceContext,
  move: MoveOfExpense,
  expenseId: string,
  reason: string,
): void {
  const made = findExpenseMove(context.db, move, expenseId)
  if (!made) return
  insertFundMove(context, {
    id: returnId(move, expenseId),
    fromId: made.to_fund_id,
    toId: made.from_fund_id,
    amount: made.amount_idr,
    reason,
    approvedBy: made.approved_by,
  })
}

/**
 * An imported deposit lies in the group's opening balance, counted as the general fund's. It must be set apart, or the
 * funds would get it a second time when it pays a bill. An amount below 0 corrects an earlier import.
 */
export function setOldDepositApart(
  context: ServiceContext,
  amount: number,
  reason: string,
  id?: string,
): void {
  const general = generalFundId(context.db)
  if (!general || amount === 0) return
  const [fromId, toId] = amount > 0 ? [general, TITIPAN] : [TITIPAN, general]
  insertFundMove(context, { id, fromId, toId, amount: Math.abs(amount), reason })
}
