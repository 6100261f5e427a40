import Button from '@mui/material/Button'
import { askKetuaApproval } from '../../../page/approval'
import { formatRupiah } from '../../../shared/money'

/** Asks the chair beside the officer to agree to an expense; none when it was left. */
export const askChairForExpense = ({ amount, purpose }: { amount: number; purpose: string }) =>
  askKetuaApproval(`Ketua menyetujui uang keluar ${formatRupiah(amount)} untuk ${purpose}.`)
