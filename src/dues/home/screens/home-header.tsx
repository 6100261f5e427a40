/*
 * Draws the bar at the top of the home, with the demo ribbon below it. Name, user and role come in
 * with the home's answer, so the header asks for nothing itself. Its three buttons open the sync
 * page, show a short message, or bring up a sheet of choices for settings, PIN and locking.
 */
import MenuIcon from 'icon:more_vert'
import BellIcon from 'icon:notifications'
import SyncIcon from 'icon:sync'
import { ChangePinDialog } from '../../../access/screens/change-pin-dialog'
import { IconButton } from '../../../page/buttons/button'
import { chooseFromSheet } from '../../../page/dialogs/sheets'
import { type Answer, useAction } from '../../../page/door'
import { TitleBar } from '../../../page/frame/title-bar'
import { showInfoSnackbar } from '../../../page/messages/messages'
import { push } from '../../../page/stack/stack'
import { DemoRibbon } from '../../../sample/screens/demo-ribbon'
import { openSync } from '../../../sync/screens/sync-screen'
import { GroupSettingsHub } from './group-settings-hub'

/** The group's name and who is signed in, in the edition's own colour by day and by night. */
export function HomeHeader({ home: { title, userName, roleLabel } }: { home: Answer<'home', 'page'> }) {
  const lock = useAction('access', 'lock')
  // Waits for the choice from the sheet and only then acts on it, so the pages open after the
  // sheet has given its result.
  const openMenu = async () => {
    const choice = await chooseFromSheet('Menu', [
      { value: 'settings', label: 'Pengaturan', testId: 'home-menu-settings' },
      { value: 'pin', label: 'Ganti PIN saya', testId: 'home-menu-pin' },
      { value: 'lock', label: 'Kunci (ganti pengguna)', testId: 'home-menu-lock' },
    ])
    // The three values exclude each other, and a result that equals none of them does nothing.
    if (choice === 'settings') push(() => <GroupSettingsHub />)
    // The dialog gets `close` from `push`, because it has to end itself once it is done; it hands
    // back no value.
    if (choice === 'pin') push<void>(close => <ChangePinDialog close={close} />)
    if (choice === 'lock') lock()
  }
  return (
    <>
      <TitleBar
        branded
        title={title}
        subtitle={`Halo, ${userName} · ${roleLabel}`}
        actions={
          <>
            <IconButton icon={<SyncIcon />} label="Sinkronkan" onClick={openSync} testId="home-sync" />
            <IconButton
              icon={<BellIcon />}
              label="Kabar"
              onClick={() => showInfoSnackbar('Belum ada kabar.')}
              testId="home-notifications"
            />
            <IconButton icon={<MenuIcon />} label="Menu" onClick={openMenu} testId="home-menu" />
          </>
        }
      />
      <DemoRibbon />
    </>
  )
}
