import { type AppDatabase, insertRow, queryAll } from '../../core/database'
import { newId } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { activeDeviceCode } from '../../core/sync-settings'
import { nowIso } from '../../core/time'
import { presentMonth } from '../../group/settings'

/**
 * One fund's share of the money of one sale, expense or box count: positive for money in, negative for money out.
 * A share is never changed; a later one with the opposite sign takes it back.
 */
export type CashLink = Row<'vivov_cash_links'>

/** An amount of one fund, with what it was for. */
export interface FundPortion {
  amount: number
  fundId: string
  feeCode: string | null
}

type NewCashLink = FundPortion & {
  id?: string
  saleId?: string
  expenseId?: string
  boxCountId?: string
  /** The present month when left out. */
  period?: string
  /** Now when left out. */
  at?: string
}

export function insertCashLink({ db, user }: ServiceContext, link: NewCashLink): void {
  const now = nowIso()
  insertRow(db, 'vivov_cash_links', {
    id: link.id ?? newId(),
    sale_id: link.saleId,
    expense_id: link.expenseId,
    box_count_id: link.boxCountId,
    fund_id: link.fundId,
    amount_idr: link.amount,
    fee_code: link.feeCode,
    period: link.period ?? presentMonth(db),
    user_id: user.id,
    device_code: activeDeviceCode(db),
    at: link.at ?? now,
    created_at: now,
    updated_at: now,
  })
}

/** In the order of their writing. */
export const listCashLinks = (db: AppDatabase, column: 'sale_id' | 'expense_id', id: string): CashLink[] =>
  queryAll(db, `SELECT * FROM vivov_cash_links WHERE ${column} = ? AND deleted_at IS NULL ORDER BY at, id`, [
    id,
  ])

/** What is left of the shares, by fund and purpose. */
export function netCashLinksByFundAndCode(links: readonly CashLink[]): FundPortion[] {
  const portions = new Map<string, FundPortion>()
  for (const { fund_id, fee_code, amount_idr } of links) {
    const key = JSON.stringify([fund_id, fee_code])
    const portion = portions.get(key)
    if (portion) portion.amount += amount_idr
    else portions.set(key, { amount: amount_idr, fundId: fund_id, feeCode: fee_code })
  }
  return [...portions.values()].filter(({ amount }) => amount !== 0)
}
