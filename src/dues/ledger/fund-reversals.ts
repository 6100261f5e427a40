import type { BillInvoice, BillPayment } from '../../billing/invoices'
import { surplusEntryId } from '../../billing/settle-invoice'
import { type AppDatabase, queryAll, queryOne } from '../../core/database'
import { actIds } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { add, type BalanceSums } from './balance-sums'
import { type CashLink, insertCashLink, listCashLinks, netCashLinksByFundAndCode } from './cash-links'
import { reverseDepositOnVoid } from './deposits'
import { insertFundMove } from './fund-moves'
import { TITIPAN } from './funds'

/**
 * Takes back from the funds what a bill payment gave them, and from the accounts what its payer had left over.
 * Part of cancelling the payment; safe to run again.
 */
export function reverseCashLinksOnVoid(
  context: ServiceContext,
  payment: BillPayment,
  { period }: BillInvoice,
): void {
  reverseDepositOnVoid(context, payment)
  const ids = actIds(`fund-shares-void|${payment.id}`)
  for (const saleId of [payment.sale_id, payment.id]) {
    if (!saleId) continue
    for (const portion of netCashLinksByFundAndCode(listCashLinks(context.db, 'sale_id', saleId))) {
      const id = ids('vivov_cash_links')
      insertCashLink(context, { ...portion, amount: -portion.amount, id, saleId, period })
    }
  }
}

/**
 * Moves a bill's surplus from the funds to the residents' deposits, or back when it has shrunk. No money leaves an
 * account, and the payments' shares stay as they are.
 */
export function moveSurplusToDeposits(
  context: ServiceContext,
  invoice: BillInvoice,
  payments: readonly BillPayment[],
  surplus: number,
): void {
  const { db } = context
  const due = lastSharesOf(db, payments, surplus)
  for (const { id: fundId } of queryAll<{ id: string }>(db, 'SELECT id FROM vivov_funds ORDER BY id')) {
    const { moved, nextId } = surplusMovedSoFar(db, invoice.id, fundId)
    const amount = (due.get(fundId) ?? 0) - moved
    if (amount === 0) continue
    const [fromId, toId] = amount > 0 ? [fundId, TITIPAN] : [TITIPAN, fundId]
    const reason = `Kelebihan bayar ${invoice.number}`
    insertFundMove(context, { id: nextId, fromId, toId, amount: Math.abs(amount), reason })
  }
}

/** By fund. The last shares of the last payment come first. */
function lastSharesOf(db: AppDatabase, payments: readonly BillPayment[], amount: number): BalanceSums {
  // By their place in the books: the shares of one payment are written in one instant, and their ids tell no order.
  const shares = payments.flatMap(({ sale_id }) =>
    queryAll<CashLink>(
      db,
      'SELECT * FROM vivov_cash_links WHERE sale_id = ? AND amount_idr > 0 AND deleted_at IS NULL ORDER BY rowid',
      [sale_id],
    ),
  )
  const taken: BalanceSums = new Map()
  let rest = amount
  for (const { fund_id, amount_idr } of shares.reverse()) {
    add(taken, fund_id, Math.min(amount_idr, rest))
    rest -= Math.min(amount_idr, rest)
  }
  return taken
}

function surplusMovedSoFar(db: AppDatabase, invoiceId: string, fundId: string) {
  for (let count = 0, moved = 0; ; count++) {
    const id = surplusEntryId(invoiceId, fundId, count)
    const move = queryOne<Row<'vivov_fund_moves'>>(db, 'SELECT * FROM vivov_fund_moves WHERE id = ?', [id])
    if (!move) return { moved, nextId: id }
    moved += move.from_fund_id === fundId ? move.amount_idr : -move.amount_idr
  }
}
