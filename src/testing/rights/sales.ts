/*
 * Reserves every listed operation of `sales` for managers. Where an entry's arguments need a sale,
 * its id comes from `k.saleId`, read when `args` is called.
 */
import { managers, type Rights } from './askers'

export const sales: Rights<'sales'> = {
  list: { may: managers, args: () => ['month', ''] },
  detail: { may: managers, args: k => [k.saleId] },
  refundForm: { may: managers, args: k => [k.saleId] },
  previewRefund: { may: managers, args: k => [k.saleId, []] },
  refund: { may: managers },
  voidForm: { may: managers, args: k => [k.saleId] },
  void: { may: managers },
  requestVoid: { may: managers },
  attachProof: { may: managers },
  deleteProof: { may: managers },
  fetchProof: { may: managers },
}
