/*
 * Offers the buttons for taking a payment and, if `maySpend` allows it, for noting an expense.
 * Each pushes a form that gets `close` to end itself and hands back no value.
 */
import AddIcon from 'icon:add'
import RemoveIcon from 'icon:remove'
import { Button, ButtonRow } from '../../../page/buttons/button'
import { push } from '../../../page/stack/stack'
import { ReceivePaymentScreen } from '../../bills/screens/receive-payment-screen'
import { ExpenseFormScreen } from '../../cashbook/screens/expense-form-screen'

/** What a treasurer does many times a day: always at hand, however much the home has to say. */
export function MoneyButtons({ maySpend }: { maySpend: boolean }) {
  // The dashboard grants `maySpend` only to managers who have figures on money; others who may
  // take dues see the first button alone.
  return (
    <ButtonRow>
      <Button
        variant="filled"
        icon={<AddIcon />}
        onClick={() => push<void>(close => <ReceivePaymentScreen close={close} />)}
        testId="home-receive"
      >
        Terima bayar
      </Button>
      {maySpend && (
        <Button
          icon={<RemoveIcon />}
          onClick={() => push<void>(close => <ExpenseFormScreen close={close} />)}
          testId="home-expense"
        >
          Uang keluar
        </Button>
      )}
    </ButtonRow>
  )
}
