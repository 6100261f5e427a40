import CheckCircleIcon from 'icon:check_circle-fill'
import type { Answer } from '../../../page/door'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Beside, Emblem, Inline } from '../../../page/layout/stacks'
import { Heading, Text } from '../../../page/layout/text'
import { NoticeCard } from '../../../page/rows/notice-card'
import { RowBlock, RowGroup } from '../../../page/rows/row-group'
import type { Close } from '../../../page/stack/stack'
import { billStatuses } from '../../../shared/labels/billing'
import { labelOf } from '../../../shared/labels/label-of'
import { formatRupiah } from '../../../shared/money'
import { PaymentReceiptButtons } from './payment-receipt-buttons'

interface PaymentDoneProps {
  payer: string
  payerWord: string
  results: Answer<'bills', 'pay'>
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
      <Beside start={<Emblem icon={<CheckCircleIcon />} tone="success" />}>
        <Heading isNews>Pembayaran tersimpan</Heading>
        <Text>{payer}</Text>
      </Beside>
      <RowGroup>
        {results.map(({ paymentId, paymentNumber, periodLabel, invoiceStatus, appliedAmount }) => (
          <RowBlock key={paymentId}>
            <div>
              <Text strong>{paymentNumber}</Text>
              <Text tone="muted">
                {periodLabel} · {labelOf(billStatuses, invoiceStatus)} · {formatRupiah(appliedAmount)}
              </Text>
            </div>
            <Inline>
              <PaymentReceiptButtons paymentId={paymentId} number={paymentNumber} />
            </Inline>
          </RowBlock>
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
