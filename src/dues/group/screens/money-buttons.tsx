import AddIcon from '@mui/icons-material/Add'
import RemoveIcon from '@mui/icons-material/Remove'
import Button from '@mui/material/Button'
import { ReceivePaymentScreen } from '../../../billing/screens/receive-payment-screen'
import { push } from '../../../page/stack'
import { ExpenseFormScreen } from '../../cashbook/screens/expense-form-screen'

const oneLine = { px: 1, whiteSpace: 'nowrap' } as const

/** What a treasurer does many times a day: always at hand, however much the home has to say. */
export function MoneyButtons({ maySpend }: { maySpend: boolean }) {
  return (
    // Beside each other, or below where large letters need the room.
    <div style={{ display: 'grid', gridTemplateColumns: 'repeat(auto-fit, minmax(9.5rem, 1fr))', gap: 8 }}>
      <Button
        variant="contained"
        startIcon={<AddIcon />}
        onClick={() => push<void>(close => <ReceivePaymentScreen close={close} />)}
        sx={oneLine}
        data-testid="home-receive"
      >
        Terima bayar
      </Button>
      {maySpend && (
        <Button
          variant="outlined"
          startIcon={<RemoveIcon />}
          onClick={() => push<void>(close => <ExpenseFormScreen close={close} />)}
          sx={oneLine}
          data-testid="home-expense"
        >
          Uang keluar
        </Button>
      )}
    </div>
  )
}
