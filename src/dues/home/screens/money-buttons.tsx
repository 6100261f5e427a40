import AddIcon from '@mui/icons-material/Add'
import RemoveIcon from '@mui/icons-material/Remove'
import Button from '@mui/material/Button'
import { ButtonRow } from '../../../page/buttons/button'
import { push } from '../../../page/stack/stack'
import { ReceivePaymentScreen } from '../../bills/screens/receive-payment-screen'
import { ExpenseFormScreen } from '../../cashbook/screens/expense-form-screen'

/** What a treasurer does many times a day: always at hand, however much the home has to say. */
export function MoneyButtons({ maySpend }: { maySpend: boolean }) {
  return (
    <ButtonRow>
      <Button
        variant="contained"
        startIcon={<AddIcon />}
        onClick={() => push<void>(close => <ReceivePaymentScreen close={close} />)}
        data-testid="home-receive"
      >
        Terima bayar
      </Button>
      {maySpend && (
        <Button
          variant="outlined"
          startIcon={<RemoveIcon />}
          onClick={() => push<void>(close => <ExpenseFormScreen close={close} />)}
          data-testid="home-expense"
        >
          Uang keluar
        </Button>
      )}
    </ButtonRow>
  )
}
