/*
 * Lets an officer pick who is paying and opens that payer's payment on top of the list. A payment
 * that went through closes the list too; otherwise the list is still there for another choice.
 */
import ReceiptIcon from 'icon:receipt_long'
import { useAnswer } from '../../../page/door'
import { PageFrame } from '../../../page/frame/frame'
import { Text } from '../../../page/layout/text'
import { EmptyStateText } from '../../../page/rows/empty-state'
import { ListRow } from '../../../page/rows/list-row'
import { LongList } from '../../../page/rows/long-list'
import { type Close, push } from '../../../page/stack/stack'
import { formatRupiah } from '../../../shared/money'
import type { OwingPayer } from '../answers/payment-form'
import { besideFormers } from './bill-row'
import { PaymentPage } from './payment-page'

/** Who is paying: the oldest debt first. */
export function PayerListPage({ close }: { close: Close<void> }) {
  const { payers, noBillText, otherPlaces } = useAnswer('bills', 'owingPayers')
  // `close()` without a value, as the button for another payer calls it, gives undefined, so the
  // list stays. `true` comes back once the payment is recorded.
  const take = async (memberId: string) => {
    const paid = await push<true>(leave => <PaymentPage start={{ memberId }} isChosen close={leave} />)
    if (paid) close()
  }
  // Whoever has no rest shows as 'Lunas' instead of a count and a sum. What is left in `debt` goes
  // to `besideFormers`, whose parts are joined on behind.
  const row = ({ memberId, payer, billNumber, bills, rest, ...debt }: OwingPayer) => (
    <ListRow
      icon={<ReceiptIcon />}
      title={payer}
      detail={[rest > 0 ? `${bills} tagihan · ${formatRupiah(rest)}` : 'Lunas', ...besideFormers(debt)].join(
        ' · ',
      )}
      wholeDetail
      onClick={() => take(memberId)}
      testId={`pay-room-${billNumber}`}
    />
  )
  return (
    <PageFrame title="Terima pembayaran">
      {payers.length === 0 ? (
        noBillText && <EmptyStateText text={noBillText} />
      ) : (
        <>
          <Text tone="muted">Pilih yang membayar (yang telat paling atas).</Text>
          <LongList items={payers} keyOf={({ memberId }) => memberId} row={row} testId="pay-rooms" />
        </>
      )}
      {otherPlaces.map(place => (
        <Text key={place}>{place}</Text>
      ))}
    </PageFrame>
  )
}
