/*
 * Takes a payment back in steps that can each stop it: an open shift where one is needed, a
 * reason, then the PIN. Nothing is sent to `cancelPayment` before all of them are through.
 */
import { useOwnPinCheck } from '../../../access/screens/own-pin-check'
import { promptOpenShiftBeforePayment } from '../../../cash/screens/money-in-guard'
import { askReason } from '../../../page/dialogs/dialogs'
import { useAction } from '../../../page/door'
import { useOneAtATime } from '../../../page/feedback'
import { formatRupiah } from '../../../shared/money'
import type { ShownPayment } from '../answers/bill-detail'

/** Takes a wrong payment back, with a reason and the officer's own PIN. */
export function usePaymentCancelling() {
  const confirmOwnPin = useOwnPinCheck()
  const cancelPayment = useAction('billing', 'cancelPayment', { done: 'Pembayaran dibatalkan' })
  return useOneAtATime(async ({ id, number, amount, needsShift }: ShownPayment) => {
    if (needsShift && !(await promptOpenShiftBeforePayment())) return
    const reason = await askReason(`Batalkan pembayaran ${number}?`, 'Batalkan pembayaran', {
      body: `Pembayaran tidak dihapus. Dicatat koreksi minus ${formatRupiah(amount)} dan uangnya dikembalikan lewat retur.`,
      destructive: true,
    })
    // Just undefined counts as backing out of the question. The PIN is not asked for when there is
    // no reason.
    if (reason === undefined || !(await confirmOwnPin('PIN untuk membatalkan pembayaran'))) return
    await cancelPayment(id, reason)
  })
}
