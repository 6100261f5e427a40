import type { NamedFile } from '../documents/named-file'
import { openLink, saveFile, share } from '../platform/share'
import { newInvalidError } from '../shared/errors'
import { whatsAppChatUri } from '../shared/phones'
import { copyText } from './clipboard'
import { runWithFeedback } from './feedback'
import { showErrorSnackbar, showInfoSnackbar } from './messages/messages'
import { withinTap } from './tap'

/** Answers whether the person passed the text on. Where there is no share sheet, the text is copied. */
export async function shareText(text: string, subject?: string): Promise<boolean> {
  const end = await withinTap(() => share({ text, title: subject }), 'Teks siap dibagikan', 'Bagikan')
  if (end === 'impossible' || end === 'refused')
    await copyText(text, 'Teks tersalin. Tempel di aplikasi tujuan.')
  return end === 'shared'
}

/**
 * Opens a chat with the message already typed; without a phone number the person chooses whom to send it to.
 * Answers whether it opened: only then may something be marked as sent.
 */
export async function openWhatsAppChat(phone: string | null | undefined, message: string): Promise<boolean> {
  if (!phone?.trim()) return shareText(message)
  const open = async () => (openLink(whatsAppChatUri(phone, message)) ? 'opened' : 'refused')
  const end = await withinTap(open, 'Pesan siap dikirim', 'Buka WhatsApp')
  if (end === 'refused') sayNotOpened('WhatsApp tidak bisa dibuka')
  return end === 'opened'
}

/** Opens a web page or a "tel:" address outside of the program, right after a tap. */
export function openAddress(address: string, failure = 'Browser tidak bisa dibuka'): void {
  if (!openLink(address)) sayNotOpened(failure)
}

/** As an error it is said at once, not behind what was said before. */
const sayNotOpened = (failure: string) => showErrorSnackbar(newInvalidError(failure))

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
  const file = new File([content], name, { type: content.type })
  const open = () => share({ files: [file], title: subject })
  const end = await withinTap(open, 'Berkas siap dibagikan', 'Bagikan', name)
  if (end === 'shared' || end === 'left') return
  saveFile(file)
  showInfoSnackbar(`${name} disimpan di unduhan`)
}
