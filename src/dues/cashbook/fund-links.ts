import { type AppDatabase, queryAll } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { add, type BalanceSums } from '../closings/balance-sums'
import type { FundShare } from './cash-book-entries'

/** One fund's share of a sale or an expense, as the cash book reads it. */
export interface FundLink extends FundShare {
  feeCode: string | null
  at: string
}

export type FundLinks = ReturnType<typeof readFundLinks>

/** All shares in the order of their writing. Funds of other locations don't count, those out of use do. */
export function readFundLinks(db: AppDatabase) {
  const ofSale = new Map<string, FundLink[]>()
  const ofExpense = new Map<string, FundLink[]>()
  /** The fund of each entry of the old cash book, by the link's own id. */
  const importedFunds = new Map<string, string>()
  const openingByFund: BalanceSums = new Map()
  type Row = FundLink & { saleId: string | null; expenseId: string | null; ownId: string | null }
  const rows = queryAll<Row>(
    db,
    `SELECT l.amount_idr AS amount, l.fund_id AS fundId, l.fee_code AS feeCode, l.at,
       l.sale_id AS saleId, l.expense_id AS expenseId, CASE WHEN l.sale_id IS NULL THEN l.id END AS ownId
     FROM vivov_cash_links l JOIN vivov_funds f ON f.id = l.fund_id
     WHERE l.deleted_at IS NULL AND f.location_id = ? ORDER BY l.at, l.id`,
    [requireStoreLocationId(db)],
  )
  for (const link of rows) {
    if (link.saleId) append(ofSale, link.saleId, link)
    if (link.expenseId) append(ofExpense, link.expenseId, link)
    if (link.saleId || link.expenseId) continue
    importedFunds.set(link.ownId!, link.fundId)
    if (link.feeCode === 'SALDO_AWAL') add(openingByFund, link.fundId, link.amount)
  }
  return { ofSale, ofExpense, importedFunds, openingByFund }
}

/** Adds a value to the list under its key. */
export function append<V>(lists: Map<string, V[]>, key: string, value: V): void {
  const list = lists.get(key)
  if (list) list.push(value)
  else lists.set(key, [value])
}

export const isMoneyIn = ({ amount }: FundShare): boolean => amount > 0

export const isMoneyOut = ({ amount }: FundShare): boolean => amount < 0

/** One share per fund, in the order in which the funds come up. With sign -1 what was taken becomes positive. */
export function sumLinksByFund(links: readonly FundShare[], sign: 1 | -1 = 1): FundShare[] {
  const sums: BalanceSums = new Map()
  for (const { fundId, amount } of links) add(sums, fundId, sign * amount)
  return [...sums].flatMap(([fundId, amount]) => (amount === 0 ? [] : { amount, fundId }))
}
