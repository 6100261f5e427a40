import { inTransaction, queryOne } from '../../core/database'
import { stableIdFromKey } from '../../core/ids'
import type { ServiceContext } from '../../core/service-context'
import { type RefundRequest, type RefundResult, refundSale } from '../../sales/corrections/refund'
import { readBookFacts, sharesToTakeBack } from '../ledger/cash-book-movements'
import { insertFundMove } from '../ledger/fund-moves'
import { TITIPAN } from '../ledger/funds'

export const creditMoveId = (refundId: string, fundId: string): string =>
  stableIdFromKey(`refund-to-credit|${refundId}|${fundId}`)

/**
 * Returns a sale. Money that leaves an account leaves its fund by the rules of the cash book. Credit stays on the
 * accounts, but is the resident's from now on: the funds must hand it over.
 */
export function refundSaleFromFunds(context: ServiceContext, request: RefundRequest): RefundResult {
  const { db } = context
  return inTransaction(db, () => {
    const isRepeated = queryOne(db, 'SELECT 1 FROM refunds WHERE idempotency_key = ?', [
      request.idempotencyKey,
    ])
    const refund = refundSale(context, request)
    if (isRepeated || request.method !== 'STORE_CREDIT') return refund
    for (const { fundId, amount } of sharesToTakeBack(readBookFacts(db), request.saleId, refund.payout)) {
      if (fundId === TITIPAN) continue
      const id = creditMoveId(refund.refundId, fundId)
      const reason = `Retur ${refund.number} menjadi saldo titipan`
      insertFundMove(context, { id, fromId: fundId, toId: TITIPAN, amount, reason })
    }
    return refund
  })
}
