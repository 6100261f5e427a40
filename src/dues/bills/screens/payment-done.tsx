/*
 * Shows the outcome of one saved payment form, which can hold several payments: a block for each
 * result with its number, status, applied amount and receipt buttons. Below them come notices
 * about money left over and about possible doubles. It only reads the results handed to it and
 * keeps no state.
 */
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
import { ofFormer } from './bill-row'
import { PaymentReceiptButtons } from './payment-receipt-buttons'

interface PaymentDoneProps {
  payer: string
  /**
   * One entry for each recorded payment; `paymentId` is the key both of its block and of its
   * notice.
   */
  results: Answer<'bills', 'pay'>
  /**
   * Takes `true`, by which the page that opened the payment knows that it went through.
   */
  close: Close<true>
}

/** What was recorded, for officer and payer to look at together, and the receipts. */
export function PaymentDone({ payer, results, close }: PaymentDoneProps) {
  // A result with an excess gets a notice of its own, since `creditOf` can differ between them.
  // The warning about doubles is shown once, however many results carry the mark. The amount in a
  // block is what was applied to the bill; the excess is told apart from it.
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
        {results.map(result => (
          <RowBlock key={result.paymentId}>
            <div>
              <Text strong>{result.paymentNumber}</Text>
              <Text tone="muted">
                {[
                  result.periodLabel,
                  labelOf(billStatuses, result.invoiceStatus),
                  formatRupiah(result.appliedAmount),
                  ...ofFormer(result),
                ].join(' · ')}
              </Text>
            </div>
            <Inline>
              <PaymentReceiptButtons paymentId={result.paymentId} number={result.paymentNumber} />
            </Inline>
          </RowBlock>
        ))}
      </RowGroup>
      {results
        .filter(({ excess }) => excess > 0)
        .map(({ paymentId, excess, creditOf }) => (
          <NoticeCard key={paymentId} tone="info">
            Kelebihan {formatRupiah(excess)} jadi saldo {creditOf}.
          </NoticeCard>
        ))}
      {results.some(({ possibleDouble }) => possibleDouble) && (
        <NoticeCard tone="error">
          Mungkin dicatat dua kali: ada pembayaran sama besar dalam 24 jam. Cek di rincian tagihan.
        </NoticeCard>
      )}
    </PageFrame>
  )
}
