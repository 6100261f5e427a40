/*
 * Shows the payments of a bill and takes wrong ones back. `BillPayments` starts a cancellation
 * from a single payment, `DoubtfulPayment` from a suspected double entry, and both go through
 * `usePaymentCancelling`, so the shift check, the reason and the PIN come in the same order either
 * way. A cancelled payment is not dropped from the list; it is only drawn differently.
 * `isStanding` decides which payments still offer buttons.
 */
import { useOwnPinCheck } from '../../../access/screens/own-pin-check'
import { guardMoneyInShift } from '../../../cash/screens/money-in-guard'
import { Button } from '../../../page/buttons/button'
import { askReason } from '../../../page/dialogs/dialogs'
import { chooseFromSheet } from '../../../page/dialogs/sheets'
import { useAction } from '../../../page/door'
import { useOneAtATime } from '../../../page/feedback'
import { Beside, Inline } from '../../../page/layout/stacks'
import { Note, Text } from '../../../page/layout/text'
import { NoticeCard } from '../../../page/rows/notice-card'
import { RowBlock, RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { formatShortDateTime } from '../../../shared/dates'
import { billPaymentMethodLabel } from '../../../shared/labels/billing'
import { formatRupiah } from '../../../shared/money'
import type { BillDetail, ShownPayment } from '../answers/bill-detail'
import { PaymentReceiptButtons } from './payment-receipt-buttons'

/** Every payment of a bill. A cancelled one stays, struck through, beside the correction that cancelled it. */
export function BillPayments({ payments, canCorrect }: BillDetail) {
  // Has to stay above the early return: React needs the same hooks in every render, also when a
  // bill without payments gets its first one.
  const cancelPayment = usePaymentCancelling()
  if (payments.length === 0) return null
  return (
    <>
      <SectionHeader title="Pembayaran" />
      <RowGroup>
        {payments.map(payment => (
          <PaymentBlock
            key={payment.id}
            payment={payment}
            onCancel={canCorrect ? () => cancelPayment(payment) : undefined}
          />
        ))}
      </RowGroup>
      {!canCorrect && payments.some(isStanding) && (
        <Note>Salah catat? Hanya pemilik atau admin yang bisa membatalkan pembayaran.</Note>
      )}
    </>
  )
}

/**
 * A correction carries a negative amount, so the sign alone rules it out. After a payment of
 * 100000 is cancelled, neither it nor its correction of -100000 gets receipt or cancel buttons.
 */
const isStanding = ({ amount, isCancelled }: ShownPayment) => amount > 0 && !isCancelled

type Doubt = NonNullable<BillDetail['doubt']>

/** On two phones, the wrong note is that of whoever never got the money. */
const askWhichToCancel = (either: NonNullable<Doubt['either']>) =>
  chooseFromSheet(
    'Catatan mana yang dibatalkan?',
    either.map(({ id, number, method, at, takenBy }) => ({
      value: id,
      label: `${takenBy}, ${formatShortDateTime(at)}`,
      detail: `${number} · ${billPaymentMethodLabel(method)}`,
      testId: `bill-dup-${number}`,
    })),
    { subtitle: 'Pilih yang uangnya tidak pernah diterima.' },
  )

/** Asks about two payments that were probably one. */
export function DoubtfulPayment({ doubt, payments, canManage, canCorrect }: BillDetail & { doubt: Doubt }) {
  const cancelPayment = usePaymentCancelling()
  // Keeping both needs only `doubt.paymentId`, also where `either` holds two candidates.
  const keepBoth = useAction('bills', 'keepBothPayments', { done: 'Dua pembayaran dibiarkan' })
  async function cancelOne() {
    // With `either` the officer has to say which entry is wrong; otherwise the doubt already names
    // the payment.
    const id = doubt.either ? await askWhichToCancel(doubt.either) : doubt.paymentId
    // The cancellation needs the full payment, with `needsShift` and `carriedNote`, so the id is
    // looked up in the bill's list. An id that matches nothing, as when no entry was chosen, ends
    // here without a change.
    const payment = payments.find(payment => payment.id === id)
    if (payment) await cancelPayment(payment)
  }
  return (
    <NoticeCard
      tone="warning"
      testId="bill-duplicate"
      action={
        <>
          {canManage && (
            <Button onClick={() => keepBoth(doubt.paymentId)} busy={keepBoth.busy} testId="bill-dup-keep">
              Benar dua kali
            </Button>
          )}
          {canCorrect && (
            <Button variant="filled" onClick={cancelOne} testId="bill-dup-void">
              Batalkan salah satu
            </Button>
          )}
        </>
      }
    >
      {doubt.isSoonAgain
        ? 'Mungkin dicatat dua kali: dua pembayaran sama besar dalam 24 jam.'
        : 'Mungkin dicatat dua kali: tagihan ini dicatat lunas di dua HP.'}
      {!canCorrect && ' Kalau ya, minta pemilik atau admin membatalkan salah satunya.'}
    </NoticeCard>
  )
}

/**
 * Without `onCancel` the payment can still have its receipt buttons. The reason, where there is
 * one, stands beside the time.
 */
function PaymentBlock({ payment, onCancel }: { payment: ShownPayment; onCancel?: () => void }) {
  const { id, number, method, amount, at, reason, isCancelled } = payment
  // Applied to both the amount and the description, so a cancelled payment is struck through as a
  // whole.
  const look = isCancelled ? ({ struck: true, tone: 'muted' } as const) : {}
  return (
    <RowBlock testId={`bill-pay-${number}`}>
      <div>
        <Beside
          end={
            <Text strong {...look}>
              {formatRupiah(amount)}
            </Text>
          }
        >
          <Text {...look}>
            {number} · {billPaymentMethodLabel(method)}
            {isCancelled && ' · dibatalkan'}
          </Text>
        </Beside>
        <Note>
          {formatShortDateTime(at)}
          {reason && ` · ${reason}`}
        </Note>
      </div>
      {isStanding(payment) && (
        <Inline>
          <PaymentReceiptButtons paymentId={id} number={number} />
          {onCancel && (
            <Button onClick={onCancel} testId={`bill-void-${number}`} destructive>
              Batalkan
            </Button>
          )}
        </Inline>
      )}
    </RowBlock>
  )
}

/** Takes a wrong payment back, with a reason and the officer's own PIN. */
function usePaymentCancelling() {
  // The steps run from the cheapest obstacle to the final act, and each can stop the rest: shift,
  // reason, PIN, and only then the cancellation itself.
  const confirmOwnPin = useOwnPinCheck()
  const cancelPayment = useAction('bills', 'cancelPayment', { done: 'Pembayaran dibatalkan' })
  return useOneAtATime(async ({ id, number, amount, needsShift, carriedNote }: ShownPayment) => {
    // Only payments with `needsShift` pass through the guard. It comes first so that nobody types
    // a reason for a cancellation that cannot go ahead.
    if (needsShift && !(await guardMoneyInShift())) return
    // `filter(Boolean)` drops a missing `carriedNote`, so no blank paragraph trails the
    // explanation. No `min` is passed here, unlike for the removal of a bill line.
    const reason = await askReason(`Batalkan pembayaran ${number}?`, 'Batalkan pembayaran', {
      body: [
        `Pembayaran tidak dihapus. Dicatat koreksi minus ${formatRupiah(amount)} dan uangnya dikembalikan lewat retur.`,
        carriedNote,
      ]
        .filter(Boolean)
        .join('\n\n'),
      destructive: true,
    })
    // The `||` stops at a missing reason, so backing out of that question does not lead to the
    // PIN.
    if (reason === undefined || !(await confirmOwnPin('PIN untuk membatalkan pembayaran'))) return
    await cancelPayment(id, reason)
  })
}
