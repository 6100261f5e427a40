/*
 * Walks through the given bills one chat at a time. The main button sends the next unsent bill,
 * and a tap on a row sends that very bill, whatever its turn. What counts as sent is read from the
 * bills in the answer, so the progress, the icons and the line agree.
 */
import ChatIcon from 'icon:chat'
import SentIcon from 'icon:check_circle-fill'
import UnsentIcon from 'icon:radio_button_unchecked'
import { useAnswer } from '../../../page/door'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { useNextInLine } from '../../../page/next-in-line'
import { ListRow } from '../../../page/rows/list-row'
import { LongList } from '../../../page/rows/long-list'
import { NoticeCard } from '../../../page/rows/notice-card'
import { formatRupiah } from '../../../shared/money'
import type { KitInvoice } from '../kit-invoices'
import { useBillSending } from './bill-sending'

/** Sends bills one chat at a time, each at a tap: WhatsApp blocks numbers that send many at once. */
export function WaSendQueueScreen({ invoiceIds }: { invoiceIds: readonly string[] }) {
  const bills = useAnswer('bills', 'byId', invoiceIds)
  const send = useBillSending()
  // An empty `sentText` counts as unsent, just like a missing one.
  const unsent = bills.filter(({ sentText }) => !sentText)
  // Only unsent bills stand in line. Without a next one the main button is disabled and says that
  // everything has been sent.
  const [next, letOthersPass] = useNextInLine(unsent, ({ id }) => id)
  const sendNext = async (bill: KitInvoice) => {
    // The bill steps back only after `send` has answered, and only if the answer is truthy.
    if (await send(bill.id)) letOthersPass(bill)
  }
  // Sent bills stay in the list and can be tapped to send them again. Their detail is `sentText`
  // in place of the number and the sum.
  const row = (bill: KitInvoice) => {
    const { number, payer, subtotal, sentText } = bill
    return (
      <ListRow
        icon={sentText ? <SentIcon /> : <UnsentIcon />}
        iconTone={sentText ? 'success' : 'neutral'}
        title={payer}
        detail={sentText ?? `${number} · ${formatRupiah(subtotal)}`}
        trailing={null}
        onClick={() => send(bill.id)}
        testId={`queue-${number}`}
      />
    )
  }
  return (
    <PageFrame
      title="Kirim tagihan"
      bottom={
        <MainAction
          icon={<ChatIcon />}
          onClick={() => next && sendNext(next)}
          disabled={!next}
          busy={send.busy}
          testId="queue-next"
        >
          {next ? `Berikutnya: ${next.payer}` : 'Semua sudah dikirim'}
        </MainAction>
      }
    >
      <NoticeCard tone="info">
        <strong data-testid="queue-progress">
          {bills.length - unsent.length} dari {bills.length} sudah dikirim
        </strong>
        <div>
          Kirim satu per satu dan beri jeda beberapa detik. Kirim massal bisa membuat nomor diblokir WhatsApp.
        </div>
      </NoticeCard>
      {bills.length > 0 && <LongList items={bills} keyOf={({ id }) => id} row={row} />}
    </PageFrame>
  )
}
