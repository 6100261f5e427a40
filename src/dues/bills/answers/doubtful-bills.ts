import type { ServiceContext } from '../../../core/service-context'
import { listDoubtfulBills } from '../../../customers/credit'
import { canManageVivov, canSeeBills } from '../../../group/rights'
import { type KitInvoice, listBillsById } from '../kit-invoices'

/** Bills for which two phones perhaps noted the same money, for whoever can say so. */
export function loadDoubtfulBills(context: ServiceContext): KitInvoice[] {
  const ids = listDoubtfulBills(context.db)
  const canAnswer = canManageVivov(context) && canSeeBills(context)
  return ids.length > 0 && canAnswer ? listBillsById(context, ids) : []
}
