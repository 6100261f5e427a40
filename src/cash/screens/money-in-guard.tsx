import { confirmDialog } from '../../page/dialogs/dialogs'
import { ask } from '../../page/door'
import { runWithFeedback } from '../../page/feedback'
import { push } from '../../page/stack/stack'
import { ShiftCashScreen } from './shift-cash-screen'

/**
 * Asked before a screen takes money in, or gives cash back. When it answers false, the person has been told why: just stop.
 * `if (await guardMoneyInShift()) push(close => <PaymentForm close={close} />)`
 */
export async function guardMoneyInShift(): Promise<boolean> {
  const opensByItself = await runWithFeedback(() => ask('cash', 'opensShiftsByItself'))
  if (opensByItself === undefined) return false
  return opensByItself || promptOpenShiftBeforePayment()
}

async function promptOpenShiftBeforePayment(): Promise<boolean> {
  const hasOpenShift = await runWithFeedback(() => ask('cash', 'hasOpenShift'))
  if (hasOpenShift !== false) return hasOpenShift === true
  const wantsShift = await confirmDialog('Shift belum dibuka', 'Buka shift', {
    body: 'Buka shift dulu sebelum menerima pembayaran.',
    cancelLabel: 'Nanti',
  })
  if (wantsShift) await push(() => <ShiftCashScreen />)
  return false
}
