/*
 * Books money from outside the bills in three linked records: a sale, the share of a fund in it,
 * and an audit entry. Rights, amount and method are checked first, then an earlier save under the
 * same key is looked up, and only a new request has its kind, fund and note checked before
 * anything is written.
 */
import { insertAuditLog } from '../../core/audit-log'
import { editionConfig } from '../../core/config'
import { inTransaction, queryOne } from '../../core/database'
import { requirePermission, type ServiceContext } from '../../core/service-context'
import { requireNotCollectorForOutflow } from '../../group/rights'
import { newInvalidError } from '../../shared/errors'
import { incomeKinds } from '../../shared/labels/cashbook'
import { insertCashLink } from '../ledger/cash-links'
import { listActiveFunds } from '../ledger/funds'
import { cleanExpenseText } from './expense-rules'
import { postIncomeSale, requireIncomeMethod } from './income-sale'

export interface OtherIncomeInput {
  /** The form's own: saved twice, the income counts once. */
  requestKey: string
  amount: number
  fundId: string
  kind: string
  method: string
  note?: string
}

/** Records money that came in without a bill, as a sale like all money; answers the sale's id. */
export function recordOtherIncome(context: ServiceContext, income: OtherIncomeInput): string {
  const { db, user } = context
  const { amount, fundId, method } = income
  requireNotCollectorForOutflow(context)
  requirePermission(context, 'sales.checkout')
  if (amount < 1) throw newInvalidError('Nominal harus lebih dari 0')
  requireIncomeMethod(context, method)
  const idempotencyKey = `vivov-in|${income.requestKey}`
  const recorded = queryOne<{ id: string }>(db, 'SELECT id FROM sales WHERE idempotency_key = ?', [
    idempotencyKey,
  ])
  // A repeated save ends here with the first sale's id. Kind, fund and note are not looked at
  // again, so it still gets its answer when the fund has left the active list in the meantime.
  if (recorded) return recorded.id
  const kind = incomeKinds.find(({ code }) => code === income.kind)
  if (!kind) throw newInvalidError('Jenis uang masuk tidak dikenal')
  if (!listActiveFunds(db).some(({ id }) => id === fundId)) throw newInvalidError('Pilih pos dana')
  const typedNote = cleanExpenseText(income.note, 80, 'Catatan')
  const lineText = editionConfig.saleLines.INCOME.replace('{nama}', kind.label)

  // Sale and link belong in one transaction: a sale alone would raise an account without any fund
  // getting the money. The link also needs the sale's id, so the sale comes first.
  return inTransaction(db, () => {
    const line = { key: 'in', sku: `BILL-VIVOV-IN-${kind.code}`, text: lineText }
    const saleId = postIncomeSale(context, { idempotencyKey, line, detail: typedNote, amount, method })
    insertCashLink(context, { saleId, fundId, amount, feeCode: `IN:${kind.code}` })
    insertAuditLog(db, user.id, 'VIVOV_INCOME', 'sales', {
      entityId: saleId,
      after: { kind: kind.code, amount, fund: fundId, method },
    })
    return saleId
  })
}
