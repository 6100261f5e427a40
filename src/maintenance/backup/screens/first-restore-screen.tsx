/*
 * Offers a single button that picks a backup file and passes it to the same restore flow as the
 * backup screen, without a list, since there are no books here yet.
 */
import RestoreIcon from 'icon:settings_backup_restore'
import { Button } from '../../../page/buttons/button'
import { PageFrame } from '../../../page/frame/frame'
import { EmptyState } from '../../../page/rows/empty-state'
import { useRestore } from './restore-flow'

/** On a phone that holds no group yet. */
export function FirstRestoreScreen() {
  // Allowed without asking: a phone without a group has nobody whose PIN could be required.
  const restore = useRestore(true)
  return (
    <PageFrame title="Pulihkan dari file" maxWidth={520}>
      <EmptyState
        icon={<RestoreIcon />}
        text='Simpan file backup dari HP lama di HP ini, lalu pilih di sini. Namanya berawalan "lumeka-". Setelah itu pengurus masuk dengan PIN seperti biasa.'
      >
        <Button
          variant="filled"
          busy={restore.busy}
          onClick={restore.fromPickedFile}
          testId="backup-from-file"
        >
          Pilih file backup
        </Button>
      </EmptyState>
    </PageFrame>
  )
}
