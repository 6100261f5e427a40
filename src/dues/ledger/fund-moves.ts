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

/** What an expense moves between funds, and what gives that back. */
const movesForExpenses = {
  loan: 'vivov-borrow',
  loanReturn: 'vivov-borrow-back',
  arisanCut: 'vivov-arisan-cut',
  arisanCutReturn: 'vivov-arisan-cut-back',
} as const

type MoveForExpense = keyof typeof movesForExpenses

export const moveForExpenseId = (move: MoveForExpense, expenseId: string): string =>
  stableIdFromKey(`${movesForExpenses[move]}|${expenseId}`)

export const movesOfExpense = (expenseId: string): string[] =>
  (Object.keys(movesForExpenses) as MoveForExpense[]).map(move => moveForExpenseId(move, expenseId))

export const findFundMove = (db: AppDatabase, id: string): Row<'vivov_fund_moves'> | undefined =>
  queryOne(db, 'SELECT * FROM vivov_fund_moves WHERE id = ? AND deleted_at IS NULL', [id])

/** Gives back what a move passed on, if it was made and isn't given back yet. */
export function returnFundMove(
  context: ServiceContext,
  moveId: string,
  { id, reason }: { id: string; reason: string },
): void {
  const move = findFundMove(context.db, moveId)
  if (!move || findFundMove(context.db, id)) return
  insertFundMove(context, {
    id,
    fromId: move.to_fund_id,
    toId: move.from_fund_id,
    amount: move.amount_idr,
    reason,
    approvedBy: move.approved_by,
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
