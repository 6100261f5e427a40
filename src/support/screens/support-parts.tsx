/*
 * Holds the texts and small parts that the support screens share, above all the way into the
 * WhatsApp chat. Whether a chat is offered depends on the number in the app's identity.
 */
import ChatIcon from 'icon:chat'
import ClockIcon from 'icon:schedule'
import { Button } from '../../page/buttons/button'
import { Beside } from '../../page/layout/stacks'
import { Note } from '../../page/layout/text'
import { openAddress } from '../../page/sharing'
import { AppIdentity } from '../../shared/identity'
import { supportChatLink, supportChatText } from '../../shared/support-texts'

export const REPORT_INVITATION = 'Ceritakan apa yang terjadi. Tim Lumeka akan membalas di sini.'

/** Where there is no server for it. */
export const CANT_REPORT = 'Laporan tidak bisa dikirim dari sini.'
export const COPY_REPORT = 'Foto layarnya atau tekan Salin, lalu kirim ke tim Lumeka.'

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

/**
 * Without a number the expression yields the empty string, which React draws as nothing, so
 * screens can place the button without a check of their own.
 */
export const SupportChatButton = ({ ticketNumber }: { ticketNumber?: string }) =>
  supportWhatsAppNumber() && (
    <Button
      variant="text"
      icon={<ChatIcon />}
      onClick={() => openSupportChat(ticketNumber)}
      testId="support-wa"
    >
      Chat WhatsApp tim Lumeka
    </Button>
  )

/**
 * The ticket number goes into the prepared text; without one the chat opens with the general text.
 * The last argument is the message for an address that can't be opened.
 */
export const openSupportChat = (ticketNumber?: string) =>
  openAddress(supportChatLink(supportChatText(ticketNumber)), 'WhatsApp tidak bisa dibuka')
