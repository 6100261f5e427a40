/*
 * Lists the backups on this phone and lets people make, share and restore them. What is shown and
 * allowed comes from the single answer "page", while the work runs through actions and tasks that
 * also tell the buttons when they are busy. Sharing goes through the approval hook and then
 * shareBackup, restoring through useRestore, whether from a listed name or a picked file. Where
 * files can't leave the browser, a notice takes the place of making, sharing and exporting, but
 * restoring remains.
 */
import FileIcon from 'icon:description'
import MoreIcon from 'icon:more_vert'
import SaveIcon from 'icon:save'
import RestoreIcon from 'icon:settings_backup_restore'
import ShareIcon from 'icon:share'
import type { ApprovalCredentials } from '../../../access/approvals'
import { ExportSection } from '../../../documents/export/screens/export-section'
import { ImportSettingsTile } from '../../../documents/imports/screens/import-settings-tile'
import { Button } from '../../../page/buttons/button'
import { filesCanLeave } from '../../../page/device'
import { chooseFromSheet } from '../../../page/dialogs/sheets'
import { ask, useAction, useAnswer } from '../../../page/door'
import { useTask } from '../../../page/feedback'
import { PageFrame } from '../../../page/frame/frame'
import { Columns } from '../../../page/layout/stacks'
import { Text } from '../../../page/layout/text'
import { ListRow } from '../../../page/rows/list-row'
import { NoticeCard } from '../../../page/rows/notice-card'
import { RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { shareFile } from '../../../page/sharing'
import { formatShortDateTime } from '../../../shared/dates'
import { AppIdentity } from '../../../shared/identity'
import { useBackupApproval } from './backup-approval'
import { OpenInBrowserNotice } from './open-in-browser-notice'
import { useRestore } from './restore-flow'

export function BackupScreen() {
  const { files, lastBackupAt, canShare, canRestore, canImport, mayBeCleared, isSample } = useAnswer(
    'backup',
    'page',
  )
  const make = useAction('backup', 'make', { done: 'Backup dibuat' })
  const restore = useRestore(canRestore, isSample)
  // Whoever lacks canShare is not turned away but asked for the PIN of somebody who has the right.
  const withApproval = useBackupApproval(canShare, 'File backup berisi semua data kelompok.')
  const share = useTask(shareBackup)
  const canLeave = filesCanLeave()

  async function openMenu(name: string) {
    const choice = await chooseFromSheet(name, [
      ...(canLeave ? [shareChoice] : []),
      { value: 'restore', label: 'Pulihkan', icon: <RestoreIcon />, testId: 'backup-restore' },
    ])
    // The approval travels on to the request for the file, which is refused without it if the user
    // lacks the right. Any other choice, or none, does nothing.
    if (choice === 'share') await withApproval(approval => share(name, approval))
    if (choice === 'restore') await restore.from(name)
  }

  // Export needs both the right to share and a browser that lets files out. The rows are disabled
  // during a restore, so no second one starts from them. Sizes are rounded: 1,536,000 bytes show
  // as 1500 KB, and less than 512 bytes as 0 KB.
  return (
    <PageFrame title="Backup & pulihkan" testId="backup">
      {canLeave ? (
        <>
          <Text>
            Backup otomatis sekali sehari (14 terakhir disimpan di HP). Bagikan file backup ke Google Drive /
            WhatsApp secara rutin agar data aman bila HP hilang atau rusak.
            {lastBackupAt && `\nTerakhir: ${formatShortDateTime(lastBackupAt)}`}
          </Text>
          <NoticeCard tone="warning" testId="backup-not-kept">
            {mayBeCleared &&
              'Bila memori HP hampir penuh, peramban ini bisa menghapus data kelompok beserta semua backup di HP ini. '}
            Menghapus data browser juga menghapus catatan kelompok dan semua backup di HP ini.
          </NoticeCard>
        </>
      ) : (
        <OpenInBrowserNotice />
      )}
      <Columns least={240}>
        {canLeave && (
          <Button variant="filled" icon={<SaveIcon />} busy={make.busy} onClick={make} testId="backup-now">
            Backup sekarang
          </Button>
        )}
        <Button
          icon={<RestoreIcon />}
          busy={restore.busy}
          onClick={restore.fromPickedFile}
          testId="backup-from-file"
        >
          Pulihkan dari file
        </Button>
      </Columns>
      {files.length > 0 && (
        <>
          <SectionHeader title="File backup di HP ini" />
          <RowGroup>
            {files.map(({ name, size }) => (
              <ListRow
                key={name}
                icon={<FileIcon />}
                title={name}
                detail={`${Math.round(size / 1024)} KB`}
                trailing={<MoreIcon />}
                disabled={restore.busy}
                onClick={() => openMenu(name)}
                testId="backup-file"
              />
            ))}
          </RowGroup>
        </>
      )}
      {canShare && canLeave && <ExportSection />}
      {canImport && <ImportSettingsTile />}
    </PageFrame>
  )
}

/**
 * As a constant its value keeps the literal type "share", which openMenu compares with.
 */
const shareChoice = {
  value: 'share',
  label: 'Bagikan file',
  icon: <ShareIcon />,
  testId: 'backup-share',
} as const

async function shareBackup(name: string, approval?: ApprovalCredentials): Promise<void> {
  // Fetches the same backup in two forms, as it is and packed. A restore from a picked file takes
  // either.
  const { plain, packed } = await ask('backup', 'file', name, approval)
  await shareFile(plain, `Backup ${AppIdentity.current.displayName}`, packed)
}
