/*
 * Shows one report as a conversation and lets its writer answer, close, reopen or discard it. The
 * page reads the ticket by its key, and the actions change it from there; the page's own result
 * just says whether a new report is wanted. What stands below the messages follows from the number
 * and the status. This file and the report form import each other, which works because each uses
 * the other inside functions and not while loading.
 */
import SendIcon from 'icon:send'
import { useEffect, useState } from 'react'
import { Button, ButtonRow } from '../../page/buttons/button'
import { useAction, useAnswer } from '../../page/door'
import { TextField } from '../../page/fields/text-field'
import { MainAction } from '../../page/frame/bottom-areas'
import { PageFrame } from '../../page/frame/frame'
import { Beside } from '../../page/layout/stacks'
import { Note, Text } from '../../page/layout/text'
import { EmptyStateText } from '../../page/rows/empty-state'
import { NoticeCard } from '../../page/rows/notice-card'
import { ProgressBar } from '../../page/rows/progress-bar'
import { StatusChip } from '../../page/rows/status-chip'
import { type Close, push } from '../../page/stack/stack'
import { ticketCategoryLabel, ticketLimits, ticketStatusLabel } from '../../shared/labels/support'
import { formatTicketTime } from '../../shared/support-texts'
import type { SupportTicket, TicketMessage } from '../tickets/tickets'
import { reportProblem } from './problem-report-form-screen'
import { SupportChatButton } from './support-parts'
import styles from './support-ticket-screen.module.css'

/** By its number, or by its client id while it has none. A notification may name one that the phone doesn't have yet. */
export async function openTicket(key: string, { fromNotification = false } = {}): Promise<void> {
  // True comes only from the button for a new report. Discarding closes without a value, so no
  // form follows.
  const wantsNewReport = await push<boolean>(close => (
    <SupportTicketScreen ticketKey={key} fromNotification={fromNotification} close={close} />
  ))
  // Not awaited: `openTicket` is finished once the form has been asked for.
  if (wantsNewReport) reportProblem('support_ticket')
}

interface TicketProps {
  ticketKey: string
  fromNotification: boolean
  close: Close<boolean>
}

