import CasinoIcon from 'icon:casino'
import HandoverIcon from 'icon:how_to_reg'
import RestoreIcon from 'icon:settings_backup_restore'
import { type ComponentType, lazy, type ReactElement } from 'react'
import { CreateStoreWizard } from './create-store-wizard'

interface Beginning {
  title: string
  detail?: string
  icon: ReactElement
  testId: string
  Screen: ComponentType
}

/** What the welcome screen offers besides a new group, in its order. Each feature adds its own. */
export const otherBeginnings: readonly Beginning[] = [
  {
    title: 'Saya hanya mau arisan',
    detail: 'Nama arisan, setoran, jadwal, giliran, dan peserta dari WA. Sekitar 3 menit.',
    icon: <CasinoIcon />,
    testId: 'welcome-arisan',
    Screen: () => <CreateStoreWizard initialKind="ARISAN" />,
  },
  {
    title: 'Pulihkan dari file',
    detail: 'Ganti HP? Lanjutkan dari file backup.',
    icon: <RestoreIcon />,
    testId: 'welcome-restore',
    Screen: lazy(async () => ({
      default: (await import('../../maintenance/backup/screens/first-restore-screen')).FirstRestoreScreen,
    })),
  },
  {
    title: 'Terima serah terima pengurus',
    icon: <HandoverIcon />,
    testId: 'vivov-handover-receive',
    Screen: lazy(async () => ({
      default: (await import('../../dues/closings/officers/screens/handover-receive-screen'))
        .HandoverReceiveScreen,
    })),
  },
]
