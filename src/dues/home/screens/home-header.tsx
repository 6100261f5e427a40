import SyncIcon from 'icon:sync'
import MenuIcon from '@mui/icons-material/MoreVert'
import BellIcon from '@mui/icons-material/NotificationsOutlined'
import IconButton from '@mui/material/IconButton'
import { styled } from '@mui/material/styles'
import Typography from '@mui/material/Typography'
import { ChangePinDialog } from '../../../access/screens/change-pin-dialog'
import { chooseFromSheet } from '../../../page/dialogs/sheets'
import { type Answer, useAction } from '../../../page/door'
import { showInfoSnackbar } from '../../../page/messages/messages'
import { push } from '../../../page/stack/stack'
import { SyncScreen } from '../../../sync/screens/sync-screen'
import { GroupSettingsHub } from './group-settings-hub'

/** The group's name and who is signed in, in the edition's own colour by day and by night. */
export function HomeHeader({ home: { title, userName, roleLabel } }: { home: Answer<'home', 'page'> }) {
  const lock = useAction('access', 'lock')
  const openMenu = async () => {
    const choice = await chooseFromSheet('Menu', [
      { value: 'settings', label: 'Pengaturan', testId: 'home-menu-settings' },
      { value: 'pin', label: 'Ganti PIN saya', testId: 'home-menu-pin' },
      { value: 'lock', label: 'Kunci (ganti pengguna)', testId: 'home-menu-lock' },
    ])
    if (choice === 'settings') push(() => <GroupSettingsHub />)
    if (choice === 'pin') push<void>(close => <ChangePinDialog close={close} />)
    if (choice === 'lock') lock()
  }
  return (
    <Bar>
      <div>
        <Typography variant="h6" component="h1" tabIndex={-1}>
          {title}
        </Typography>
        <Typography variant="body2">
          Halo, {userName} · {roleLabel}
        </Typography>
      </div>
      <IconButton
        color="inherit"
        aria-label="Sinkronkan"
        title="Sinkronkan"
        onClick={() => push(() => <SyncScreen />)}
        data-testid="home-sync"
      >
        <SyncIcon />
      </IconButton>
      <IconButton
        color="inherit"
        aria-label="Kabar"
        title="Kabar"
        onClick={() => showInfoSnackbar('Belum ada kabar.')}
        data-testid="home-notifications"
      >
        <BellIcon />
      </IconButton>
      <IconButton color="inherit" aria-label="Menu" title="Menu" onClick={openMenu} data-testid="home-menu">
        <MenuIcon />
      </IconButton>
    </Bar>
  )
}

const Bar = styled('header')({
  display: 'flex',
  alignItems: 'center',
  minHeight: 72,
  padding: 'calc(8px + env(safe-area-inset-top)) 4px 8px 16px',
  background: 'linear-gradient(to bottom right, rgb(49, 46, 129), rgb(37, 35, 98))',
  color: 'rgb(245, 248, 255)',
  '& > div': { flex: 1, minWidth: 0 },
  '& > div > *': {
    display: '-webkit-box',
    WebkitBoxOrient: 'vertical',
    WebkitLineClamp: 2,
    overflow: 'hidden',
    outline: 'none',
    lineHeight: 1.25,
  },
  '& p': { marginTop: 2, opacity: 0.9 },
})
