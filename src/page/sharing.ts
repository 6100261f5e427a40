import type { NamedFile } from '../documents/named-file'
import { isInsideOtherApp } from '../platform/browser'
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
  if (end === 'refused') sayFailed('WhatsApp tidak bisa dibuka')
  return end === 'opened'
}

/** Opens a web page or a "tel:" address outside of the program, right after a tap. */
export function openAddress(address: string, failure = 'Browser tidak bisa dibuka'): void {
  if (!openLink(address)) sayFailed(failure)
}

/** As an error it is said at once, not behind what was said before. */
const sayFailed = (failure: string) => showErrorSnackbar(newInvalidError(failure))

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

/**
 * The same for a file that is there already. The share sheet may get another one in its place, as many take only
 * pictures, texts and PDF.
 */
export async function shareFile(file: NamedFile, subject: string, forSheet = file): Promise<void> {
  const open = () => share({ files: [asFile(forSheet)], title: subject })
  const end = await withinTap(open, 'Berkas siap dibagikan', 'Bagikan', file.name)
  if (end === 'shared' || end === 'left') return
  if (isInsideOtherApp())
    return sayFailed(
      'Program ini dibuka di dalam aplikasi lain, jadi berkas tidak bisa dibagikan atau disimpan.',
    )
  saveFile(asFile(file))
  showInfoSnackbar(`${file.name} disimpan di unduhan. Bisa dikirim dari sana.`)
}

const asFile = ({ name, content }: NamedFile) => new File([content], name, { type: content.type })
