/*
 * Offers two ways to bring the books to this phone: joining with a code or restoring from a file.
 * The page itself moves no data and only leads to the screen that does. Joining takes this page's
 * place, while restoring is stacked on top of it, so going back from there returns to this choice.
 */
import JoinIcon from 'icon:person_add'
import RestoreIcon from 'icon:settings_backup_restore'
import { FirstRestoreScreen } from '../../../../maintenance/backup/screens/first-restore-screen'
import { useAnswer } from '../../../../page/door'
import { PageFrame } from '../../../../page/frame/frame'
import { Text } from '../../../../page/layout/text'
import { ListRow } from '../../../../page/rows/list-row'
import { RowGroup } from '../../../../page/rows/row-group'
import { push, replace } from '../../../../page/stack/stack'
import { JoinStoreScreen } from '../../../../sync/screens/join-store-screen'

/** How the books get onto the phone of the officer who takes them over. */
export const HandoverReceiveScreen = () => {
  // A join that has a `barrier` hides the row for joining, so a second one isn't begun from here.
  // Restoring from a file stays on offer either way.
  const canJoin = !useAnswer('sync', 'joinProgress').barrier
  return (
    <PageFrame title="Terima serah terima pengurus">
      <Text>
        Minta dulu pengurus lama membuatkan akun untuk Anda di Pengaturan, Akun masuk & PIN. Setelah itu
        pindahkan buku kas dari HP-nya ke HP ini, lalu baca laporannya di Pengaturan, Pengurus. Persetujuan
        dicentang oleh pemilik akun.
      </Text>
      <RowGroup>
        {canJoin && (
          <ListRow
            icon={<JoinIcon />}
            title="Gabung dengan kode"
            detail="Minta kodenya kepada pengurus lama, dari Pengaturan, Sinkronisasi. Perlu internet."
            wholeDetail
            // In this page's place: the welcome below shows how far the joining has come.
            onClick={() => replace<void>(close => <JoinStoreScreen close={close} />)}
            testId="handover-receive-join"
          />
        )}
        <ListRow
          icon={<RestoreIcon />}
          title="Pulihkan dari file"
          detail="Minta pengurus lama mengirim file dari Pengaturan, Cadangan. Sesudah itu catat hanya di HP ini."
          wholeDetail
          onClick={() => push(() => <FirstRestoreScreen />)}
          testId="handover-receive-restore"
        />
      </RowGroup>
    </PageFrame>
  )
}
