import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { styled } from '@mui/material/styles'
import Typography from '@mui/material/Typography'
import { useOwnPinCheck } from '../../../access/screens/own-pin-check'
import { promptOpenShiftBeforePayment } from '../../../cash/screens/money-in-guard'
import { askReason } from '../../../page/dialogs/dialogs'
import { useAction } from '../../../page/door'
import { useOneAtATime } from '../../../page/feedback'
import { NoticeCard } from '../../../page/rows/notice-card'
import { RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { tabularFigures } from '../../../page/theme'
import { formatShortDateTime } from '../../../shared/dates'
import { billPaymentMethodLabel } from '../../../shared/labels/billing'
import { formatRupiah } from '../../../shared/money'
import type { BillDetail, ShownPayment } from '../answers/bill-detail'
import { PaymentReceiptButtons } from './payment-receipt-buttons'

/** Every payment of a bill. A cancelled one stays, struck through, beside the correction that cancelled it. */
export function BillPayments({ payments, doubtfulPaymentId, canManage, canCorrect }: BillDetail) {
  const cancelPayment = usePaymentCancelling()
  const doubtful = payments.find(({ id }) => id === doubtfulPaymentId)
  if (payments.length === 0) return null
  return (
    <>
      <SectionHeader title="Pembayaran" />
      {doubtful && (
        <DoubtfulPayment
          paymentId={doubtful.id}
          canKeep={canManage}
          onCancel={canCorrect ? () => cancelPayment(doubtful) : undefined}
        />
      )}
      <RowGroup>
        {payments.map(payment => (
          <PaymentBlock
            key={payment.id}
            payment={payment}
            onCancel={canCorrect ? () => cancelPayment(payment) : undefined}
          />
        ))}
      </RowGroup>
    </>
  )
}

interface DoubtfulPaymentProps {
  paymentId: string
  canKeep: boolean
  onCancel?: () => void
}

function DoubtfulPayment({ paymentId, canKeep, onCancel }: DoubtfulPaymentProps) {
  const keepBoth = useAction('bills', 'keepBothPayments', { done: 'Dua pembayaran dibiarkan' })
  return (
    <NoticeCard
      tone="warning"
      testId="bill-duplicate"
      action={
        <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
          {canKeep && (
            <Button
              variant="outlined"
              color="inherit"
              onClick={() => keepBoth(paymentId)}
              loading={keepBoth.busy}
              data-testid="bill-dup-keep"
            >
              Benar dua kali
            </Button>
          )}
          {onCancel && (
            <Button variant="contained" onClick={onCancel} data-testid="bill-dup-void">
              Batalkan salah satu
            </Button>
          )}
        </Box>
      }
    >
      Mungkin dicatat dua kali: dua pembayaran sama besar dalam 24 jam.
    </NoticeCard>
  )
}

function PaymentBlock({ payment, onCancel }: { payment: ShownPayment; onCancel?: () => void }) {
  const { id, number, method, amount, at, reason, isCancelled } = payment
  const counts = amount > 0 && !isCancelled
  return (
    <Block data-testid={`bill-pay-${number}`}>
      <FirstLine data-cancelled={isCancelled}>
        <span>
          {number} · {billPaymentMethodLabel(method)}
          {isCancelled && ' · dibatalkan'}
        </span>
        <strong>{formatRupiah(amount)}</strong>
      </FirstLine>
      <Typography variant="body2" color="textSecondary">
        {formatShortDateTime(at)}
        {reason && ` · ${reason}`}
      </Typography>
      {counts && (
        <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1, mt: 1 }}>
          <PaymentReceiptButtons paymentId={id} number={number} />
          {onCancel && (
            <Button variant="outlined" color="error" onClick={onCancel} data-testid={`bill-void-${number}`}>
              Batalkan
            </Button>
          )}
        </Box>
      )}
    </Block>
  )
}

const Block = styled('div')({ padding: '12px var(--row-inset, 0px)' })

const FirstLine = styled('div')(({ theme }) => ({
  ...theme.typography.body1,
  ...tabularFigures,
  display: 'flex',
  gap: 16,
  '& > span': { flex: 1, minWidth: 0, overflowWrap: 'break-word' },
  '& > strong': { fontWeight: 600, whiteSpace: 'nowrap' },
  '&[data-cancelled=true]': { textDecoration: 'line-through', color: theme.vars!.palette.text.secondary },
}))

/** Takes a wrong payment back, with a reason and the officer's own PIN. */
function usePaymentCancelling() {
  const confirmOwnPin = useOwnPinCheck()
  const cancelPayment = useAction('bills', 'cancelPayment', { done: 'Pembayaran dibatalkan' })
  return useOneAtATime(async ({ id, number, amount, needsShift }: ShownPayment) => {
    if (needsShift && !(await promptOpenShiftBeforePayment())) return
    const reason = await askReason(`Batalkan pembayaran ${number}?`, 'Batalkan pembayaran', {
      body: `Pembayaran tidak dihapus. Dicatat koreksi minus ${formatRupiah(amount)} dan uangnya dikembalikan lewat retur.`,
      destructive: true,
    })
    if (reason === undefined || !(await confirmOwnPin('PIN untuk membatalkan pembayaran'))) return
    await cancelPayment(id, reason)
  })
}