function SupportTicketScreen({ ticketKey, fromNotification, close }: TicketProps) {
  // Empty while the phone has no report under this key, so the hooks below must cope without a
  // ticket.
  const ticket = useAnswer('support', 'ticket', ticketKey)
  const reload = useAction('support', 'reload')
  // Runs on opening and whenever the number of messages changes: from 3 to 4 marks the report
  // again, a new status alone doesn't. While the ticket is missing the number is undefined, so its
  // arrival counts as a change too.
  const markSeen = useAction('support', 'markSeen').everyTime
  // The page closes once the report is discarded, since there is nothing left to show under its
  // key.
  const discard = useAction('support', 'discard', { then: () => close() })
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page opens
  useEffect(() => void (fromNotification && reload()), [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever more is on screen
  useEffect(() => void markSeen(ticketKey), [ticket?.messages.length])
  // Only a notification starts a reload here, so a missing report opened in another way shows the
  // empty text and no progress.
  if (!ticket)
    return (
      <PageFrame title="Lapor kendala">
        {reload.busy ? (
          <ProgressBar done={0} label="Memuat laporan…" />
        ) : (
          <EmptyStateText text="Belum ada laporan." />
        )}
      </PageFrame>
    )
  // Without a number there is neither a reply field nor a button to close or reopen, since those
  // actions name the report by its number. An error brings the button to discard it, which goes by
  // `ticketKey` and so works for unsent reports too.
  const { number, category, status, error, messages } = ticket
  return (
    <PageFrame title={number ?? ticketStatusLabel('PENDING')} maxWidth={760} testId="support-ticket">
      <Beside
        end={
          <StatusChip
            label={ticketStatusLabel(status)}
            tone={status === 'IN_PROGRESS' ? 'info' : 'neutral'}
            testId="support-status"
          />
        }
      >
        <Text strong>{ticketCategoryLabel(category)}</Text>
      </Beside>
      {error && (
        <NoticeCard
          tone="error"
          action={
            <Button destructive onClick={() => discard(ticketKey)} testId="support-discard">
              Hapus laporan ini
            </Button>
          }
        >
          Laporan ini tidak bisa dikirim: {error}
        </NoticeCard>
      )}
      {messages.map((message, place) => (
        <Bubble key={place} {...message} />
      ))}
      {number &&
        (status === 'DONE' ? (
          <Solved {...ticket} number={number} onNewReport={() => close(true)} />
        ) : (
          <Reply number={number} />
        ))}
      <SupportChatButton ticketNumber={number} />
    </PageFrame>
  )
}

/**
 * The last line shows one state: an error goes before waiting, and waiting before the time. A
 * message with none of them gets an empty note.
 */
const Bubble = ({ fromTeam, text, attachments, pending, error, at }: TicketMessage) => (
  <div className={styles.bubble} data-own={!fromTeam}>
    <Text size="small" strong>
      {fromTeam ? 'Tim Lumeka' : 'Anda'}
    </Text>
    <Text>{text}</Text>
    {attachments.length > 0 && (
      <Note>
        {attachments.length} {pictureState(attachments)}
      </Note>
    )}
    {error ? (
      <Text size="small" tone="error">
        Gagal dikirim: {error}
      </Text>
    ) : (
      <Note>{pending ? ticketStatusLabel('PENDING') : at && formatTicketTime(at)}</Note>
    )}
  </div>
)

/**
 * One removed picture decides for all: of 3 with one removed the bubble says "3 gambar (sudah
 * dihapus)". Otherwise a single one not uploaded is enough for waiting: "2 gambar menunggu
 * dikirim". An empty list would pass as sent, so the caller asks only when there are pictures.
 */
function pictureState(attachments: TicketMessage['attachments']): string {
  if (attachments.some(({ removed }) => removed)) return 'gambar (sudah dihapus)'
  return attachments.every(({ uploaded }) => uploaded) ? 'gambar terkirim' : 'gambar menunggu dikirim'
}

/**
 * While one of the two actions runs, the other's button is disabled, so a reply and the closing of
 * the report don't cross.
 */
function Reply({ number }: { number: string }) {
  const [text, setText] = useState('')
  // The field is emptied when the reply is through and not at the tap, so the text isn't lost if
  // sending fails.
  const reply = useAction('support', 'reply', { then: () => setText('') })
  const changeState = useAction('support', 'changeState')
  return (
    <>
      <TextField
        label="Tulis balasan"
        value={text}
        onChange={setText}
        lines={2}
        maxLength={ticketLimits.letters}
        testId="support-reply"
      />
      <ButtonRow>
        <Button
          disabled={reply.busy}
          busy={changeState.busy}
          onClick={() => changeState(number, 'close')}
          testId="support-close"
        >
          Masalah sudah beres
        </Button>
        <MainAction
          icon={<SendIcon />}
          disabled={changeState.busy}
          busy={reply.busy}
          onClick={() => reply(number, text)}
          testId="support-reply-send"
        >
          Balas
        </MainAction>
      </ButtonRow>
    </>
  )
}

/**
 * `number` is passed on its own after the spread ticket, because there it may be missing while
 * `changeState` needs a string. A report that can't be reopened offers a new one instead, which
 * closes this page with true and lets `openTicket` bring up the form.
 */
function Solved({
  number,
  canReopen,
  onNewReport,
}: Pick<SupportTicket, 'canReopen'> & { number: string; onNewReport: () => void }) {
  const changeState = useAction('support', 'changeState')
  return (
    <>
      <Text>Masalah ditandai beres.</Text>
      {canReopen ? (
        <Button busy={changeState.busy} onClick={() => changeState(number, 'reopen')} testId="support-reopen">
          Belum beres? Buka lagi
        </Button>
      ) : (
        <Button onClick={onNewReport} testId="support-new-ticket">
          Buat laporan baru
        </Button>
      )}
    </>
  )
}
