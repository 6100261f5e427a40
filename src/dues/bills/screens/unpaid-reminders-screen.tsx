/*
 * Shows in one answer both the reminders due and the open bills in their buckets. A reminder goes
 * out as a WhatsApp chat, from the button for the next one or from its own row, through the same
 * task. It is marked as sent after the chat was opened. A reminder whose payer has credit leads to
 * the payment page instead when its row is tapped.
 */
import ChatIcon from 'icon:chat'
import BellIcon from 'icon:notifications'
import { Button, IconButton } from '../../../page/buttons/button'
import { type Answer, ask, useAction, useAnswer } from '../../../page/door'
import { useTask } from '../../../page/feedback'
import { PageFrame } from '../../../page/frame/frame'
import { Heading, Note, Text } from '../../../page/layout/text'
import { useNextInLine } from '../../../page/next-in-line'
import { EmptyStateText } from '../../../page/rows/empty-state'
import { ListRow } from '../../../page/rows/list-row'
import { LongList } from '../../../page/rows/long-list'
import { SectionHeader } from '../../../page/rows/section-header'
import { openWhatsAppChat } from '../../../page/sharing'
import { push } from '../../../page/stack/stack'
import { formatRupiah } from '../../../shared/money'
import type { KitInvoice } from '../kit-invoices'
import type { BillReminderItem } from '../reminders'
import { BILL_ROW_HEIGHT, BillRow } from './bill-row'
import { PaymentPage } from './payment-page'

type Unpaid = Answer<'bills', 'unpaid'>

/** Money that is still owed: whom to remind today, then every open bill by how late it is. */
export function UnpaidRemindersScreen() {
  // `total` and the buckets come ready from the answer; nothing is summed or sorted here.
  const { reminders, isShared, total, buckets, noBillText } = useAnswer('bills', 'unpaid')
  return (
    <PageFrame title="Belum bayar & pengingat" testId="unpaid-list">
      <Reminders reminders={reminders} isShared={isShared} />
      <SectionHeader title={`Belum bayar · ${formatRupiah(total)}`} />
      {buckets.length === 0 && <EmptyStateText text={noBillText} />}
      {buckets.map(({ code, label, bills }) => (
        <Bucket key={code} label={`${label} (${bills.length})`} bills={bills} />
      ))}
    </PageFrame>
  )
}

function Reminders({ reminders, isShared }: Pick<Unpaid, 'reminders' | 'isShared'>) {
  const markSent = useAction('bills', 'markReminderSent')
  // The line goes by invoice, while the list below adds `stepDays` to its keys, which keeps two
  // steps of one invoice apart.
  const [next, letOthersPass] = useNextInLine(reminders, ({ invoiceId }) => invoiceId)
  const send = useTask(async (reminder: BillReminderItem) => {
    const { invoiceId, stepDays } = reminder
    // The text is asked for at the moment of sending. The same text is then stored with the mark,
    // so the record matches what the chat was opened with.
    const { phone, text } = await ask('bills', 'reminderMessage', invoiceId)
    // Three ways out: an opened chat is marked as sent; without a phone number the reminder lets
    // the others go first, so it doesn't hold up the line; with a number but no opened chat
    // nothing changes and it can be tried again.
    if (await openWhatsAppChat(phone, text)) await markSent({ invoiceId, stepDays, message: text })
    else if (!phone) letOthersPass(reminder)
  })
  return (
    <>
      <SectionHeader title={`Hari ini perlu diingatkan (${reminders.length})`} />
      {next ? (
        <>
          <Button
            variant="filled"
            icon={<ChatIcon />}
            onClick={() => send(next)}
            busy={send.busy}
            testId="remind-next"
          >
            Kirim berikutnya: {next.title}
          </Button>
          <LongList
            items={reminders}
            keyOf={({ invoiceId, stepDays }) => `${invoiceId} ${stepDays}`}
            row={reminder => <ReminderRow reminder={reminder} onSend={() => send(reminder)} />}
            label="Perlu diingatkan"
          />
        </>
      ) : (
        <EmptyStateText text="Tidak ada pengingat hari ini." />
      )}
      <Note>
        Dikirim satu per satu dari WhatsApp HP ini.{isShared && ' HP lain melewati yang sudah dikirim.'}
      </Note>
    </>
  )
}

function ReminderRow({ reminder, onSend }: { reminder: BillReminderItem; onSend: () => void }) {
  const { title, subtitle, credit, invoiceId } = reminder
  // Opens the payment of this one bill with credit as the first method. The row can be tapped for
  // it just when there is credit, while the chat button is there either way.
  const payFromCredit = () =>
    push<true>(close => <PaymentPage start={{ invoiceId }} fromCredit close={close} />)
  return (
    <ListRow
      icon={<BellIcon />}
      title={title}
      detail={subtitle}
      wholeDetail
      onClick={credit > 0 ? payFromCredit : undefined}
      action={<IconButton icon={<ChatIcon />} onClick={onSend} label={`Kirim WA ke ${title}`} />}
      testId={`remind-${title}-${subtitle}`}
    >
      {credit > 0 && (
        <Text size="small" tone="warning">
          Ada saldo {formatRupiah(credit)}: pakai dulu
        </Text>
      )}
    </ListRow>
  )
}

/**
 * Outside the component, so it is the same function at each render and for each bucket.
 */
const row = (bill: KitInvoice) => <BillRow bill={bill} showPeriod />

function Bucket({ label, bills }: { label: string; bills: readonly KitInvoice[] }) {
  return (
    <>
      <Heading size="small" level={3}>
        {label}
      </Heading>
      <LongList items={bills} keyOf={({ id }) => id} row={row} rowHeight={BILL_ROW_HEIGHT} label={label} />
    </>
  )
}
