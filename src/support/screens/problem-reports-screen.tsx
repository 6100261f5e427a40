/*
 * Lists the reports with their state and leads to each one or to a new form. The list comes from
 * the `tickets` answer, while `reload` is a separate action, run once when the page opens and
 * again on refresh. Rows are drawn from what is there, so the page doesn't wait for the reload.
 */
import AddIcon from 'icon:add'
import TicketIcon from 'icon:confirmation_number'
import ClockIcon from 'icon:schedule'
import { useEffect } from 'react'
import { type Answer, useAction, useAnswer } from '../../page/door'
import { FloatingButton } from '../../page/frame/bottom-areas'
import { PageFrame } from '../../page/frame/frame'
import { EmptyStateText } from '../../page/rows/empty-state'
import { ListRow } from '../../page/rows/list-row'
import { RowGroup } from '../../page/rows/row-group'
import { StatusChip } from '../../page/rows/status-chip'
import { ticketCategoryLabel, ticketStatusLabel } from '../../shared/labels/support'
import { formatTicketTime } from '../../shared/support-texts'
import { reportProblem } from './problem-report-form-screen'
import { SupportTeamHoursNote } from './support-parts'
import { openTicket } from './support-ticket-screen'

export function ProblemReportsScreen() {
  // The barrier just hides the note on answering hours here; the reports themselves are still
  // shown.
  const { tickets, barrier } = useAnswer('support', 'tickets')
  const reload = useAction('support', 'reload')
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page opens
  useEffect(() => void reload(), [])
  return (
    <PageFrame
      title="Laporan saya"
      maxWidth={760}
      onRefresh={reload}
      floating={
        <FloatingButton
          icon={<AddIcon />}
          label="Lapor kendala"
          onClick={() => reportProblem('support_list')}
          testId="support-new"
        />
      }
    >
      {!barrier && <SupportTeamHoursNote />}
      {tickets.length === 0 ? (
        <EmptyStateText text="Belum ada laporan." testId="support-empty" />
      ) : (
        <RowGroup>
          {tickets.map(ticket => (
            <TicketRow key={ticket.number ?? ticket.clientId} {...ticket} />
          ))}
        </RowGroup>
      )}
    </PageFrame>
  )
}

/**
 * A report without a number is known by its client id, in the row's key, its test id and on
 * opening. Its title is then the label for PENDING, and a clock replaces the ticket icon.
 */
function TicketRow({
  number,
  clientId,
  category,
  status,
  lastReplyAt,
  error,
  isUnread,
}: Answer<'support', 'tickets'>['tickets'][number]) {
  // Parts that don't apply are falsy and get filtered out before joining. A report without reply
  // or error reads "category · status"; a reply adds "dibalas" with its time, an error "Gagal
  // dikirim" at the end.
  const parts = [
    ticketCategoryLabel(category),
    ticketStatusLabel(status),
    lastReplyAt && `dibalas ${formatTicketTime(lastReplyAt)}`,
    error && 'Gagal dikirim',
  ]
  return (
    <ListRow
      icon={number ? <TicketIcon /> : <ClockIcon />}
      title={number ?? ticketStatusLabel('PENDING')}
      detail={parts.filter(Boolean).join(' · ')}
      wholeDetail
      trailing={
        isUnread ? <StatusChip label="Baru" tone="info" testId={`support-unread-${number}`} /> : undefined
      }
      onClick={() => openTicket(number ?? clientId)}
      testId={`support-row-${number ?? clientId}`}
    />
  )
}
