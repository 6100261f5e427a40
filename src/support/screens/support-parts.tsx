import ClockIcon from 'icon:schedule'
import { Beside } from '../../page/layout/stacks'
import { Note } from '../../page/layout/text'
import { openAddress } from '../../page/sharing'
import { AppIdentity } from '../../shared/identity'
import { supportChatLink, supportChatText } from '../../shared/support-texts'

export const REPORT_INVITATION = 'Ceritakan apa yang terjadi. Tim Lumeka akan membalas di sini.'

export const SupportTeamHoursNote = () => (
  <Beside start={<ClockIcon />} testId="support-team-hours">
    <Note>
      Tim kami membalas Senin sampai Sabtu, 08.00 sampai 20.00 WIB. Laporan di luar jam itu dibalas di hari
      kerja berikutnya.
    </Note>
  </Beside>
)

/** Empty where the build names none: then no chat is offered. */
export const supportWhatsAppNumber = (): string => AppIdentity.current.supportWhatsApp

export const openSupportChat = (ticketNumber?: string) =>
  openAddress(supportChatLink(supportChatText(ticketNumber)), 'WhatsApp tidak bisa dibuka')
