import CheckCircleIcon from '@mui/icons-material/CheckCircle'
import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import type { BillPaymentResult } from '../../../billing/receive-payment'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { NoticeCard } from '../../../page/rows/notice-card'
import { RowGroup } from '../../../page/rows/row-group'
import type { Close } from '../../../page/stack/stack'
import { billStatuses } from '../../../shared/labels/billing'
import { labelOf } from '../../../shared/labels/label-of'
import { formatRupiah } from '../../../shared/money'
import { PaymentReceiptButtons } from './payment-receipt-buttons'

interface PaymentDoneProps {
  payer: string
  payerWord: string
  results: readonly BillPaymentResult[]
  close: Close<true>
}

/** What was recorded, for officer and payer to look at together, and the receipts. */
export function PaymentDone({ payer, payerWord, results, close }: PaymentDoneProps) {
  const excess = results.reduce((sum, result) => sum + result.excess, 0)
  return (
    <PageFrame
      title="Terima pembayaran"
      testId="pay-done"
      bottom={
        <MainAction onClick={() => close(true)} testId="pay-close">
          Selesai
        </MainAction>
      }
    >
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1.5 }}>
        <CheckCircleIcon color="success" sx={{ fontSize: 48 }} />
        <div>
          <Typography variant="h6" component="h2">
            Pembayaran tersimpan
          </Typography>
          <Typography sx={{ overflowWrap: 'anywhere' }}>{payer}</Typography>
        </div>
      </Box>
      <RowGroup>
        {results.map(({ paymentId, paymentNumber, invoiceStatus, appliedAmount }) => (
          <Box key={paymentId} sx={{ p: 2 }}>
            <Typography variant="subtitle1">{paymentNumber}</Typography>
            <Typography color="textSecondary" sx={{ mb: 1.5 }}>
              {labelOf(billStatuses, invoiceStatus)} · {formatRupiah(appliedAmount)}
            </Typography>
            <PaymentReceiptButtons paymentId={paymentId} number={paymentNumber} />
          </Box>
        ))}
      </RowGroup>
      {excess > 0 && (
        <NoticeCard tone="info">
          Kelebihan {formatRupiah(excess)} jadi saldo {payerWord.toLowerCase()}.
        </NoticeCard>
      )}
      {results.some(({ possibleDouble }) => possibleDouble) && (
        <NoticeCard tone="error">
          Mungkin dicatat dua kali: ada pembayaran sama besar dalam 24 jam. Cek di rincian tagihan.
        </NoticeCard>
      )}
    </PageFrame>
  )
}
