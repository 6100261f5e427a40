/*
 * Shows one recorded expense, read by its id, and offers what may still be done with it. The
 * answer itself carries the permissions: `canApprove` puts the approve button in the bottom area,
 * `canCancel` puts the cancel button below the photos. Both buttons receive the same answer as the
 * rows, ask their questions first and call their action last, so leaving a question changes
 * nothing in the book.
 */
import VoidedIcon from 'icon:block'
import CheckIcon from 'icon:check_circle'
import NoteIcon from 'icon:edit_note'
import DateIcon from 'icon:event'
import ApprovalIcon from 'icon:how_to_reg'
import FundIcon from 'icon:money_bag'
import PersonIcon from 'icon:person'
import ReceiptIcon from 'icon:receipt_long'
import UndoIcon from 'icon:undo'
import { guardMoneyInShift } from '../../../cash/screens/money-in-guard'
import { Button } from '../../../page/buttons/button'
import { askReason } from '../../../page/dialogs/dialogs'
import { type Answer, useAction, useAnswer } from '../../../page/door'
import { useOneAtATime } from '../../../page/feedback'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { PagePhoto } from '../../../page/photos/photo'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import { formatDateLong } from '../../../shared/dates'
import { formatRupiah } from '../../../shared/money'
import { askChairForExpense } from './expense-approval'

type Expense = Answer<'cashbook', 'expense'>

/** One expense as it stands in the book, with the chair's approval and the way to take it back. */
export function ExpenseDetailScreen({ expenseId }: { expenseId: string }) {
  const expense = useAnswer('cashbook', 'expense', expenseId)
  return (
    <PageFrame
      title={expense.number}
      testId="expense-detail"
      bottom={expense.canApprove && <ApproveButton expense={expense} />}
    >
      <RowGroup>
        <ListRow
          title={expense.purpose}
          titleTone="strong"
          detail={expense.note ?? undefined}
          wholeDetail
          amount={formatRupiah(expense.amount)}
        />
        <ListRow icon={<DateIcon />} title={formatDateLong(expense.date)} />
        <ListRow icon={<FundIcon />} title={`${expense.fundName} · dari ${expense.accountName}`} />
        {expense.payee && <ListRow icon={<PersonIcon />} title={`Dibayar ke ${expense.payee}`} />}
        {expense.userName && <ListRow icon={<NoteIcon />} title={`Dicatat ${expense.userName}`} />}
        <ListRow {...approvalState(expense)} testId="expense-state" />
        {expense.noReceiptReason && (
          <ListRow icon={<ReceiptIcon />} title={`Nota tidak ada: ${expense.noReceiptReason}`} />
        )}
      </RowGroup>
      {expense.photos.map(path => (
        <PagePhoto key={path} photo={path} label="Foto nota" testId="expense-photo" />
      ))}
      {expense.canCancel && <CancelButton expense={expense} />}
    </PageFrame>
  )
}

/**
 * The order of the tests decides the text. An expense that was voided while it still waited reads
 * "Dibatalkan", because `voided` is looked at first.
 */
function approvalState({ voided, waits, needsApproval, approvedName }: Expense) {
  if (voided) return { title: 'Dibatalkan', icon: <VoidedIcon />, iconTone: 'error' } as const
  // Must come before the look at `needsApproval`: a waiting expense that needs approval would
  // otherwise be shown as already approved.
  if (waits)
    return { title: 'Menunggu persetujuan Ketua', icon: <ApprovalIcon />, iconTone: 'warning' } as const
  // Neither voided nor waiting is left here, so `needsApproval` now means that the approval was
  // given and `approvedName` can be shown.
  return needsApproval
    ? ({ title: `Disetujui ${approvedName}`, icon: <ApprovalIcon />, iconTone: 'success' } as const)
    : { title: 'Tidak perlu persetujuan', icon: <CheckIcon /> }
}

function ApproveButton({ expense }: { expense: Expense }) {
  const approve = useAction('cashbook', 'approveExpense', { done: 'Disetujui' })
  // Two ways to the same action. With `asksChairPin` the dialog gets a callback that tries the
  // approval with the credentials typed there; without it the action runs at once and carries no
  // credentials.
  const askAndApprove = () =>
    expense.asksChairPin
      ? askChairForExpense(expense, credentials => approve.attempt(expense.id, credentials))
      : approve(expense.id, undefined)
  return (
    <MainAction icon={<ApprovalIcon />} busy={approve.busy} onClick={askAndApprove} testId="expense-approve">
      Setujui (Ketua)
    </MainAction>
  )
}

function CancelButton({ expense: { id, needsShift } }: { expense: Expense }) {
  const cancel = useAction('cashbook', 'cancelExpense', { done: 'Uang keluar dibatalkan' })
  // The wrapper spans the whole sequence, questions included, and not just the cancelling at its
  // end.
  const askAndCancel = useOneAtATime(async () => {
    // The shift comes first, and only for an expense with `needsShift`. When the guard says no,
    // the reason is never asked for.
    if (needsShift && !(await guardMoneyInShift())) return
    const reason = await askReason('Batalkan uang keluar ini?', 'Batalkan', {
      body: 'Uang kembali ke akun kas dan pos dananya. Catatan tetap ada sebagai koreksi.',
      destructive: true,
    })
    // Only `undefined` counts as leaving the dialog. An empty text would still go through as the
    // reason.
    if (reason !== undefined) await cancel(id, reason)
  })
  return (
    <Button icon={<UndoIcon />} busy={cancel.busy} onClick={askAndCancel} testId="expense-cancel" destructive>
      Batalkan (koreksi)
    </Button>
  )
}
