/*
 * Shows the ways to get help: writing a report, reading earlier ones and chatting on WhatsApp. One
 * answer, the tickets with their barrier, decides what is offered. With a barrier the first row
 * leads to technical information to copy instead of a form to send, though it calls the same
 * `reportProblem`, which makes that choice itself.
 */
import ChatIcon from 'icon:chat'
import InboxIcon from 'icon:inbox'
import ProblemIcon from 'icon:report'
import { useAnswer } from '../../page/door'
import { PageFrame } from '../../page/frame/frame'
import { BarrierNotice } from '../../page/rows/barrier-notice'
import { ListRow } from '../../page/rows/list-row'
import { RowGroup } from '../../page/rows/row-group'
import { push } from '../../page/stack/stack'
import { normalizePhoneNational } from '../../shared/phones'
import { reportProblem } from './problem-report-form-screen'
import { ProblemReportsScreen } from './problem-reports-screen'
import {
  CANT_REPORT,
  COPY_REPORT,
  openSupportChat,
  REPORT_INVITATION,
  SupportTeamHoursNote,
  supportWhatsAppNumber,
} from './support-parts'

export function HelpScreen() {
  // Earlier reports stay reachable behind a barrier: their row goes only when there is a barrier
  // and no ticket at all.
  const { tickets, barrier } = useAnswer('support', 'tickets')
  const unread = tickets.filter(({ isUnread }) => isUnread).length
  // Unread replies win over the total: of 5 reports with 2 unread the row says "2 balasan baru
  // dari tim", with none unread "5 laporan".
  const count = unread > 0 ? `${unread} balasan baru dari tim` : `${tickets.length} laporan`
  return (
    <PageFrame title="Bantuan" maxWidth={760} testId="support-help">
      {barrier && <BarrierNotice barrier={barrier} title={CANT_REPORT} />}
      <RowGroup>
        <ListRow
          icon={<ProblemIcon />}
          title={barrier ? 'Info teknis' : 'Lapor kendala'}
          detail={barrier ? COPY_REPORT : REPORT_INVITATION}
          wholeDetail
          onClick={() => reportProblem('help')}
          testId="support-help-report"
        />
        {(!barrier || tickets.length > 0) && (
          <ListRow
            icon={<InboxIcon />}
            title="Laporan saya"
            detail={tickets.length === 0 ? 'Belum ada laporan.' : count}
            onClick={() => push(() => <ProblemReportsScreen />)}
            testId="support-help-list"
          />
        )}
        {supportWhatsAppNumber() && (
          <ListRow
            icon={<ChatIcon />}
            title="Chat WhatsApp tim Lumeka"
            detail={normalizePhoneNational(supportWhatsAppNumber())}
            onClick={() => openSupportChat()}
            testId="support-help-wa"
          />
        )}
      </RowGroup>
      {(!barrier || supportWhatsAppNumber()) && <SupportTeamHoursNote />}
    </PageFrame>
  )
}
