import { confirmDialog } from '../../../page/dialogs/dialogs'
import { ask } from '../../../page/door'
import { push } from '../../../page/stack/stack'
import { formatDownloadSize } from './download-size'
import { UpdateScreen } from './update-screen'

/** Whatever the answer, the version is postponed. Ends when the pages that it opened are closed. */
export async function showUpdateOfferDialog(postpone: () => Promise<unknown>): Promise<void> {
  const { release } = await ask('update', 'page')
  if (!release) return
  const size = `Ukuran unduhan ${formatDownloadSize(release.size)}. Data di HP tetap aman.`
  const agrees = await confirmDialog(`Versi baru ${release.version} tersedia`, 'Perbarui', {
    body: [release.notes, size].filter(Boolean).join('\n\n'),
    cancelLabel: 'Nanti',
  })
  await postpone()
  if (agrees) await push(() => <UpdateScreen autoStart />)
}
