import type { NamedFile } from '../documents/named-file'
import { openLink, saveFile, share } from '../platform/share'
import { newInvalidError } from '../shared/errors'
import { whatsAppChatUri } from '../shared/phones'
import { copyText } from './clipboard'
import { confirmDialog } from './dialogs/dialogs'
import { runWithFeedback } from './feedback'
import { showErrorSnackbar, showInfoSnackbar } from './messages/messages'

/** Browsers open other programs only shortly after a tap. When the work before took too long, asks for a new one. */
const tapIsOver = () => navigator.userActivation?.isActive === false

/** Answers whether the person passed the text on. Where there is no share sheet, the text is copied. */
export async function shareText(text: string, subject?: string): Promise<boolean> {
  if (tapIsOver() && !(await confirmDialog('Teks siap dibagikan', 'Bagikan'))) return false
  const end = await share({ text, title: subject })
  if (end === 'impossible') await copyText(text, 'Teks tersalin. Tempel di aplikasi tujuan.')
  return end === 'shared'
}

/**
 * Opens a chat with the message already typed; without a phone number the person chooses whom to send it to.
 * Answers whether it opened: only then may something be marked as sent.
 */
export async function openWhatsAppChat(phone: string | null | undefined, message: string): Promise<boolean> {
  if (!phone?.trim()) return shareText(message)
  if (tapIsOver() && !(await confirmDialog('Pesan siap dikirim', 'Buka WhatsApp'))) return false
  return openAddress(whatsAppChatUri(phone, message), 'WhatsApp tidak bisa dibuka')
}

/** Opens a web page or a "tel:" address outside of the program. Answers whether it opened. */
export function openAddress(address: string, failure = 'Browser tidak bisa dibuka'): boolean {
  const opened = openLink(address)
  if (!opened) showErrorSnackbar(newInvalidError(failure)) // at once, not behind what was said before
  return opened
}

/** Builds a file and shares it; where the share sheet doesn't take it, it goes to the downloads. */
export async function shareGeneratedFile(
  fileName: string,
  build: () => Promise<BlobPart>,
  subject: string,
  mimeType = 'application/pdf',
): Promise<void> {
  const content = await runWithFeedback(build)
  if (content !== undefined)
    await shareFile({ name: fileName, content: new Blob([content], { type: mimeType }) }, subject)
}

/** The same for a file that is there already. */
export async function shareFile({ name, content }: NamedFile, subject: string): Promise<void> {
  if (tapIsOver() && !(await confirmDialog('Berkas siap dibagikan', 'Bagikan', { body: name }))) return
  const file = new File([content], name, { type: content.type })
  if ((await share({ files: [file], title: subject })) !== 'impossible') return
  saveFile(file)
  showInfoSnackbar(`${name} disimpan di unduhan`)
}
