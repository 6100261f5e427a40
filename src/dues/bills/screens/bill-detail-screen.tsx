/*
 * Shows one bill and gathers the officer's possible steps around it. The screen reads a single
 * `detail` answer and hands it on to its sections, so they all describe the same reading of the
 * bill and of the officer's rights. `nextStep` picks the one main action at the bottom from the
 * status: issuing first, taking money later. Taking a payment and waiving a late fee are pushed on
 * top as a screen or dialog of their own, which receives a `close` to end itself.
 */
import ChatIcon from 'icon:chat'
import PaymentsIcon from 'icon:payments'
import SendIcon from 'icon:send'
import { Button } from '../../../page/buttons/button'
import { useAction, useAnswer } from '../../../page/door'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Stack } from '../../../page/layout/stacks'
import { Heading, Note, Text } from '../../../page/layout/text'
import { NoticeCard } from '../../../page/rows/notice-card'
import { RowGroup } from '../../../page/rows/row-group'
import { push } from '../../../page/stack/stack'
import { formatDayMonthShort } from '../../../shared/dates'
import { isOpenBillStatus, isPreIssueBillStatus } from '../../../shared/labels/billing'
import { BillHouseTile } from '../../members/screens/bill-house-tile'
import type { BillDetail } from '../answers/bill-detail'
import { LateFeeWaiverDialog } from './bill-line-dialog'
import { BillLines } from './bill-lines'
import { BillPayments, DoubtfulPayment } from './bill-payments'
import { useBillSending } from './bill-sending'
import { BillStatusChip } from './bill-status'
import { ReceivePaymentScreen } from './receive-payment-screen'

/** One bill: what it is for, what is open of it, and everything an officer does with it. */
export function BillDetailScreen({ invoiceId }: { invoiceId: string }) {
  const detail = useAnswer('bills', 'detail', invoiceId)
  const { bill } = detail
  return (
    <PageFrame title={`Tagihan ${bill.number}`} bottom={nextStep(detail)} testId="bill-detail">
      <Payer {...detail} />
      {!isPreIssueBillStatus(bill.status) && bill.revision > 0 && (
        <NoticeCard tone="info">
          Tagihan ini sudah dikirim. Mengubahnya akan mengirim versi baru ke {detail.payerWord.toLowerCase()}.
        </NoticeCard>
      )}
      {bill.warnings.length > 0 && <Warnings {...detail} />}
      {detail.doubt && <DoubtfulPayment {...detail} doubt={detail.doubt} />}
      <RowGroup>
        <BillHouseTile invoiceId={bill.id} />
      </RowGroup>
      <BillLines {...detail} />
      <Sending bill={bill} />
      {detail.canWaiveLateFee && <LateFeeWaiver invoiceId={bill.id} lateFee={detail.lateFee} />}
      <BillPayments {...detail} />
    </PageFrame>
  )
}

/**
 * A void bill may still be payable. `nextStep` has no special case for `VOID` and goes by
 * `canTakePayment`, so the note explains why a bill nobody is asked for can still offer the pay
 * button.
 */
function Payer({ bill, periodFrom, periodTo, canTakePayment }: BillDetail) {
  // `??` falls back to the dates only when the label is null or undefined.
  const period =
    bill.periodLabel ?? `Periode ${formatDayMonthShort(periodFrom)} sampai ${formatDayMonthShort(periodTo)}`
  return (
    <Stack gap="small">
      <div>
        <Heading>{bill.payer}</Heading>
        <Text tone="muted">
          {period} · jatuh tempo {formatDayMonthShort(bill.dueOn)}
        </Text>
      </div>
      <BillStatusChip status={bill.status} testId="bill-state" />
      {bill.status === 'VOID' && canTakePayment && <Note>Tidak ditagih lagi, tapi masih bisa dibayar.</Note>}
    </Stack>
  )
}

/**
 * Anyone who opens the bill sees the warnings, but the button needs `canConfirm`. Each text
 * doubles as the React key of its row, so the texts of one bill have to differ.
 */
function Warnings({ bill, canConfirm }: BillDetail) {
  // Called with the bill's id and no single warning, so one tap covers everything listed in the
  // card.
  const markChecked = useAction('bills', 'markChecked', { done: 'Tagihan sudah dicek' })
  return (
    <NoticeCard
      tone="warning"
      testId="bill-flags"
      action={
        canConfirm && (
          <Button
            variant="filled"
            onClick={() => markChecked(bill.id)}
            busy={markChecked.busy}
            testId="bill-checked"
          >
            Sudah dicek
          </Button>
        )
      }
    >
      {bill.warnings.map(({ text }) => (
        <div key={text}>{text}</div>
      ))}
    </NoticeCard>
  )
}

/** Before a bill is out it wants to be issued, afterwards to be paid, by whoever may do it. */
function nextStep({ bill, canManage, canTakePayment }: BillDetail) {
  // Returns here even without `canManage`: such an officer gets no main action at all, rather than
  // a pay button for a bill that is not out yet.
  if (isPreIssueBillStatus(bill.status)) return canManage && <IssueButton bill={bill} />
  return canTakePayment && <PayButton bill={bill} />
}

/**
 * One tap issues the bill and goes on to its WhatsApp message. The button counts as busy while
 * either step runs, so it does not look free again between the two.
 */
function IssueButton({ bill }: Pick<BillDetail, 'bill'>) {
  const send = useBillSending()
  // Sending hangs on `then` because the bill has to be issued before its message goes out. If the
  // chat does not open, nothing here takes the issuing back; the button in `Sending` is the way to
  // try again.
  const issue = useAction('bills', 'issue', { then: () => send(bill.id) })
  return (
    <MainAction
      icon={<SendIcon />}
      onClick={() => issue(bill.id)}
      busy={issue.busy || send.busy}
      testId="bill-issue"
    >
      Terbitkan & kirim WA
    </MainAction>
  )
}

function PayButton({ bill }: Pick<BillDetail, 'bill'>) {
  // The bill is already known here, so its id goes along; the month's screen pushes the same
  // screen without one.
  const receive = () => push<void>(close => <ReceivePaymentScreen invoiceId={bill.id} close={close} />)
  return (
    <MainAction icon={<PaymentsIcon />} onClick={receive} testId="bill-pay">
      Terima bayar
    </MainAction>
  )
}

/**
 * The note and the button depend on different things. `sentText` keeps showing after the status
 * stops counting as open, while the button goes away then; on an open bill the same text only
 * changes the wording to sending again.
 */
function Sending({ bill }: Pick<BillDetail, 'bill'>) {
  const send = useBillSending()
  return (
    <>
      {bill.sentText && <Note testId="bill-sent">{bill.sentText}</Note>}
      {isOpenBillStatus(bill.status) && (
        <Button icon={<ChatIcon />} onClick={() => send(bill.id)} busy={send.busy} testId="bill-send">
          {bill.sentText ? 'Kirim WA lagi' : 'Kirim WA tagihan'}
        </Button>
      )}
    </>
  )
}

/**
 * Shown only under `canWaiveLateFee`. The fee passed on becomes both the amount the dialog starts
 * with and the highest it accepts.
 */
function LateFeeWaiver({ invoiceId, lateFee }: { invoiceId: string; lateFee: number }) {
  const waive = () =>
    push<void>(close => <LateFeeWaiverDialog invoiceId={invoiceId} lateFee={lateFee} close={close} />)
  return (
    <Button onClick={waive} testId="bill-waive">
      Hapus / kurangi denda
    </Button>
  )
}
