import { totalOf } from '../../../shared/numbers'
import type { KitInvoice } from '../kit-invoices'

type AskedBill = Pick<KitInvoice, 'rest' | 'periodLabel'>

const restOf = (bills: readonly AskedBill[]) => totalOf(bills.map(({ rest }) => rest))

/**
 * For which of the ticked bills the typed amount seems meant, where the older ones would take it: it is just what a later
 * one asks, or all that are for no month. None where it is paid as it was meant.
 */
export function meantBills<Bill extends AskedBill>(
  [oldest, ...later]: readonly Bill[],
  amount: number,
): readonly Bill[] {
  if (!oldest || amount === oldest.rest) return []
  const ofNoMonth = later.filter(({ periodLabel }) => periodLabel !== null)
  const meant = [...later.map(bill => [bill]), ofNoMonth].find(bills => restOf(bills) === amount)
  if (meant) return meant
  const behind = meantBills(later, amount - oldest.rest)
  return behind.length > 0 ? [oldest, ...behind] : []
}
