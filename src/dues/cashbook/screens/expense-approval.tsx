import PinIcon from 'icon:password'
import LaterIcon from 'icon:schedule'
import { type Attempt, askKetuaApproval } from '../../../page/dialogs/approval'
import { chooseFromSheet } from '../../../page/dialogs/sheets'
import type { Answer } from '../../../page/door'
import { formatRupiah } from '../../../shared/money'
import type { ExpenseCheck } from '../expense-rules'

/** Whether the chair agrees at once or later; none when it was left. */
export const askExpenseApprovalChoice = (
  { borrow }: ExpenseCheck,
  { approvalAtIdr, generalFundName }: Answer<'cashbook', 'moneyForm'>,
) =>
  chooseFromSheet<'PIN' | 'LATER'>(
    'Perlu persetujuan Ketua',
    [
      { value: 'PIN', label: 'Ketua isi PIN', icon: <PinIcon />, testId: 'expense-approval-pin' },
      { value: 'LATER', label: 'Ketua setujui nanti', icon: <LaterIcon />, testId: 'expense-approval-later' },
    ],
    {
      subtitle:
        borrow > 0
          ? `Saldo pos dana kurang ${formatRupiah(borrow)}. Kekurangannya dipinjam dari ${generalFundName} dengan persetujuan Ketua.`
          : `Uang keluar mulai ${formatRupiah(approvalAtIdr)} disetujui Ketua.`,
    },
  )

/** Asks the chair beside the officer to agree to an expense. */
export const askChairForExpense = (
  { amount, purpose }: { amount: number; purpose: string },
  attempt: Attempt,
) => askKetuaApproval(`Ketua menyetujui uang keluar ${formatRupiah(amount)} untuk ${purpose}.`, attempt)
