/*
 * Gives each type of account its label and icon; both cash types share one object, so a change to
 * it shows on both.
 */
import BankIcon from '@mui/icons-material/AccountBalanceOutlined'
import CashIcon from '@mui/icons-material/PaymentsOutlined'
import QrCodeIcon from '@mui/icons-material/QrCode2'

const cash = { label: 'Tunai', icon: <CashIcon /> }

/** Where money can lie. */
export const accountTypeVisual = {
  CASH_DRAWER: cash,
  CASH: cash,
  BANK: { label: 'Rekening bank', icon: <BankIcon /> },
  EWALLET: { label: 'QRIS / dompet digital', icon: <QrCodeIcon /> },
}
