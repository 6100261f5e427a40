import ChatIcon from '@mui/icons-material/ChatOutlined'
import PaymentsIcon from '@mui/icons-material/PaymentsOutlined'
import SendIcon from '@mui/icons-material/Send'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useAction, useAnswer } from '../../../page/door'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { NoticeCard } from '../../../page/rows/notice-card'
import { RowGroup } from '../../../page/rows/row-group'
import { push } from '../../../page/stack/stack'
import { formatDayMonthShort } from '../../../shared/dates'
import { isOpenBillStatus, isPreIssueBillStatus } from '../../../shared/labels/billing'
import { BillHouseTile } from '../../members/screens/bill-house-tile'
import type { BillDetail } from '../answers/bill-detail'
import { LateFeeWaiverDialog } from './bill-line-dialog'
import { BillLines } from './bill-lines'
import { BillPayments } from './bill-payments'
import { useBillSending } from './bill-sending'
import { BillStatusChip } from './bill-status'
import { ReceivePaymentScreen } from './receive-payment-screen'

/** One bill: what it is for, what is open of it, and everything an officer does with it. */
export function BillDetailScreen({ invoiceId }: { invoiceId: string }) {
  const detail = useAnswer('bills', 'detail', invoiceId)
  const { bill } = detail
  const wantsStep = isPreIssueBillStatus(bill.status) || isOpenBillStatus(bill.status)
  return (
    <PageFrame
      title={`Tagihan ${bill.number}`}
      bottom={wantsStep && <NextStep bill={bill} canManage={detail.canManage} />}
      testId="bill-detail"
    >
      <Payer {...detail} />
      {!isPreIssueBillStatus(bill.status) && bill.revision > 0 && (
        <NoticeCard tone="info">
          Tagihan ini sudah dikirim. Mengubahnya akan mengirim versi baru ke {detail.payerWord.toLowerCase()}.
        </NoticeCard>
      )}
      {bill.warnings.length > 0 && <Warnings {...detail} />}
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

function Payer({ bill, periodFrom, periodTo }: BillDetail) {
  const period =
    bill.periodLabel ?? `Periode ${formatDayMonthShort(periodFrom)} sampai ${formatDayMonthShort(periodTo)}`
  return (
    <div>
      <Typography variant="h6" component="h2" sx={{ overflowWrap: 'anywhere' }}>
        {bill.payer}
      </Typography>
      <Typography color="textSecondary">
        {period} · jatuh tempo {formatDayMonthShort(bill.dueOn)}
      </Typography>
      <Box sx={{ mt: 1 }}>
        <BillStatusChip status={bill.status} testId="bill-state" />
      </Box>
    </div>
  )
}

function Warnings({ bill, canConfirm }: BillDetail) {
  const markChecked = useAction('bills', 'markChecked', { done: 'Tagihan sudah dicek' })
  return (
    <NoticeCard
      tone="warning"
      testId="bill-flags"
      action={
        canConfirm && (
          <Button
            variant="contained"
            onClick={() => markChecked(bill.id)}
            loading={markChecked.busy}
            data-testid="bill-checked"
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

/** Before a bill is out it wants to be issued, afterwards to be paid. */
function NextStep({ bill, canManage }: Pick<BillDetail, 'bill' | 'canManage'>) {
  const send = useBillSending()
  const issue = useAction('bills', 'issue', { then: () => send(bill.id) })
  if (isPreIssueBillStatus(bill.status)) {
    return (
      <MainAction
        icon={<SendIcon />}
        onClick={() => issue(bill.id)}
        busy={issue.busy || send.busy}
        disabled={!canManage}
        testId="bill-issue"
      >
        Terbitkan & kirim WA
      </MainAction>
    )
  }
  const receive = () => push<void>(close => <ReceivePaymentScreen invoiceId={bill.id} close={close} />)
  return (
    <MainAction icon={<PaymentsIcon />} onClick={receive} testId="bill-pay">
      Terima bayar
    </MainAction>
  )
}

function Sending({ bill }: Pick<BillDetail, 'bill'>) {
  const send = useBillSending()
  return (
    <>
      {bill.sentText && (
        <Typography variant="body2" color="textSecondary" data-testid="bill-sent">
          {bill.sentText}
        </Typography>
      )}
      {isOpenBillStatus(bill.status) && (
        <Button
          variant="outlined"
          startIcon={<ChatIcon />}
          onClick={() => send(bill.id)}
          loading={send.busy}
          data-testid="bill-send"
        >
          {bill.sentText ? 'Kirim WA lagi' : 'Kirim WA tagihan'}
        </Button>
      )}
    </>
  )
}

function LateFeeWaiver({ invoiceId, lateFee }: { invoiceId: string; lateFee: number }) {
  const waive = () =>
    push<void>(close => <LateFeeWaiverDialog invoiceId={invoiceId} lateFee={lateFee} close={close} />)
  return (
    <Button variant="outlined" onClick={waive} data-testid="bill-waive">
      Hapus / kurangi denda
    </Button>
  )
}
