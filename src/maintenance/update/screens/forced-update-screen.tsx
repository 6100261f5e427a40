/*
 * Fills the page with a notice that the installed version is no longer supported, and offers the
 * ways on from there. It neither downloads nor installs anything itself: the first button pushes
 * the update screen with `autoStart`, so the work begins there without a second tap, and the
 * second pushes the backup screen. The texts come from the `update` answer and from the app's
 * identity.
 */
import BackupIcon from 'icon:backup'
import ChatIcon from 'icon:chat'
import DownloadIcon from 'icon:download'
import UpdateIcon from 'icon:system_update_alt'
import { Button } from '../../../page/buttons/button'
import { useAnswer } from '../../../page/door'
import { PageFrame } from '../../../page/frame/frame'
import { Card, Emblem, Stack } from '../../../page/layout/stacks'
import { Heading, Text } from '../../../page/layout/text'
import { openWhatsAppChat } from '../../../page/sharing'
import { push } from '../../../page/stack/stack'
import { AppIdentity } from '../../../shared/identity'
import { BackupScreen } from '../../backup/screens/backup-screen'
import styles from './forced-update-screen.module.css'
import { UpdateScreen } from './update-screen'

/** Stands in place of the whole program while its version may no longer be used. */
export function ForcedUpdateScreen() {
  // `release` can be absent. The sentence then says "versi terbaru" in place of a number, and the
  // card with notes is left out.
  const { installed, release } = useAnswer('update', 'page')
  const { supportWhatsApp, displayName } = AppIdentity.current
  // Runs only where `supportWhatsApp` is set, because the button that calls it is rendered under
  // that same condition.
  const contactSeller = () =>
    openWhatsAppChat(supportWhatsApp, `Halo, aplikasi ${displayName} saya perlu diperbarui.`)
  // Handed to the frame as its `bottom`, apart from the notice, which is the frame's content.
  const ways = (
    <Stack gap="small">
      <Button
        variant="filled"
        icon={<DownloadIcon />}
        onClick={() => push(() => <UpdateScreen autoStart />)}
        testId="update-now"
      >
        Perbarui sekarang
      </Button>
      <Button icon={<BackupIcon />} onClick={() => push(() => <BackupScreen />)} testId="update-backup">
        Backup & bagikan data
      </Button>
      {supportWhatsApp && (
        <Button variant="text" icon={<ChatIcon />} onClick={contactSeller} testId="update-contact">
          Hubungi penjual
        </Button>
      )}
    </Stack>
  )
  return (
    <PageFrame header={null} bottom={ways} maxWidth={520} testId="update-forced">
      <div className={styles.middle}>
        <Stack centered>
          <Emblem icon={<UpdateIcon />} />
          <Heading level={1} size="large">
            Aplikasi perlu diperbarui
          </Heading>
          <Text centered>
            {`Versi di HP ini (${installed}) sudah tidak didukung. Perbarui ke versi ${release?.version ?? 'terbaru'} agar aplikasi bisa dipakai lagi.\n\n`}
            Data di HP tetap aman. Bila ingin, buat backup dulu dan simpan ke Google Drive atau WhatsApp.
          </Text>
          {release?.notes && (
            <Card>
              <Text>{release.notes}</Text>
            </Card>
          )}
        </Stack>
      </div>
    </PageFrame>
  )
}
