import ChatIcon from '@mui/icons-material/ChatOutlined'
import BellIcon from '@mui/icons-material/NotificationsOutlined'
import Button from '@mui/material/Button'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import { type Answer, ask, useAction, useAnswer } from '../../../page/door'
import { useTask } from '../../../page/feedback'
import { PageFrame } from '../../../page/frame/frame'
import { EmptyStateText } from '../../../page/rows/empty-state'
import { ListRow } from '../../../page/rows/list-row'
import { LongList } from '../../../page/rows/long-list'
import { SectionHeader } from '../../../page/rows/section-header'
import { openWhatsAppChat } from '../../../page/sharing'
import { formatRupiah } from '../../../shared/money'
import type { KitInvoice } from '../kit-invoices'
import type { BillReminderItem } from '../reminders'
import { BillRow } from './bill-row'

type Unpaid = Answer<'bills', 'unpaid'>

/** Money that is still owed: whom to remind today, then every open bill by how late it is. */
export function UnpaidRemindersScreen() {
  const { reminders, total, buckets } = useAnswer('bills', 'unpaid')
  return (
    <PageFrame title="Belum bayar & pengingat" testId="unpaid-list">
      <Reminders reminders={reminders} />
      <SectionHeader title={`Belum bayar · ${formatRupiah(total)}`} />
      {buckets.length === 0 && <EmptyStateText text="Semua tagihan yang terbit sudah lunas." />}
      {buckets.map(({ code, label, bills }) => (
        <Bucket key={code} label={`${label} (${bills.length})`} bills={bills} />
      ))}
    </PageFrame>
  )
}

function Reminders({ reminders }: Pick<Unpaid, 'reminders'>) {
  const markSent = useAction('bills', 'markReminderSent')
  const send = useTask(async ({ invoiceId, stepDays }: BillReminderItem) => {
    const { phone, text } = await ask('bills', 'reminderMessage', invoiceId)
    if (await openWhatsAppChat(phone, text)) await markSent({ invoiceId, stepDays, message: text })
  })
  const next = reminders.at(0)
  return (
    <>
      <SectionHeader title={`Hari ini perlu diingatkan (${reminders.length})`} />
      {next ? (
        <>
          <Button
            variant="contained"
            startIcon={<ChatIcon />}
            onClick={() => send(next)}
            loading={send.busy}
            data-testid="remind-next"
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
      <Typography variant="body2" color="textSecondary">
        Dikirim satu per satu dari WhatsApp HP ini. HP lain melewati yang sudah dikirim.
      </Typography>
    </>
  )
}

function ReminderRow({ reminder, onSend }: { reminder: BillReminderItem; onSend: () => void }) {
  const { title, subtitle } = reminder
  return (
    <ListRow
      icon={<BellIcon />}
      title={title}
      detail={subtitle}
      action={
        <IconButton onClick={onSend} aria-label={`Kirim WA ke ${title}`} title="Kirim WA">
          <ChatIcon />
        </IconButton>
      }
      testId={`remind-${title}-${subtitle}`}
    />
  )
}

const row = (bill: KitInvoice) => <BillRow bill={bill} showPeriod />

function Bucket({ label, bills }: { label: string; bills: readonly KitInvoice[] }) {
  return (
    <>
      <Typography variant="subtitle2" component="h3">
        {label}
      </Typography>
      <LongList items={bills} keyOf={({ id }) => id} row={row} rowHeight={104} label={label} />
    </>
  )
}
